#pragma once

// While it exists, frames are drawn as they are for a reader, and each adds a line to a file: app seconds, real
// seconds, milliseconds of the main thread, megabytes in memory and on the heap, the session's state, the key of
// the node that is shown, milliseconds of all threads, 1 when the picture has changed, and the milliseconds of the
// orders that the card's thread has finished meanwhile.

#include <fstream>
#include <string>

#include "engine/scene/SceneObject.h"

class FrameLog : public engine::Component {
    CLASS_TYPE(FrameLog)

public:
    void WriteTo(const std::string& path, int every);  // of so many frames, one is drawn and told

protected:
    void OnFrame(float dt) override;

private:
    void CountFromNow();

    std::ofstream file;
    int interval = 1;
    double spentBefore = 0, allSpentBefore = 0, cardSpentBefore = 0;
    std::uint64_t drawnBefore = 0;
};
