/*
 * Finds what has changed in a book's variables by comparing their JSON texts, and keeps it as flat
 * lists of three entries for each variable: name, content, and what "common" made of it. Enter
 * takes the first contents right after "common" and lays the kept lists over them; KeepChanged
 * compares again later, TellChanged sends the result, and RestoreChanged turns such a message back
 * into lists. Everything works on the state in openBook, so firstValues must be set before
 * anything is watched or compared with it.
 */
#include "story/player/ScriptChanges.h"

#include <fmt/core.h>

#include <algorithm>

#include "core/Log.h"
#include "script/Guest.h"
#include "script/Script.h"
#include "script/values/Function.h"
#include "script/values/Map.h"
#include "story/data/StoryWords.h"
#include "story/data/chapter/ZelChapterData.h"
#include "story/data/state/ScriptData.h"
#include "story/player/ForWriters.h"
#include "story/player/GameLogic.h"
#include "story/player/ZelGameScriptLogic.h"

using namespace scripts;

namespace {

const std::string kNone = "null";               // of a variable that is not there
// No JSON text looks like this, so a variable marked with it is listed even when it is "null" or
// has its first content again.
const std::string kUnlike = "?";                // differs from every content
constexpr std::size_t kMostCompared = 1 << 20;  // bytes of all variables
// Of those that have changed. One message has three texts of this size, in which each quotation mark may count twice,
// and the server takes 256 KB.
constexpr std::size_t kMostKept = 40'000;

// Of the open book.
std::optional<Contents>& firstValues = openBook.firstValues;
Contents& made = openBook.made;
std::uint32_t& commonNow = openBook.commonNow;
Changes& kept = openBook.kept;

// Earlier apps know names and contents, and the reader's other device may have one. So what was made stands apart.
std::string ToTell() {
    // Takes either the first two entries of each three or the third alone: ["a",5,1] is told as
    // "began" ["a",5] and "beganMade" [1]. An empty list text becomes null, which is not the same
    // as [], a list without changes.
    const auto part = [](const std::string& changes, bool isMade) {
        if (changes.empty()) return kNone;
        const core::Json all = core::Json::Parse(changes);
        core::Json part = core::Json::Array();
        for (std::size_t i = 0; i < all.Count(); ++i)
            if ((i % 3 == 2) == isMade) part.Add(all[i]);
        return part.ToJson();
    };
    // The outer braces are missing, because TellChanged puts place and texts behind this. Without
    // those two it can compare the changes alone.
    return fmt::format(R"("began":{},"now":{},"beganMade":{},"nowMade":{},"text":{})", part(kept.began, false),
                       part(kept.now, false), part(kept.began, true), part(kept.now, true), kept.common);
}

// Another chapter has the same keys, and so may another text of this one.
std::string PlaceOf(const std::string& key) {
    const ChapterNum& chapter = GameLogic::m_CurrentChapter;
    return fmt::format("{} {} {}", chapter.chapterId, chapter.version, key);
}

std::string JsonOf(const Quelba::ScriptValue& value, std::size_t most = kMostCompared) {
    std::string json;
    ScriptData::Write(value, json, most);
    return json;
}

// Empty for what is too much. Functions are no data.
Contents ContentsNow() {
    Contents contents;
    // Shared by all variables: each one that fits leaves less for those after it.
    std::size_t room = kMostCompared;
    const auto table = Variables();
    if (!table) return contents;
    for (Quelba::ScriptMap::Walk walk(*table); walk.Next();) {
        if (!IsPlain(walk.Key()) || walk.Value().Get<Quelba::ScriptFunction>()) continue;
        std::string& content = contents[JsonOf(walk.Key())];
        try {
            content = JsonOf(walk.Value(), room);
            room -= content.size();
        } catch (const std::exception&) {
            // The entry stays, with an empty text. If it were gone, ChangesSince would take the
            // variable for a deleted one and write "null" over the reader's value.
            content.clear();
        }
    }
    return contents;
}

// Of the variables now, those that differ from these. What has been made of them is left out where room is short.
std::string ChangesSince(const Contents& before) {
    Contents now = ContentsNow();
    // Variables that have gone since must be told too, so they come in as "null".
    for (const auto& [name, _] : before) now.try_emplace(name, kNone);
    std::vector<std::pair<std::string, std::string>> changed;
    std::size_t room = kMostKept;
    // A list that grows and grows takes no room from the small ones.
    std::vector<std::pair<std::string, std::string>> bySize(now.begin(), now.end());
    std::ranges::stable_sort(bySize, {}, [](const auto& variable) { return variable.second.size(); });
    for (const auto& [name, content] : bySize) {
        const auto known = before.find(name);
        if (content == (known == before.end() ? kNone : known->second)) continue;
        // Counts a "null" for the third entry already, so the list stays within its limit even if
        // the second loop finds no room for what was made.
        const std::size_t size = name.size() + content.size() + kNone.size() + 3;  // with its commas
        if (content.empty() || size > room) {
            const std::string why =
                content.empty() ? "is too large, or contains itself"
                                : fmt::format("has no room: all that functions change may have {} bytes", kMostKept);
            // Warns once for each name, as the comparison is repeated during play.
            if (kept.tooLarge.insert(name).second)
                core::Log::Warning("A variable is not kept for readers who leave{}", ForWriters(name + ' ' + why));
            continue;
        }
        room -= size;
        changed.emplace_back(name, content);
    }
    std::string changes;
    for (const auto& [name, content] : changed) {
        const auto first = made.find(name);
        // What was made is of use only where both contents are tables; for the rest "null" stands
        // beside. Small variables come first here as well, so they are served before the large
        // ones.
        const bool isMap = content.starts_with('{') && first != made.end() && first->second.starts_with('{');
        const bool hasRoom = isMap && first->second.size() <= room;
        const std::string& beside = hasRoom ? first->second : kNone;
        if (hasRoom) room -= beside.size();
        changes += fmt::format("{}{},{},{}", changes.empty() ? "" : ",", name, content, beside);
    }
    return '[' + changes + ']';
}

void LayOver(const core::Json& name, const core::Json& value) {
    const auto findClass = [](std::string_view type) { return Book().Read(*Quelba::ScriptText::Intern(type)); };
    const Quelba::ScriptValue key = ScriptData::Read(name, Runtime(), findClass);
    const Quelba::ScriptValue saved = ScriptData::Read(value, Runtime(), findClass);
    const auto table = VariablesToChange();
    const Quelba::ScriptValue* const there = table->Find(key);
    // A variable that now holds a function keeps it, since functions are never part of the saved
    // contents.
    if (there && there->Get<Quelba::ScriptFunction>()) return;
    if (there) ScriptData::TakeFunctions(*there, saved);
    table->SetValue(key, saved);
}

void LayOver(const std::string& changes) {
    const Quelba::Guest::Turn turn(true);
    const core::Json values = core::Json::Parse(changes);
    for (std::size_t i = 0; i + 2 < values.Count(); i += 3) {
        try {
            // Keeps what "common" has made in this run; only for a name that it did not make does
            // the saved third entry step in. ChangesSince later writes this content beside the
            // variable again.
            const std::string& now = made.try_emplace(values[i].ToJson(), values[i + 2].ToJson()).first->second;
            const core::Json &left = values[i + 1], &first = values[i + 2];
            // The saved content can be taken as it is while "common" is the one under which it was
            // kept. Otherwise it is renewed from three sides: as left, as made then, and as made
            // now.
            const bool isSame = kept.common == commonNow;
            LayOver(values[i], isSame ? left : ScriptData::Renewed(left, first, core::Json::Parse(now)));
        } catch (const std::exception& error) {
            // One odd variable must not lock the reader out of the book.
            core::Log::Warning("The variable {} is not as it was left: {}", values[i].ToText(), error.what());
        }
    }
}

// They are told from here on, whatever they become: the chapter's script makes them anew.
void Watch(const std::string& changes) {
    const core::Json values = core::Json::Parse(changes);
    for (std::size_t i = 0; i < values.Count(); i += 3) (*firstValues)[values[i].ToJson()] = kUnlike;
}

// By name, as they are now.
std::vector<std::pair<Quelba::ScriptValue, Quelba::ScriptValue>> AssignedVariables() {
    std::vector<std::pair<Quelba::ScriptValue, Quelba::ScriptValue>> variables;
    auto* const assigned = ZelGameScriptLogic::serverSV.Get<Quelba::ScriptMap>();
    if (!assigned) return variables;
    for (Quelba::ScriptMap::Walk walk(*assigned); walk.Next();)
        variables.emplace_back(walk.Key(), VariablesToChange()->GetValue(walk.Key()));
    return variables;
}

}  // namespace

void scripts::ForgetChange(const std::string& name) {
    // Drops all three entries of the variable. i - i % 3 is the place of the name: entries 3, 4
    // and 5 all look at 3.
    const core::Json values = core::Json::Parse(kept.now), forgotten(name);
    core::Json others = core::Json::Array();
    for (std::size_t i = 0; i < values.Count(); ++i)
        if (values[i - i % 3] != forgotten) others.Add(values[i]);
    if (others.Count() == values.Count()) return;
    kept.now = others.ToJson();
    kept.told = kUnlike;  // a function may give it the same content again
}

// --- The way into a chapter

void ZelGameScriptLogic::Enter(const std::string& ownScript, bool begins) {
    // Makes the next KeepChanged compare again, even if `changes` has not moved.
    kept.countedAt.reset();
    const bool hasOwn = !ownScript.empty() && !GameLogic::onlyTextRead;
    if (!firstValues) {  // else they are as the chapter before has left them
        Runtime().SetGlobal(kStoryVariables, NewVariables());
        commonNow = 0;
        if (!GameLogic::onlyTextRead) LoadFile(ChapterInfo::loadScriptCommon);
        // Must come after "common" and before the reader's values are laid over. Taken later,
        // those values would count as the first ones and would no longer be told.
        made = firstValues.emplace(ContentsNow());
        // The reader comes back into the middle of a chapter: the own script has to find the
        // values of its beginning, and those of now follow after it.
        const bool isAsBegun = hasOwn && !begins && !kept.began.empty();
        if (!isAsBegun) SyncLocalScriptValue();
        LayOver(isAsBegun ? kept.began : kept.now);
        // The list was made against another "common", so it is counted anew against this one.
        if (isAsBegun && kept.common != commonNow) kept.began = ChangesSince(*firstValues);
    }
    if (ownScript.empty()) kept.began.clear();
    if (!hasOwn) return;

    // Before the own script runs, or its effects would be part of the beginning and would be
    // applied twice on the way back.
    if (begins) kept.began = ChangesSince(*firstValues);
    const Contents before = ContentsNow();
    // Read before the own script can overwrite them, and put back below when the chapter begins.
    const auto assigned = AssignedVariables();
    LoadFile(ownScript);
    // Whatever the own script sets, it sets again on the way back. If it makes x 7 and the story
    // returns x to its first value 1, x must still be listed, or the reader would find 7.
    Watch(ChangesSince(before));
    // The same holds for the values of the beginning, which are laid down first on the way back:
    // without a later entry they would stay.
    if (!kept.began.empty()) Watch(kept.began);
    if (begins) {
        for (const auto& [name, value] : assigned) VariablesToChange()->SetValue(name, value);
    } else {
        SyncLocalScriptValue();
        LayOver(kept.now);
    }
}

void ZelGameScriptLogic::KeepChanged() {
    const bool isThere = firstValues && Variables() && openBook.guest && !openBook.guest->HasLeft();
    if (!isThere || kept.countedAt == changes) return;
    kept.countedAt = changes;
    Contents saved = *firstValues;
    // What a statement has assigned is kept in serverSV already. Such a variable is listed only if
    // its content has become another one since.
    if (auto* const assigned = serverSV.Get<Quelba::ScriptMap>())
        for (Quelba::ScriptMap::Walk walk(*assigned); walk.Next();) saved[JsonOf(walk.Key())] = JsonOf(walk.Value());
    // List and number of "common" belong together: LayOver decides by the number whether the
    // contents have to be renewed.
    kept.now = ChangesSince(saved);
    kept.common = commonNow;
}

void ZelGameScriptLogic::TellChanged(const std::string& key, const core::Json& texts) {
    KeepChanged();
    // Nothing to tell so far. Once something has been told, an empty list goes out as well, so
    // that it replaces the old one.
    if (kept.told.empty() && kept.began.empty() && kept.now == "[]") return;
    const std::string told = ToTell(), place = PlaceOf(key), said = texts.ToJson();
    // Texts that are too long are told as null, so they cannot push the changes out of the
    // message.
    const core::Json shown = said.size() < kMostKept ? texts : core::Json();
    // With the same changes, a new place alone is no reason to send; other texts at the same place
    // are. kept.place therefore names the place of the last message, not where the reader is.
    if (told == kept.told && (place != kept.place || shown == kept.texts)) return;
    kept.told = told;
    kept.place = place;
    kept.texts = shown;
    GameLogic::SendUpdateVariousStr(
        GameLogic::scriptValues, GameLogic::EVariourType::Default,
        fmt::format(R"({{{},"place":{},"texts":{}}})", told, core::Json(place).ToJson(), shown.ToJson()));
}

void ZelGameScriptLogic::RestoreChanged(const std::string& told) {
    const core::Json changes = core::Json::Parse(told);
    const auto read = [&changes](const std::string& name) {
        const core::Json &told = changes[name], &first = changes[name + "Made"];
        core::Json all = core::Json::Array();
        // Joins the pairs with what was made of them: pair 1 starts at entry 2 and takes entry 1
        // of the other list. Messages without that list get null there.
        for (std::size_t i = 0; i + 1 < told.Count(); i += 2)
            all.Add(told[i]).Add(told[i + 1]).Add(i / 2 < first.Count() ? first[i / 2] : core::Json());
        return all.ToJson();
    };
    kept.now = read("now");
    kept.began = changes["began"].IsNull() ? "" : read("began");
    kept.common = static_cast<std::uint32_t>(changes.GetLong("text"));
    // Written anew and not copied, as TellChanged compares with the text that ToTell makes. A
    // message in another form would otherwise count as a change.
    kept.told = ToTell();
    kept.place = changes.GetText("place");
    kept.texts = changes["texts"];
}

core::Json ZelGameScriptLogic::TextsToldAt(const std::string& key) {
    return kept.place == PlaceOf(key) ? kept.texts : core::Json();
}
