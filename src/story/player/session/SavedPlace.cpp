/*
 * Keeps the node to return to in the open book, with the values that variables have had since, and
 * mirrors it as one JSON note per book in the device's settings. MoveTo starts an empty record,
 * OnChange adds to it, and Restore uses the stored note to put variables back before it starts a
 * new one. What alters the place ends with StorePlace, so memory and note agree. Restore needs the
 * book, the chapter and the server's variables to be set already.
 */
#include "story/player/session/SavedPlace.h"

#include <fmt/core.h>

#include <algorithm>
#include <span>
#include <string>
#include <vector>

#include "engine/Engine.h"
#include "net/account/UserLogic.h"
#include "story/player/GameLogic.h"
#include "story/player/ZelGameScriptLogic.h"

namespace {

session::Place& place = openBook.place;

void NoteChange(session::Place& at, const std::string& variable, const std::string& before, const std::string& after) {
    constexpr std::size_t kMost = 50;
    // The first entry is the value at the place and stays; the later ones were set on this device.
    // At 51 entries the second is dropped before the new one is added, so the list stays at 51.
    std::vector<std::string>& values = at.changes.try_emplace(variable, 1, before).first->second;
    if (values.size() > kMost) values.erase(values.begin() + 1);
    values.push_back(after);
}

std::string PlaceSetting() { return GameLogic::currentBookId + "_sincePlace"; }

std::string PlaceName() {
    return fmt::format("{}/{}/{}", UserLogic::instance->userData->userId(), GameLogic::m_CurrentChapter.chapterId,
                       place.key);
}

void StorePlace() {
    core::Settings& settings = engine::Engine::Get().settings;
    // Restore reads a missing note as just this state, so nothing has to be stored.
    if (place.shown && place.changes.empty() && place.texts.IsNull()) return settings.Delete(PlaceSetting());
    core::Json changes;
    for (const auto& [variable, values] : place.changes)
        for (const std::string& value : values) changes.At(variable).Add(value);
    const auto note = core::Json::Object(
        {{"place", PlaceName()}, {"shown", place.shown}, {"changes", changes}, {"texts", place.texts}});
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
    // The note must be of the same reader, chapter and node. PlaceName reads the key, which is
    // therefore set first.
    if (note.GetText("place") != PlaceName()) note = {};
    for (const auto& [name, values] : note["changes"].Members()) {
        const std::string now = ZelGameScriptLogic::serverSV.GetValue(Quelba::ScriptValue(name)).ToUtf8();
        const auto isNow = [&now](const core::Json& value) { return value.ToText() == now; };
        // The first value is the one to go back to. With 3, 4 noted, a 4 from the server becomes 3
        // again, while a 7 stays.
        const std::span<const core::Json> items = values.Items();
        if (!items.empty() && std::ranges::any_of(items.subspan(1), isNow))
            ZelGameScriptLogic::UpdateVarious(name, values[0].ToText());
    }
    place = {key, note.GetBool("shown", true), {}, note["texts"]};
    openBook.keptFor.clear();
    StorePlace();
}

void SavedPlace::MoveTo(const std::string& key, bool shown) {
    place = {key, shown, {}, {}};
    StorePlace();
}

void SavedPlace::OnChange(const std::string& variable, const std::string& before, const std::string& after) {
    // The kept copies note the change too, else ReturnFor would bring back a place that does not
    // know of it.
    for (auto& [choice, from] : openBook.keptFor) NoteChange(from, variable, before, after);
    NoteChange(place, variable, before, after);
    StorePlace();
}

void SavedPlace::KeepFor(const std::string& choice) { openBook.keptFor[choice] = place; }
void SavedPlace::ReturnFor(const std::string& choice) {
    const auto from = openBook.keptFor.find(choice);
    if (from == openBook.keptFor.end()) return;
    place = from->second;
    StorePlace();
}

void SavedPlace::ForgetFor(const std::string& choice) { openBook.keptFor.erase(choice); }

const core::Json& SavedPlace::Texts() { return place.texts; }

void SavedPlace::KeepTexts(const core::Json& texts) {
    place.texts = texts;
    StorePlace();
}
