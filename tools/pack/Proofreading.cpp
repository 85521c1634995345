/*
 * Finds the mistakes in a book (its record, definition, figures, scripts and chapters) and tells
 * each as a line of text. The constructor of Proofreader first gathers what the book has: names of
 * files, looks of characters, and the functions and variables of the scripts. The methods whose
 * names begin with In then compare one part of the book with that and return a list, empty when
 * nothing was found. Scripts are compiled for their errors and also read as a flat list of tokens,
 * in which the Find functions look around each name. A chapter gets a ChapterReading of its own,
 * which indexes the nodes by key before it follows the ways between them. All work with the script
 * language goes through one mutex.
 */
#include "Proofreading.h"

#include <fmt/core.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <cctype>
#include <mutex>
#include <optional>
#include <utility>

#include "Forms.h"
#include "Publishing.h"
#include "core/Colors.h"
#include "core/CompositeFormat.h"
#include "core/Files.h"
#include "core/Numbers.h"
#include "core/Type.h"
#include "core/Utf.h"
#include "script/Guest.h"
#include "script/Script.h"
#include "script/Serializer.h"
#include "script/compiler/ScriptLexer.h"
#include "script/values/Function.h"
#include "script/values/Map.h"
#include "script/values/Type.h"
#include "story/data/StoryNode.h"
#include "story/data/ZelConfig.h"

namespace pack {

using core::Json;
using Quelba::TokenType;

namespace {

constexpr std::string_view kEnd = "end";
constexpr std::string_view kCommon = "common";  // the script that every chapter loads
constexpr std::string_view kVariables = "tab";
constexpr const char* kComputed = "[";  // stands among a script's variables for those whose names are computed
// Chapters may call these though no script defines them, so ReadStatement lets them pass by name.
constexpr std::string_view kBuiltInFunctions[] = {"soundPlay", "soundStop"};
constexpr std::string_view kPhones[] = {"Tel", "Video", "Sms", "Twitter"};
constexpr std::string_view kWeathers[] = {"rain", "snow", "sunlight", "nightSky", "whiteCloud", "lightning", "null"};
constexpr std::string_view kLooks[] = {"Normal", "Happy", "Sad", "Ago", "Black"};

// One text instead of an array, since it serves both the search in IsOneOf and the message that
// lists what is allowed.
constexpr std::string_view kFileKinds = "background character effect atlas ui audio scriptableobject profab";

// What a message of the compiler leaves open, or says in Chinese only. The first that fits counts.
constexpr std::pair<std::string_view, std::string_view> kInEnglish[] = {
    {"Identifier(and)", "and is written &&"},
    {"Identifier(or)", "or is written ||"},
    {"does nothing", ""},
    {"Unexpected character [\n]", "a quotation mark is missing at the end of this line"},
    {"End of source reached", "a quotation mark or the end of a comment is missing"},
    {"Token:Finished", "the script ends too early: most likely a } is missing"},
    {"不支持的语法", "no statement can begin so"},
    {"不支持 [", "-, ~ or ! cannot stand before this value"},
    {"Object起始关键字错误", "a value is missing before this"},
    {"Map开始关键字", "a name must stand here, as in { brave = 0 }"},
    {"Map变量赋值符号", "= is missing behind this name"},
    {"当前代码块不支持", "this may only stand in a loop or a switch"},
    {"Class 开始关键字", "a name or a function must stand here"},
};

// The blanks around both sides make whole words match: "object" is not found, though
// "scriptableobject" ends with it. An empty name becomes two blanks, which the list never has in a
// row, so it is not found either.
bool IsOneOf(std::string_view names, std::string_view name) {
    return fmt::format(" {} ", names).find(fmt::format(" {} ", name)) != std::string::npos;
}

// Names go without their extension, as chapters and info.json write them. Two files that differ
// only in the extension become one name.
std::set<std::string> NamesIn(const fs::path& book, const fs::path& folder) {
    std::set<std::string> names;
    for (const fs::path& each : InsideBook(book, folder)) names.insert(each.stem());
    return names;
}

// A file that is no JSON is a fault of its own.
Json ReadJson(const fs::path& file) {
    // The empty value lets the callers walk on through members and lists that are not there, so
    // one broken file does not end the gathering of all the others.
    try {
        return Json::Parse(ReadText(file));
    } catch (const std::runtime_error&) {
        return {};
    }
}

// A script that is no UTF-8 is a fault of its own, and still has its names.
std::string ReadScript(const fs::path& file) {
    // The second read takes the bytes as they are, and a file that cannot be read at all counts as
    // an empty script.
    try {
        return ReadText(file);
    } catch (const std::runtime_error&) {
        return core::Files::Read(file).value_or("");
    }
}

// Splits a text into words without regard to the grammar, so words in comments and in quotation
// marks count too. For tab.brave = 1 it adds "tab", "brave", "1" and also the empty word, which
// comes from two separators in a row. IsKnown uses this wide net to stay silent when in doubt.
void AddWords(std::set<std::string>& words, std::string_view text) {
    std::string word;
    for (const unsigned char each : text) {
        // Bytes from 0x80 on belong to letters beyond ASCII in UTF-8, and must stay together or
        // such a name would fall to pieces. The loop variable is unsigned because std::isalnum may
        // not be given a negative value.
        if (std::isalnum(each) || each == '_' || each >= 0x80)
            word += static_cast<char>(each);
        else
            words.insert(std::exchange(word, {}));
    }
    words.insert(word);
}

// The name stays empty for every other token, and the searches use that to tell names from signs
// and values.
struct Word {
    TokenType type = TokenType::None;
    int line = 0, depth = 0;  // in how many braces it stands
    std::string name = {};    // of an identifier, and of a member that is written as a text: { "brave": 0 }
};

// The tokens of a script, between some that are none, so that a look around needs no care. One that cannot be read is a
// fault of its own.
std::vector<Word> WordsOf(std::string_view text) {
    // One blank word stands in front and three are added behind. Loops that run from 1 while i + 3
    // < size may therefore look at [i - 1] up to [i + 3] without a check. Whoever looks further
    // must stop at a blank, whose type is None.
    std::vector<Word> words(1);
    try {
        Quelba::ScriptLexer lexer(text, "");
        int depth = 0;
        for (const Quelba::Token& each : lexer.GetTokens()) {
            const TokenType before = words.back().type;
            // A text is a member only between { or , and a colon. In x ? "a" : "b" the text
            // follows a question mark, so it is none. Looking at the next token needs the tokens
            // to lie side by side, with one more behind each text.
            const bool isMember = each.type == TokenType::String && (&each)[1].type == TokenType::Colon &&
                                  (before == TokenType::LeftBrace || before == TokenType::Comma);
            // The depth changes before the word is stored, so { already has the inner depth and }
            // the outer one. In tab = { brave = 0 } the depths are 0 for tab, 1 for { and brave,
            // and 0 for }.
            depth += each.type == TokenType::LeftBrace ? 1 : each.type == TokenType::RightBrace ? -1 : 0;
            words.push_back({each.type, each.sourceLine, depth});
            if (each.type == TokenType::Identifier || isMember) words.back().name = lexer.Symbols().Text(each.symbol);
        }
    } catch (const Quelba::ScriptError&) {
    }
    // This comes after the catch, so the blanks are there even when the lexer gave up and only
    // part of the words, or none, was gathered.
    words.resize(words.size() + 3);
    return words;
}

// Calls use(word) for each name in a script that is not a member of something.
void ForEachName(const std::vector<Word>& words, auto use) {
    // Hands out a pointer into the list, so that use() may look from word[-1] to word[3]. In
    // tab.brave only tab is given, since brave stands behind a period.
    for (std::size_t i = 1; i + 3 < words.size(); ++i)
        if (!words[i].name.empty() && words[i - 1].type != TokenType::Period) use(&words[i]);
}

// It is not recursive. ErrorIn takes it by itself, so nobody may call ErrorIn while holding it;
// KnownGlobals does not take it, so its callers must.
std::mutex language;  // books are packed side by side, and the language has one table of names

// What scripts find among the globals.
struct Globals {
    // The transparent comparison of these sets lets them be searched with a string_view, without
    // making a string each time.
    std::set<std::string, std::less<>> functions;            // that books and chapters may call
    std::set<std::string, std::less<>> ofApp{"GameObject"};  // its own scripts' alone; the language lacks this one
    std::set<std::string, std::less<>> classes;
    std::map<std::string, std::set<std::string>, std::less<>> libraries;  // with what books find in each
};

// Made once, at the first call, by starting the language and sorting its globals. The caller must
// hold the mutex `language`, as that start uses the shared table of names. A global that is
// offered but is neither function, class nor map lands in no set. A library in which books find
// nothing gets no entry, so calls into it are not judged.
const Globals& KnownGlobals() {
    static const Globals globals = [] {
        Globals found;
        Quelba::Script script;
        for (const Quelba::TextRef& name : script.Global->GetKeys()) {
            const Quelba::ScriptValue value = script.Global->GetValue(*name);
            if (!script.Global->IsOffered(*name))
                found.ofApp.insert(name->ToUtf8());
            else if (value.Get<Quelba::ScriptFunction>())
                found.functions.insert(name->ToUtf8());
            else if (value.Get<Quelba::ScriptType>())
                found.classes.insert(name->ToUtf8());
            else if (auto* const library = value.Get<Quelba::ScriptMap>())
                for (Quelba::ScriptMap::Walk walk(*library); walk.Next();)
                    if (!Quelba::Guest::Own(walk.Value()).IsNull())
                        found.libraries[name->ToUtf8()].insert(walk.Key().ToUtf8());
        }
        return found;
    }();
    return globals;
}

// What fails when a book's script runs, and would be nobody's mistake in one of the app's.
void FindWhatIsTheApps(std::string_view text, const std::vector<Word>& words, std::vector<std::string>& found) {
    // The script is compiled a second time here, for its list of global uses. It must have
    // compiled before, as InScript makes sure, because an error is not caught here.
    const std::lock_guard guard(language);
    const Quelba::SerializeData script = Quelba::Serializer::Serialize("", text);
    const std::vector<Quelba::SerializeData::GlobalUse> uses = script.GlobalUses();
    // A global that the script sets anywhere counts as its own, even on lines before that, so it
    // is neither refused nor looked up. The views point into `uses`, which must stay unchanged as
    // long as they are in use.
    std::set<std::string_view> own;
    for (const auto& each : uses)
        if (each.isSet) own.insert(each.name);
    // Pairs of line and name in a set: a name used three times on one line is told once, and the
    // messages come in the order of the lines.
    std::set<std::pair<int, std::string>> refused, read;
    for (const auto& each : uses) {
        if (own.contains(each.name)) continue;
        (KnownGlobals().ofApp.contains(each.name) ? refused : read).emplace(each.line, each.name);
    }
    std::set<std::string> given;  // members that it sets itself
    ForEachName(words, [&](const Word* word) {
        // The compiler knows which names are globals, and the words know what follows them, so
        // both are joined by line and name. A local variable that shares the name of a library is
        // left alone this way, unless the global is read on that same line.
        if (word[1].type != TokenType::Period || !read.contains({word->line, word->name})) return;
        const std::string member = word->name + "." + word[2].name;
        const auto library = KnownGlobals().libraries.find(word->name);
        // Members are noted in the order of the text. If a script writes lib.roll = ... and calls
        // lib.roll() further down, the call is not told, even if the library has no roll for
        // books.
        if (word[3].type == TokenType::Assign) {
            given.insert(member);
            if (KnownGlobals().classes.contains(word->name))
                found.push_back(
                    fmt::format("line {}: a book cannot change the class \"{}\", so the script fails here: "
                                "write a function of your own, which takes the value",
                                word->line, word->name));
        } else if (library != KnownGlobals().libraries.end() && word[3].type == TokenType::LeftPar &&
                   !library->second.contains(word[2].name) && !given.contains(member)) {
            found.push_back(fmt::format("line {}: books have no \"{}\", so the script fails here", word->line, member));
        }
    });
    for (const auto& [line, name] : refused)
        found.push_back(fmt::format("line {}: \"{}\" is the app's own, so the script fails here", line, name));
}

// A script's own `tab` is not that of the story.
void FindOwnVariables(const std::vector<Word>& words, std::vector<std::string>& found) {
    ForEachName(words, [&](const Word* word) {
        // Only depth 0 matters: a "var tab" within the braces of a function is a local variable
        // and hides nothing from the story.
        if (word[-1].type == TokenType::Var && word->depth == 0 && word->name == kVariables)
            found.push_back(fmt::format(
                "line {}: \"var\" keeps this \"tab\" from the story: leave it out, and write tab =", word->line));
    });
}

// if (tab.brave = 1). What a call gives may be kept on purpose, and so may what ends a loop: while (each = each.next)
void FindConditionsThatSet(const std::vector<Word>& words, std::vector<std::string>& found) {
    // Numbers are not among these, so a member such as list[0] stops the walk at 0, where no =
    // stands, and the condition is passed over in silence.
    constexpr TokenType kInMembers[] = {TokenType::Identifier, TokenType::Period, TokenType::LeftBracket,
                                        TokenType::String, TokenType::RightBracket};
    // Gives the first place behind a name with its members. The blanks at the end of the list are
    // of none of these types, so the walk cannot leave it.
    const auto behindMember = [&](std::size_t at) {
        while (std::ranges::count(kInMembers, words[at].type)) ++at;
        return at;
    };
    for (std::size_t i = 1; i + 3 < words.size(); ++i) {
        const TokenType start = words[i].type;
        if (start != TokenType::If && start != TokenType::ElseIf && start != TokenType::While) continue;
        // The word at i + 1 is the opening parenthesis, so the condition begins at i + 2. In if
        // (tab.brave = 1) the walk passes tab, the period and brave, and stops at the = sign. Only
        // an assignment that begins the condition is seen.
        const std::size_t sign = behindMember(i + 2);
        // The walk goes on behind the sign: in if (x = roll()) it passes roll and meets a
        // parenthesis, so the value comes from a call and is accepted.
        if (words[sign].type != TokenType::Assign || words[behindMember(sign + 1)].type == TokenType::LeftPar) continue;
        // A loop is told only if the value does not begin with a name: while (x = 1) is told, and
        // while (each = each.next) is not.
        if (start != TokenType::While || words[sign + 1].type != TokenType::Identifier)
            found.push_back(fmt::format("line {}: \"=\" sets, \"==\" compares", words[sign].line));
    }
}

// True for a function written with its name at the outermost level. The word must come from a list
// of WordsOf, because its neighbours are looked at.
bool IsFunctionOfStory(const Word* word) {
    return word->depth == 0 && word[-1].type == TokenType::Function && word[1].type == TokenType::LeftPar;
}

// Variables in the table, and functions. `functions` are those of the script that is loaded before, with their lines.
void FindNamesGivenTwice(const std::vector<Word>& words, const std::map<std::string, int>& functions,
                         std::vector<std::string>& found) {
    // The key's first half is true for functions and false for variables, so a variable and a
    // function of the same name do not clash. The value is the place where the name stood last.
    std::map<std::pair<bool, std::string>, std::string> places;
    for (const auto& [name, line] : functions) places[{true, name}] = fmt::format("line {} of common", line);
    bool isInTable = false;
    ForEachName(words, [&](const Word* word) {
        const TokenType next = word[1].type;
        // A name at depth 0 decides whether what follows is the table. tab = { opens it, and the
        // next name at depth 0 closes it, so the names in the body of a later function are not
        // taken for variables.
        if (word->depth == 0)
            isInTable = word->name == kVariables && next == TokenType::Assign && word[2].type == TokenType::LeftBrace;
        // The question mark rules out the middle of a choice: in { a = b ? c : d } a colon follows
        // c, yet c is no member.
        const bool isVariable = isInTable && word->depth == 1 && word[-1].type != TokenType::QuestionMark &&
                                (next == TokenType::Assign || next == TokenType::Colon);
        if (!isVariable && !IsFunctionOfStory(word)) return;
        std::string& place = places[{!isVariable, word->name}];
        if (!place.empty())
            found.push_back(fmt::format("line {}: \"{}\" stands in {} already, and this one replaces it", word->line,
                                        word->name, place));
        place = fmt::format("line {}", word->line);
    });
}

// Where a script makes the table of the story's variables; 0: it does not.
int LineOfNewVariables(const std::vector<Word>& words) {
    int line = 0;
    ForEachName(words, [&](const Word* word) {
        const bool isNew = word[1].type == TokenType::Assign && word[2].type == TokenType::LeftBrace;
        // With several such lines the last one is given. A member assignment such as tab.brave = 0
        // adds to the table and does not count.
        if (isNew && word[-1].type != TokenType::Var && word->depth == 0 && word->name == kVariables) line = word->line;
    });
    return line;
}

// Whether a script gives a variable whose name is computed: tab["stock_" + ware] = 4
bool ComputesNames(const std::vector<Word>& words) {
    bool computes = false;
    ForEachName(words, [&](const Word* word) {
        // tab["brave"] is a plain name in brackets, which is no computed one. Its four words fit
        // exactly into the space that may be looked at from tab.
        const bool isWritten = word[2].type == TokenType::String && word[3].type == TokenType::RightBracket;
        if (word->name != kVariables || word[1].type != TokenType::LeftBracket || isWritten) return;
        int open = 0;
        // Walks to the bracket that closes the first one, through nested ones: in tab[list[0]] = 4
        // the count goes 1, 2, 1, 0. Only an = right behind it makes this a variable that is
        // given; reading tab[x] does not. The pointer is a copy, so the walk of ForEachName is not
        // disturbed.
        do {
            ++word;
            open += word->type == TokenType::LeftBracket ? 1 : word->type == TokenType::RightBracket ? -1 : 0;
        } while (open > 0 && word->type != TokenType::Finished);
        computes |= open == 0 && word[1].type == TokenType::Assign;
    });
    return computes;
}

// The script that a chapter loads beside common; empty: none.
std::string OwnScript(const Json& info) {
    // The first name other than common counts. Further ones are never loaded, which ReadInfo
    // tells.
    for (const Json& each : info["script"].Items())
        if (each.ToText() != kCommon) return each.ToText();
    return "";
}

// The line on which each object of the list "content" begins.
std::vector<int> LinesOfNodes(std::string_view text) {
    // The text must have been parsed as JSON before, since a quotation mark that is never closed
    // would lead the inner loop past the end.
    std::vector<int> lines;
    std::string_view member;  // of the document: the one that the walk is in
    int line = 1, depth = 0;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const char each = text[at];
        if (each == '"') {
            // Texts are skipped whole, so that brackets in them do not count. A backslash takes
            // the next character with it, so \" does not end the text.
            const std::size_t begin = ++at;
            while (text[at] != '"') at += text[at] == '\\' ? 2 : 1;
            // A value at this depth is noted as well, but the key of the next member replaces it
            // before any bracket can open, so only keys matter.
            if (depth == 1) member = text.substr(begin, at - begin);
        } else if (each == '{' || each == '[') {
            // The document's own { makes the depth 1 and the [ of the list makes it 2, so a { met
            // at depth 2 begins a node. Objects within the node stand deeper and are not counted.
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

}  // namespace

// The order of the steps matters. The looks must be known before the outfits of the chapters are
// added to them, and all scripts must be learned before the chapters are searched, since Begins
// relies on what Learn has gathered. Broken files only add less here; they do not stop the work.
Proofreader::Proofreader(const fs::path& book, const Json& definition, const std::string& gameCommon)
    : backgrounds(NamesIn(book, book / "backgrounds")),
      sounds(NamesIn(book, book / "audio")),
      scripts(NamesIn(book, book / "scripts")) {
    // The names of atlases are kept in small letters, so ReadSprite must ask for them in small
    // letters too. Figures keep their spelling.
    for (const fs::path& each : InsideBook(book, book / "atlases"))
        atlases[core::ToLower(each.filename().native())] = NamesIn(book, each);
    for (const fs::path& each : InsideBook(book, book / "characters")) figures[each.filename()] = NamesIn(book, each);
    for (const Json& each : definition["characters"].Items()) {
        // The entry is made before the figure is looked for. A character without a figure or
        // art.json is therefore known, but has no looks, and LackOf then finds nothing to say.
        auto& looks = characters[each.GetText("name")];
        const auto figure = figures.find(each.GetText("path"));
        if (figure == figures.end() || !figure->second.contains("art")) continue;
        const Json art = ReadJson(book / "characters" / figure->first / "art.json");
        // The faces of all bodies go into one set, so a face counts as known if any body of the
        // figure has it. The keys "body" and "face" and the names of the collections are in small
        // letters, as LackOf looks them up.
        for (const Json& body : art["bodies"].Items()) {
            looks["body"].insert(body["body"].GetText("name"));
            for (const Json& face : body["faces"].Items()) looks["face"].insert(face.GetText("name"));
        }
        for (const Json& collection : art["partCollections"].Items())
            for (const Json& part : collection["parts"].Items())
                looks[core::ToLower(collection.GetText("name"))].insert(part.GetText("name"));
    }
    {
        // The block ends the lock before Learn is called, which takes the same mutex through
        // ErrorIn and would otherwise wait for itself.
        const std::lock_guard guard(language);
        functions[""].insert(KnownGlobals().functions.begin(), KnownGlobals().functions.end());
    }
    // The empty name stands for what every chapter has: the functions of the language and the
    // publisher's script. IsLoaded and Begins accept it for each chapter.
    Learn("", gameCommon);
    for (const fs::path& each : InsideBook(book, book / "scripts")) Learn(each.stem(), ReadScript(each));
    // What the reader names, and the outfits that they choose.
    for (const fs::path& each : InsideBook(book, book / "chapters")) {
        const Json chapter = ReadJson(each);
        const std::string script = OwnScript(chapter["info"]);
        // Notes the variables that some chapter assigns, if they begin in a script which that
        // chapter loads. CheckBeginning is silent about these in all chapters.
        for (const Json& node : chapter["content"].Items()) {
            for (const Json& statement : node["l"].Items())
                if (const std::string variable = statement["p"][0].ToText();
                    Begins(variable, script) && std::ranges::count(kAssignments, statement.GetText("n")))
                    kept.insert(variable);
            const Json& given = node["cmd"]["p"];
            // What a reader types in gets its name from this command and may stand in no script,
            // so it is added to the words for IsKnown.
            if (node["cmd"].GetText("m") == "open") words.insert(given.GetText("n"));
            const auto wearer = characters.find(given.GetText("n"));
            // An outfit on offer adds a look that art.json does not list: the style "red" for the
            // part "Hair" adds "dress_red" to the set "hair". A part that the figure lacks is not
            // made here, so it is still told later.
            if (wearer == characters.end() || !given.Find("style")) continue;
            if (const auto looks = wearer->second.find(core::ToLower(given.GetText("dressSelectPart")));
                looks != wearer->second.end())
                looks->second.insert("dress_" + given.GetText("style"));
        }
    }
}

// Adds one script to what is known of the book. The same name may be learned from several scripts:
// the functions and beginnings are kept for each script, while the words and variables are shared.
void Proofreader::Learn(const std::string& script, const std::string& text) {
    AddWords(words, text);
    // One script that does not compile turns this off for the whole book, since its functions may
    // not all have been seen. ReadStatement then no longer claims that a function is missing.
    areFunctionsKnown &= !ErrorIn(script, text);
    const std::vector<Word> read = WordsOf(text);
    // The bracket can be no identifier, so it never clashes with a real variable. Begins takes it
    // as a sign that any name may begin in this script.
    if (ComputesNames(read)) begun[script].insert(kComputed);
    hasCommonVariables |= script == kCommon && LineOfNewVariables(read) > 0;
    // Not done with ForEachName, because members count here too: tab.brave = 0 makes brave a
    // variable.
    for (std::size_t i = 1; i + 3 < read.size(); ++i) {
        const std::string& name = read[i].name;
        const TokenType next = read[i + 1].type, value = read[i + 2].type;
        if (name.empty()) continue;
        if (read[i - 1].type == TokenType::Function) functions[script].insert(name);
        if (script == kCommon && IsFunctionOfStory(&read[i])) commonFunctions[name] = read[i].line;
        if (next != TokenType::Assign && next != TokenType::Colon) continue;
        // Judged by the first word of the value alone: a function, a parenthesis, or another name,
        // which may be that of a function.
        const bool canBeCalled =
            value == TokenType::Function || value == TokenType::LeftPar || value == TokenType::Identifier;
        // A name kept by "var" cannot be reached from chapters. It is noted only so that the
        // message can say why, and is no variable of the story.
        if (canBeCalled && read[i - 1].type == TokenType::Var) {
            ownFunctions.insert(name);
            continue;
        }
        // The first value decides the kind and later ones do not change it: after brave = 0 a
        // further brave = "yes" leaves it a number. ReadAssignment judges by this kind.
        variables.try_emplace(name, value);
        begun[script].insert(name);
        // A name such as f = g is then both a variable and a function. IsVariable answers no for
        // it, so a chapter may call it.
        if (canBeCalled) functions[script].insert(name);
    }
}

// Asks whether a chapter with this script of its own finds the variable set at its start. With
// tab["stock_" + ware] = 4 in a loaded script the answer is yes for every name, since the computed
// ones cannot be listed.
bool Proofreader::Begins(const std::string& variable, const std::string& ownScript) const {
    return std::ranges::any_of(begun, [&](const auto& each) {
        const auto& [script, names] = each;
        return (script.empty() || script == kCommon || script == ownScript) &&
               (names.contains(variable) || names.contains(kComputed));
    });
}

// Gives the message, or an empty text if nothing is wrong or nothing can be said: no look is asked
// for, the character is unknown, or no looks were read for it. The part may be written in any
// case, the look must match exactly.
std::string Proofreader::LackOf(const std::string& character, const std::string& part, const std::string& look) const {
    const auto known = characters.find(character);
    if (core::ToLower(part) == "bodyext") return "";  // it ends the name of a body
    if (look.empty() || look == "null" || known == characters.end() || known->second.empty()) return "";
    const auto looks = known->second.find(core::ToLower(part));
    if (looks == known->second.end())
        return fmt::format("\"{}\" has no {} in art.json, so no \"{}\" is drawn", character, part, look);
    if (looks->second.contains(look)) return "";
    return fmt::format("\"{}\" has no {} \"{}\"; it may be {}", character, part, look, fmt::join(looks->second, ", "));
}

// --- What is not a chapter

Proofreader::Mistakes Proofreader::InRecord(const Json& record) {
    Mistakes found;
    Fits(record, FormOf("book.json"), "book.json", [&found](const std::string& mistake) { found.push_back(mistake); });
    return found;
}

Proofreader::Mistakes Proofreader::InDefinition(const Json& definition) const {
    Mistakes found;
    const auto tell = [&found](const std::string& mistake) { found.push_back(mistake); };
    // What follows reads members by name, so a definition of the wrong shape is told for its shape
    // alone.
    if (!Fits(definition, FormOf("info.json"), "info.json", tell)) return found;
    std::set<std::string> types;
    for (const Json& each : definition["characterTypes"].Items()) types.insert(each.GetText("name"));
    for (const Json& each : definition["characters"].Items()) {
        const std::string name = each.GetText("name"), path = each.GetText("path"), type = each.GetText("type");
        if (each.GetText("displayName").empty())
            found.push_back(fmt::format("\"{}\" has no \"displayName\", so the reader sees no name", name));
        if (path.empty()) continue;  // without a figure
        if (!figures.contains(path))
            found.push_back(fmt::format("\"{}\" has no figure: characters/ has no folder \"{}\"", name, path));
        if (!types.contains(type))
            found.push_back(fmt::format("\"{}\" cannot be seen: \"characterTypes\" has no \"{}\"", name, type));
        // The loop makes the member's name from the part: "Face" reads "characterFace" and is then
        // looked up as "face".
        for (const char* part : {"Body", "Face", "Hair", "Clothes"})
            if (std::string lack = LackOf(name, core::ToLower(part), each.GetText("character" + std::string(part)));
                !lack.empty())
                found.push_back(std::move(lack));
    }
    for (const Json& each : definition["scenes"].Items())
        if (!backgrounds.contains(each.GetText("name")))
            found.push_back(fmt::format("backgrounds/ has no picture \"{}\"", each.GetText("name")));
    return found;
}

// The figure must be the name of a folder that the constructor has seen under characters/, because
// figures.at throws otherwise. `sizes` holds the width and height of the pictures by name; one
// that is not in it is only checked for being there.
Proofreader::Mistakes Proofreader::InArt(const std::string& figure, const Json& art, const Sizes& sizes) const {
    Mistakes found;
    const auto tell = [&found](const std::string& mistake) { found.push_back(mistake); };
    if (!Fits(art, FormOf("art.json"), "art.json", tell)) return found;
    const std::pair size{art["size"][0].ToInt(), art["size"][1].ToInt()};
    const auto need = [&](const std::string& picture, const Json& layer) {
        if (!figures.at(figure).contains(picture)) return tell(fmt::format("there is no picture \"{}\"", picture));
        const auto drawn = sizes.find(picture);
        // A layer that is moved from 0, 0 may have a picture of its own size. One that stays there
        // is compared with the whole canvas, if it has a "size" at all.
        const bool isMoved = layer["position"][0].ToDouble() != 0 || layer["position"][1].ToDouble() != 0;
        if (drawn == sizes.end() || drawn->second == size || isMoved || !art.Find("size")) return;
        tell(fmt::format("the picture \"{}\" is {} x {}, and the figure {} x {}: draw it on a canvas of that size",
                         picture, drawn->second.first, drawn->second.second, size.first, size.second));
    };
    for (const Json& each : art["bodies"].Items()) {
        const std::string body = each["body"].GetText("name");
        need("Body_" + body, each["body"]);
        // The names of pictures are put together from the art: body "a" with face "smile" needs
        // "Body_a" and "Face_a_smile".
        for (const Json& face : each["faces"].Items())
            need(fmt::format("Face_{}_{}", body, face.GetText("name")), face);
    }
    for (const Json& collection : art["partCollections"].Items()) {
        for (const Json& each : collection["parts"].Items()) {
            const std::string parameter = each.GetText("param");
            // The parameter adds its own underscore only when there is one: "Part_hair_long"
            // without it, and "Part_hair_long_2" with the parameter "2".
            need(fmt::format("Part_{}_{}{}{}", each.GetText("part"), each.GetText("name"), parameter.empty() ? "" : "_",
                             parameter),
                 each);
        }
    }
    return found;
}

// Compiles the script and throws the result away; no value means that it compiled. It takes the
// mutex itself, so the caller must not hold it.
std::optional<std::string> Proofreader::ErrorIn(std::string_view name, std::string_view text) {
    const std::lock_guard guard(language);
    try {
        Quelba::Serializer::Serialize(name, text);
        return {};
    } catch (const Quelba::ScriptError& error) {
        std::string message = error.Message();
        // The order of the table decides when several entries fit. An entry with an empty
        // explanation ends the search too, so that nothing is added to a message that is clear
        // enough.
        const auto* const english = std::ranges::find_if(
            kInEnglish, [&message](const auto& each) { return message.find(each.first) != message.npos; });
        if (english != std::end(kInEnglish) && !english->second.empty())
            message += fmt::format(" ({})", english->second);
        // A real line break is written as \n to keep the message on one line. This must come after
        // the search, because one entry of the table contains the real line break.
        if (const std::size_t lineBreak = message.find('\n'); lineBreak != message.npos)
            message.replace(lineBreak, 1, "\\n");
        return message;
    }
}

Proofreader::Mistakes Proofreader::InScript(std::string_view name, std::string_view text) const {
    // A script that does not compile is told for that alone. The other searches would work on half
    // a list of words, and FindWhatIsTheApps would throw.
    if (std::optional<std::string> error = ErrorIn(name, text)) return {std::move(*error)};
    Mistakes found;
    const std::vector<Word> words = WordsOf(text);
    FindWhatIsTheApps(text, words, found);
    FindOwnVariables(words, found);
    FindConditionsThatSet(words, found);
    // common is not compared with its own functions, or each of them would be told as given twice.
    FindNamesGivenTwice(words, name == kCommon ? std::map<std::string, int>() : commonFunctions, found);
    if (const int line = name == kCommon || !hasCommonVariables ? 0 : LineOfNewVariables(words))
        found.push_back(
            fmt::format("line {}: this new \"tab\" wipes the variables of common: write tab.name = 0 for each", line));
    return found;
}

// --- Chapters

class ChapterReading {
public:
    // The number counts from 1, as the first chapter has place 0 in the record. The members are
    // made in the order of their declaration, so the text is parsed before LinesOfNodes walks
    // through it, which needs valid JSON.
    ChapterReading(const Proofreader& book, const std::string& text, const Json& record, int number)
        : book(book),
          prices(record["chapters"][number - 1]["prices"]),
          achievements(record["achievements"]),
          chapter(Json::Parse(text)),
          ownScript(OwnScript(chapter["info"])),
          lines(LinesOfNodes(text)) {
        // Only objects become nodes, just as LinesOfNodes counts only objects, so that nodes[i]
        // begins on lines[i]. Both must change together.
        for (const Json& each : chapter["content"].Items())
            if (each.IsObject()) nodes.push_back(each);
        for (const Json& unit : chapter["download"].Items())
            for (const Json& each : unit["down"].Items()) listed.insert(core::ToLower(each.GetText("n")));
    }

    // ReadInfo must come before the nodes, since it fills `places`, by which every way to another
    // node is checked. To be called once, since the list of mistakes is moved out at the end.
    Proofreader::Mistakes Read() {
        Fits(chapter, FormOf("chapter"), "a chapter", tell);
        ReadInfo(chapter["info"]);
        ReadDownload(chapter["download"]);
        for (std::size_t i = 0; i < nodes.size(); ++i) {
            line = lines[i];
            ReadNode(nodes[i]);
        }
        return std::move(mistakes);
    }

private:
    // Puts the line of the current node in front, or nothing while `line` is 0, as for faults of
    // the whole chapter.
    template <class... T>
    void Tell(fmt::format_string<T...> format, T&&... values) {
        const std::string place = line > 0 ? fmt::format("line {}: ", line) : "";
        mistakes.push_back(place + fmt::format(format, std::forward<T>(values)...));
    }

    void ReadInfo(const Json& info) {
        if (nodes.empty()) return Tell("it has no nodes: the list \"content\" is missing or empty");
        for (std::size_t i = 0; i < nodes.size(); ++i) {
            line = lines[i];
            const std::string key = nodes[i].GetText("k");
            // With a key given twice the first node keeps it, and ways that lead to this key are
            // judged by that node.
            const auto [first, isNew] = places.emplace(key, i);
            if (key.empty())
                Tell("the node has no key \"k\"");
            else if (!isNew)
                Tell("the key \"{}\" belongs to the node of line {} already", key, lines[first->second]);
        }
        // Without this, the faults of "info" and "download" would be told with the line of the
        // last node.
        line = 0;
        if (const std::string start = info.GetText("start"); start.empty() || !places.contains(start))
            Tell("\"start\" in \"info\" names the node \"{}\", and there is none", start);
        for (const Json& each : info["script"].Items()) {
            const std::string script = each.ToText();
            if (!book.scripts.contains(script)) Tell("scripts/ has no \"{}\"", script);
            if (!IsLoaded(script)) Tell("\"{}\" is never loaded: a chapter has common and one more script", script);
        }
    }

    void ReadDownload(const Json& units) {
        std::set<std::string> names;
        for (const Json& unit : units.Items()) {
            const std::string name = unit.GetText("n");
            // An empty name is told even the first time, when the set still takes it.
            if (!names.insert(name).second || name.empty())
                Tell("a unit of \"download\" needs a name \"n\" of its own, and \"{}\" is none", name);
            const Json& stretch = unit["l"];
            // The values go through their text, so "10" in quotation marks is as good as 10.
            if (stretch.Count() != 2 || !core::TryParseInteger<int>(stretch[0].ToText()) ||
                !core::TryParseInteger<int>(stretch[1].ToText()))
                Tell("\"l\" of the unit \"{}\" in \"download\" must be two lines, [10, 20]", name);
            for (const Json& each : unit["down"].Items()) ReadFile(each.GetText("t"), each.GetText("n"));
        }
    }
    void ReadFile(const std::string& kind, const std::string& name) {
        // Backgrounds and atlases are compared without regard to case, characters exactly. A
        // background may also be a colour instead of a picture. For the other kinds only the kind
        // itself is checked.
        const auto isIt = [name = core::ToLower(name)](const std::string& each) { return core::ToLower(each) == name; };
        const auto isAtlas = [&](const auto& each) { return isIt(each.first); };
        if (!IsOneOf(kFileKinds, kind)) return Tell("\"download\" has no kind \"{}\"; it may be {}", kind, kFileKinds);
        if (kind == "background"  ? std::ranges::none_of(book.backgrounds, isIt) && !ZelConfig::IsColor(name)
            : kind == "character" ? !book.characters.contains(name)
            : kind == "atlas"     ? std::ranges::none_of(book.atlases, isAtlas)
                                  : false)
            Tell("\"download\" lists the {} \"{}\", and the book has none of that name", kind, name);
    }

    void ReadNode(const Json& node) {
        const std::string kind = node.GetText("t");
        if (!std::ranges::count(kStoryNodes, kind, &StoryNode::code))
            return Tell("\"t\" is \"{}\"; it may be n, cd, b, bo, cmd, l or cmt", kind);
        const int place = node.GetInt("li");
        // The count starts at -1, so the first node may have 0. Each place is compared with the
        // one just before, even if that was wrong: of 5, 3, 4 only the 3 is told.
        if (place <= lastPlace) Tell("\"li\" must rise, and {} comes after {}", place, lastPlace);
        lastPlace = place;
        const Json& content = node[kind];
        if (kind != "l" && content.IsNull()) return Tell("the member \"{}\" with its content is missing", kind);
        // Adds the member that carries the node's content to the form: for "bo" the text is "
        // bo{bo}". "l" and "cmt" are in the form of every node already.
        const std::string own = kind == "l" || kind == "cmt" ? "" : fmt::format(" {0}{{{0}}}", kind);
        const std::string form = "k li d t ne elne pre[statement] l[statement] delay:s font cmt{cmt}" + own;
        // The checks below rely on the members having the right shape, so they are left out when
        // the form does not fit.
        if (!Fits(node, form, "a node", tell)) return;

        ReadWays(node, kind);
        for (const Json& each : node["l"].Items()) ReadStatement(each);
        // An option may show a picture instead of a text, and only then may the text be missing.
        const bool needsText = kind == "n" || kind == "cd" || (kind == "bo" && content.GetText("inagepath").empty());
        if (needsText && content.GetText("m").empty()) Tell("\"m\", its text, is missing");
        if (kind != "cmd" && kind != "cmt") ReadBraces(content.GetText("m"), node["l"].Count());
        if (kind == "b") {
            ReadOptions(node, content["bo"]);
            ReadTimeLimit(content);
        }
        if (kind == "bo") ReadPrice(node.GetText("k"), content.GetText("p"));
        if (const std::string picture = content.GetText("inagepath"); kind == "bo" && !picture.empty())
            ReadSprite("imageselect", picture);
        if (kind == "cmd") ReadCommand(content);
        // Each outfit has a price of its own in the record, under the node's key and its name:
        // outfit "red" in node "k7" is looked up as "k7/red".
        for (const Json& each : content["p"]["dressSelectValue"].Items())
            ReadPrice(node.GetText("k") + "/" + each.GetText("n"), each.GetText("cost"));
        ReadSpeaker(content["c"]);
        // Asks only for characters with known looks, since one without a figure cannot be seen
        // anyway.
        if (const auto speaker = book.characters.find(content["c"].GetText("n"));
            speaker != book.characters.end() && !speaker->second.empty() && !content["c"].Find("f"))
            Tell("\"{}\" is not seen, since \"c\" names no face \"f\"", speaker->first);
    }

    // An option whose condition fails is not offered; any other node hands on to its "elne".
    void ReadWays(const Json& node, const std::string& kind) {
        // A choice goes on through its options and a command of "game" elsewhere, so neither must
        // have "ne". For a choice ReadOptions asks for it when it may be needed.
        const bool jumps = kind == "cmd" && node["cmd"].GetText("m") == "game";
        if (kind != "b" && !jumps) ReadWay(node, "ne", "");
        const Json& conditions = node["pre"];
        if (!conditions.IsArray() || conditions.Count() == 0) return;
        if (kind != "bo") ReadWay(node, "elne", " when its condition fails");
        const std::string name = NameOf(conditions[0]);
        // A variable, an assignment or a value to be shown can be no condition. Anything else is
        // checked like every other statement, so a missing function is told there.
        if (conditions[0].GetBool("o") || std::ranges::count(kAssignments, name) || IsVariable(name))
            Tell("the condition never holds: \"{}\" is no function. Let it call one that returns true", name);
        else
            ReadStatement(conditions[0]);
        if (conditions.Count() > 1) Tell("only the first condition of \"pre\" counts");
    }
    // Each way must lead to a node or be the word "end"; an empty one also ends the chapter, but
    // is told, as it may have been forgotten.
    void ReadWay(const Json& node, const char* member, const char* when) {
        const std::string next = node.GetText(member);
        if (next.empty())
            Tell("\"{}\" is missing, so the chapter ends here{}. If it shall, write \"end\"", member, when);
        else if (next != kEnd && !places.contains(next))
            Tell("\"{}\" leads to the node \"{}\", and there is none: the chapter ends here{}", member, next, when);
        else if (next != kEnd && node.GetText("t") != "b")
            ReadTarget(member, next);
    }

    // The key must be in `places`, so callers look first.
    void ReadTarget(const char* member, const std::string& key) {
        if (nodes[places.at(key)].GetText("t") == "bo")
            Tell("\"{}\" leads to the option \"{}\", which the reader did not choose", member, key);
    }

    static std::string NameOf(const Json& statement) { return statement.GetText(statement.Find("n") ? "n" : "fn"); }
    // A script that has this function, of those that this chapter loads if possible; null: there is none.
    const std::string* ScriptOf(const std::string& function) const {
        // A script that this chapter loads replaces one that was found earlier, but not the other
        // way round. If "a" and "common" both have the function and the chapter loads only common,
        // the answer is common; if only "a" has it, the answer is "a", so that the message can
        // name it. The pointer stays valid as long as the Proofreader.
        const std::string* found = nullptr;
        for (const auto& [script, functions] : book.functions)
            if (functions.contains(function) && (!found || IsLoaded(script))) found = &script;
        return found;
    }
    bool IsLoaded(const std::string& script) const {
        return script.empty() || script == kCommon || script == ownScript;
    }
    // Any word of any script is enough, even one in a comment, so what this calls unknown truly
    // stands nowhere in the scripts.
    bool IsKnown(const std::string& name) const { return book.words.contains(name) || book.Begins(name, ownScript); }
    bool IsVariable(const std::string& name) const { return book.variables.contains(name) && !ScriptOf(name); }

    void ReadStatement(const Json& statement) {
        const std::string name = NameOf(statement);
        const std::string* const script = ScriptOf(name);
        const Json& given = statement["p"];
        if (name.empty() || !given.IsArray()) return Tell("a statement needs a name \"n\" and a list \"p\"");
        // The cases go from the sure to the doubtful: assignments first, then values to be shown,
        // then calls. A call is tried as a variable, as a function of another chapter's script,
        // and as one kept by "var", before it is said to be missing; so each fault gets the
        // message that helps most.
        if (std::ranges::count(kAssignments, name)) {
            if (given.Count() != 2) return Tell("\"{}\" needs a variable and a value in \"p\"", name);
            return ReadAssignment(name, given[0].ToText(), given[1].ToText());
        } else if (statement.GetBool("o")) {
            // The names of characters and the word "name" may be shown without being variables, so
            // they need no beginning.
            if (book.characters.contains(name) || core::ToLower(name) == "name") return;
            if (!IsKnown(name))
                Tell("the scripts have no variable \"{}\", so the reader sees its name", name);
            else if (script && !book.variables.contains(name))
                Tell("\"{}\" is a function, so the reader sees its name: leave \"o\" out", name);
            CheckBeginning(name);
        } else if (IsVariable(name)) {
            Tell("\"{}\" is a variable and no function: for its value, add \"o\": true", name);
        } else if (script && !IsLoaded(*script)) {
            Tell("\"{}\" stands in the script \"{}\", which this chapter does not load: move it to common", name,
                 *script);
        } else if (!script && book.ownFunctions.contains(name)) {
            Tell("\"var\" keeps \"{}\" in its script, so no chapter can call it: leave \"var\" out", name);
        } else if (book.areFunctionsKnown && !script && !std::ranges::count(kBuiltInFunctions, name)) {
            Tell("the scripts have no function \"{}\"", name);
        }
        // Only whole numbers and texts arrive at the function. For 1.5 the message proposes "1.5"
        // in quotation marks.
        for (const Json& each : given.Items())
            if (each.GetKind() != Json::Kind::Int && !each.IsText())
                Tell("{} does not reach \"{}\": write a whole number, or a text, \"{}\"", each.ToJson(), name,
                     each.ToText());
    }

    // What a chapter has assigned comes back with its reader. All else is there only for who reads straight on.
    void CheckBeginning(const std::string& variable) {
        // Three things must come together for this: the scripts have the variable, no chapter
        // assigns it where it begins, and this chapter loads no script in which it begins.
        if (book.variables.contains(variable) && !book.kept.contains(variable) && !book.Begins(variable, ownScript))
            Tell("\"{}\" begins in a script that this chapter does not load: let it begin in common", variable);
    }

    void ReadAssignment(const std::string& sign, const std::string& variable, const std::string& value) {
        if (!IsKnown(variable)) return Tell("the scripts have no variable \"{}\", so it gets no value", variable);
        const auto kind = book.variables.find(variable);
        // A word that is known but was never seen with a value, such as a name the reader types
        // in, has no kind to compare with.
        if (kind == book.variables.end()) return;
        CheckBeginning(variable);
        const std::string* const script = ScriptOf(value);
        const bool isNumber = kind->second == TokenType::Number, hasVariable = book.variables.contains(value);
        if (kind->second == TokenType::Boolean)
            Tell("\"{0}\" keeps its value, since it begins as true or false: let it begin as 0 or 1", variable);
        // A text may well be a word that is also a variable or one of the language's functions.
        else if (isNumber ? script || hasVariable : script && !script->empty() && !hasVariable)
            Tell("\"{}\" takes \"{}\" as it stands: it calls no function and reads no variable", sign, value);
        else if (isNumber && !core::TryParseDouble(value))
            Tell("\"{}\" begins as a number, so \"{}\" leaves it empty: let it begin as a text", variable, value);
    }

    void ReadBraces(const std::string& text, std::size_t values) {
        try {
            // A trial run with as many empty texts as the node has statements in "l". The result
            // is dropped; only the error counts.
            core::CompositeFormat(text, std::vector<core::FormatArgument>(values, std::string_view()));
        } catch (const core::CompositeFormatError& error) {
            Tell("the braces in its text cannot be filled: {}", error.what());
        }
    }

    void ReadOptions(const Json& choice, const Json& options) {
        if (options.Count() == 0) Tell("the choice has no options: \"bo\" lists their keys");
        bool canBeEmpty = options.Count() > 0;
        for (const Json& each : options.Items()) {
            const auto found = places.find(each.ToText());
            // Stays true while each option is missing or has a condition. A single option that
            // exists and has none is offered for sure, and then the choice needs no "ne". An empty
            // list begins as false, since its fault is told already.
            canBeEmpty &= found == places.end() || nodes[found->second]["pre"].Count() > 0;
            if (found == places.end())
                Tell("there is no node \"{}\" for an option", each.ToText());
            else if (nodes[found->second].GetText("t") != "bo")
                Tell("the node \"{}\" is no option: its \"t\" must be \"bo\"", each.ToText());
        }
        if (canBeEmpty) ReadWay(choice, "ne", " when the condition of every option fails");
    }

    void ReadTimeLimit(const Json& choice) {
        const std::string seconds = choice.GetText("dt"), place = choice.GetText("di");
        const std::size_t options = choice["bo"].Count();
        if (!seconds.empty() && !core::TryParseDouble(seconds) && !IsKnown(seconds))
            Tell("\"{}\" is no time limit: \"dt\" may be a number of seconds, or a variable of the scripts", seconds);
        // Places count from 1: with three options "1" to "3" are right, "0" and "4" are told. An
        // empty place is allowed.
        if (const auto taken = core::TryParseInteger<std::size_t>(place);
            !place.empty() && (!taken || *taken < 1 || *taken > options))
            Tell("\"di\" is \"{}\", and no option has that place: it may be 1 to {}", place, options);
    }

    // It may also be the name of a variable. The server takes nothing but what book.json says.
    void ReadPrice(const std::string& choice, const std::string& price) {
        // No price means 0, which is compared with the record like any other number. The name of a
        // variable gives no number here, so only its being known is checked and the comparison is
        // left out. A price of 12 against 10 in the record is told.
        const std::optional<int> asked = price.empty() ? 0 : core::TryParseInteger<int>(price);
        if (!asked && !IsKnown(price))
            Tell("\"{}\" is no price: it may be a number of diamonds, or a variable of the scripts", price);
        if (const int listed = prices.GetInt(choice); asked && *asked != listed)
            Tell("\"{}\" costs {} diamonds here and {} in \"prices\" of book.json, so it is refused", choice, *asked,
                 listed);
    }

    void ReadCommand(const Json& command) {
        const std::string name = command.GetText("m") + "." + command.GetText("a"), what = command["p"].GetText("n");
        // A command that does not exist comes back with an empty name, and nothing about its
        // parameters can be checked then.
        const StoryCommand& known = StoryCommand::Of(name);
        if (known.name.empty()) return Tell("there is no command \"{}\"", name);
        if (!command.Find("p")) return Tell("the command needs its parameters \"p\", if only {{}}");
        // The only form that asks for a list; all others describe an object. The kind is checked
        // here so that the member lookups below meet the right shape.
        const bool isList = known.parameters == "[]";
        if (isList ? !command["p"].IsArray() : !command["p"].IsObject())
            return Tell("\"p\" of \"{}\" must be {}", name,
                        isList ? "a list, between [ and ]" : "an object, between { and }");
        if (name == ZelConfig::game_achievement && std::ranges::none_of(achievements.Items(), [&](const Json& each) {
                return each.GetText("achieveId") == what;
            }))
            Tell("nobody gets it: \"achievements\" of book.json has no \"achieveId\" {}", what);
        if (name == ZelConfig::game_jumpKey) {
            const std::string key = command["p"].GetText("key");
            places.contains(key) ? ReadTarget("key", key) : Tell("it jumps to the node \"{}\", and there is none", key);
        }
        Fits(command["p"], known.parameters, fmt::format("\"{}\"", name), tell);
        ReadValues(name, command["p"]);
        if (name == ZelConfig::stage_phone) ReadPhone(command["p"]);
        // The checks below look up what "n" names, so they have no work without it.
        if (what.empty()) return;
        if (command.GetText("m") == "character") ReadLook(command["p"]);
        if (name == ZelConfig::background_set && !ZelConfig::IsColor(what)) {
            if (!book.backgrounds.contains(what))
                Tell("backgrounds/ has no picture \"{}\"", what);
            else if (!listed.empty() && !listed.contains(core::ToLower(what)))
                Tell("\"download\" does not list the background \"{}\", so it is not shown", what);
        }
        if ((name == ZelConfig::sound_auido_play || name == ZelConfig::background_audio_set) &&
            !book.sounds.contains(what))
            Tell("audio/ has no sound \"{}\"", what);
    }

    void ReadValues(const std::string& name, const Json& given) {
        // A look may have more behind a bar, and only what stands before it is compared: of
        // "Happy|2" it is "Happy". A text without a bar is taken whole. The weather is compared
        // whole.
        const std::string what = given.GetText("n"), look = what.substr(0, what.find('|'));
        if (name == ZelConfig::effect_weather && !what.empty() && !std::ranges::count(kWeathers, what))
            Tell("there is no weather \"{}\"; it may be {}", what, fmt::join(kWeathers, ", "));
        if (name == ZelConfig::effect_set && !what.empty() && !std::ranges::count(kLooks, look))
            Tell("there is no look \"{}\"; it may be {}", look, fmt::join(kLooks, ", "));
        // These members may stand in any command, so they are read for all of them, and a missing
        // one is empty and passes.
        for (const char* fade : {"bgmSetFo", "bgmStopFi", "ft"})
            if (const std::string seconds = given.GetText(fade);
                !seconds.empty() && !core::TryParseInteger<int>(seconds) && !IsKnown(seconds))
                Tell("\"{}\" is \"{}\", and may be whole seconds, or a variable of the scripts", fade, seconds);
        if (name == ZelConfig::background_set && what.starts_with('#')) ReadColor(what, "black");
        for (const char* const color : {"effectActColorShakeBeginColor", "effectActColorShakeTargetColor"})
            if (name == ZelConfig::effect_act_colorShake && given.Find(color)) ReadColor(given.GetText(color), "white");
        if (name == ZelConfig::open_ui_sign || name == ZelConfig::open_ui_sign2)
            ReadSign(given.GetText("openAnimType"), given.GetText("openAnimNamepath"));
    }

    void ReadColor(const std::string& color, std::string_view instead) {
        if (!core::TryParseColor(color))
            Tell("\"{}\" is no colour, so the reader sees {}: write it as \"#C42A5B\"", color, instead);
    }

    // "key&Room 7" is the picture "key" with words on it.
    void ReadSign(const std::string& kind, const std::string& sign) {
        if (kind != ZelUIKey::ICON && kind != ZelUIKey::PICTURE)
            return Tell("\"openAnimType\" is \"{}\"; it may be icon or picture", kind);
        // Without an & the whole text is the picture. An empty one and the sign for closing need
        // no picture in the atlas.
        const std::string picture = sign.substr(0, sign.find('&'));
        if (!picture.empty() && picture != ZelUIKey::CLOSE)
            ReadSprite(kind == ZelUIKey::ICON ? "uisigniconatlas" : "uisignpictureatlas", picture);
    }
    void ReadSprite(const char* atlas, const std::string& picture) {
        // The atlas must be given in small letters, as the constructor keeps them, while the
        // picture must match exactly.
        const auto found = book.atlases.find(atlas);
        if (found == book.atlases.end() || !found->second.contains(picture))
            Tell("atlases/{} has no picture \"{}\"", atlas, picture);
    }

    void ReadPhone(const Json& call) {
        if (const std::string kind = call.GetText("stagePhoneT"); !std::ranges::count(kPhones, kind))
            Tell("\"stagePhoneT\" is \"{}\"; it may be Tel, Video, Sms or Twitter", kind);
        // Wraps each name as a speaker without a face, so ReadSpeaker checks only that the
        // character exists.
        for (const char* side : {"self", "tag"}) ReadSpeaker(Json::Object({{"n", call.GetText(side)}}));
    }

    void ReadSpeaker(const Json& speaker) {
        const std::string name = speaker.GetText("n"), face = speaker.GetText("f");
        if (name.empty()) return;
        const auto character = book.characters.find(name);
        if (character == book.characters.end()) return Tell("info.json has no character \"{}\"", name);
        // Without a face the look is empty, and LackOf says nothing. Whether a face is needed is
        // asked in ReadNode, for those who speak.
        ReadLook(name, "face", face);
    }

    void ReadLook(const std::string& name, const std::string& part, const std::string& look) {
        if (const std::string lack = book.LackOf(name, part, look); !lack.empty()) Tell("{}", lack);
    }
    void ReadLook(const Json& given) {
        // Two parts may be meant in one command: "part" is what it sets now, and "dressSelectPart"
        // is the one that the offered outfits belong to.
        const std::string name = given.GetText("n"), offered = given.GetText("dressSelectPart");
        ReadSpeaker(given);
        ReadLook(name, given.GetText("part"), given.GetText("value"));
        for (const Json& each : given["dressSelectValue"].Items()) ReadLook(name, offered, each.GetText("n"));
    }

    // Only a reference, so the Proofreader must outlive the reading.
    const Proofreader& book;
    // It holds `this`, so a ChapterReading must not be copied or moved: the copy would write its
    // mistakes into the old one.
    const OnMistake tell = [this](const std::string& mistake) { Tell("{}", mistake); };
    // The order of these members is the order in which they are made: ownScript is read from
    // chapter, and lines relies on the text having been parsed.
    const Json prices, achievements, chapter;
    const std::string ownScript;  // beside common
    const std::vector<int> lines;
    std::vector<Json> nodes;
    std::map<std::string, std::size_t> places;  // of the nodes, by key
    std::set<std::string> listed;               // in "download", in small letters
    int line = 0, lastPlace = -1;
    Proofreader::Mistakes mistakes;
};

// Everything that changes while a chapter is read lives in the temporary ChapterReading, so the
// Proofreader stays as it is and serves the next chapter. The number counts from 1.
Proofreader::Mistakes Proofreader::InChapter(const std::string& text, const Json& record, int number) const {
    return ChapterReading(*this, text, record, number).Read();
}

}  // namespace pack
