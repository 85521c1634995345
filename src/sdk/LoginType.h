#pragma once

// With whom a reader signed in. The numbers travel to the server and stay in the settings.

#include "core/Enum.h"

ENUM_TYPE(LoginType, Device = 0, Google = 1, FaceBook = 2, Apple = 3)
