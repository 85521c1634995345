#pragma once

// The steps `roam` and `home` of docs/driving.md.

#include "engine/platform/Driver.h"

void RoamAtRandom(engine::Driver& driver, engine::StepWords& words);
void FindTheWayHome(engine::Driver& driver, engine::StepWords& words);
