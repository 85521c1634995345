/*
 * Keeps two counts for each condition, one in all under its plain name and one for the local day
 * under the name with the date. Init clears an old day's keys and fills the map from the settings;
 * after that each change goes to both together. Breathe has to be called regularly, since it
 * counts the time online and notices a new day.
 */
#include "services/ConditionLogic.h"

#include <fmt/core.h>

#include "app/EventManager.h"
#include "app/helpers/Extensions.h"
#include "app/time/TimeUtils.h"
#include "core/Numbers.h"
#include "engine/Engine.h"

namespace {

core::Settings& Settings() { return engine::Engine::Get().settings; }

std::string Today() {
    const core::Clock& clock = engine::Engine::Get().clock;
    return Common::TimeUtils::DateTime2DateStr(clock.Now() + clock.LocalOffset());
}

std::string DayKey(std::string_view condition, const std::string& day) { return fmt::format("{}_{}", condition, day); }

std::string KeyOf(ConditionEnum condition, bool isDay) {
    const std::string_view name = core::EnumName(condition);
    return isDay ? DayKey(name, Today()) : std::string(name);
}

}  // namespace

void ConditionLogic::Init() {
    DeleteOldDayCondition();
    ReadCurrentValue();
}

void ConditionLogic::Breathe() {
    currentTimer += engine::Engine::Get().time.delta;
    // What exceeds the interval is dropped, not carried over: at 60.02 seconds the minute is
    // counted and the next one begins at 0.
    if (currentTimer <= timer) return;
    currentTimer = 0;
    if (currentDay != Today()) DeleteOldDayCondition();
    ChangeCondition(ConditionEnum::OnLineTime);
}

void ConditionLogic::ChangeCondition(ConditionEnum condition, const std::vector<core::Any>& args) {
    for (const bool isDay : {false, true}) SaveConditionValue(condition, KeyOf(condition, isDay), args);
    // Sent after both counts are stored, so a handler that calls GetConditionTime reads the new
    // values.
    EventManager::SendEvent(EEvent::ConditionChange, {static_cast<int>(condition)});
}

int ConditionLogic::GetConditionTime(ConditionEnum condition, bool isDay) const {
    return Extensions::GetValue(counts, KeyOf(condition, isDay));
}

void ConditionLogic::SaveConditionValue(ConditionEnum condition, const std::string& key,
                                        const std::vector<core::Any>& args) {
    int& count = counts[key];
    // ReadChapterEnd is set, not counted: with 12 stored, an argument of 7 leaves 7, and no
    // argument or one that is no integer leaves 0. Nothing keeps its count, which is still
    // written.
    if (condition == ConditionEnum::ReadChapterEnd)
        count = args.empty() ? 0 : core::TryParseInteger<int>(args[0].ToText()).value_or(0);
    else if (condition != ConditionEnum::Nothing)
        ++count;
    Settings().SetInt(key, count);
}

void ConditionLogic::DeleteOldDayCondition() {
    currentDay = Today();
    // Only the day noted last needs clearing. With "2026-12-26" noted and the 28th today,
    // "OnLineTime_2026-12-26" goes and the plain "OnLineTime" stays.
    if (const std::string before = Settings().GetText("ConditionDay"); !before.empty() && before != currentDay)
        for (const core::EnumMember& each : core::TypeOf<ConditionEnum>().EnumMembers())
            Settings().Delete(DayKey(each.name, before));
    // Must follow the deletion, which needs the old date to build the keys.
    Settings().SetText("ConditionDay", currentDay);
}

void ConditionLogic::ReadCurrentValue() {
    for (const core::EnumMember& each : core::TypeOf<ConditionEnum>().EnumMembers())
        for (const std::string& key : {std::string(each.name), DayKey(each.name, Today())})
            counts[key] = Settings().GetInt(key);
}

CLASS_MEMBERS(ConditionLogic, HotFix::ScriptBase, PROPERTY(Instance), timer, currentTimer, currentDay, Init, Breathe,
              ChangeCondition, GetConditionTime, SaveConditionValue, DeleteOldDayCondition, ReadCurrentValue)
