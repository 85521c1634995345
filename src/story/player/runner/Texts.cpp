// The texts of lines and options, with the results of their statements in place.

#include <fmt/core.h>

#include <algorithm>

#include "core/CompositeFormat.h"
#include "core/Log.h"
#include "story/data/StoryWords.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/chapter/ChapterFile.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/player/ForWriters.h"
#include "story/player/ZelGameScriptLogic.h"
#include "story/player/runner/Runner.h"
#include "story/player/session/Journal.h"

namespace {

// The second colon is the full-width one.
constexpr std::pair<std::string_view, std::string_view> kEscapes[] = {{"<br>", "\n"}, {"\\:", ":"}, {"\\：", ":"}};

std::string Unescaped(std::string text) {
    for (const auto& [written, meant] : kEscapes)
        for (std::size_t at = 0; (at = text.find(written, at)) != text.npos; at += meant.size())
            text.replace(at, written.size(), meant);
    return text;
}

// All options of a choice are laid out at once. Of texts that nobody could read, hundreds take many seconds.
constexpr std::size_t kMostOfOptions = 100'000;  // bytes, together

std::string Shortened(std::string text, std::size_t most) {
    std::size_t end = std::min(text.size(), most);
    while (end < text.size() && (text[end] & 0xc0) == 0x80) --end;
    text.resize(end);
    text.shrink_to_fit();
    return text;
}

bool IsAssignment(const SCodeRef& statement) { return statement && !statement->isFunc && !statement->sign.empty(); }

bool IsSound(const SCodeRef& statement) {
    return statement && statement->isFunc && (statement->name == kPlaySound || statement->name == kStopSound);
}

// It may change what it says: a function may count, or throw dice.
bool IsChange(const SCodeRef& statement) {
    return IsAssignment(statement) || (statement && statement->isFunc && !IsSound(statement));
}

// Of the statements of a line, those that run when the story comes to it; when a reader comes back to it, and when what
// they read there is known; and when only its text is wanted.
enum class Runs { All, ButAssignments, Sounds, ButAssignmentsAndSounds };

bool RunsNow(const SCodeRef& statement, Runs which) {
    if (!statement || which == Runs::All) return statement != nullptr;
    if (which == Runs::Sounds) return IsSound(statement);
    return !IsAssignment(statement) && !(which == Runs::ButAssignmentsAndSounds && IsSound(statement));
}

std::string Composed(ZelJDNode& node, Runs which) {
    node.ParseJson();
    const std::string text = Unescaped(node.GetText());
    std::vector<std::string> results;
    std::size_t room = ChapterFile::kLongestText;  // for all of them
    for (const SCodeRef& statement : std::vector(node.codeList)) {
        const Quelba::ScriptValue result =
            RunsNow(statement, which) ? ZelGameScriptLogic::ExecuteSCode(*statement) : nullptr;
        if (!result.IsString() && !result.IsNull() && text.find(fmt::format("{{{}}}", results.size())) != text.npos)
            core::Log::Warning("The text of node {} lacks a value: \"{}\" returned no text, but {}", node.key,
                               statement->name,
                               result.IsScriptObject() ? "a list, a map or a function" : result.ToUtf8());
        results.push_back(result.IsString() && room ? Shortened(ZelGameScriptLogic::TextOf(result), room) : "");
        room -= results.back().size();
    }
    std::vector<core::FormatArgument> arguments;
    for (const std::string& each : results) arguments.emplace_back(std::string_view(each));
    try {
        return Shortened(core::CompositeFormat(text, arguments), ChapterFile::kLongestText);
    } catch (const core::CompositeFormatError& error) {
        core::Log::Warning("The braces in the text of node {} cannot be filled: {}", node.key, error.what());
        return text;
    }
}

// Beside the texts that are kept stands what the book's scripts were then: a mended one says something else. No node
// has this key.
constexpr const char* kScripts = "";
std::string ScriptsNow() { return ZelResourceManager::GetHash128String("book").value_or(""); }

// What the reader was shown at this node before they left, by key; null when it comes out the same by itself.
core::Json TextsSeenAt(const ZelJDNode& node) {
    if (!openBook.journal->HasShown(node.key)) return {};
    if (core::Json told = ZelGameScriptLogic::TextsToldAt(node.key); !told.IsNull()) return told;
    const core::Json& texts = openBook.journal->Place()->texts;
    const core::Json* const scripts = texts.Find(kScripts);
    return scripts && scripts->TextView() != ScriptsNow() ? core::Json() : texts;
}

void Compose(ZelJDNode& node, Runs which) {
    std::string text = Composed(node, which);
    openBook.chapter.texts[node.key] = std::move(text);
}

// The options whose conditions hold, or that the reader was offered before they left.
std::vector<ZelJDNodeRef> OpenOptions(ZelJDNode& choice, const core::Json& seen = {}) {
    std::vector<ZelJDNodeRef> options;
    for (const std::string& key : std::vector(choice.branchOptions())) {
        const ZelJDNodeRef option = ZelDataManager::GetJNodeByKey(key);
        if (!option) continue;
        const ReadAhead here(key);
        const bool isOpen =
            seen.IsNull() ? ZelGameScriptLogic::ExecFirstCode(option->preCode().get()) : bool(seen.Find(key));
        if (!isOpen) continue;
        option->ParseJson();
        option->parentKey = choice.key;
        options.push_back(option);
    }
    return options;
}

void Offer(ZelJDNode& choice, Runs which, const core::Json& seen) {
    openBook.chapter.offered = OpenOptions(choice, seen);
    openBook.chapter.offeredBy = choice.key;
    std::size_t room = kMostOfOptions;
    for (const ZelJDNodeRef& option : openBook.chapter.offered) {
        Compose(*option, which);
        std::string& text = openBook.chapter.texts[option->key];
        text = Shortened(std::move(text), room);
        room -= text.size();
    }
}

}  // namespace

// All of it happens before the node is saved as the reader's place, so that the two never part.
void runner::ComposeTexts(ZelJDNode& node) {
    const bool counts = !std::exchange(openBook.chapter.returning, false);
    const bool wasOffered =
        std::ranges::count(std::exchange(openBook.chapter.offered, {}), &node, &ZelJDNodeRef::get) > 0;
    openBook.chapter.offeredBy.clear();
    if (!wasOffered) node.parentKey.clear();
    if (node.type() < ZelType::Narrative || node.type() > ZelType::BrachOption || wasOffered) return;
    const bool isChoice = node.type() == ZelType::Branch;
    if (isChoice && GameLogic::onlyTextRead) return;
    const core::Json seen = counts ? core::Json() : TextsSeenAt(node);
    const auto compose = [&] {
        const Runs which = counts ? Runs::All : seen.IsNull() ? Runs::ButAssignments : Runs::Sounds;
        Compose(node, which);
        if (isChoice) Offer(node, which, seen);
    };
    counts ? compose() : AskWithoutTrace(compose);
    for (const auto& [key, text] : seen.Members()) openBook.chapter.texts[key] = text.ToText();
}

core::Json runner::TextsToKeep(ZelJDNode& node) {
    std::vector<ZelJDNodeRef> said = openBook.chapter.offered;
    said.push_back(node.shared_from_this());
    const auto changes = [](const ZelJDNodeRef& each) { return std::ranges::any_of(each->codeList, IsChange); };
    const auto isAsked = [](const std::string& option) {
        const ZelJDNodeRef each = ZelDataManager::GetJNodeByKey(option);
        return each && each->preCode();
    };
    const bool asks = node.type() == ZelType::Branch && std::ranges::any_of(node.branchOptions(), isAsked);
    if (!asks && std::ranges::none_of(said, changes)) return {};
    core::Json texts = core::Json::Object({{kScripts, ScriptsNow()}});
    for (const ZelJDNodeRef& each : said)
        if (openBook.chapter.texts.contains(each->key)) texts.Set(each->key, openBook.chapter.texts[each->key]);
    return texts;
}

std::string ZelGameJLogic::GetMessage(ZelJDNode& node) {
    // A line that the story is not showing, such as an earlier one of a chat, changes no variable and is not heard.
    if (!openBook.chapter.texts.contains(node.key)) Compose(node, Runs::ButAssignmentsAndSounds);
    return openBook.chapter.texts[node.key];
}

std::vector<ZelJDNodeRef> ZelGameJLogic::GetOptions(ZelJDNode& choice) {
    return choice.key == openBook.chapter.offeredBy ? openBook.chapter.offered : OpenOptions(choice);
}

std::string ZelGameJLogic::SpeakerOf(const ZelJDNode& node) {
    return node.character() ? node.character()->name.value_or("") : "";
}
