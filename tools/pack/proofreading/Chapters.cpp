// Chapters: their nodes, the ways between them, and what these call, set and show.

#include <fmt/core.h>

#include <algorithm>
#include <optional>

#include "Chapters.h"
#include "Proofreading.h"
#include "Staging.h"
#include "core/CompositeFormat.h"
#include "core/Numbers.h"
#include "core/Utf.h"
#include "story/data/StoryNode.h"
#include "story/data/StoryWords.h"
#include "story/data/ZelConfig.h"

namespace pack {

using core::Json;

namespace {

// The line on which each object of the list "content" begins.
std::vector<int> LinesOfNodes(std::string_view text) {
    // Needs text that is valid JSON: the loop over a string looks for its closing quote without
    // asking where the text ends. ChapterReading parses the same text before it calls this.
    std::vector<int> lines;
    std::string_view member;  // of the document: the one that the walk is in
    int line = 1, depth = 0;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const char each = text[at];
        if (each == '"') {
            // Steps behind the opening quote. A backslash skips the character after it, so an
            // escaped quote does not end the string, and braces within strings do not count.
            const std::size_t begin = ++at;
            while (text[at] != '"') at += text[at] == '\\' ? 2 : 1;
            // A text that is a value of the document lands here as well, but the name of the next
            // member replaces it before that one's list opens.
            if (depth == 1) member = text.substr(begin, at - begin);
        } else if (each == '{' || each == '[') {
            // The depth is that before the brace: the document's own brace makes it 1 and the
            // bracket of "content" 2, so the next "{" begins a node. Objects within a node lie
            // deeper and are passed over.
            if (each == '{' && depth == 2 && member == "content") lines.push_back(line);
            ++depth;
        } else if (each == '}' || each == ']') {
            --depth;
        } else if (each == '\n') {
            ++line;
        }
    }
    return lines;
}

// One option or outfit as it can be bought: an option has the key of its node, an outfit that key,
// a slash and its own name, such as "k7/red".
struct Choice {
    std::string key;
    // Also true when the price is the name of a variable, since just an empty one and "0" count as
    // free.
    bool isPaid;
};
using Choices = std::multimap<std::string, Choice>;  // by what readers see

// Two choices may show the same, hence the multimap. An option is known by its text and picture
// together, an outfit by character, style and its own name.
Choices ChoicesIn(const Json& chapter) {
    Choices found;
    const auto add = [&found](const std::string& shown, const std::string& key, const std::string& price) {
        found.emplace(shown, Choice{key, !price.empty() && price != "0"});
    };
    for (const Json& node : chapter["content"].Items()) {
        const std::string key = node.GetText("k");
        if (const Json& option = node["bo"]; option.IsObject())
            add(option.GetText("m") + option.GetText("inagepath"), key, option.GetText("p"));
        const Json& given = node["cmd"]["p"];
        for (const Json& outfit : given["dressSelectValue"].Items())
            add(given.GetText("n") + given.GetText("style") + outfit.GetText("n"), key + "/" + outfit.GetText("n"),
                outfit.GetText("cost"));
    }
    return found;
}

// A reader has bought an option by the key of its node, and an outfit by that and its own name. With another key it
// costs them again, and what has the old one now costs them nothing. Returns, by the keys of today's paid choices,
// those that they have in the text that most readers know.
std::map<std::string, std::string> EarlierKeys(const Json& today, const std::string& known) {
    // Pairs choices in two rounds. The first takes out those that kept both what they show and
    // their key. Otherwise, when "Go" had the keys 5 and 6 and only 6 is left, the second round
    // would take 5 for the earlier key of 6. Without a known text there is nothing to compare, and
    // the result is empty.
    Choices now = ChoicesIn(today), before = ChoicesIn(known.empty() ? Json() : Json::Parse(known));
    for (auto each = now.begin(); each != now.end();) {
        const auto [first, last] = before.equal_range(each->first);
        const auto same =
            std::find_if(first, last, [&](const auto& old) { return old.second.key == each->second.key; });
        if (same != last) before.erase(same);
        each = same == last ? std::next(each) : now.erase(each);
    }
    std::map<std::string, std::string> earlier;
    // What is left has a new key or is new altogether. When "Go" had the key 9 and has 12 now, and
    // one of them is paid, the result has 9 under 12.
    for (const auto& [shown, choice] : now) {
        const auto was = before.lower_bound(shown);
        if (was == before.end() || was->first != shown) continue;
        // One paid side is enough, so an option that was free and costs something now is reported,
        // too.
        if (choice.isPaid || was->second.isPaid) earlier[choice.key] = was->second.key;
        // Each old choice serves once, so two of today's that show the same are paired with two
        // different old ones, as far as there are enough.
        before.erase(was);
    }
    return earlier;
}

// The story goes on elsewhere, or ends, and never takes their "ne".
constexpr std::string_view kLeaving[] = {ZelConfig::game_jumpKey, ZelConfig::game_complete,
                                         ZelConfig::game_bookReadEnd};

// Reads one chapter and collects its mistakes, for a single call of Read, which hands the list
// away. The keys of all nodes are gathered before any way is followed, since ways may lead
// forward. Most checks tell a mistake and go on, so that one reading finds as many as it can; a
// check stops early where the rest would make no sense.
class ChapterReading {
public:
    ChapterReading(const BookNames& book, const std::string& text, const Json& record, const Json& prices,
                   const std::string& known)
        : book(book),
          prices(prices),
          isTextAlone(record.GetInt("readType") == 1),
          chapters(record["chapters"]),
          chapter(Json::Parse(text)),
          earlierKeys(EarlierKeys(chapter, known)),
          ownScript(OwnScript(chapter)),
          lines(LinesOfNodes(text)),
          staging(book, chapter["download"], record["achievements"], tell, isVariable) {
        // Leaves out what is no object, just as LinesOfNodes does, so that lines[i] belongs to
        // nodes[i].
        for (const Json& each : chapter["content"].Items())
            if (each.IsObject()) nodes.push_back(each);
    }

    Proofreader::Mistakes Read() {
        // Its answer is not asked for: a chapter with a wrong member is still read to the end. The
        // line is 0 here, so these messages name none.
        Fits(chapter, FormOf("chapter"), "a chapter", tell);
        ReadInfo(chapter["info"]);
        staging.ReadDownload();
        for (std::size_t i = 0; i < nodes.size(); ++i) {
            // Set before each node, since everything told while it is read, also by staging, takes
            // its place from here.
            line = lines[i];
            ReadNode(nodes[i]);
        }
        return std::move(mistakes);
    }

private:
    template <class... T>
    void Tell(fmt::format_string<T...> format, T&&... values) {
        const std::string place = line > 0 ? fmt::format("line {}: ", line) : "";
        mistakes.push_back(place + fmt::format(format, std::forward<T>(values)...));
    }

    // --- What stands before the nodes

    void ReadInfo(const Json& info) {
        if (nodes.empty()) return Tell("it has no nodes: the list \"content\" is missing or empty");
        for (std::size_t i = 0; i < nodes.size(); ++i) {
            line = lines[i];
            const std::string key = nodes[i].GetText("k");
            // The first of several nodes with one key stays, and ways to that key are checked
            // against it. An empty key is entered as well, which does no harm as ways and "start"
            // are asked for emptiness first.
            const auto [first, isNew] = places.emplace(key, i);
            if (key.empty())
                Tell("the node has no key \"k\"");
            else if (!isNew)
                Tell("the key \"{}\" belongs to the node of line {} already", key, lines[first->second]);
        }
        // Back to the chapter as a whole, or the messages below would name the line of the last
        // node.
        line = 0;
        if (const std::string start = info.GetText("start"); start.empty() || !places.contains(start))
            Tell("\"start\" in \"info\" names the node \"{}\", and there is none", start);
        for (const Json& each : info["script"].Items()) {
            const std::string script = each.ToText();
            if (!StoryNames::IsLoaded(script, ownScript))
                Tell("\"{}\" is never loaded: a chapter has common and one more script", script);
        }
    }

    // --- Nodes

    void ReadNode(const Json& node) {
        const std::string kind = node.GetText("t");
        // The kind is also the name of the member with the content, so without a known one the
        // rest of the node cannot be read.
        if (!std::ranges::count(kStoryNodes, kind, &StoryNode::code))
            return Tell("\"t\" is \"{}\"; it may be n, cd, b, bo, cmd, l or cmt", kind);
        const int place = node.GetInt("li");
        if (place <= lastPlace) Tell("\"li\" must rise, and {} comes after {}", place, lastPlace);
        // Kept even after a mistake, so that one step back is told once: of 5, 3, 4 only the 3 is
        // named.
        lastPlace = place;
        const Json& content = node[kind];
        // A node of the kind "l" may lack its list; the statements in it are read below like those
        // of any other kind.
        if (kind != "l" && content.IsNull()) return Tell("the member \"{}\" with its content is missing", kind);
        // For the kind "bo" this gives " bo{bo}", that is the member and the name of its form. The
        // kinds "l" and "cmt" stand in the common part already.
        const std::string own = kind == "l" || kind == "cmt" ? "" : fmt::format(" {0}{{{0}}}", kind);
        const std::string form = "k li d t ne elne pre[statement] l[statement] delay:s font cmt{cmt}" + own;
        // A node of the wrong form is left here, so what follows can rely on the kinds of its
        // members.
        if (!Fits(node, form, "a node", tell)) return;

        ReadWays(node, kind);
        for (const Json& each : node["l"].Items()) ReadStatement(each);
        // A picture can stand for the text of an option, but not for that of the other kinds.
        const bool needsText = kind == "n" || kind == "cd" || (kind == "bo" && content.GetText("inagepath").empty());
        if (needsText && content.GetText("m").empty()) Tell("\"m\", its text, is missing");
        // The statements in "l" give the values for the braces, so their number decides which
        // places can be filled.
        if (kind != "cmd" && kind != "cmt") ReadBraces(content.GetText("m"), node["l"].Count());
        if (kind == "b") {
            ReadOptions(node, content["bo"]);
            ReadTimeLimit(content);
        }
        if (kind == "bo") ReadPrice(node.GetText("k"), content.GetText("p"));
        if (const std::string picture = content.GetText("inagepath"); kind == "bo" && !picture.empty())
            staging.ReadSprite(kOptionPictures, picture);
        if (kind == "cmd") {
            staging.ReadCommand(content);
            if (node["l"].Count() > 0)
                Tell("\"l\" never runs in a command: write a node of the kind \"l\" for it, before or behind this one");
        }
        // The key is built as in ChoicesIn, since ReadPrice looks it up among the earlier keys.
        for (const Json& each : content["p"]["dressSelectValue"].Items())
            ReadPrice(node.GetText("k") + "/" + each.GetText("n"), each.GetText("cost"));
        staging.ReadSpeaker(content["c"]);
        // Told only for a character whose looks are known; without an art.json nothing says that
        // there is a figure to see.
        if (const auto speaker = book.characters.find(content["c"].GetText("n"));
            speaker != book.characters.end() && !speaker->second.empty() && !content["c"].Find("f"))
            Tell("\"{}\" is not seen, since \"c\" names no face \"f\"", speaker->first);
    }

    // An option whose condition fails is not offered; any other node hands on to its "elne".
    void ReadWays(const Json& node, const std::string& kind) {
        const Json& command = node["cmd"];
        // Command and action joined by a dot, the form in which the constants of ZelConfig are
        // compared with it.
        const std::string name = command.GetText("m") + "." + command.GetText("a");
        // A choice goes on at its options, so its "ne" is left to ReadOptions, which knows whether
        // all of them can fail. Where the text stands alone, every node goes on at "ne", choices
        // and leaving commands included.
        if (isTextAlone || (kind != "b" && !std::ranges::count(kLeaving, name))) ReadWay(node, "ne", "");
        if (name == ZelConfig::game_jumpKey) ReadJump(command["p"]);
        if (name == ZelConfig::game_jumpChapter) ReadChapterJump(command["p"]);
        const Json& conditions = node["pre"];
        if (!conditions.IsArray() || conditions.Count() == 0) return;
        if (kind != "bo") ReadWay(node, "elne", " when its condition fails");
        // Only the first condition is read. It must be a call: one with "o", an assignment or a
        // mere variable gives no answer, and is told here instead of being read as a statement.
        const std::string condition = NameOf(conditions[0]);
        if (conditions[0].GetBool("o") || std::ranges::count(kAssignments, condition) || IsOnlyVariable(condition))
            Tell("the condition never holds: \"{}\" is no function. Let it call one that returns true", condition);
        else
            ReadStatement(conditions[0]);
        if (conditions.Count() > 1) Tell("only the first condition of \"pre\" counts");
    }
    // `when` ends the sentence of a message and may be empty. The end of the chapter needs no
    // node. A choice may name an option here without a message; from other nodes that is a
    // mistake.
    void ReadWay(const Json& node, const char* member, const char* when) {
        const std::string next = node.GetText(member);
        if (next.empty())
            Tell("\"{}\" is missing, so the chapter ends here{}. If it shall, write \"end\"", member, when);
        else if (next != kChapterEnd && !places.contains(next))
            Tell("\"{}\" leads to the node \"{}\", and there is none: the chapter ends here{}", member, next, when);
        else if (next != kChapterEnd && node.GetText("t") != "b")
            ReadTarget(member, next);
    }
    void ReadJump(const Json& given) {
        const std::string key = given.GetText("key");
        if (!given.IsObject()) return;  // which the command tells
        places.contains(key) ? ReadTarget("key", key) : Tell("it jumps to the node \"{}\", and there is none", key);
    }
    void ReadChapterJump(const Json& given) {
        const std::string file = core::ToLower(given.GetText("gameJumpChapterCi"));
        // The number is worked out once, when the lambda is made, and not for each chapter of the
        // record.
        const auto isMeant = [id = NumberOf(file)](const Json& each) {  // also by the name that its file had at first
            return each.GetLong("fileNumber") == id || each.GetLong("chapterId") == id;
        };
        if (given.IsObject() && std::ranges::none_of(chapters.Items(), isMeant))
            Tell("\"gameJumpChapterCi\" leads to the chapter \"{}\", and there is none", file);
    }
    // The key must be one of `places`, or at() throws; the callers have looked it up before.
    void ReadTarget(const char* member, const std::string& key) {
        if (nodes[places.at(key)].GetText("t") == "bo")
            Tell("\"{}\" leads to the option \"{}\", which the reader did not choose", member, key);
    }

    // Fills the text with as many empty values as there are statements and drops the result, since
    // just the failure matters. With two statements {0} and {1} can be filled, and {2} is told.
    void ReadBraces(const std::string& text, std::size_t values) {
        try {
            core::CompositeFormat(text, std::vector<core::FormatArgument>(values, std::string_view()));
        } catch (const core::CompositeFormatError& error) {
            Tell("the braces in its text cannot be filled: {}; write {{0}} for what the first statement in \"l\" gives",
                 error.what());
        }
    }

    void ReadOptions(const Json& choice, const Json& options) {
        if (options.Count() == 0) Tell("the choice has no options: \"bo\" lists their keys");
        // True as long as every option seen so far is missing or has a condition. A single option
        // without one is always offered, so the "ne" of the choice is then not needed. Without any
        // options it begins as false, because that mistake is told already.
        bool canBeEmpty = options.Count() > 0;
        for (const Json& each : options.Items()) {
            const auto found = places.find(each.ToText());
            canBeEmpty &= found == places.end() || nodes[found->second]["pre"].Count() > 0;
            if (found == places.end())
                Tell("there is no node \"{}\" for an option", each.ToText());
            else if (nodes[found->second].GetText("t") != "bo")
                Tell("the node \"{}\" is no option: its \"t\" must be \"bo\"", each.ToText());
        }
        // Here "ne" is the way out when no option is left to offer. For a text alone ReadWays has
        // checked it already.
        if (canBeEmpty && !isTextAlone) ReadWay(choice, "ne", " when the condition of every option fails");
    }

    void ReadTimeLimit(const Json& choice) {
        const std::string seconds = choice.GetText("dt"), place = choice.GetText("di");
        const std::size_t options = choice["bo"].Count();
        // An empty "dt" passes as no limit, and so does a variable, whose value is not known here.
        if (!seconds.empty() && !core::TryParseDouble(seconds) && !isVariable(seconds))
            Tell("\"{}\" is no time limit: \"dt\" may be a number of seconds, or a variable of the scripts", seconds);
        // Places count from 1: with three options "1" to "3" pass, while "0", "4" and "x" are
        // told. An empty "di" passes.
        if (const auto taken = core::TryParseInteger<std::size_t>(place);
            !place.empty() && (!taken || *taken < 1 || *taken > options))
            Tell("\"di\" is \"{}\", and no option has that place: it may be 1 to {}", place, options);
    }

    // It may also be the name of a variable. The server takes nothing but what book.json says.
    void ReadPrice(const std::string& choice, const std::string& price) {
        // An empty price is 0. What is no whole number leaves this without a value, and must then
        // be a variable.
        const std::optional<int> asked = price.empty() ? 0 : core::TryParseInteger<int>(price);
        if (!asked && !isVariable(price))
            Tell("\"{}\" is no price: it may be a number of diamonds, or a variable of the scripts", price);
        // Compared only when the chapter gives a number, as the value of a variable is not known
        // here. With "12" in the chapter and 10 in book.json this is told.
        if (const int listed = prices.GetInt(choice); asked && *asked != listed)
            Tell("\"{}\" costs {} diamonds here and {} in the \"prices\" of its entry in book.json, so nobody gets it",
                 choice, *asked, listed);
        // Holds the choices whose key changed since the text that most readers know, and were paid
        // then or are now.
        if (const auto earlier = earlierKeys.find(choice); earlier != earlierKeys.end())
            Tell(
                "\"{}\" had the key \"{}\", by which readers have chosen it: write that again, or it costs them "
                "once more, and what has that key now is free",
                choice, earlier->second);
    }

    // --- Statements

    static std::string NameOf(const Json& statement) { return statement.GetText(statement.Find("n") ? "n" : "fn"); }
    // Null when no script has the function. An own script is passed along, since the answer
    // depends on the chapter.
    const std::string* ScriptOf(const std::string& function) const { return book.story.ScriptOf(function, ownScript); }
    // A name that is both a variable and a function counts as a function here, so a condition may
    // call it.
    bool IsOnlyVariable(const std::string& name) const { return book.story.IsVariable(name) && !ScriptOf(name); }

    void ReadStatement(const Json& statement) {
        const std::string name = NameOf(statement);
        const Json& given = statement["p"];
        if (name.empty() || !given.IsArray()) return Tell("a statement needs a name \"n\" and a list \"p\"");
        // Signs come before the look at functions, because they are no names in any script and
        // need exactly two values.
        if (std::ranges::count(kAssignments, name)) {
            if (given.Count() != 2) return Tell("\"{}\" needs a variable and a value in \"p\"", name);
            return ReadAssignment(name, given[0].ToText(), given[1].ToText());
        }
        statement.GetBool("o") ? ReadShown(name) : ReadCall(name);
        // In addition to the check of the call, the first value is read as the name of a sound, in
        // the shape that staging expects.
        if (name == kPlaySound) staging.ReadSound(Json::Object({{"n", given[0].ToText()}}));
        for (const Json& each : given.Items())
            if (each.GetKind() != Json::Kind::Int && !each.IsText())
                Tell("{} does not reach \"{}\": write a whole number, or a text, \"{}\"", each.ToJson(), name,
                     each.ToText());
    }

    // With "o" the name is replaced by a value. Persons and "name" are settled first, as they need
    // no variable of the scripts.
    void ReadShown(const std::string& name) {
        if (staging.IsPerson(name) || core::ToLower(name) == "name") return;
        // A name that is also a variable passes, since its value can be shown.
        if (ScriptOf(name) && !book.story.IsVariable(name))
            return Tell("\"{}\" is a function, so the reader sees its name: leave \"o\" out", name);
        if (!isVariable(name)) Tell("the scripts have no variable \"{}\", so the reader sees its name", name);
        CheckBeginning(name);
    }

    // A function in a script that is not loaded gets its own message, and the next line then
    // leaves, so it is told once. The questions after that go from the most exact reason to the
    // general one.
    void ReadCall(const std::string& name) {
        const std::string* const script = ScriptOf(name);
        if (script && !StoryNames::IsLoaded(*script, ownScript))
            Tell("\"{}\" stands in the script \"{}\", which this chapter does not load: move it to common", name,
                 *script);
        if (script || name == kPlaySound || name == kStopSound || book.story.MayBeFunction(name, ownScript)) return;
        if (book.story.IsVariable(name))
            Tell("\"{}\" is a variable and no function: for its value, add \"o\": true", name);
        else if (book.story.own.contains(name))
            Tell("\"var\" keeps \"{}\" in its script, so no chapter can call it: leave \"var\" out", name);
        else
            Tell("the scripts have no function \"{}\"", name);
    }

    // Silent for a name that is no variable, so callers need not ask before.
    void CheckBeginning(const std::string& variable) {
        if (book.story.IsVariable(variable) && !book.story.HasFromBeginning(variable, ownScript))
            Tell("\"{}\" begins in a script that this chapter does not load: let it begin in common", variable);
    }

    void ReadAssignment(const std::string& sign, const std::string& variable, const std::string& value) {
        if (!isVariable(variable)) return Tell("the scripts have no variable \"{}\", so it gets no value", variable);
        const auto known = book.story.variables.find(variable);
        // The name may be a variable, but no first value is recorded for it, so nothing can be
        // said of its kind.
        if (known == book.story.variables.end()) return;
        CheckBeginning(variable);
        // The kind of the first value decides what an assignment can do, whatever was assigned in
        // between.
        const ScriptOperand::Kind first = known->second.kind;
        const std::string* const script = ScriptOf(value);
        const bool isNumber = first == ScriptOperand::Number, hasVariable = book.story.IsVariable(value);
        // The first case that fits is told and the others are skipped. For a variable that begins
        // as 0, the value "abc" leaves it empty and is told, while "5" passes. For one that begins
        // as the text "Ann", a sign other than "=" is told unless the scripts count with it; one
        // that begins as "5" passes.
        if (first == ScriptOperand::Boolean)
            Tell("\"{}\" keeps its value, since it begins as true or false: let it begin as {}", variable,
                 core::TryParseDouble(value) ? "0 or 1" : "a text");
        else if (first == ScriptOperand::Null || first == ScriptOperand::Map || first == ScriptOperand::Function)
            Tell("\"{}\" keeps its value, since it begins as neither a number nor a text: let it begin as 0 or \"\"",
                 variable);
        // A text may well be a word that is also a variable or one of the language's functions.
        else if (isNumber ? script || hasVariable : script && !script->empty() && !hasVariable)
            Tell("\"{}\" takes \"{}\" as it stands: it calls no function and reads no variable", sign, value);
        else if (isNumber && !core::TryParseDouble(value))
            Tell("\"{}\" begins as a number, so \"{}\" leaves it empty: let it begin as a text", variable, value);
        else if (sign != "=" && first == ScriptOperand::Text && !book.story.counted.contains(variable) &&
                 !known->second.isNameComputed && !core::TryParseDouble(known->second.name))
            Tell("\"{}\" only counts, and leaves \"{}\" empty, which begins as a text: write \"=\"", sign, variable);
    }

    // Only a reference, so the names must outlive the reading.
    const BookNames& book;
    // This and the next one hold `this`, so the object must stay where it was made. They stand
    // above `staging` because members are made in the order of their declaration, and it is given
    // both.
    const OnMistake tell = [this](const std::string& mistake) { Tell("{}", mistake); };
    const IsVariable isVariable = [this](const std::string& name) { return book.story.MayBeVariable(name, ownScript); };
    const Json prices;
    const bool isTextAlone;  // neither choices nor commands do anything there: all goes on at "ne"
    const Json chapters;
    // Must stand above the three members that follow, which are made from the parsed chapter or
    // need its text to be valid.
    const Json chapter;
    const std::map<std::string, std::string> earlierKeys;
    const std::string ownScript;  // beside common
    const std::vector<int> lines;
    const StagingReading staging;
    std::vector<Json> nodes;
    // Filled by ReadInfo, and complete before ReadNode looks up the first way.
    std::map<std::string, std::size_t> places;  // of the nodes, by key
    // The last place begins at -1, so that the first node may have 0.
    int line = 0, lastPlace = -1;
    Proofreader::Mistakes mistakes;
};

}  // namespace

Proofreader::Mistakes Proofreader::InChapter(const std::string& text, const Json& record, const Json& prices,
                                             const std::string& known) const {
    // A reading for each call, so no state passes from one chapter to the next. Errors of parsing
    // are not caught here and reach the caller.
    return ChapterReading(names, text, record, prices, known).Read();
}

}  // namespace pack
