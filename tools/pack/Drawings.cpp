#include "Drawings.h"

#include <fmt/core.h>
#include <pthread.h>
#include <unistd.h>

#include <chrono>
#include <future>
#include <stdexcept>
#include <thread>

#include "core/Digest.h"
#include "core/Files.h"
#include "core/Utf.h"

namespace pack {

using core::Files;
using pictures::Image;

namespace {

constexpr int kQuality = 90;
constexpr double kIconWidth = 360;   // pixels
constexpr double kFrameScale = 1.5;  // as the app's own frames

bool IsSvg(const fs::path& file) { return EndsIn(file, {".svg"}); }

// Rises whenever the same source would be drawn differently. Photos, and drawings that hold some, have one of their
// own, since all others take minutes.
int EditionOf(std::string_view source) {
    return source.starts_with('<') && source.find(";base64,") == source.npos ? 1 : 3;
}

// Where there is no room or no right for it, it is drawn anew the next time.
void TryToKeep(const std::string& file, const std::string& drawn) {
    try {
        Files::Write(file, drawn);
    } catch (const std::runtime_error&) {
    }
}

}  // namespace

bool Drawings::IsPicture(const fs::path& file) { return EndsIn(file, {".svg", ".png", ".jpg", ".jpeg"}); }

// A filter can keep the drawing busy for days, and nothing can stop it; the program ends without it (main.cpp).
std::string Drawings::DrawnInTime(std::function<std::string()> draw) {
    constexpr std::int64_t patience = 60;  // seconds of a processor, so that a busy machine changes nothing
    std::packaged_task<std::string()> task(std::move(draw));
    std::future<std::string> drawn = task.get_future();
    std::thread thread(std::move(task));
    clockid_t clock = 0;
    const bool hasClock = ::pthread_getcpuclockid(thread.native_handle(), &clock) == 0;
    thread.detach();
    timespec used{};
    while (drawn.wait_for(std::chrono::seconds(1)) != std::future_status::ready)
        if (hasClock && ::clock_gettime(clock, &used) == 0 && used.tv_sec >= patience) return {};
    return drawn.get();
}

template <class Draw>
std::string Drawings::Kept(const std::string& source, std::string_view how, Draw draw) const {
    const std::string file = folder / fmt::format("{}-{}-{}", core::Md5Text(source), how, EditionOf(source));
    const bool isOpen = ::access(file.c_str(), R_OK) == 0;  // it may be missing, or another user's
    if (std::string kept = isOpen ? Files::Read(file).value_or("") : ""; !kept.empty()) return kept;
    const std::string tooLong = file + ".too-long";  // it would be again
    std::string drawn = Files::Exists(tooLong) ? "" : DrawnInTime(draw);
    if (drawn.empty()) {
        TryToKeep(tooLong, "");
        throw std::runtime_error("it takes longer than a minute to draw; leave out some of its filters");
    }
    TryToKeep(file, drawn);
    return drawn;
}

std::string Drawings::File(const fs::path& source, Form form) const {
    constexpr const char* names[] = {"photo", "picture", "layer", "icon"};
    const std::string bytes = ReadFile(source);
    return Kept(bytes, names[static_cast<int>(form)], [source, bytes, form] {
        Image image = IsSvg(source) ? pictures::Svg(bytes).Draw(1) : Image::Decode(bytes);
        if (form == Form::Icon && IsSvg(source) && image.width > kIconWidth)
            image = pictures::Svg(bytes).Draw(kIconWidth / image.width);
        if (form == Form::Layer) {
            const pictures::Sides margins = image.Trim();
            return image.Png(margins);
        }
        if (bytes.starts_with("\xff\xd8") && Image::IsUpright(bytes)) return bytes;
        return form == Form::Photo || image.Opaque() ? image.Jpeg(kQuality) : image.Png();
    });
}

pictures::Sprite Drawings::Sprite(const fs::path& source) const {
    const std::string bytes = ReadFile(source);
    pictures::Sprite sprite{.name = source.stem()};
    if (IsSvg(source)) {
        const pictures::Svg svg(bytes);
        sprite.slice = svg.slice;
        sprite.outset = svg.outset;
        if (svg.slice != pictures::Sides{}) sprite.scale = kFrameScale;
        sprite.image =
            Image::Decode(Kept(bytes, "sprite", [svg, scale = sprite.scale] { return svg.Draw(scale).Png(); }));
    } else {
        sprite.image = Image::Decode(bytes);
    }
    if (!pictures::Atlas::FitsAPage(sprite.image)) throw std::runtime_error("it is too large for an atlas");
    return sprite;
}

// Drawing programs may only link a photo. A sketch in a hidden layer may well be linked.
std::vector<std::string> Drawings::MistakesIn(const fs::path& source) {
    std::vector<std::string> mistakes;
    const std::string text = IsSvg(source) ? ReadFile(source) : "";
    for (std::size_t at = 0; (at = text.find("href=", at)) != text.npos;) {
        const std::string_view element = std::string_view(text).substr(text.rfind('<', at));
        at += std::string_view("href='").size();
        const std::string link = text.substr(at, text.find(text[at - 1], at) - at);
        const bool isWithin = link.empty() || link.starts_with('#') || link.starts_with("data:");
        if (!isWithin && element.substr(0, element.find_first_of(" \t\r\n")).ends_with("image"))
            mistakes.push_back(
                fmt::format("it only links the picture \"{}\", and readers do not get that: if they shall "
                            "see it, let your drawing program embed it",
                            Shown(link)));
    }
    return mistakes;
}

}  // namespace pack
