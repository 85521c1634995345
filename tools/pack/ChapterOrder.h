#pragma once

// Which chapter is which. Readers' places and rights are kept by a chapter's id, so it keeps that for ever, wherever it
// stands and whatever it is called. Its writer need not know of ids: the packer sees it by what is written.
//
//     ChapterOrder order(before, now, words);
//     if (order.questions.empty()) Publish(order.ids, order.words);

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace pack {

using ChapterId = std::int64_t;

struct Chapter {
    ChapterId id;      // of a new edition, what its writer gives as "chapterId", or 0
    int number;        // 0 when it is gone
    std::string name;  // as the library shows it
    std::string text;  // JSON, or what should have become some; empty when there is none
    Chapter Gone() const;
};

class ChapterOrder {
public:
    // Each "chapterId" that a writer ever gave, and whose it is. It need not be the id that is published.
    using Words = std::map<ChapterId, ChapterId>;

    // Before, behind those of the last edition, there are also those that are gone.
    ChapterOrder(const std::vector<Chapter>& before, const std::vector<Chapter>& now, Words words);

    std::vector<ChapterId> ids;  // of those of now
    Words words;
    // Where only the writer knows. As long as there is one, the ids are no more than a guess.
    std::vector<std::string> questions;

    // Without its number, where that only tells the place: "Chapter 3: The harbour" has a name, "Night 3" has none.
    static std::string NameAt(int number, const std::string& name);
    // False when a text of `here` stands under another id `there`.
    static bool HaveSameIds(const std::vector<Chapter>& there, const std::vector<Chapter>& here);

private:
    struct Seen : Chapter {
        bool hasOwnName = false;                // that no other has
        std::vector<std::size_t> phrases = {};  // a checksum of each, and one of the whole text
        Seen* same = nullptr;
    };
    enum class Names { Agree, Differ, Unclear };

    static std::vector<Seen> Read(const std::vector<Chapter>& chapters);
    static double Likeness(const Seen& a, const Seen& b, std::size_t common);  // up to 1; 0 when it tells nothing
    static bool IsLike(const Seen& a, const Seen& b);
    static Names Compare(const Seen& a, const Seen& b);
    static void Match(Seen& old, Seen& now);
    void MatchByWord();
    bool MayBeCalled(const Seen& old, const Seen& each) const;
    void MatchByTextAndName();
    void MatchByPlace();
    static void MatchInOrder(std::vector<Seen*> gap, std::vector<Seen*> open);
    void Ask();
    ChapterId Unused();

    std::vector<Seen> before, now;
    bool hasFirstIds = false;  // the writer has just numbered all chapters, which does not say that one is new
    std::set<ChapterId> used;
    ChapterId next = 1;
};

}  // namespace pack
