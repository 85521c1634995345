#pragma once

// How long the network takes to answer, for developers.

#include "app/helpers/Singleton.h"

class PingManager : public Singleton<PingManager> {
    CLASS_TYPE(PingManager)

public:
    float pingValue = 0;  // milliseconds; -1: no answer
    void Breathe() {}
};
