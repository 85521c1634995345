/*
 * Keeps the reader's profile and head picture, passes on changes of the balance, and decides when
 * to ask for a rating. The setters of PlayerData put default values in place for a reader without
 * a social account, and most of them send an event for the screens. A head goes from SetImgUrl to
 * SetHead, which finds the sprite on the web, in the atlas or in the default one. Login, atlas and
 * download may finish in any order, so the atlas applies the current address again when it
 * arrives. For the rating, limits from the server are held against counts kept in the settings.
 */
#include "net/account/PlayerLogic.h"

#include "app/ConfigLogic.h"
#include "app/helpers/Extensions.h"
#include "app/time/TimeUtils.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "engine/Engine.h"
#include "engine/ui/Image.h"
#include "net/ENetProtocolId.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/account/UserLogic.h"
#include "resource/ResourceManager.h"
#include "sdk/StatisticsSDK.h"
#include "sdk/UserSdk.h"
#include "services/ScheduleLogic.h"
#include "ui/UIManager.h"

namespace {

// Stands for the default head and is treated like an empty address.
constexpr const char* kUsualHead = "-1";

bool IsBound() { return UserLogic::instance->isLoginByThird(); }
// Looks for "http" anywhere in the text, which covers https as well. A sprite in the atlas must
// therefore not have it in its name.
bool IsWebAddress(const std::string& url) { return url.find("http") != std::string::npos; }

void SetCount(int& count, int value, EEvent event) {
    // The new value is stored before the event goes out, so a handler that reads the count gets
    // the new one. An equal value sends nothing.
    if (std::exchange(count, value) != value) EventManager::SendEvent(event, {value});
}

}  // namespace

// --- The profile

void PlayerData::SetName(const std::string& name) {
    // Without a social account, or with an empty name, user id 42 becomes "UID42". The id has to
    // be in `userData` before the name is set.
    _name = IsBound() && !name.empty() ? name : "UID" + UserLogic::instance->userData->userId();
}
void PlayerData::SetImgUrl(const std::string& url) {
    _imgUrl = IsBound() ? url : kUsualHead;
    // Called even when the address is the same, which loads the head again.
    PlayerLogic::instance->SetHead(_imgUrl);
}
void PlayerData::SetPosition(const std::string& position) {
    if (position == _position) return;
    _position = IsBound() && !position.empty() ? position : "None";
    EventManager::SendEvent(EEvent::RefreshUserPositon, {_position});
}
std::string PlayerData::showIntroduce() const {
    // Asked first, so that nobody is invited to log in where that is not allowed.
    if (!UserSdk::instance->isAllowLogin) return " ";
    if (!IsBound()) return "Log in to set the profile";
    return introduce.empty() ? "Click the image to edit your profile" : introduce;
}
void PlayerData::SetCollectCount(int count) { SetCount(_collectCount, count, EEvent::RefreshUserCollect); }
void PlayerData::SetCommentCount(int count) { SetCount(_commentCount, count, EEvent::RefreshUserComment); }
void PlayerData::SetGiveLikeCount(int count) { SetCount(_giveLikeCount, count, EEvent::RefreshUserGiveLike); }

// --- The service

void PlayerLogic::Init() {
    NetProtocolManager::Add(ENetProtocolId::GetEvaluateInfo, {this, &PlayerLogic::GetEvaluateInfo});
    NetProtocolManager::Add(ENetProtocolId::UpdatePlayerBank, {this, &PlayerLogic::UpdatePlayerBank});
    EventManager::AddStaticHandlerOnce({this, &PlayerLogic::OnReset},
                                       {EEvent::CTRL_Reset_Book, EEvent::CTRL_Reset_Chapter});
    EventManager::AddStaticHandlerOnce({this, &PlayerLogic::ConsumeDiamond}, {EEvent::ConsumeDiamond});
}

void PlayerLogic::UpdatePlayerBank(NetProtocol& protocol) {
    // A refusal leaves the balances as they were.
    if (protocol.code != 0) return core::Log::Error("Coin:{}", protocol.code);
    playerData->bank->UpdateCurrency(protocol.data);
}

void PlayerLogic::OnReset(int, const EventArgs&) {
    EventManager::SendEvent(EEvent::UI_ShowAfterUpdate, {"UIBookCover"});
}

void PlayerLogic::ConsumeDiamond(int, const EventArgs& args) {
    // The arguments are a price, a number and a text. What is missing becomes an empty text and
    // then 0 as a number, so an event without arguments ends at the price check.
    const auto text = [&](std::size_t index) { return index < args.size() ? args[index].ToText() : std::string(); };
    const int price = core::TryParseInteger<int>(text(0)).value_or(0);
    if (price < 1) return;
    StatisticsSDK::Instance->OnPurchase("diamond", price, static_cast<int>(diamond()),
                                        core::TryParseInteger<int>(text(1)).value_or(0), text(2));
}

void PlayerLogic::RequestInformation(const std::vector<std::string>& keys) {
    ConfigLogic::Instance->RequestInformation(keys);
}

// --- Heads

void PlayerLogic::LoadHeadAtlas() {
    NetManager::SendStaticLoadMain(ELoadMainProcess::LoadHeadIconAtlas, true);
    const auto arrived = [](const Resource::AtlasRef& atlas) {
        // The atlas arrives later, when the service may be gone. Without an atlas the sprites stay
        // as they are.
        if (!instance || !atlas) return;
        instance->headAtlas = atlas;
        instance->defaultSprite = atlas->GetSprite("defaultHead");
        NetManager::SendStaticLoadMain(ELoadMainProcess::LoadHeadIconAtlas, false);
        // The login may have been faster.
        instance->SetHead(playerData->imgUrl());
    };
    Resource::ResourceManager::LoadSpriteAtlasRes("headicon", "headicon", true, arrived);
}

void PlayerLogic::SetHead(const std::string& imgUrl) {
    // Remembers the latest wish. If A is still loading when B is asked for, A's sprite arrives, no
    // longer matches and is dropped.
    wantedHead = imgUrl;
    if (IsWebAddress(imgUrl)) {
        Extensions::LoadSpriteByUrl(imgUrl, {}, [imgUrl](const engine::SpriteRef& sprite) {
            if (!instance || !sprite || instance->wantedHead != imgUrl) return;
            core::Log::Info("Url Sprite DownLoad Succeess");
            instance->LoadHeadSuccess(sprite);
        });
    } else if (imgUrl.empty() || imgUrl == kUsualHead) {
        // Before the atlas is there the default sprite may still be empty; its arrival calls
        // SetHead again.
        LoadHeadSuccess(defaultSprite);
    } else if (headAtlas) {
        // Without the atlas nothing happens yet: the old head stays until the atlas arrives and
        // repeats the call.
        LoadHeadSuccess(headAtlas->GetSprite(imgUrl));
    }
}

void PlayerLogic::LoadHeadSuccess(const engine::SpriteRef& sprite) {
    headSprite = sprite;
    EventManager::SendEvent(EEvent::RefreshUserHeader);
}

// Chooses as SetHead does, but for any image: `wantedHead` and `headSprite` stay untouched and no
// event goes out. A name from the atlas leaves the image unchanged while the atlas is not there,
// and nothing repeats the call.
void PlayerLogic::GetHeadIcon(engine::Image* image, const std::string& imgUrl) {
    if (!image) return;
    if (IsWebAddress(imgUrl))
        Extensions::LoadSpriteByUrl(*image, imgUrl);
    else if (imgUrl.empty() || imgUrl == kUsualHead)
        image->SetSprite(defaultSprite);
    else if (headAtlas)
        image->SetSprite(headAtlas->GetSprite(imgUrl));
}

// --- Asking for a rating

void PlayerLogic::GetEvaluateInfo(NetProtocol& protocol) {
    // After a refusal the earlier limits stay in force.
    if (protocol.code != 0) return;
    isEvaluate = protocol.data.GetBool("hasEvaluated");
    showEvaluateCount = protocol.data.GetInt("timesN");
    readChapterCount = protocol.data.GetInt("chapterN");
    evaluateIntervaldays = protocol.data.GetInt("dayN");
    ScheduleLogic::Instance->ScheduleUpdate(Schedule::Appraise, 1);
}

namespace {

// The counts outlive a run under these names, so renaming a key loses what was stored under the
// old one.
constexpr const char *kReadCount = "CurrentReadAllChapters", *kAskedCount = "CurrentTipEvaluateTimes",
                     *kAskedLast = "LastTipEvaluateTime";

int NowInSeconds() { return static_cast<int>(Utils::TimeUtils::Ticks() / 1000); }

}  // namespace

void PlayerLogic::CheckNeedShowEvaluate() {
    core::Settings& settings = engine::Engine::Get().settings;
    // Each call counts as one more chapter read, also when the reader has already given a rating.
    const int read = settings.GetInt(kReadCount) + 1;
    settings.SetInt(kReadCount, read);
    if (isEvaluate) return;
    const int asked = settings.GetInt(kAskedCount);
    // Worked out in 64 bits, so that the subtraction cannot overflow whatever the settings hold.
    const std::int64_t passed = std::int64_t{NowInSeconds()} - settings.GetInt(kAskedLast);
    // With limits of 3 chapters, 2 times and 7 days, the first question comes at the third
    // chapter. The second needs more than 604800 seconds since then, and after it `asked` is 2 and
    // no more follow. The number of times does not limit the first question.
    const bool isDue = asked == 0 ? read >= readChapterCount
                                  : asked < showEvaluateCount && passed > std::int64_t{evaluateIntervaldays} * 86400;
    if (isDue) ShowEvaluate();
}

void PlayerLogic::ShowEvaluate() {
    core::Settings& settings = engine::Engine::Get().settings;
    UI::UIManager::instance->OpenPanel(UI::EUIPanel::UIEvaluate);
    // Counted when the panel is opened, whatever the reader does with it. Both values are needed
    // by the next CheckNeedShowEvaluate.
    settings.SetInt(kAskedCount, settings.GetInt(kAskedCount) + 1);
    settings.SetInt(kAskedLast, NowInSeconds());
}

CLASS_MEMBERS(PlayerData, core::Object, ACCESSOR(name, name, SetName), ACCESSOR(imgUrl, imgUrl, SetImgUrl),
              ACCESSOR(position, position, SetPosition), introduce, PROPERTY(showIntroduce),
              ACCESSOR(collectCount, collectCount, SetCollectCount),
              ACCESSOR(commentCount, commentCount, SetCommentCount),
              ACCESSOR(giveLikeCount, giveLikeCount, SetGiveLikeCount), followingCount, followerCount, storiesCount,
              bank)
CLASS_MEMBERS(PlayerLogic, HotFix::ScriptBase, PROPERTY(instance), PROPERTY(playerData), Init, PROPERTY(diamond),
              PROPERTY(bookCoupons), DiamondEnough, BookCouponsEnough, headAtlas, defaultSprite, headSprite,
              LoadHeadAtlas, SetHead, GetHeadIcon, LoadHeadSuccess, isEvaluate, showEvaluateCount, readChapterCount,
              evaluateIntervaldays, CheckNeedShowEvaluate, ShowEvaluate, RequestInformation)
