/*
 * Loads what is needed after a login and asks for news about once an hour while the app stays
 * open. Two ways lead to Load: LoadAfterLogin goes through a fixed list without waiting for
 * answers, while ScheduleUpdate and Next work through the schedule map, where a report starts the
 * next pending step. The timer calls LookForNews, which sets it again for the following hour. Init
 * has to run before LoadAfterLogin, because it creates that timer.
 */
#include "services/ScheduleLogic.h"

#include <algorithm>
#include <span>

#include "app/ConfigLogic.h"
#include "app/texts/BlockedTextLogic.h"
#include "app/texts/LanguageLogic.h"
#include "core/Log.h"
#include "net/ENetProtocolId.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "sdk/Adsdk.h"
#include "services/RedDotLogic.h"
#include "services/activities/ActivityLogic.h"
#include "services/books/BookLogic.h"
#include "services/books/RecommendBookLogic.h"
#include "services/items/ItemLogic.h"
#include "services/mail/MailLogic.h"

namespace {

// A step that has begun needs a value of its own: left at 0, it would be found as pending by the
// next report and started twice.
constexpr int kPending = 0, kAskedFor = -1;

constexpr Schedule kFirstLogin[] = {Schedule::Config,        Schedule::Language, Schedule::BlockedText,
                                    Schedule::Advertisement, Schedule::Shelf,    Schedule::Mail,
                                    Schedule::SignIn,        Schedule::Reddot,   Schedule::Recomment,
                                    Schedule::Bag,           Schedule::Appraise};
// The account may be another one.
constexpr Schedule kLaterLogin[] = {Schedule::Shelf, Schedule::SignIn, Schedule::Mail, Schedule::Bag};

// The end is reported as soon as the call returns, so anything that the load merely sets going is
// not part of the measured step.
void Timed(ELoadMainProcess step, void (*load)()) {
    NetManager::SendStaticLoadMain(step, true);
    load();
    NetManager::SendStaticLoadMain(step, false);
}

void LoadVideos() {
    for (const AdPositon place : {AdPositon::Activity, AdPositon::Option}) Adsdk::instance->LoadVideo(place, false);
}

// What another day changes. Nobody has asked for it, so a refusal is not told.
constexpr std::pair<ENetProtocolId, void (*)(NetProtocol& reply)> kNews[] = {
    {ENetProtocolId::ActivitySignIn, [](NetProtocol& reply) { ActivityLogic::Instance->TakeSignIn(reply.data); }},
    {ENetProtocolId::BookShelf, [](NetProtocol& reply) { BookLogic::Instance->OnReceive_Shelf(reply); }},
    {ENetProtocolId::BookToday, [](NetProtocol& reply) { BookLogic::Instance->OnReceive_Today(reply); }},
    {ENetProtocolId::MailList, [](NetProtocol& reply) { MailLogic::Instance->OnReceive_Mail(reply); }}};

void TakeNews(NetProtocol& reply) {
    if (reply.code != 0) return;
    // One handler serves all four requests. The reply names its message as text, so each id is
    // turned into text to find the entry that takes it.
    for (const auto& [id, take] : kNews)
        if (reply.mId == std::to_string(MessageId(id))) take(reply);
}

}  // namespace

void ScheduleLogic::Init() {
    // The length is not known here; AwaitNews sets it, first after a login and then at each round.
    news = Timer::Create(TimerType::Clock, {this, [this](Timer&, const TimerArgs&) { LookForNews(); }});
}

void ScheduleLogic::ScheduleAdd(Schedule key) { schedule.emplace(key, kPending); }
void ScheduleLogic::ScheduleClear() { schedule.clear(); }

void ScheduleLogic::SetState(Schedule key, int state) {
    // Steps that were not listed are passed over and not added. Services report in any case, also
    // when LoadAfterLogin started them, and such reports must not change the share in Notice.
    if (const auto listed = schedule.find(key); listed != schedule.end()) listed->second = state;
}

void ScheduleLogic::ScheduleUpdate(Schedule key, int value) {
    SetState(key, value);
    Notice();
    // With Shelf at -1 and Mail at 0, a report of Shelf with 1 sends the share 0.5 and then starts
    // Mail. The search takes the first pending step, whichever step has reported.
    const auto pending = std::ranges::find(schedule, kPending, &std::pair<Schedule, int>::second);
    if (pending != schedule.end()) Next(pending->first);
}

void ScheduleLogic::Notice() const {
    const auto done = std::ranges::count_if(schedule, [](const auto& step) { return step.second > 0; });
    // The lower bound of 1 avoids dividing by zero: an empty schedule reports 0, and three steps
    // done out of four report 0.75.
    EventManager::SendEvent(EEvent::Schedule,
                            {static_cast<float>(done) / static_cast<float>(std::max<std::size_t>(schedule.size(), 1))});
}

void ScheduleLogic::Next(Schedule key) {
    // Marked before loading, since a load may report back within the call. Marked afterwards, the
    // step would still look pending to that report, and its result would be overwritten.
    SetState(key, kAskedFor);
    Load(key, true);
}

void ScheduleLogic::LoadAfterLogin(bool isFirst) {
    AwaitNews();
    for (const Schedule step : isFirst ? std::span<const Schedule>(kFirstLogin) : kLaterLogin) {
        try {
            Load(step, isFirst);
        } catch (const std::exception& error) {  // the others are no worse for it
            core::Log::Error("After the login, {} could not be loaded: {}", core::EnumName(step), error.what());
        }
    }
}

// The app may stay open overnight. Wherever the server is, its day begins at a full hour, but it cannot answer all
// devices at once.
void ScheduleLogic::AwaitNews() {
    constexpr int kHour = 3600, kClocksDiffer = 30, kUntilAllAsked = 600;  // seconds
    const auto sinceHour = static_cast<int>(Timer::RealNowTime() / 1000 % kHour);
    const int ownMoment = engine::Engine::Get().random.Between(kClocksDiffer, kUntilAllAsked);
    // At 20 minutes past the hour with 90 drawn, this gives 3600 - 1200 + 90 = 2490 seconds, a
    // minute and a half after the next full hour. The draw is at least 30, so a device whose clock
    // runs slightly fast does not ask too early.
    news->ResetLength(static_cast<float>(kHour - sinceHour + ownMoment));
}

void ScheduleLogic::LookForNews() {
    // The next round is set first, so it does not depend on how the requests below fare.
    AwaitNews();
    for (const auto& [id, take] : kNews) NetProtocolManager::Ask(id, {}, &TakeNews);
    ItemLogic::instance->SendGetUserItemsData();
    RecommendBookLogic::instance->SendGetRecommendBookData();
    RecommendBookLogic::instance->GetBookAdData();
    BookLogic::Instance->NetworkConnectionFailure();  // covers ask for their price anew
}

// Only Shelf and SignIn are told whether this is the first login; the other steps load the same
// way each time. Steps started by Next count as first.
void ScheduleLogic::Load(Schedule step, bool isFirst) {
    switch (step) {
        case Schedule::Shelf:
            return BookLogic::Instance->Enter(isFirst);
        case Schedule::Recomment:
            return RecommendBookLogic::instance->SendGetRecommendBookData();
        case Schedule::Mail:
            return MailLogic::Instance->Reload();
        case Schedule::Bag:
            return ItemLogic::instance->SendGetUserItemsData();
        case Schedule::SignIn:
            return isFirst ? ActivityLogic::Instance->RequestActivitySignIn() : ActivityLogic::Instance->First();
        case Schedule::Reddot:
            return RedDotLogic::Instance->RequestReddot();
        case Schedule::Config:
            return ConfigLogic::Instance->Enter();
        case Schedule::Language:
            return Timed(ELoadMainProcess::LoadMessageText, LanguageLogic::ReadData);
        case Schedule::BlockedText:
            return BlockedTextLogic::Instance->Load();
        case Schedule::Advertisement:
            return Timed(ELoadMainProcess::InitAdSdk, LoadVideos);
        case Schedule::Appraise:
            NetProtocolManager::Ask(ENetProtocolId::GetEvaluateInfo);
            return;
        // Has nothing to load. With all values named and no default, a compiler can warn when a
        // new step lacks its case.
        case Schedule::Count:
            return;
    }
}

CLASS_MEMBERS(ScheduleLogic, HotFix::ScriptBase, PROPERTY(Instance), Init, schedule, ScheduleAdd, ScheduleClear,
              ScheduleUpdate, Notice, Next)
