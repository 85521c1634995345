#pragma once

// How fast the stage moves.

struct OviAnimationSettings {
    float multiple = 1;  // of every speed

    static OviAnimationSettings& instance();
};
