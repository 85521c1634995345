#include "story/player/session/SavedPlace.h"

#include <fmt/core.h>

#include <map>

#include "engine/Engine.h"
#include "net/account/UserLogic.h"
#include "story/player/GameLogic.h"
#include "story/player/ZelGameScriptLogic.h"

namespace {

struct Place {
    std::string key;
    bool shown = true;
    core::Json before;  // variables by name
    core::Json texts;   // by key
} place;

std::map<std::string, Place> keptFor;  // choices that the server may refuse

std::string PlaceSetting() { return GameLogic::currentBookId + "_sincePlace"; }

std::string PlaceName() {
    return fmt::format("{}/{}/{}", UserLogic::instance->userData->userId(), GameLogic::m_CurrentChapter.chapterId,
                       place.key);
}

void StorePlace() {
    core::Settings& settings = engine::Engine::Get().settings;
    if (place.shown && place.before.IsNull() && place.texts.IsNull()) return settings.Delete(PlaceSetting());
    const auto note = core::Json::Object(
        {{"place", PlaceName()}, {"shown", place.shown}, {"before", place.before}, {"texts", place.texts}});
    settings.SetText(PlaceSetting(), note.ToJson());
}

core::Json StoredPlace() {
    try {
        return core::Json::Parse(engine::Engine::Get().settings.GetText(PlaceSetting(), "{}"));
    } catch (const core::JsonError&) {
        return {};
    }
}

}  // namespace

const std::string& SavedPlace::Key() { return place.key; }
bool SavedPlace::WasShown() { return place.shown && place.key != GameLogic::startKey; }

void SavedPlace::Restore(const std::string& key) {
    place.key = key;
    core::Json note = StoredPlace();
    if (note.GetText("place") != PlaceName()) note = {};
    for (const auto& [name, value] : note["before"].Members()) ZelGameScriptLogic::UpdateVarious(name, value.ToText());
    place = {key, note.GetBool("shown", true), {}, note["texts"]};
    keptFor.clear();
    StorePlace();
}

void SavedPlace::MoveTo(const std::string& key, bool shown) {
    place = {key, shown, {}, {}};
    StorePlace();
}

void SavedPlace::BeforeChange(const std::string& variable, const std::string& value) {
    for (auto& [choice, from] : keptFor)
        if (!from.before.Find(variable)) from.before.Set(variable, value);
    if (place.before.Find(variable)) return;
    place.before.Set(variable, value);
    StorePlace();
}

void SavedPlace::KeepFor(const std::string& choice) { keptFor[choice] = place; }
void SavedPlace::ReturnFor(const std::string& choice) {
    const auto from = keptFor.find(choice);
    if (from == keptFor.end()) return;
    place = from->second;
    StorePlace();
}

void SavedPlace::ForgetFor(const std::string& choice) { keptFor.erase(choice); }

const core::Json& SavedPlace::Texts() { return place.texts; }

void SavedPlace::KeepTexts(const core::Json& texts) {
    place.texts = texts;
    StorePlace();
}
