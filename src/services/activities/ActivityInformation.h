#pragma once

// What the server says of activities, of the daily sign-in and of invitations.

#include "app/helpers/Singleton.h"
#include "app/time/Countdown.h"
#include "services/books/records/BookAchievement.h"

namespace Resource {
class SpriteAtlas;
}

// A server may name one by its place among all values, so the numbers that the app has no use for are here too.
ENUM_TYPE(ActivityType, None = 0, Survey = 1, FiveComment = 2, Reserved3 = 3, Advertisement = 4, SignIn = 5,
          Reserved6 = 6, Reserved7 = 7, Exchange = 8, Reserved9 = 9, TimeLimitFreeDiamond = 10, Reserved11 = 11,
          Invite = 12)
ENUM_TYPE(TaskKind, None = 0, BindCode = 1, CumulativeLogin = 2, Chapter = 3, Book = 4, Buy = 5, Option = 6, Back1 = 7,
          Back2 = 8, Count = 9)

class ActivityInformation : public core::Object {
    CLASS_TYPE(ActivityInformation)

public:
    ActivityInformation() = default;
    explicit ActivityInformation(const core::Json& json);

    ActivityType type = ActivityType::None;
    std::string ID, deputyID;  // of the row, and of the survey, rating or film itself
    std::string name;
    int order = 0;
    std::string picture, address;
    TaskStatus status = TaskStatus::Undone;
    int number = 0;       // of films that are left today
    Countdown countdown;  // until the next one
    float diamondFree = 0, bookcouponsFree = 0;

private:
    float Seconds() const { return countdown; }
    void SetSeconds(float seconds) { countdown = seconds; }
};
using ActivityRef = std::shared_ptr<ActivityInformation>;

// --- The daily sign-in

class ActivitySignInDayInformation : public core::Object {
    CLASS_TYPE(ActivitySignInDayInformation)

public:
    int day = 0, diamond = 0, bookcoupons = 0;
    TaskStatus status = TaskStatus::Undone;
};

class ActivitySignInInformation : public core::Object {
    CLASS_TYPE(ActivitySignInInformation)

public:
    explicit ActivitySignInInformation(const core::Json& json = {});

    bool available = false;  // a day's gift waits
    std::vector<std::shared_ptr<ActivitySignInDayInformation>> data;
};

// --- Invitations

class TaskInformation : public core::Object {
    CLASS_TYPE(TaskInformation)

public:
    TaskInformation() = default;
    explicit TaskInformation(const core::Json& json);
    // Makes it a milestone: `step` friends have come, and the one before it asked for `begin`.
    void ToParseInviteProgress(const core::Json& json, int step, int begin);

    int ID = 0;
    std::string name;
    TaskKind kind = TaskKind::None;
    int min = 0, max = 0, step = 0;
    std::string paramter;  // as scripts spell it
    TaskStatus status = TaskStatus::Undone;
    std::string description;
    PropList rewards;
};
using InviteTasks = std::vector<std::shared_ptr<TaskInformation>>;

class ActivityInviteInformation : public core::Object {
    CLASS_TYPE(ActivityInviteInformation)

public:
    explicit ActivityInviteInformation(const core::Json& json = {});

    std::string inviterCode, invitedCode;  // the reader's own, and the friend's that they entered
    bool invitedStatus = false;            // they may enter one, or have
    int invitedNumber = 0;                 // of friends who entered theirs
    InviteTasks progress, inviterTask, invitedTask;

    bool HasAvailable() const;
};

class TaskResources : public Singleton<TaskResources> {
    CLASS_TYPE(TaskResources)

public:
    std::shared_ptr<Resource::SpriteAtlas> atlastaskicon;

    engine::SpriteRef GetTaskIcon(TaskKind kind);
    engine::SpriteRef GetTaskIcon(const std::string& key);  // null when there is none
};
