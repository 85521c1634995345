/*
 * Turns an encoded sound in memory into 16 bit samples through libsndfile, which reads the bytes
 * by way of callbacks that share one reading position. A caller either pulls the sound from front
 * to back with ReadOn or asks for single frames with Sample, which keeps a short window of decoded
 * frames and fills it through the same ReadOn. Both ways and CountFrames move the one position of
 * the decoder, so they should not be mixed on one reader.
 */
#include "engine/audio/SoundReader.h"

#include <sndfile.h>

#include <algorithm>
#include <cstring>
#include <stdexcept>
#include <string>

namespace engine {

namespace {

constexpr int kFramesOfAPiece = 2048;

// The decoder takes a file that was cut for a shorter sound. A page is 27 bytes, the last of which counts the bytes
// that follow and give the lengths of its parts.
bool OggEndsInsideAPage(std::string_view bytes) {
    constexpr std::size_t kHeader = 27;
    while (bytes.starts_with("OggS")) {
        if (bytes.size() < kHeader) return true;
        // A page with 2 parts of 255 and 10 bytes is 27 + 2 + 255 + 10 = 294 bytes long. When the
        // list of lengths itself is cut, substr gives fewer of them, but 27 + parts already
        // exceeds the size.
        const std::size_t parts = static_cast<unsigned char>(bytes[kHeader - 1]);
        std::size_t length = kHeader + parts;
        for (const unsigned char part : bytes.substr(kHeader, parts)) length += part;
        if (length > bytes.size()) return true;
        bytes.remove_prefix(length);
    }
    return false;
}

}  // namespace

SoundReader::SoundReader(std::string_view given) : bytes(given) {
    if (OggEndsInsideAPage(bytes)) throw std::runtime_error("the sound is cut short");
    static SF_VIRTUAL_IO io{
        [](void* m) { return static_cast<sf_count_t>(static_cast<SoundReader*>(m)->bytes.size()); },
        [](sf_count_t offset, int whence, void* m) {
            SoundReader& self = *static_cast<SoundReader*>(m);
            const auto size = static_cast<sf_count_t>(self.bytes.size());
            const sf_count_t base = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? self.at : size;
            return self.at = std::clamp<sf_count_t>(base + offset, 0, size);
        },
        [](void* to, sf_count_t count, void* m) {
            SoundReader& self = *static_cast<SoundReader*>(m);
            count = std::min(count, static_cast<sf_count_t>(self.bytes.size()) - self.at);
            std::memcpy(to, self.bytes.data() + self.at, static_cast<std::size_t>(count));
            self.at += count;
            return count;
        },
        nullptr,
        [](void* m) { return static_cast<SoundReader*>(m)->at; },
    };
    SF_INFO info{};
    file = sf_open_virtual(&io, SFM_READ, &info, this);
    if (!file) throw std::runtime_error(std::string("not a sound that can be played: ") + sf_strerror(nullptr));
    // The buffer in ReadOn has room for two channels, so a third must not get past here.
    if (info.channels < 1 || info.channels > 2 || info.samplerate < 8000 || info.samplerate > 96000) {
        // The destructor does not run for a constructor that throws, so the handle is closed here.
        sf_close(file);
        throw std::runtime_error("only mono and stereo sounds of 8 to 96 kHz can be played");
    }
    channels = info.channels;
    rate = info.samplerate;
    statedFrames = info.frames;
}

SoundReader::~SoundReader() { sf_close(file); }

std::int64_t SoundReader::CountFrames(std::int64_t most) {
    std::int64_t frames = 0;
    for (std::vector<std::int16_t> piece; frames <= most && ReadOn(piece); piece.clear())
        frames += std::ssize(piece) / channels;
    sf_seek(file, 0, SEEK_SET);
    return frames;
}

// As floats, because loud music overshoots a little when decoded, and the decoder's own 16 bits would wrap around.
bool SoundReader::ReadOn(std::vector<std::int16_t>& samples) {
    float piece[kFramesOfAPiece * 2];
    const auto read = static_cast<std::size_t>(sf_readf_float(file, piece, kFramesOfAPiece) * channels);
    samples.resize(samples.size() + read);
    std::transform(piece, piece + read, samples.data() + samples.size() - read, [](float sample) {
        // 0.5 becomes 16384, while 1.0 would be 32768 and is held at 32767, the largest value that
        // fits.
        return static_cast<std::int16_t>(std::min(32767.f, std::max(-32768.f, sample * 32768)));
    });
    return read > 0;
}

std::int16_t SoundReader::Sample(std::size_t frame, int channel) {
    if (frame < windowBegin || frame >= windowEnd) MoveWindowTo(frame);
    return window[(frame - windowBegin) * channels + channel];
}

void SoundReader::MoveWindowTo(std::size_t frame) {
    bool readable = true;
    // Playing on needs no seek: from frames 0 to 2047, asking for 2048 keeps frame 2047 and reads
    // the next piece behind it, giving 2047 to 4095. A frame farther off or behind starts a new
    // window at itself.
    if (frame >= windowEnd && frame < windowEnd + kFramesOfAPiece && !window.empty()) {
        // The last frame stays: the mixer looks at two neighbours by turns.
        window.erase(window.begin(), window.end() - channels);
        windowBegin = windowEnd - 1;
    } else {
        readable = sf_seek(file, static_cast<sf_count_t>(frame), SEEK_SET) >= 0;
        window.clear();
        windowBegin = frame;
    }
    do {
        // After the end or a failed seek the window grows by zeros, which are the silence and let
        // the loop end.
        if (!readable || !ReadOn(window)) window.resize(window.size() + kFramesOfAPiece * channels);
        windowEnd = windowBegin + window.size() / channels;
    } while (frame >= windowEnd);
}

}  // namespace engine
