/*
 * Turns the server's JSON on activities, the sign-in calendar and invitations into records that
 * screens and scripts read, and finds the icon of a task. The constructors do the reading, and the
 * status of a task, a film or a day is worked out there from flags and counts. An invitation
 * record builds its tasks first and then chains its milestones, where one begins at the count the
 * last one asked for.
 */
#include "services/activities/ActivityInformation.h"

#include <algorithm>

#include "app/helpers/Extensions.h"
#include "app/time/TimeUtils.h"
#include "resource/ResourceManager.h"

using core::Json;

namespace {

// Received wins over the other flag: a task with both set has been claimed and is not offered
// again.
TaskStatus StatusOfTask(const Json& json) {
    if (json.GetBool("receiveStatus")) return TaskStatus::Received;
    return json.GetBool("rewardStatus") ? TaskStatus::Available : TaskStatus::Undone;
}

InviteTasks TasksOf(const Json& array) {
    InviteTasks tasks;
    for (const Json& each : array.Items()) tasks.push_back(std::make_shared<TaskInformation>(each));
    return tasks;
}

}  // namespace

ActivityInformation::ActivityInformation(const Json& json)
    : type(Extensions::GetEnum<ActivityType>(json, "activityType")),
      ID(json.GetText("activityId")),
      order(json.GetInt("activitySeq")),
      picture(json.GetText("picUrl")) {
    // The keys depend on the type. For a type without a branch here, the deputy ID, name and
    // address stay empty and the status stays Undone.
    if (type == ActivityType::Survey) {
        deputyID = json.GetText("questionId");
        name = json.GetText("questionName");
        address = json.GetText("questionUrl");
        status = Extensions::GetEnum<TaskStatus>(json, "doStatus");
        diamondFree = static_cast<float>(json.GetDouble("freeDiamond"));
    } else if (type == ActivityType::FiveComment) {
        deputyID = json.GetText("praiseId");
        name = json.GetText("praiseName");
        address = json.GetText("url");
    } else if (type == ActivityType::Advertisement) {
        deputyID = json.GetText("advId");
        name = json.GetText("advName");
        number = json.GetInt("viewTimes");
        diamondFree = static_cast<float>(json.GetDouble("freeDiamond"));
        bookcouponsFree = static_cast<float>(json.GetDouble("freeTicket"));
        if (number != 0) countdown = Utils::TimeUtils::Remaining(json.GetLong("nextTimestamp"));
        // With 3 films left and 40 seconds to go the row is Undone, with 3 left and no time to go
        // it is Available, and with none left it is Received whatever the time.
        status = number == 0 ? TaskStatus::Received : countdown > 0 ? TaskStatus::Undone : TaskStatus::Available;
    }
}

ActivitySignInInformation::ActivitySignInInformation(const Json& json) {
    const Json& gifts = json["activityLogin"];
    // Without gifts there are no days at all, so `data` stays empty and `available` false.
    if (gifts.IsNull()) return;
    for (const int number : {1, 2, 3, 4, 5, 6, 7, 14, 21, 28}) {
        // The server's list goes by place and not by day number, so the size must be read before
        // the new day is added: day 14 is the eighth entry and takes index 7.
        const Json& state = json["userLoginPeriodList"][data.size()];
        ActivitySignInDayInformation& day = *data.emplace_back(std::make_shared<ActivitySignInDayInformation>());
        day.day = number;
        day.diamond = gifts.GetInt("freeDiamond" + std::to_string(number));
        day.bookcoupons = gifts.GetInt("freeTicket" + std::to_string(number));
        // A day that was not reached stays Undone. One that was reached is Available until its
        // gift has been received.
        if (state.GetInt("got") == 1)
            day.status = state.GetInt("received") == 1 ? TaskStatus::Received : TaskStatus::Available;
        available |= day.status == TaskStatus::Available;
    }
}

TaskInformation::TaskInformation(const Json& json)
    : ID(json.GetInt("taskId")),
      name(json.GetText("taskName")),
      kind(Extensions::GetEnum<TaskKind>(json, "taskType")),
      max(json.GetInt("targetNum")),
      step(json.GetInt("taskNum")),
      status(StatusOfTask(json)),
      rewards(PropInformation::ListOf(json["propsList"])) {}

// `step` is the total of friends, not the share within this milestone. With 4 friends and
// milestones at 3 and 5, the first gets min 0, max 3, step 4 and the second min 3, max 5, step 4.
void TaskInformation::ToParseInviteProgress(const Json& json, int friends, int begin) {
    ID = json.GetInt("awardId");
    step = friends;
    min = begin;
    max = json.GetInt("invitedNum");
    name = std::to_string(max);
    status = StatusOfTask(json);
    // A claimed milestone lists no reward. For the others one is appended, so call this once on a
    // fresh record.
    if (status == TaskStatus::Received) return;
    PropInformation& diamonds = *rewards.emplace_back(std::make_shared<PropInformation>());
    diamonds.sprite = "diamond";
    diamonds.count = json.GetInt("diamondNum");
}

ActivityInviteInformation::ActivityInviteInformation(const Json& json)
    : inviterCode(json.GetText("inviterCode")),
      invitedCode(json.GetText("invitedCode")),
      invitedStatus(json.GetBool("invitedStatus")),
      invitedNumber(json.GetInt("invitedNumber")),
      inviterTask(TasksOf(json["transmittedTask"])),
      invitedTask(TasksOf(json["completedTask"])) {
    // The target that came with these tasks gives way to the number of invited friends.
    for (const auto& task : inviterTask) task->max = invitedNumber;
    for (const Json& each : json["countAwardList"].Items()) {
        // This must be read before the new milestone is added, or back() would be that one. The
        // ranges join up only if the server lists the milestones in rising order.
        const int begin = progress.empty() ? 0 : progress.back()->max;
        progress.emplace_back(std::make_shared<TaskInformation>())->ToParseInviteProgress(each, invitedNumber, begin);
    }
}

bool ActivityInviteInformation::HasAvailable() const {
    // Null entries are passed over, as scripts can reach these lists too.
    const auto waits = [](const auto& task) { return task && task->status == TaskStatus::Available; };
    return std::ranges::any_of(invitedTask, waits) || std::ranges::any_of(inviterTask, waits) ||
           std::ranges::any_of(progress, waits);
}

engine::SpriteRef TaskResources::GetTaskIcon(TaskKind kind) {
    constexpr std::pair<TaskKind, const char*> kIcons[] = {{TaskKind::BindCode, "task_6"},
                                                           {TaskKind::Chapter, "task_4"},
                                                           {TaskKind::Book, "task_2"},
                                                           {TaskKind::Buy, "task_5"},
                                                           {TaskKind::Option, "task_3"}};
    for (const auto& [each, icon] : kIcons)
        if (each == kind) return GetTaskIcon(icon);
    // Kinds without an entry, such as CumulativeLogin, share this icon.
    return GetTaskIcon("task_1");
}

engine::SpriteRef TaskResources::GetTaskIcon(const std::string& key) {
    // The atlas is made at the first request and kept for later ones.
    if (!atlastaskicon) atlastaskicon = std::make_shared<Resource::SpriteAtlas>("icons");
    return atlastaskicon->GetSprite(key);
}

// Scripts see the countdown as a plain number of seconds, read and set through the accessors.
CLASS_MEMBERS(ActivityInformation, core::Object, CONSTRUCTOR(), CONSTRUCTOR(const core::Json&), type, ID, deputyID,
              name, order, picture, address, status, number, ACCESSOR(countdown, Seconds, SetSeconds), diamondFree,
              bookcouponsFree)
CLASS_MEMBERS(ActivitySignInDayInformation, core::Object, day, diamond, bookcoupons, status)
CLASS_MEMBERS(ActivitySignInInformation, core::Object, CONSTRUCTOR(), CONSTRUCTOR(const core::Json&), available, data)
CLASS_MEMBERS(TaskInformation, core::Object, CONSTRUCTOR(), CONSTRUCTOR(const core::Json&), ToParseInviteProgress, ID,
              name, kind, min, max, step, paramter, status, description, rewards)
CLASS_MEMBERS(ActivityInviteInformation, core::Object, CONSTRUCTOR(), CONSTRUCTOR(const core::Json&), inviterCode,
              invitedCode, invitedStatus, invitedNumber, progress, inviterTask, invitedTask)
CLASS_MEMBERS(TaskResources, core::Object, PROPERTY(Instance), atlastaskicon,
              OVERLOAD(GetTaskIcon, engine::SpriteRef(TaskKind)),
              OVERLOAD(GetTaskIcon, engine::SpriteRef(const std::string&)))
