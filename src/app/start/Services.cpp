/*
 * Holds the one table that decides in which order services are made, started and dropped. The
 * Services constructor makes all of them, MainLogic::Init later walks Table() to start those with
 * a start function, and the destructor drops them in reverse. Each entry is a set of plain
 * function pointers, generated from the service's type by Made or Started. Making and starting are
 * separate passes, so a start function finds the instances of services further down as well.
 */
#include "app/start/Services.h"

#include <ranges>
#include <utility>

#include "app/Config.h"
#include "app/ConfigLogic.h"
#include "app/EventManager.h"
#include "app/SystemLogic.h"
#include "app/audio/AudioManager.h"
#include "app/helpers/Singleton.h"
#include "app/start/MainLogic.h"
#include "app/texts/BlockedTextLogic.h"
#include "app/texts/LanguageLogic.h"
#include "app/time/TimerManager.h"
#include "engine/Engine.h"
#include "hotfix/HotFixManager.h"
#include "hotfix/ScriptManager.h"
#include "net/HttpManager.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/account/LoginLogic.h"
#include "net/account/PlayerLogic.h"
#include "net/account/ProfileLogic.h"
#include "net/account/UserLogic.h"
#include "net/transport/IoThread.h"
#include "preview/dev/GMToolLogic.h"
#include "resource/ResourceManager.h"
#include "resource/downloads/ImageDownload.h"
#include "sdk/Adsdk.h"
#include "sdk/AnySdkManager.h"
#include "sdk/CrashSdk.h"
#include "sdk/DeviceSdk.h"
#include "sdk/ManifestSdk.h"
#include "sdk/PushMessageSdk.h"
#include "sdk/PushNoticeSdk.h"
#include "sdk/StatisticsSDK.h"
#include "sdk/UserSdk.h"
#include "services/ConditionLogic.h"
#include "services/RedDotLogic.h"
#include "services/ScheduleLogic.h"
#include "services/activities/ActivityLogic.h"
#include "services/books/BookLogic.h"
#include "services/books/RecommendBookLogic.h"
#include "services/items/ItemLogic.h"
#include "services/mail/MailLogic.h"
#include "story/player/BookPlotLookBackLogic.h"
#include "story/player/GameLogic.h"
#include "story/player/OptionADLogic.h"
#include "story/player/TextReadLogic.h"
#include "story/player/ZelGameFontLogic.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/ZelGameScriptLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/player/scene/ZelGameAudioLogic.h"
#include "story/player/scene/ZelGameEffectLogic.h"
#include "story/player/scene/ZelGameSceneLogic.h"
#include "ui/UIManager.h"

namespace {

// A service that MainLogic does not start.
template <class T>
constexpr Services::Entry Made() {
    // The lambdas capture nothing, so they become plain function pointers and the table can be
    // constexpr. Dropping sets the instance pointer to null before the delete: code that runs
    // during the destructor sees null, and a second drop does nothing.
    return {[] { HotFix::MakeService<T>(); }, [] { delete std::exchange(HotFix::InstanceOf<T>(), nullptr); }, nullptr,
            [] { return T::StaticType().name; }};
}
// The default start looks up the instance when it is called, not when the table is built, so make
// has to run first. A service whose start is something other than its own Init passes a function.
template <class T>
constexpr Services::Entry Started(void (*start)() = [] { HotFix::InstanceOf<T>()->Init(); }) {
    Services::Entry entry = Made<T>();
    entry.start = start;
    return entry;
}

void ConnectUnlessChosen() {
    // With the developers' choice of servers on, the start-up screen connects after the choice.
    if (!Config::choiceServer) NetManager::Init();
}
// ImageDownload has no entry of its own and is started here, right after the resource manager.
void StartResources() {
    Resource::ResourceManager::instance->Init();
    Resource::ImageDownload::Init();
}

// Moving a line changes three orders at once: making, starting and dropping. A constructor can
// count only on the services above its own line. MainLogic is made but has no start, since its
// Init is what walks this table and would otherwise call itself.
constexpr Services::Entry table[] = {
    Made<EventManager>(),
    Made<TimerManager>(),
    Made<MainLogic>(),
    Made<SystemLogic>(),
    Made<ManifestSdk>(),
    Made<UserSdk>(),
    Made<PushNoticeSdk>(),
    Made<PushMessageSdk>(),
    Made<CrashSdk>(),
    Made<StatisticsSDK>(),
    Made<DeviceSdk>(),
    Made<Adsdk>(),
    Made<IoThread>(),
    Made<NetProtocolManager>(),
    Started<HttpManager>(),
    Started<AnySdkManager>(),
    Started<LoginLogic>(),
    Started<ScheduleLogic>(),
    Started<NetManager>(ConnectUnlessChosen),
    Started<Resource::ResourceManager>(StartResources),
    Started<HotFix::HotFixManager>(),
    Started<Quelba::ScriptManager>(),
    Started<UserLogic>(),
    Started<PlayerLogic>(),
    Started<ProfileLogic>(),
    Made<ZelGameJLogic>(),
    Made<ZelGameScriptLogic>(),
    Made<ZelGameFontLogic>(),
    Made<ZelGameCharacterLogic>(),
    Made<ZelGameSceneLogic>(),
    Made<ZelGameEffectLogic>(),
    Made<ZelGameAudioLogic>(),
    Made<TextReadLogic>(),
    Made<BookPlotLookBackLogic>(),
    Started<GameLogic>(),
    Started<ConfigLogic>(),
    Started<UI::UIManager>(),
    Started<AudioManager>(),
    Started<BookLogic>(),
    Started<ActivityLogic>(),
    Started<RedDotLogic>(),
    Started<BlockedTextLogic>(),
    Started<MailLogic>([] { MailLogic::Instance->Register(); }),
    Started<GMToolLogic>(),
    Started<LanguageLogic>(),
    Started<ConditionLogic>(),
    Started<OptionADLogic>(),
    Started<ItemLogic>(),
    Made<ItemDataManager>(),
    Started<RecommendBookLogic>(),
};

}  // namespace

// The table is static, so the span stays valid for the whole run.
std::span<const Services::Entry> Services::Table() { return table; }

Services::Services() {
    for (const Entry& each : table) each.make();
}

Services::~Services() {
    // The engine must outlive this object, because the scene is reached through it.
    engine::Engine::Get().scene.Close();
    Singletons::End();
    // Backwards, so that a destructor can still use the services listed above its own:
    // RecommendBookLogic goes first, EventManager last.
    for (auto each = std::rbegin(table); each != std::rend(table); ++each) each->drop();
}
