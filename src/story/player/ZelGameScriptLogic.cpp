/*
 * Runs a book's scripts and the statements written in its chapters, and keeps the variables that
 * both share. ExecuteSCode is the way in for a statement: it calls a function, looks up a name, or
 * computes an assignment that UpdateVarious stores and sends on. Variables live in a global map of
 * the script runtime, with set values also held in serverSV, from which SyncLocalScriptValue can
 * fill a new map. Book creates the guest on demand, and EndScripts lets it go, so references to it
 * must not be held across that call. SharedTime limits what scripts may use in one frame.
 */
#include "story/player/ZelGameScriptLogic.h"

#include <fmt/core.h>

#include <optional>

#include "app/helpers/CommonFunc.h"
#include "core/Digest.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "core/Utf.h"
#include "engine/Engine.h"
#include "hotfix/ScriptManager.h"
#include "script/Guest.h"
#include "script/Script.h"
#include "script/values/Convert.h"
#include "script/values/Function.h"
#include "script/values/Map.h"
#include "story/data/StoryWords.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/chapter/ChapterFile.h"
#include "story/data/chapter/ZelChapterData.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/player/ForWriters.h"
#include "story/player/GameLogic.h"
#include "story/player/ScriptChanges.h"
#include "story/player/characters/CharacterData.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/player/scene/ZelGameAudioLogic.h"

using namespace scripts;

namespace {

// The packer holds books against the words on the right.
static_assert(std::string_view(GameLogic::endKey) == kChapterEnd);
// Each pair is compared while compiling, so changing a word on one side alone stops the build.
static_assert(std::string_view(ChapterInfo::loadScriptCommon) == kCommonScript);
static_assert(std::string_view(ZelResourceManager::headIconName) == kHeadIcons);
static_assert(std::string_view(ZelResourceManager::imageSelectName) == kOptionPictures);
static_assert(std::string_view(ZelResourceManager::ATLASUISIGNICON) == kSignIcons);
static_assert(std::string_view(ZelResourceManager::ATLASUISIGNPICTURE) == kSignPictures);

// Held while the story runs a script or calls a function. All that it runs in one frame, as a chapter's scripts, the
// line of a node, its options and their conditions, shares the time of one call: what comes after an endless loop is
// left out, and the story goes on.
class SharedTime {
public:
    // A destructor's body runs before its members are destroyed, so limit can still tell how long
    // the call took.
    ~SharedTime() { taken += limit.Taken(); }
    static void Renew() { taken = 0; }
    static bool IsOver() { return Left() <= 0; }

private:
    // The first question in a new frame sets the account back to zero. If longestRun were 2
    // seconds and two calls had taken 0.5 and 0.3, a third in the same frame would get 1.2.
    static double Left() {
        const std::uint64_t now = engine::Engine::Get().time.frame;
        if (std::exchange(frame, now) != now) Renew();
        return Quelba::Guest::longestRun - taken;
    }

    static inline std::uint64_t frame = 0;
    static inline double taken = 0;  // seconds of that frame

    // Takes what is left at the moment of construction, so a SharedTime must be created right
    // before the work it measures.
    const Quelba::Script::GuestCall limit{Runtime(), Left()};
};

// Of the open book.
std::shared_ptr<Quelba::Guest>& guest = openBook.guest;
// Set by the first call made after the book may no longer run. That one still goes ahead; later
// ones return quietly.
bool& hasToldEnd = openBook.hasToldEnd;

}  // namespace

Quelba::Script& scripts::Runtime() { return *Quelba::ScriptManager::script; }

// A new guest starts with a full share of time and with its end untold. The reference is good only
// until EndScripts gives the guest up.
Quelba::Guest& scripts::Book() {
    if (!guest || guest->HasLeft()) {  // with its runtime
        guest = std::make_shared<Quelba::Guest>(Runtime(), kStoryVariables);
        hasToldEnd = false;
        SharedTime::Renew();
    }
    return *guest;
}

// Only makes the map; the caller has to put it into the global.
Quelba::ScriptValue scripts::NewVariables() {
    const Quelba::Guest::Turn turn(true);
    return Runtime().CreateMap();
}

// Null if the global holds no map, as between the two steps of EndScripts, so readers have to test
// the result.
Quelba::HeapRef<Quelba::ScriptMap> scripts::Variables() {
    return Runtime().GetGlobal(kStoryVariables).Get<Quelba::ScriptMap>();
}

// For writers: puts a new map in place if there is none. Creating one may fail when memory is
// full.
Quelba::HeapRef<Quelba::ScriptMap> scripts::VariablesToChange() {
    if (!Variables()) Runtime().SetGlobal(kStoryVariables, NewVariables());
    return Variables();
}

// Numbers, texts and truth values are plain. Null, lists, maps and functions are not, and are kept
// out of texts shown to the reader.
bool scripts::IsPlain(const Quelba::ScriptValue& value) { return !value.IsNull() && !value.IsScriptObject(); }

namespace {

Quelba::ScriptValue Variable(const std::string& name) {
    const auto table = Variables();
    // Only an entry: a book may have given the table a parent.
    const Quelba::ScriptValue* const found = table ? table->FindText(*Quelba::ScriptText::Intern(name)) : nullptr;
    return found ? *found : Quelba::ScriptValue();
}

// Works on texts and returns one. "5", "+=", "3" gives "8", and "red", "=", "blue" gives "blue".
// Arithmetic on a text that is no number gives an empty text, as does a number met by an operand
// that is none.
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
    // Parameters may be left out at the end: a sound given by name alone is played with 1 and 0
    // for the other two.
    const auto number = [&call](int index, double otherwise) {
        const bool given = index < std::ssize(call.param);
        return static_cast<float>(given ? core::ParseDouble(call.GetParam(index)) : otherwise);
    };
    // The two sound calls are answered before time, book and mode are looked at, so they work in
    // the text view too and need no script function.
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
    if (function.IsNull() && GameLogic::onlyTextRead) return {};  // there no scripts run
    if (function.IsNull()) throw std::runtime_error("there is no such function");
    if (!function.Get<Quelba::ScriptFunction>()) throw std::runtime_error("a chapter calls only functions");
    // Counted before the call, so that a function which fails halfway counts as well.
    ++ZelGameScriptLogic::changes;  // it may count, or roll dice, where nobody sees it
    std::vector<core::Any> arguments;
    // Null and text pass as they are, and everything else through ToInt.
    for (const core::Json& each : call.param)
        arguments.push_back(each.IsNull() ? core::Any() : each.IsText() ? core::Any(each.ToText()) : each.ToInt());
    // Created after the lookup, so only the call itself is charged to the frame.
    const SharedTime time;
    const Quelba::Guest::Turn turn(true);
    // The first value handed over is the function's own name if there are no arguments, and null
    // otherwise.
    return function.call(arguments.empty() ? Quelba::ScriptValue(call.name) : Quelba::ScriptValue(), arguments);
}

// For the steps of leaving a book: an error is logged and goes no further, so the steps after it
// still run.
void Try(auto action) {
    try {
        action();
    } catch (const std::exception& error) {
        core::Log::Warning("The scripts of {} could not end in order: {}", GameLogic::currentBookId, error.what());
    }
}

// The variables are emptied first, so exitChapter starts from an empty table. A book's own
// exitChapter takes precedence over the one that ScriptManager runs.
void RunLastFunction() {
    if (const auto table = Variables()) table->Clear();
    const std::string last = "exitChapter";
    if (Book().Defines(last)) {
        // Scripts may have used up this frame already. Without a new share CallStatement would
        // skip the farewell.
        SharedTime::Renew();
        ZelGameScriptLogic::ExecuteSCode(SCode(core::Json::Object({{"n", last}, {"p", core::Json::Array()}})));
    } else {
        Quelba::ScriptManager::instance->ExecuteFunc(last, "");
    }
}

}  // namespace

// --- Scripts

void ZelGameScriptLogic::Breathe() {
    // Tests guest instead of calling Book, which would create a guest just to begin its frame.
    if (guest) guest->BeginFrame();
}

// An empty name or a script that is not found loads nothing and raises no error.
void ZelGameScriptLogic::LoadFile(const std::string& name) {
    if (name.empty()) return;
    if (const auto script = ZelResourceManager::GetScriptFile(name)) RunForBook(script->text, name);
}

void ZelGameScriptLogic::RunForBook(const std::string& text, const std::string& name) {
    const std::string source = fmt::format("books/{}/{}", GameLogic::currentBookId, name);
    // Fetched before SharedTime is created, because making a new guest renews the time that
    // SharedTime reads.
    Quelba::Guest& book = Book();
    if (name == ChapterInfo::loadScriptCommon) openBook.commonNow = core::Crc32(text);
    const SharedTime time;
    Quelba::ScriptManager::instance->ExecuteFor(book, text, source);
}

// Saved values overwrite entries of the same name; entries that only the table has stay.
void ZelGameScriptLogic::SyncLocalScriptValue() {
    const auto table = VariablesToChange();
    auto* const saved = serverSV.Get<Quelba::ScriptMap>();
    // If both are the same map there is nothing to copy, and writing to it during the walk would
    // change what is being walked.
    if (!saved || saved == table.Get()) return;
    for (Quelba::ScriptMap::Walk walk(*saved); walk.Next();) table->SetValue(walk.Key(), walk.Value());
}

// A book may have filled the scripts' memory. Then whatever needs some fails until the book is gone, and its reader
// gets home all the same.
void ZelGameScriptLogic::Exit() {
    // Saved values go first and the guest last, since the farewell function still needs the book's
    // guest to run.
    serverSV = {};
    openBook.kept = {};
    Try(&RunLastFunction);
    EndScripts();
}

// The order matters: guest and global are let go before the collection, which could not free what
// they still hold. Without a guest only firstValues is reset, so a second call does no harm.
void ZelGameScriptLogic::EndScripts() {
    openBook.firstValues.reset();
    const std::shared_ptr<Quelba::Guest> book = std::exchange(guest, nullptr);
    if (!book) return;
    Runtime().SetGlobal(kStoryVariables, {});
    book->Leave();
    Quelba::Heap::CollectCycles();
    Quelba::Heap::Trim();
    // Needs memory and may fail. The global then stays empty until VariablesToChange makes a map.
    Try([] { Runtime().SetGlobal(kStoryVariables, NewVariables()); });
}

// --- Variables

std::string ZelGameScriptLogic::GetVariousValue(const std::string& paramName, bool ignoreCase) {
    Quelba::ScriptValue value;
    if (!ignoreCase) {
        value = Variable(paramName);
    } else if (const auto table = Variables()) {
        // Keys are lowered but paramName is not, so the caller has to pass it in lower case. The
        // walk ends at the first match with a plain value; a match that holds a list or a map is
        // passed over.
        for (Quelba::ScriptMap::Walk walk(*table); !IsPlain(value) && walk.Next();)
            if (IsPlain(walk.Key()) && core::ToLower(TextOf(walk.Key())) == paramName) value = walk.Value();
    }
    // An unknown name comes back unchanged, so a text with a misspelt variable shows the name
    // itself.
    return IsPlain(value) ? TextOf(value) : paramName;
}

// Script strings are cut to kLongestText, so a text grown huge in a script does not reach the
// screen or a log whole.
std::string ZelGameScriptLogic::TextOf(const Quelba::ScriptValue& value) {
    return value.IsString() ? Quelba::Util::Shown(value.stringValue(), ChapterFile::kLongestText) : value.ToUtf8();
}

// Looks in turn at the special word "name", the characters, and the variables, and ends with the
// input itself. The first that is not empty wins, so a character hides a variable of the same
// name.
std::string ZelGameScriptLogic::GetDisplayName(const std::string& inputname) {
    std::string name = core::ToLower(inputname) == "name" ? ZelGameCharacterLogic::displayName : "";
    if (name.empty())
        if (const auto character = ZelGameCharacterLogic::GetCharacterDataByName(inputname, true))
            name = character->displayName;
    if (name.empty()) name = GetVariousValue(inputname);
    // The writer's capitals carry over: with a displayName of "Fox", "NAME" gives "FOX" and "name"
    // gives "Fox".
    return Common::CommonFunc::IsUpper(inputname) ? core::ToUpper(name) : name;
}

// Writes to serverSV and to the live table, so that the value can be restored when the table is
// made anew. It is stored as text even if it is a number, which is why Assigned parses its
// operands.
void ZelGameScriptLogic::SetVarious(const std::string& varName, const std::string& varVal) {
    if (!serverSV.Get<Quelba::ScriptMap>()) serverSV = Runtime().CreateMap();
    const Quelba::ScriptValue name(varName), value(varVal);
    serverSV.SetValue(name, value);
    openBook.kept.countedAt.reset();
    ForgetChange(varName);
    if (const auto table = Variables()) table->SetValue(name, value);
}

void ZelGameScriptLogic::UpdateVarious(const std::string& varName, const std::string& varVal) {
    // Stored here before it is sent, so scripts see the new value without waiting for the server.
    // UpdateDefaultVarious differs only in the kind it sends.
    SetVarious(varName, varVal);
    GameLogic::SendUpdateVariousStr(varName, GameLogic::EVariourType::Common, varVal);
}

void ZelGameScriptLogic::UpdateDefaultVarious(const std::string& varName, const std::string& varValue) {
    SetVarious(varName, varValue);
    GameLogic::SendUpdateVariousStr(varName, GameLogic::EVariourType::Default, varValue);
}

// --- Statements

Quelba::ScriptValue ZelGameScriptLogic::ExecuteSCode(const SCode& statement) {
    // An error ends this one statement, which then yields null, and the statements after it still
    // run. An assignment yields null as well, so it cannot serve as a condition that holds.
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
    // Only a different text counts as a change, but the value is sent either way. A score of "5"
    // with "+=" 2 becomes "7" and counts; with "=" 5 it does not.
    if (after != before) ++changes;
    UpdateVarious(assignment.name, after);
}

// No condition at all holds. Null, the result of a failed or skipped call, does not hold and gets
// no warning here; other values that are neither true nor false get one, so a bare name, which
// yields text, is reported.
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
    // Walks a copy, since a statement may change the list it came from. The shared pointers in the
    // copy keep each statement alive while it runs.
    for (const SCodeRef& each : std::vector(statements))
        if (each) ExecuteSCode(*each);
}

CLASS_MEMBERS(ZelGameScriptLogic, core::Object, PROPERTY(instance), ALIAS(serverSV), Init, Exit, LoadFile,
              SyncLocalScriptValue, GetVariousValue, GetDisplayName, SetVarious, UpdateVarious, UpdateDefaultVarious,
              ExecuteSCode, ExecFirstCode, ExecVarioutCode, ExecCurrentNodeScript, ExecCodeList)
