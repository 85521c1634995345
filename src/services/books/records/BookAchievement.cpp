/*
 * Keeps what a reader can earn in a book: posters, extra chapters and other achievements, each
 * with a status. Read turns the server's three lists into typed entries and replaces those held
 * before. The other methods work on these entries: they look one up by type and ID, mark it as
 * received, tell its reward, or say whether something waits to be collected.
 */
#include "services/books/records/BookAchievement.h"

#include <algorithm>

#include "services/books/records/BookInformation.h"

using core::Json;

namespace {

// "receive" counts only once "get" is true. Earned but not collected gives Available, the status
// that lights the red dot.
TaskStatus StatusOf(const Json& json) {
    if (!json.GetBool("get")) return TaskStatus::Undone;
    return json.GetBool("receive") ? TaskStatus::Received : TaskStatus::Available;
}

template <class Entry>
void Fill(std::vector<std::shared_ptr<Entry>>& list, const Json& entries) {
    list.clear();
    for (const Json& each : entries.Items()) list.push_back(std::make_shared<Entry>(each));
}

// The pointer is borrowed from the list and must not be kept across a Read, which drops the
// entries. It is null when no entry has the ID.
AchievementEntry* FindIn(const auto& list, int ID) {
    const auto found = std::ranges::find_if(list, [ID](const auto& each) { return each && each->ID == ID; });
    return found == list.end() ? nullptr : found->get();
}

bool HasAvailable(const auto& list) {
    return std::ranges::any_of(list, [](const auto& each) { return each && each->status == TaskStatus::Available; });
}

}  // namespace

AchievementEntry::AchievementEntry(const Json& json)
    : ID(json.GetInt("achieveId")),
      bookID(json.GetText("bookId")),
      description(json.GetText("description")),
      status(StatusOf(json)) {}

AchievementInfomation::AchievementInfomation(const Json& json)
    : AchievementEntry(json), diamond(json.GetInt("freeDiamond")), bookcoupons(json.GetInt("freeTicket")) {}

PosterInfomation::PosterInfomation(const Json& json)
    : AchievementEntry(json), cover(BookConfig::ImagePathPoster + json.GetText("picUrl")) {}

ExtraChapterInfomation::ExtraChapterInfomation(const Json& json)
    : AchievementEntry(json), title(json.GetText("chapterName")), brief(json.GetText("brief")) {}

void BookAchievement::Read(const Json& lists) {
    // Tells a book whose lists have not been given from one that has nothing to earn; the lists
    // are emptied in both cases.
    known = !lists.IsNull();
    Fill(poster, lists["posterList"]);
    Fill(chapter, lists["extraList"]);
    Fill(achievement, lists["otherList"]);
}

// An ID is sought only in the list of its type, so the type has to be right. An unexpected type
// finds nothing.
AchievementEntry* BookAchievement::Find(AchievementType type, int ID) const {
    if (type == AchievementType::Poster) return FindIn(poster, ID);
    if (type == AchievementType::ExtraChapter) return FindIn(chapter, ID);
    return type == AchievementType::Other ? FindIn(achievement, ID) : nullptr;
}

// Changes the status only, whatever it was before, and hands out nothing; the amounts come from
// Reward. An unknown ID is ignored.
void BookAchievement::AchievementAward(AchievementType type, int ID) {
    if (AchievementEntry* entry = Find(type, ID)) entry->status = TaskStatus::Received;
}

RewardRef BookAchievement::Reward(AchievementType type, int ID) const {
    auto reward = std::make_shared<RewardInformation>();
    // Only entries of the third list carry diamonds and coupons. For a poster, an extra chapter or
    // an unknown ID the cast fails, and the caller gets a reward left at its defaults, not a null.
    if (const auto* deed = core::As<AchievementInfomation>(Find(type, ID))) {
        reward->diamond = deed->diamond;
        reward->bookcoupons = deed->bookcoupons;
    }
    return reward;
}

bool BookAchievement::RedDot() const {
    return HasAvailable(poster) || HasAvailable(chapter) || HasAvailable(achievement);
}

CLASS_MEMBERS(AchievementEntry, core::Object, ID, bookID, description, status)
CLASS_MEMBERS(AchievementInfomation, AchievementEntry, diamond, bookcoupons)
CLASS_MEMBERS(PosterInfomation, AchievementEntry, cover)
CLASS_MEMBERS(ExtraChapterInfomation, AchievementEntry, title, brief, progress)
CLASS_MEMBERS(BookAchievement, core::Object, poster, chapter, achievement, Reset, AchievementAward, Reward,
              PROPERTY(RedDot))
