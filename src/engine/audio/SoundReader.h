#pragma once

// Decodes an OGG, WAV or MP3 file that lies in memory, piece by piece.

#include <cstdint>
#include <string_view>
#include <vector>

struct sf_private_tag;

namespace engine {

class SoundReader {
public:
    // Throws with the reason when the bytes, which must outlive it, are no sound that can be played.
    explicit SoundReader(std::string_view bytes);
    ~SoundReader();
    SoundReader(const SoundReader&) = delete;
    SoundReader& operator=(const SoundReader&) = delete;

    int channels = 1, rate = 0;
    std::int64_t statedFrames = 0;  // what the file says; it may have fewer

    // Of a file that does not say it; up to a little more than `most`. Reading begins anew.
    std::int64_t CountFrames(std::int64_t most);
    // Adds the samples of the next frames; false at the end.
    bool ReadOn(std::vector<std::int16_t>& samples);
    // For a sound that is decoded while it plays: cheap as long as the frames follow each other. Silence where the file
    // has nothing.
    std::int16_t Sample(std::size_t frame, int channel);

private:
    void MoveWindowTo(std::size_t frame);

    std::string_view bytes;
    std::int64_t at = 0;
    sf_private_tag* file = nullptr;
    std::vector<std::int16_t> window;
    std::size_t windowBegin = 0, windowEnd = 0;  // frames
};

}  // namespace engine
