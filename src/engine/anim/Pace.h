#pragma once

// What moves slowly looks as smooth when it moves less often, and in between the screen can rest.

#include <utility>

namespace engine {

class Pace {
public:
    // Whether this frame passes without a move. Else `dt` becomes the time since the last one. With 0 moves a second
    // every frame has its own.
    bool Rests(float& dt, float movesPerSecond) {
        waited += dt;
        // The frame that is nearest to the right moment, so that uneven frames do not make the moves uneven.
        if (movesPerSecond > 0 && waited + dt / 2 < 1 / movesPerSecond) return true;
        dt = std::exchange(waited, 0);
        return false;
    }

private:
    float waited = 0;
};

}  // namespace engine
