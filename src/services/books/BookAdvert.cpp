// The advert of the home screen: it comes when the reader idles, shakes now and then, and goes by itself.

#include <fmt/core.h>

#include "app/ConfigLogic.h"
#include "app/helpers/Extensions.h"
#include "app/time/TimeUtils.h"
#include "core/Numbers.h"
#include "net/ENetProtocolId.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "resource/downloads/CacheSpriteManager.h"
#include "services/Screens.h"
#include "services/books/RecommendBookLogic.h"
#include "ui/UIManager.h"

using core::Json;

namespace {

// Picks one advert at random from the server's list and shows it over the home screen after an
// idle countdown, within a daily allowance. The reply sets the allowance, reads today's count from
// the settings and makes the first choice. Breathe then adds up frame time: the countdown ends in
// ShowBookAd, and the time on screen ends in HideBookAd, which chooses anew and restarts the
// countdown. bookAdCouldShow says that a complete advert is chosen and the allowance is not used
// up, so it has to be settled before a countdown is started.
constexpr const char* kStoredShowings = "BookAdShowTime";  // "2026-12-26 2"

int NumberIn(const std::string& text) { return core::TryParseInteger<int>(text).value_or(0); }

// Of a list that has some.
const auto& AnyOf(const auto& list) {
    return list[engine::Engine::Get().random.Between(0, static_cast<int>(list.size()))];
}

// Reads the keys with 1 to 5 appended, such as "txt1" to "txt5", and drops the empty ones. The
// result may be shorter than five or empty, and its positions need not match the numbers in the
// keys.
std::vector<std::string> Numbered(const Json& json, std::string_view key) {
    std::vector<std::string> found;
    for (int i = 1; i <= 5; ++i) found.push_back(json.GetText(fmt::format("{}{}", key, i)));
    std::erase(found, "");
    return found;
}

}  // namespace

void RecommendBookLogic::GetBookAdData() { NetProtocolManager::Ask(ENetProtocolId::BookAdData); }

// Three numbers: for the first days of an account, for its first week, and from then on.
int RecommendBookLogic::Allowance(const std::vector<int>& byAge) const {
    // With {5, 2, 1}, loginDays 2 gives 5, 7 gives 2 and 8 gives 1. The list must hold three
    // numbers, as the index goes up to 2.
    return byAge[loginDays < 3 ? 0 : loginDays < 8 ? 1 : 2];
}

// A failed reply leaves the list and the days as they were, but the steps after it still run, so
// an earlier list can go on being used.
void RecommendBookLogic::OnReceiveBookAdData(NetProtocol& protocol) {
    if (protocol.code == 0) {
        bookAdDatasList.clear();
        for (const Json& each : protocol.data["popupRecommendation"].Items()) {
            BookAdData& advert = *bookAdDatasList.emplace_back(std::make_shared<BookAdData>());
            advert.bookId = each.GetText("bookId");
            advert.bookAdTextsList = Numbered(each, "txt");
            advert.bookAdImagesList = Numbered(each, "pic");
        }
        loginDays = protocol.GetInt("userRegisterDays", 0);
        bookAdAllShowCount = Allowance({5, 2, 1});
    }
    GetLocalShowCount();
    // A setting such as "4_3_1" replaces the allowance set above. With any other number of parts
    // it is ignored, and a part that is no number counts as 0, which allows no showing at that
    // age.
    const auto setting = ConfigLogic::Instance->GetInformation(ConfigLogic::InformationKey::BOOKADSHOWTIME);
    if (const auto parts = Extensions::ToStringList(setting.value_or(""), '_'); parts.size() == 3)
        bookAdAllShowCount = Allowance({NumberIn(parts[0]), NumberIn(parts[1]), NumberIn(parts[2])});
    // One that is on the screen must lead to the book that it shows.
    if (!bookAdIsShow) RandomData();
    // This has to follow RandomData, which sets the flag again whenever it finds a complete
    // advert.
    if (bookAdShowCount >= bookAdAllShowCount) bookAdCouldShow = false;
    bookAdGetDatas = true;
    // The home screen was there before this reply.
    if (!bookAdIsShow && UI::UIManager::instance->IsSinglePanel("UIMain")) StartDownBookAdTime();
}

// With "2026-12-26 2" stored, the count is 2 on that day. On another day it is 0, and the new date
// is written at once.
void RecommendBookLogic::GetLocalShowCount() {
    currentDate = Common::TimeUtils::DateTime2DateStr(engine::Engine::Get().clock.Now());
    const auto parts = Extensions::ToStringList(engine::Engine::Get().settings.GetText(kStoredShowings), ' ');
    const bool today = Extensions::Begin(parts) == currentDate;
    bookAdShowCount = today ? NumberIn(Extensions::GetValueByIndex(parts, 1)) : 0;
    if (!today) SaveShowCount();
}

void RecommendBookLogic::SaveShowCount() const {
    engine::Engine::Get().settings.SetText(kStoredShowings, fmt::format("{} {}", currentDate, bookAdShowCount));
}

// The flag is cleared first, so each early return leaves nothing to show. An advert needs at least
// one picture and one text to be chosen.
void RecommendBookLogic::RandomData() {
    bookAdCouldShow = false;
    if (bookAdDatasList.empty()) return;
    const BookAdData* const advert = (bookAdCurrentBookAdData = AnyOf(bookAdDatasList)).get();
    if (!advert || advert->bookAdImagesList.empty() || advert->bookAdTextsList.empty()) return;
    bookAdCouldShow = true;
    bookAdCurrentImage = AnyOf(advert->bookAdImagesList);
    bookAdCurrentText = AnyOf(advert->bookAdTextsList);
    Resource::CacheSpriteManager::SyncLoadSprite(bookAdCurrentImage, bookAdspritesKey);
}

void RecommendBookLogic::InitData() {
    bookAdIsShow = false;
    bookAdShakeTimer = bookAdShowTimer = 0;
    StopDownBookAdTime();
    RandomData();
    if (bookAdShowCount >= bookAdAllShowCount) bookAdCouldShow = false;
}

void RecommendBookLogic::Breathe() {
    if (GameLogic::inGame || !(bookAdCouldShow || bookAdIsShow)) return;
    // ShowBookAd counts a showing as it begins, so the last one allowed runs with both numbers
    // equal, such as 2 and 2. Testing for equality here would hide it at once.
    if (bookAdShowCount > bookAdAllShowCount) {
        if (bookAdIsShow) HideBookAd();
        return;
    }
    if (!bookAdGetDatas) return;
    const float seconds = engine::Engine::Get().time.delta;
    if (bookAdIsDownTime && (bookAdTimer += seconds) >= bookAdTipTotalTimer) ShowBookAd();
    if (!bookAdIsShow) return;
    bookAdShakeTimer += seconds;
    bookAdShowTimer += seconds;
    // The end is tested before the shake, so an advert whose time is up goes without shaking once
    // more.
    if (bookAdShowTimer >= bookAdShowTotalTimer)
        HideBookAd();
    else if (bookAdShakeTimer >= bookAdShakeTotalTime)
        ShakeBookAd();
}

void RecommendBookLogic::StartDownBookAdTime() {
    if (!bookAdCouldShow || bookAdIsShow) return;
    if (GameLogic::inGame) return StopDownBookAdTime();
    // A countdown that is already running keeps its time; otherwise each call would push the
    // advert further away.
    if (bookAdIsDownTime || Screens::isOwnPageOpen()) return;
    bookAdTimer = 0;
    bookAdIsDownTime = true;
}

// Another panel means that the reader is busy. The countdown is dropped, and OnPanelClosed starts
// it from zero once the home screen is alone again.
void RecommendBookLogic::OnPanelOpening(const std::string& panel) {
    if (!GameLogic::inGame && panel != "UIMain") StopDownBookAdTime();
}

void RecommendBookLogic::OnPanelClosed() {
    if (!bookAdIsDownTime && UI::UIManager::instance->IsSinglePanel("UIMain")) StartDownBookAdTime();
}

void RecommendBookLogic::StopDownBookAdTime() {
    bookAdTimer = 0;
    bookAdIsDownTime = false;
}

void RecommendBookLogic::ShowBookAd() {
    if (!bookAdCouldShow) return;
    StopDownBookAdTime();
    if (GameLogic::inGame) return;
    // The showing is counted and stored before the advert opens, so it still counts if the app is
    // closed while the advert is on screen.
    ++bookAdShowCount;
    SaveShowCount();
    bookAdIsShow = true;
    bookAdShakeTimer = bookAdShowTimer = 0;
    NetManager::SendStatisticsData("ShowBookAd", {}, {}, {}, bookAdCurrentImage, {}, bookAdCurrentText);
    Screens::openAdvert();
}

void RecommendBookLogic::ShakeBookAd() {
    if (!bookAdCouldShow) return;
    bookAdShakeTimer = 0;
    Screens::shakeAdvert();
}

// Either flag is enough: a reply can clear bookAdCouldShow while an advert is on screen, and that
// advert must still be able to go.
void RecommendBookLogic::HideBookAd() {
    if (!bookAdCouldShow && !bookAdIsShow) return;
    Screens::hideAdvert();
    // InitData clears bookAdIsShow, without which StartDownBookAdTime would return at once. It
    // also applies the allowance, so after the last showing no countdown starts.
    InitData();
    StartDownBookAdTime();
}
