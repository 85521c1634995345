/*
 * Builds a Clip from its XML element: ReadClip takes the name, ReadParts the attributes and child
 * elements, ReadTrack and ReadSeconds single parts and times. What they refuse is thrown as
 * std::runtime_error, and ReadClip puts the clip's name in front, so the caller gets either a
 * whole clip or a reason.
 */
#include "engine/anim/ClipFile.h"

#include <pugixml.hpp>
#include <sstream>
#include <stdexcept>

#include "engine/scene/MathText.h"

namespace engine {

namespace {

// In the order of Clip::Track::Value.
constexpr std::string_view kValues[] = {"X",      "Y",     "ScaleX", "ScaleY", "Turn",  "TurnX", "TurnY", "Alpha",
                                        "Active", "Width", "Height", "Red",    "Green", "Blue",  "Sprite"};

// A missing attribute counts as 0; one that is there must give a number, and not a negative one.
float ReadSeconds(const pugi::xml_attribute& given) {
    float value = 0;
    if (given && (ReadNumbers(given.value(), {&value, 1}) != 1 || value < 0))
        throw std::runtime_error(std::string(given.name()) + "=\"" + given.value() + "\" is no time");
    return value;
}

Clip::Track ReadTrack(const pugi::xml_node& element) {
    const std::string value = element.attribute("value").as_string();
    const auto* found = std::find(std::begin(kValues), std::end(kValues), value);
    if (found == std::end(kValues)) throw std::runtime_error("no track can move \"" + value + "\"");
    // The position in kValues becomes the enum value, so "ScaleX" at index 2 is Track::ScaleX. A
    // new value must go into both lists at the same place.
    Clip::Track track{element.attribute("child").as_string(), static_cast<Clip::Track::Value>(found - kValues),
                      Curve::Parse(element.attribute("keys").as_string())};
    // Names are split at white space, so a sprite name here cannot contain a space.
    std::istringstream sprites(element.attribute("sprites").as_string());
    for (std::string name; sprites >> name;) track.sprites.push_back(name);
    if (track.value == Clip::Track::Sprite && track.sprites.empty())
        throw std::runtime_error("a Sprite track names its pictures in sprites=\"…\"");
    return track;
}

void ReadParts(const pugi::xml_node& element, Clip& clip) {
    clip.length = ReadSeconds(element.attribute("length"));
    clip.loop = element.attribute("loop").as_bool();
    clip.next = element.attribute("next").as_string();
    for (const pugi::xml_node& part : element.children()) {
        const std::string kind = part.name();
        if (kind == "Track") {
            clip.tracks.push_back(ReadTrack(part));
            // The given length is only a minimum: length="0.2" with a last key at 0.3 gives 0.3,
            // so no key or event lies beyond the end.
            clip.length = std::max(clip.length, clip.tracks.back().curve.Keys().back().time);
        } else if (kind == "Event") {
            clip.events.push_back({ReadSeconds(part.attribute("time")), part.attribute("method").as_string(),
                                   part.attribute("text").as_string()});
            clip.length = std::max(clip.length, clip.events.back().time);
        } else if (!kind.empty()) {
            // Text between the elements has no name in pugixml and is passed over; an element of
            // another name is refused.
            throw std::runtime_error("unknown part <" + kind + ">");
        }
    }
}

}  // namespace

std::shared_ptr<const Clip> ReadClip(const pugi::xml_node& element) {
    auto clip = std::make_shared<Clip>();
    clip->name = element.attribute("name").as_string();
    if (clip->name.empty()) throw std::runtime_error("a clip has no name");
    try {
        ReadParts(element, *clip);
    } catch (const std::runtime_error& error) {
        throw std::runtime_error("clip " + clip->name + ": " + error.what());
    }
    return clip;
}

}  // namespace engine
