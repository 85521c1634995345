#include "story/player/ZelGameScriptLogic.h"

#include <fmt/core.h>

#include <algorithm>
#include <optional>
#include <set>

#include "app/helpers/CommonFunc.h"
#include "core/Digest.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "core/Utf.h"
#include "engine/Engine.h"
#include "hotfix/ScriptManager.h"
#include "script/Guest.h"
#include "script/Script.h"
#include "script/values/Array.h"
#include "script/values/Convert.h"
#include "script/values/Function.h"
#include "script/values/Map.h"
#include "story/data/StoryWords.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/chapter/ChapterFile.h"
#include "story/data/chapter/ZelChapterData.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/data/state/ScriptData.h"
#include "story/player/ForWriters.h"
#include "story/player/GameLogic.h"
#include "story/player/characters/CharacterData.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/player/scene/ZelGameAudioLogic.h"

namespace {

// The packer holds books against the words on the right.
static_assert(std::string_view(GameLogic::endKey) == kChapterEnd);
static_assert(std::string_view(ChapterInfo::loadScriptCommon) == kCommonScript);
static_assert(std::string_view(ZelResourceManager::headIconName) == kHeadIcons);
static_assert(std::string_view(ZelResourceManager::imageSelectName) == kOptionPictures);
static_assert(std::string_view(ZelResourceManager::ATLASUISIGNICON) == kSignIcons);
static_assert(std::string_view(ZelResourceManager::ATLASUISIGNPICTURE) == kSignPictures);

Quelba::Script& Runtime() { return *Quelba::ScriptManager::script; }

// Held while the story runs a script or calls a function. All that it runs in one frame, as a chapter's scripts, the
// line of a node, its options and their conditions, shares the time of one call: what comes after an endless loop is
// left out, and the story goes on.
class SharedTime {
public:
    ~SharedTime() { taken += limit.Taken(); }
    static void Renew() { taken = 0; }
    static bool IsOver() { return Left() <= 0; }

private:
    static double Left() {
        const std::uint64_t now = engine::Engine::Get().time.frame;
        if (std::exchange(frame, now) != now) Renew();
        return Quelba::Guest::longestRun - taken;
    }

    static inline std::uint64_t frame = 0;
    static inline double taken = 0;  // seconds of that frame

    const Quelba::Script::GuestCall limit{Runtime(), Left()};
};

// The scripts of the open book.
std::shared_ptr<Quelba::Guest> guest;
bool hasToldEnd = false;  // that they have taken too long, which every line would say again

// --- What scripts and functions have changed of the variables. Names and contents are JSON (ScriptData.h).

using Contents = std::map<std::string, std::string>;
const std::string kNone = "null";               // of a variable that is not there
const std::string kUnlike = "?";                // differs from every content
constexpr std::size_t kMostCompared = 1 << 20;  // bytes of all variables
// Of those that have changed. One message has three texts of this size, in which each quotation mark may count twice,
// and the server takes 256 KB.
constexpr std::size_t kMostKept = 40'000;

std::optional<Contents> firstValues;  // as "common" has made them; none before it has run
Contents made;                        // the same, and what only its earlier texts have made
std::uint32_t textNow = 0;            // the checksum of its text

// Both as [NAME, CONTENT, MADE, …]: beside a map or an object stands what "common" had made in its place.
struct Changes {
    std::string now = "[]";  // beside what statements have assigned
    std::string began;  // all that differed from the first values when the chapter began; its own script finds that
    std::uint32_t text = 0;             // that of "common" then
    std::string told;                   // to the server
    std::string place;                  // where it was told
    core::Json texts;                   // and what was said there
    std::optional<unsigned> countedAt;  // the number of changes with which `now` was found
    std::set<std::string> tooLarge;     // which the writer has been told
} kept;

// Earlier apps know names and contents, and the reader's other device may have one. So what was made stands apart.
std::string ToTell() {
    const auto part = [](const std::string& changes, bool isMade) {
        if (changes.empty()) return kNone;
        const core::Json all = core::Json::Parse(changes);
        core::Json part = core::Json::Array();
        for (std::size_t i = 0; i < all.Count(); ++i)
            if ((i % 3 == 2) == isMade) part.Add(all[i]);
        return part.ToJson();
    };
    return fmt::format(R"("began":{},"now":{},"beganMade":{},"nowMade":{},"text":{})", part(kept.began, false),
                       part(kept.now, false), part(kept.began, true), part(kept.now, true), kept.text);
}

// Another chapter has the same keys, and so may another text of this one.
std::string PlaceOf(const std::string& key) {
    const ChapterNum& chapter = GameLogic::m_CurrentChapter;
    return fmt::format("{} {} {}", chapter.chapterId, chapter.version, key);
}

Quelba::Guest& Book() {
    if (!guest || guest->HasLeft()) {  // with its runtime
        guest = std::make_shared<Quelba::Guest>(Runtime(), kStoryVariables);
        hasToldEnd = false;
        SharedTime::Renew();
    }
    return *guest;
}

// One that the book's scripts may change.
Quelba::ScriptValue NewVariables() {
    const Quelba::Guest::Turn turn(true);
    return Runtime().CreateMap();
}

// Null while no script has made it.
Quelba::HeapRef<Quelba::ScriptMap> Variables() { return Runtime().GetGlobal(kStoryVariables).Get<Quelba::ScriptMap>(); }

Quelba::HeapRef<Quelba::ScriptMap> VariablesToChange() {
    if (!Variables()) Runtime().SetGlobal(kStoryVariables, NewVariables());
    return Variables();
}

bool IsPlain(const Quelba::ScriptValue& value) { return !value.IsNull() && !value.IsScriptObject(); }

Quelba::ScriptValue Variable(const std::string& name) {
    const auto table = Variables();
    // Only an entry: a book may have given the table a parent.
    const Quelba::ScriptValue* const found = table ? table->FindText(*Quelba::ScriptText::Intern(name)) : nullptr;
    return found ? *found : Quelba::ScriptValue();
}

std::string JsonOf(const Quelba::ScriptValue& value, std::size_t most = kMostCompared) {
    std::string json;
    ScriptData::Write(value, json, most);
    return json;
}

// Empty for what is too much. Functions are no data.
Contents ContentsNow() {
    Contents contents;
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
            content.clear();
        }
    }
    return contents;
}

// Of the variables now, those that differ from these. What has been made of them is left out where room is short.
std::string ChangesSince(const Contents& before) {
    Contents now = ContentsNow();
    for (const auto& [name, _] : before) now.try_emplace(name, kNone);
    std::vector<std::pair<std::string, std::string>> changed;
    std::size_t room = kMostKept;
    // A list that grows and grows takes no room from the small ones.
    std::vector<std::pair<std::string, std::string>> bySize(now.begin(), now.end());
    std::ranges::stable_sort(bySize, {}, [](const auto& variable) { return variable.second.size(); });
    for (const auto& [name, content] : bySize) {
        const auto known = before.find(name);
        if (content == (known == before.end() ? kNone : known->second)) continue;
        const std::size_t size = name.size() + content.size() + kNone.size() + 3;  // with its commas
        if (content.empty() || size > room) {
            const std::string why =
                content.empty() ? "is too large, or contains itself"
                                : fmt::format("has no room: all that functions change may have {} bytes", kMostKept);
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
        const bool isMap = content.starts_with('{') && first != made.end() && first->second.starts_with('{');
        const std::string& beside = isMap && first->second.size() <= room ? first->second : kNone;
        if (&beside != &kNone) room -= beside.size();
        changes += fmt::format("{}{},{},{}", changes.empty() ? "" : ",", name, content, beside);
    }
    return '[' + changes + ']';
}

void LayOver(const core::Json& name, const core::Json& value) {
    const auto findClass = [](std::string_view type) { return Book().Read(*Quelba::ScriptText::Intern(type)); };
    const Quelba::ScriptValue key = ScriptData::Read(name, Runtime(), findClass);
    const Quelba::ScriptValue saved = ScriptData::Read(value, Runtime(), findClass);
    const auto table = VariablesToChange();
    const Quelba::ScriptValue* const made = table->Find(key);
    if (made && made->Get<Quelba::ScriptFunction>()) return;
    if (made) ScriptData::TakeFunctions(*made, saved);
    table->SetValue(key, saved);
}

void LayOver(const std::string& changes) {
    const Quelba::Guest::Turn turn(true);
    const core::Json values = core::Json::Parse(changes);
    for (std::size_t i = 0; i + 2 < values.Count(); i += 3) {
        try {
            const std::string& now = made.try_emplace(values[i].ToJson(), values[i + 2].ToJson()).first->second;
            const core::Json &left = values[i + 1], &first = values[i + 2];
            const bool isSame = kept.text == textNow;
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

// What a statement assigns is newer, also by a device whose app knows nothing of these changes.
void ForgetChange(const std::string& name) {
    const core::Json values = core::Json::Parse(kept.now), forgotten(name);
    core::Json others = core::Json::Array();
    for (std::size_t i = 0; i < values.Count(); ++i)
        if (values[i - i % 3] != forgotten) others.Add(values[i]);
    if (others.Count() == values.Count()) return;
    kept.now = others.ToJson();
    kept.told = kUnlike;  // a function may give it the same content again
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

std::string Assigned(const std::string& current, const std::string& sign, const std::string& operand) {
    const std::optional<double> left = core::TryParseDouble(current), right = core::TryParseDouble(operand);
    if (!left) return sign == "=" ? operand : "";
    if (!right) return "";
    return core::NumberText(sign == "+="   ? *left + *right
                            : sign == "-=" ? *left - *right
                            : sign == "*=" ? *left * *right
                            : sign == "/=" ? *left / *right
                                           : *right);
}

Quelba::ScriptValue CallStatement(const SCode& call) {
    const auto number = [&call](int index, double otherwise) {
        const bool given = index < std::ssize(call.param);
        return static_cast<float>(given ? core::ParseDouble(call.GetParam(index)) : otherwise);
    };
    if (call.name == kPlaySound) {
        ZelGameAudioLogic::PlaySound(call.GetParam(0), 1, number(1, 1), number(2, 0));
        return {};
    }
    if (call.name == kStopSound) {
        ZelGameAudioLogic::StopSound(call.GetParam(0));
        return {};
    }
    if (SharedTime::IsOver() || (!Book().MayRun() && std::exchange(hasToldEnd, true))) return {};
    // Scripts are signed, and chapters are not: whoever stands in the line can write one. So a chapter has what its
    // book's scripts have, and no more.
    const Quelba::ScriptValue function = Book().Read(*Quelba::ScriptText::Intern(call.name));
    if (function.IsNull()) return {};
    if (!function.Get<Quelba::ScriptFunction>()) throw std::runtime_error("a chapter calls only functions");
    ++ZelGameScriptLogic::changes;  // it may count, or roll dice, where nobody sees it
    std::vector<core::Any> arguments;
    for (const core::Json& each : call.param)
        arguments.push_back(each.IsNull() ? core::Any() : each.IsText() ? core::Any(each.ToText()) : each.ToInt());
    const SharedTime time;
    const Quelba::Guest::Turn turn(true);
    return function.call({}, arguments);
}

void Try(auto action) {
    try {
        action();
    } catch (const std::exception& error) {
        core::Log::Warning("The scripts of {} could not end in order: {}", GameLogic::currentBookId, error.what());
    }
}

void RunLastFunction() {
    if (const auto table = Variables()) table->Clear();
    const std::string last = "exitChapter";
    if (Book().Defines(last)) {
        SharedTime::Renew();
        ZelGameScriptLogic::ExecuteSCode(SCode(last + "()"));
    } else {
        Quelba::ScriptManager::instance->ExecuteFunc(last, "");
    }
}

}  // namespace

// --- Scripts

void ZelGameScriptLogic::Breathe() {
    if (guest) guest->BeginFrame();
}

void ZelGameScriptLogic::LoadFile(const std::string& name) {
    if (name.empty()) return;
    if (const auto script = ZelResourceManager::GetScriptFile(name)) RunForBook(script->text, name);
}

void ZelGameScriptLogic::RunForBook(const std::string& text, const std::string& name) {
    const std::string source = fmt::format("books/{}/{}", GameLogic::currentBookId, name);
    Quelba::Guest& book = Book();
    if (name == ChapterInfo::loadScriptCommon) textNow = core::Crc32(text);
    const SharedTime time;
    Quelba::ScriptManager::instance->ExecuteFor(book, text, source);
}

void ZelGameScriptLogic::SyncLocalScriptValue() {
    const auto table = VariablesToChange();
    auto* const saved = serverSV.Get<Quelba::ScriptMap>();
    if (!saved || saved == table.Get()) return;
    for (Quelba::ScriptMap::Walk walk(*saved); walk.Next();) table->SetValue(walk.Key(), walk.Value());
}

// --- The way into a chapter

void ZelGameScriptLogic::Enter(const std::string& ownScript, bool begins) {
    kept.countedAt.reset();
    const bool hasOwn = !ownScript.empty() && !GameLogic::onlyTextRead;
    if (!firstValues) {  // else they are as the chapter before has left them
        Runtime().SetGlobal(kStoryVariables, NewVariables());
        textNow = 0;
        if (!GameLogic::onlyTextRead) LoadFile(ChapterInfo::loadScriptCommon);
        made = firstValues.emplace(ContentsNow());
        const bool isAsBegun = hasOwn && !begins && !kept.began.empty();
        if (!isAsBegun) SyncLocalScriptValue();
        LayOver(isAsBegun ? kept.began : kept.now);
        if (isAsBegun && kept.text != textNow) kept.began = ChangesSince(*firstValues);
    }
    if (ownScript.empty()) kept.began.clear();
    if (!hasOwn) return;

    if (begins) kept.began = ChangesSince(*firstValues);
    const Contents before = ContentsNow();
    const auto assigned = AssignedVariables();
    LoadFile(ownScript);
    Watch(ChangesSince(before));
    if (!kept.began.empty()) Watch(kept.began);
    if (begins) {
        for (const auto& [name, value] : assigned) VariablesToChange()->SetValue(name, value);
    } else {
        SyncLocalScriptValue();
        LayOver(kept.now);
    }
}

void ZelGameScriptLogic::KeepChanged() {
    const bool isThere = firstValues && Variables() && guest && !guest->HasLeft();
    if (!isThere || kept.countedAt == changes) return;
    kept.countedAt = changes;
    Contents saved = *firstValues;
    if (auto* const assigned = serverSV.Get<Quelba::ScriptMap>())
        for (Quelba::ScriptMap::Walk walk(*assigned); walk.Next();) saved[JsonOf(walk.Key())] = JsonOf(walk.Value());
    kept.now = ChangesSince(saved);
    kept.text = textNow;
}

void ZelGameScriptLogic::TellChanged(const std::string& key, const core::Json& texts) {
    KeepChanged();
    if (kept.told.empty() && kept.began.empty() && kept.now == "[]") return;
    const std::string told = ToTell(), place = PlaceOf(key), said = texts.ToJson();
    const core::Json shown = said.size() < kMostKept ? texts : core::Json();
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
        for (std::size_t i = 0; i + 1 < told.Count(); i += 2)
            all.Add(told[i]).Add(told[i + 1]).Add(i / 2 < first.Count() ? first[i / 2] : core::Json());
        return all.ToJson();
    };
    kept.now = read("now");
    kept.began = changes["began"].IsNull() ? "" : read("began");
    kept.text = static_cast<std::uint32_t>(changes.GetLong("text"));
    kept.told = ToTell();
    kept.place = changes.GetText("place");
    kept.texts = changes["texts"];
}

core::Json ZelGameScriptLogic::TextsToldAt(const std::string& key) {
    return kept.place == PlaceOf(key) ? kept.texts : core::Json();
}

// A book may have filled the scripts' memory. Then whatever needs some fails until the book is gone, and its reader
// gets home all the same.
void ZelGameScriptLogic::Exit() {
    serverSV = {};
    kept = {};
    Try(&RunLastFunction);
    EndScripts();
}

void ZelGameScriptLogic::EndScripts() {
    firstValues.reset();
    const std::shared_ptr<Quelba::Guest> book = std::exchange(guest, nullptr);
    if (!book) return;
    Runtime().SetGlobal(kStoryVariables, {});
    book->Leave();
    Quelba::Heap::CollectCycles();
    Quelba::Heap::Trim();
    Try([] { Runtime().SetGlobal(kStoryVariables, NewVariables()); });
}

// --- Variables

std::string ZelGameScriptLogic::GetVariousValue(const std::string& paramName, bool ignoreCase) {
    Quelba::ScriptValue value;
    if (!ignoreCase) {
        value = Variable(paramName);
    } else if (const auto table = Variables()) {
        for (Quelba::ScriptMap::Walk walk(*table); !IsPlain(value) && walk.Next();)
            if (IsPlain(walk.Key()) && core::ToLower(TextOf(walk.Key())) == paramName) value = walk.Value();
    }
    return IsPlain(value) ? TextOf(value) : paramName;
}

std::map<std::string, std::string> ZelGameScriptLogic::Values() {
    std::map<std::string, std::string> values;
    const auto table = Variables();
    if (!table) return values;
    for (Quelba::ScriptMap::Walk walk(*table); walk.Next();)
        if (IsPlain(walk.Key()) && (walk.Value().IsNumber() || walk.Value().IsString()))
            values[TextOf(walk.Key())] = TextOf(walk.Value());
    return values;
}

std::string ZelGameScriptLogic::TextOf(const Quelba::ScriptValue& value) {
    return value.IsString() ? Quelba::Util::Shown(value.stringValue(), ChapterFile::kLongestText) : value.ToUtf8();
}

std::string ZelGameScriptLogic::GetDisplayName(const std::string& inputname) {
    std::string name = core::ToLower(inputname) == "name" ? ZelGameCharacterLogic::displayName : "";
    if (name.empty())
        if (const auto character = ZelGameCharacterLogic::GetCharacterDataByName(inputname, true))
            name = character->displayName;
    if (name.empty()) name = GetVariousValue(inputname);
    return Common::CommonFunc::IsUpper(inputname) ? core::ToUpper(name) : name;
}

void ZelGameScriptLogic::SetVarious(const std::string& varName, const std::string& varVal) {
    if (!serverSV.Get<Quelba::ScriptMap>()) serverSV = Runtime().CreateMap();
    const Quelba::ScriptValue name(varName), value(varVal);
    serverSV.SetValue(name, value);
    kept.countedAt.reset();
    ForgetChange(varName);
    if (const auto table = Variables()) table->SetValue(name, value);
}

void ZelGameScriptLogic::UpdateVarious(const std::string& varName, const std::string& varVal) {
    SetVarious(varName, varVal);
    GameLogic::SendUpdateVariousStr(varName, GameLogic::EVariourType::Common, varVal);
}

void ZelGameScriptLogic::UpdateDefaultVarious(const std::string& varName, const std::string& varValue) {
    SetVarious(varName, varValue);
    GameLogic::SendUpdateVariousStr(varName, GameLogic::EVariourType::Default, varValue);
}

// --- Statements

Quelba::ScriptValue ZelGameScriptLogic::ExecuteSCode(const SCode& statement) {
    try {
        if (statement.isFunc) return CallStatement(statement);
        if (statement.sign.empty()) return GetDisplayName(statement.name);
        ExecVarioutCode(statement);
    } catch (const std::exception& error) {
        core::Log::Warning("执行函数出错: {}/n错误源: {}{}", statement.name, error.what(),
                           ForWriters("the script failed in \"" + statement.name + "\""));
    }
    return {};
}

void ZelGameScriptLogic::ExecVarioutCode(const SCode& assignment) {
    const Quelba::ScriptValue variable = Variable(assignment.name);
    if (!variable.IsNumber() && !variable.IsString())
        return core::Log::Warning("Nothing is assigned{}",
                                  ForWriters("\"" + assignment.name + "\" must begin as a number or a text"));
    const std::string before = TextOf(variable), after = Assigned(before, assignment.sign, assignment.GetParam(0));
    if (after != before) ++changes;
    UpdateVarious(assignment.name, after);
}

bool ZelGameScriptLogic::ExecFirstCode(const SCode* precondition) {
    if (!precondition) return true;
    const Quelba::ScriptValue holds = ExecuteSCode(*precondition);
    if (!holds.IsNull() && !holds.IsTrue() && !holds.IsFalse()) {
        const std::string given = holds.IsString() ? "the text \"" + TextOf(holds) + '"'
                                  : IsPlain(holds) ? TextOf(holds)
                                                   : "a list, a map or a function";
        core::Log::Warning("A condition does not hold{}",
                           ForWriters('"' + precondition->name + "\" returned " + given + ", and only true counts"));
    }
    return holds.IsTrue();
}

void ZelGameScriptLogic::ExecCurrentNodeScript(ZelJDNode& node) { ExecCodeList(node.codeList); }

void ZelGameScriptLogic::ExecCodeList(const std::vector<std::shared_ptr<SCode>>& statements) {
    for (const SCodeRef& each : std::vector(statements))
        if (each) ExecuteSCode(*each);
}

CLASS_MEMBERS(ZelGameScriptLogic, core::Object, PROPERTY(instance), serverSV, Init, Exit, LoadFile,
              SyncLocalScriptValue, GetVariousValue, GetDisplayName, SetVarious, UpdateVarious, UpdateDefaultVarious,
              ExecuteSCode, ExecFirstCode, ExecVarioutCode, ExecCurrentNodeScript, ExecCodeList)
