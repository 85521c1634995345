#pragma once

#include <string>

#include "core/Json.h"

// assets/assetdata/NAME.json; null, and a line in the log, when it cannot be read. `forget` runs when the app ends.
core::Json ReadDataAsset(const std::string& name, void (*forget)());
