#pragma once

// What a reader can reach in the current book: posters, extra chapters, and deeds that pay.

#include "services/items/RewardInformation.h"

ENUM_TYPE(AchievementType, Other = 0, Poster = 1, ExtraChapter = 2)
// Of whatever can be claimed. Available: it was earned, and waits.
ENUM_TYPE(TaskStatus, Undone = 0, Available = 1, Received = 2)

class AchievementEntry : public core::Object {
    CLASS_TYPE(AchievementEntry)

public:
    explicit AchievementEntry(const core::Json& json = {});

    int ID;
    std::string bookID, description;
    TaskStatus status;
};

class AchievementInfomation : public AchievementEntry {
    CLASS_TYPE(AchievementInfomation)

public:
    explicit AchievementInfomation(const core::Json& json = {});
    int diamond, bookcoupons;
};

class PosterInfomation : public AchievementEntry {
    CLASS_TYPE(PosterInfomation)

public:
    explicit PosterInfomation(const core::Json& json = {});
    std::string cover;
};

class ExtraChapterInfomation : public AchievementEntry {
    CLASS_TYPE(ExtraChapterInfomation)

public:
    explicit ExtraChapterInfomation(const core::Json& json = {});
    std::string title, brief;
    float progress = 0;
};

class BookAchievement : public core::Object {
    CLASS_TYPE(BookAchievement)

public:
    std::vector<std::shared_ptr<PosterInfomation>> poster;
    std::vector<std::shared_ptr<ExtraChapterInfomation>> chapter;
    std::vector<std::shared_ptr<AchievementInfomation>> achievement;
    bool known = false;  // the server has answered

    void Read(const core::Json& lists);  // in place of what it held
    void Reset() { Read({}); }
    void AchievementAward(AchievementType type, int ID);  // it was claimed
    RewardRef Reward(AchievementType type, int ID) const;
    bool RedDot() const;  // something waits to be claimed

private:
    AchievementEntry* Find(AchievementType type, int ID) const;
};
