#include "ChapterOrder.h"

#include <fmt/core.h>

#include <algorithm>
#include <stdexcept>
#include <tuple>
#include <unordered_map>

#include "core/Json.h"
#include "core/Utf.h"

namespace pack {

namespace {

// What the writer is told to write, of an old chapter or for a new one. Nobody counts so far by themselves, and who
// counts on from there comes to no other chapter.
constexpr ChapterId kTold = 1'000'000;
ChapterId ToldOf(ChapterId id) { return kTold + 1000 * id; }

// Sentences, which are what readers see; all else is single words. A file with a slip in it has them, too.
std::vector<std::string> LinesOf(const std::string& text) {
    std::vector<std::string> found;
    for (std::size_t begin = text.find('"'); begin != text.npos; begin = text.find('"', begin)) {
        std::size_t end = begin + 1;
        while (end < text.size() && text[end] != '"' && text[end] != '\n') end += text[end] == '\\' ? 2 : 1;
        end = std::min(end + 1, text.size());
        const std::string quoted = text.substr(begin, end - begin);
        begin = end;
        try {
            std::string line = core::Json::Parse(quoted).ToText();
            if (std::ranges::any_of(line, [](unsigned char c) { return c == ' ' || c >= 128; }))
                found.push_back(std::move(line));
        } catch (const core::JsonError&) {
        }
    }
    return found;
}

// Every three words in a row, or all of a shorter line. So a line in which somebody got another name is still known.
void AddPhrases(std::string_view line, std::vector<std::size_t>& phrases) {
    std::vector<std::size_t> begins;  // of the words
    for (std::size_t at = 0; at < line.size(); ++at)
        if (line[at] != ' ' && (at == 0 || line[at - 1] == ' ')) begins.push_back(at);
    begins.push_back(line.size());
    for (std::size_t word = 0; word == 0 || word + 3 < begins.size(); ++word)
        phrases.push_back(std::hash<std::string_view>()(
            core::Trim(line.substr(begins[word], begins[std::min(word + 3, begins.size() - 1)] - begins[word]))));
}

}  // namespace

Chapter Chapter::Gone() const { return {id, 0, ChapterOrder::NameAt(number, name), text}; }

std::string ChapterOrder::NameAt(int number, const std::string& name) {
    const std::string digits = std::to_string(number);
    const auto isWord = [&](std::size_t at) {
        return at < name.size() && std::isalnum(static_cast<unsigned char>(name[at]));
    };
    std::size_t at = name.find(digits);
    while (at != name.npos && (isWord(at + digits.size()) || (at > 0 && isWord(at - 1))))
        at = name.find(digits, at + 1);
    if (at == name.npos) return name;
    const std::string_view behind = core::Trim(std::string_view(name).substr(at + digits.size()));
    return behind.empty() ? "" : name.substr(0, at) + std::string(behind);
}

// A rewritten chapter has kept its name, and what it told before may stand in a further one that is not known here.
bool ChapterOrder::HaveSameIds(const std::vector<Chapter>& there, const std::vector<Chapter>& here) {
    const std::vector<Seen> others = Read(there);
    return std::ranges::none_of(Read(here), [&](const Seen& each) {
        const auto hasItsText = [&](const Seen& other) {
            return std::ranges::count(here, other.id, &Chapter::id) > 0 && IsLike(other, each);
        };
        const auto same = std::ranges::find(others, each.id, &Chapter::id);
        const bool hasItsName = same != others.end() && each.hasOwnName && same->name == each.name;
        return !hasItsName && (same == others.end() || !hasItsText(*same)) && std::ranges::any_of(others, hasItsText);
    });
}

ChapterOrder::ChapterOrder(const std::vector<Chapter>& earlier, const std::vector<Chapter>& written, Words given)
    : words(std::move(given)), before(Read(earlier)), now(Read(written)) {
    hasFirstIds = words.empty() && std::ranges::count(now, 0, &Chapter::id) == 0;
    std::set<ChapterId> once;
    for (const Seen& each : now)
        if (each.id != 0 && !once.insert(each.id).second)
            throw std::runtime_error(fmt::format("two chapters have the \"chapterId\" {}", each.id));
    MatchByWord();
    MatchByTextAndName();
    MatchByPlace();

    std::set<ChapterId> taken;
    for (const Seen& each : before) taken.insert(each.id);
    for (const auto& [word, id] : words) taken.insert(word);
    used = taken;
    used.merge(once);
    Ask();
    for (const Seen& each : now) {
        ids.push_back(each.same ? each.same->id : each.id != 0 && !taken.contains(each.id) ? each.id : Unused());
        if (each.id != 0) words[each.id] = ids.back();
    }
}

std::vector<ChapterOrder::Seen> ChapterOrder::Read(const std::vector<Chapter>& chapters) {
    std::vector<Seen> seen;
    std::map<std::pair<bool, std::string>, int> counts;  // those that are gone take no name away
    for (const Chapter& each : chapters) {
        Seen& chapter = seen.emplace_back(Seen{each});
        chapter.name = NameAt(each.number, each.name);
        ++counts[{each.number == 0, chapter.name}];
        if (each.text.empty()) continue;
        chapter.phrases.push_back(std::hash<std::string>()(each.text));
        for (const std::string& line : LinesOf(each.text)) AddPhrases(line, chapter.phrases);
        std::ranges::sort(chapter.phrases);
        chapter.phrases.erase(std::unique(chapter.phrases.begin(), chapter.phrases.end()), chapter.phrases.end());
    }
    for (Seen& each : seen) each.hasOwnName = !each.name.empty() && counts[{each.number == 0, each.name}] == 1;
    return seen;
}

// Of the shorter one, since a writer may have cut the chapter, or added to it. Two chapters of one writer have next to
// none in common.
double ChapterOrder::Likeness(const Seen& a, const Seen& b, std::size_t common) {
    const std::size_t all = std::min(a.phrases.size(), b.phrases.size());
    return 3 * common > all ? static_cast<double>(common) / static_cast<double>(all) : 0;
}

bool ChapterOrder::IsLike(const Seen& a, const Seen& b) {
    std::vector<std::size_t> common;
    std::ranges::set_intersection(a.phrases, b.phrases, std::back_inserter(common));
    return Likeness(a, b, common.size()) > 0;
}

ChapterOrder::Names ChapterOrder::Compare(const Seen& a, const Seen& b) {
    if (a.name == b.name || (!a.hasOwnName && !b.hasOwnName)) return Names::Agree;
    return a.hasOwnName && b.hasOwnName ? Names::Differ : Names::Unclear;
}

void ChapterOrder::Match(Seen& old, Seen& now) {
    if (old.same || now.same) return;
    old.same = &now;
    now.same = &old;
}

void ChapterOrder::MatchByWord() {
    std::map<ChapterId, Seen*> ofId, ofTold;
    for (Seen& each : before) ofId[each.id] = ofTold[ToldOf(each.id)] = &each;
    const auto find = [](const std::map<ChapterId, Seen*>& chapters, ChapterId id) {
        const auto found = chapters.find(id);
        return found == chapters.end() ? nullptr : found->second;
    };
    for (Seen& each : now) {
        if (each.id == 0) continue;
        const auto word = words.find(each.id);
        const bool isNew = word == words.end();
        Seen* const own = find(ofId, each.id);
        if (Seen* const told = isNew ? find(ofTold, each.id) : find(ofId, word->second))
            Match(*told, each);
        else if (own && isNew && MayBeCalled(*own, each))
            Match(*own, each);
    }
}

// Whether the writer can mean an id that the packer gave. Who counts new chapters from 1 knows nothing of it.
bool ChapterOrder::MayBeCalled(const Seen& old, const Seen& each) const {
    if (IsLike(old, each)) return true;
    if (!old.text.empty() && !each.text.empty() && !(each.hasOwnName && old.name == each.name)) return false;
    return std::ranges::none_of(now, [&](const Seen& other) { return other.id == 0 && IsLike(old, other); });
}

// The best pair first: texts that are alike, then the same name. Where a text is like several, as when a new chapter
// begins as a copy, names decide, then how much is the same, and then places.
void ChapterOrder::MatchByTextAndName() {
    constexpr std::size_t kMany = 100;  // a phrase of so many chapters tells nothing
    std::unordered_map<std::size_t, std::vector<Seen*>> ofPhrase;
    std::multimap<std::string_view, Seen*> named;
    for (Seen& each : before) {
        if (each.same) continue;
        for (const std::size_t phrase : each.phrases) ofPhrase[phrase].push_back(&each);
        if (each.hasOwnName) named.emplace(each.name, &each);
    }
    struct Pair {
        std::tuple<bool, bool, double, bool> likeness;
        Seen *old, *now;
    };
    std::vector<Pair> pairs;
    for (Seen& each : now) {
        if (each.same) continue;
        std::map<Seen*, std::size_t> common;
        for (const std::size_t phrase : each.phrases)
            if (const auto found = ofPhrase.find(phrase); found != ofPhrase.end() && found->second.size() <= kMany)
                for (Seen* const old : found->second) ++common[old];
        for (auto [old, end] = named.equal_range(each.name); old != end; ++old) common[old->second];
        for (const auto& [old, count] : common) {
            const double likeness = Likeness(*old, each, count);
            const bool hasName = each.hasOwnName && old->hasOwnName && old->name == each.name;
            if (likeness > 0 || hasName)
                pairs.push_back({{likeness > 0, hasName, likeness, old->number == each.number}, old, &each});
        }
    }
    std::ranges::stable_sort(pairs, std::greater(), &Pair::likeness);
    for (const Pair& each : pairs) Match(*each.old, *each.now);
}

// Between the same two neighbours as many chapters are the same ones, unless their names speak against it.
void ChapterOrder::MatchByPlace() {
    int last = 0;
    std::vector<Seen*> open;
    const auto close = [&](int next) {
        std::vector<Seen*> gap;
        for (int number = last + 1; number < next; ++number)
            gap.push_back(&before[static_cast<std::size_t>(number - 1)]);
        if (std::ranges::all_of(gap, [](const Seen* each) { return !each->same; })) MatchInOrder(gap, std::move(open));
        open.clear();
        last = next;
    };
    for (Seen& each : now)
        if (each.same && each.same->number > 0)
            close(each.same->number);
        else if (!each.same && each.id == 0)
            open.push_back(&each);
    close(1 + static_cast<int>(std::ranges::count_if(before, [](const Seen& each) { return each.number > 0; })));
}

void ChapterOrder::MatchInOrder(std::vector<Seen*> gap, std::vector<Seen*> open) {
    // One that is only announced takes no place. One that was out without a text may be the one that has some now.
    if (gap.size() != open.size()) std::erase_if(open, [](const Seen* each) { return each->text.empty(); });
    if (gap.size() != open.size()) return;
    for (std::size_t i = 0; i < gap.size(); ++i)
        if (Compare(*gap[i], *open[i]) == Names::Agree) Match(*gap[i], *open[i]);
}

void ChapterOrder::Ask() {
    const auto shown = [](const Seen& chapter) {
        const std::vector<std::string> lines = LinesOf(chapter.text);
        const std::string first = lines.empty() ? "" : fmt::format(", which begins \"{}\"", lines.front());
        return chapter.hasOwnName ? fmt::format("\"{}\"{}", chapter.name, first)
                                  : fmt::format("what was chapter {}{}", chapter.number, first);
    };
    for (const Seen& each : now) {
        if (each.same || each.text.empty() || each.id > kTold) continue;
        std::string answers;
        for (const Seen& old : before) {
            if (old.same || old.number == 0 || old.text.empty()) continue;
            if (each.id != 0 && !hasFirstIds ? old.id != each.id : Compare(old, each) == Names::Differ) continue;
            const auto word = std::ranges::find(words, old.id, &Words::value_type::second);
            answers += fmt::format("\"chapterId\": {} if it is {}; ",
                                   word == words.end() ? ToldOf(old.id) : word->first, shown(old));
        }
        if (!answers.empty())
            questions.push_back(
                fmt::format("which chapter is chapters/{}.json? Write into its entry in \"chapters\" "
                            "{}\"chapterId\": {} if it is a new one",
                            each.number, answers, ToldOf(Unused())));
    }
}

ChapterId ChapterOrder::Unused() {
    while (used.contains(ToldOf(next)) || !used.insert(next).second) ++next;
    return next;
}

}  // namespace pack
