/*
 * Puts the profile, settings and quick menu screens into named situations. Most start by making
 * the reader a signed-in one or a guest, then open the panel anew and act on its view once it is
 * shown. The sample reader, the volumes and the cache entries are written into the shared services
 * and views, so they remain until something else overwrites them.
 */
#include "app/audio/AudioManager.h"
#include "engine/io/Assets.h"
#include "net/account/PlayerLogic.h"
#include "net/account/UserLogic.h"
#include "resource/ResourceManager.h"
#include "screens/library/home/UIMain.h"
#include "screens/user/OpenAnew.h"
#include "screens/user/profile/UIChoiceHead.h"
#include "screens/user/profile/UIUC_Edit.h"
#include "screens/user/profile/UIUC_Position_New.h"
#include "screens/user/settings/UIQuickBag.h"
#include "screens/user/settings/UISet.h"
#include "sdk/DesktopBridge.h"
#include "sdk/UserSdk.h"
#include "services/books/BookLogic.h"
#include "ui/Situations.h"

namespace UI::ProfileSituations {

namespace {

// A guest gets the zero value of LoginType as platform and no comments or likes; name, picture and
// region are the same for both.
void BeReader(bool signedIn) {
    UserSdk::instance->isAllowLogin = true;
    UserLogic::instance->userData->platformId = static_cast<std::uint16_t>(signedIn ? LoginType::Google : LoginType{});
    PlayerLogic& heads = *PlayerLogic::instance;
    // Loaded once and kept, so later situations use the same atlas.
    if (!heads.headAtlas) heads.headAtlas = Resource::ResourceManager::LoadSpriteAtlasRes("headicon", "headicon");
    PlayerData& player = *PlayerLogic::playerData;
    player.SetName("Ines Marlow");
    player.SetImgUrl("w5");
    player.SetPosition("Portugal");
    player.introduce = "Reads the last page first.";
    player.SetCommentCount(signedIn ? 27 : 0);
    player.SetGiveLikeCount(signedIn ? 163 : 0);
}

template <bool signedIn>
void ShowMe() {
    BeReader(signedIn);
    BookLogic& library = *BookLogic::Instance;
    library.bookRecord->name = "History";
    // A guest gets an empty list, which also clears the books of an earlier signed-in situation.
    library.bookRecord->_list =
        signedIn ? library.Get({"lantern-quarter", "what-the-lighthouse-owes-me", "saffron-at-six", "rooftop-season"})
                 : BookList{};
    // Removed first so that the main panel is built again from the record set above; it is then
    // opened directly on its "me" tab.
    UIManager::instance->RemovePanel(EUIPanel::UIMain);
    UIManager::instance->OpenPanel_Main(UIMain::kMe);
}

template <class View>
void ShowSignedIn(
    EUIPanel panel, std::function<void(View&)> act = [](View&) {}) {
    BeReader(true);
    OpenAnew<View>(panel, std::move(act));
}

void ShowStrip(const char* layout) {
    ShowSignedIn<UIUC_Edit>(EUIPanel::UIViewEdit, [layout](UIUC_Edit& view) {
        // The layout is made beneath the open profile view. `layout` is kept as a bare pointer
        // until a later frame, so it has to be a string literal or live as long.
        engine::Assets::Get().GetLayout(layout)->Make(&view.Owner());
    });
}

void OpenAustralia(UIUC_Position_New& view) {
    // Takes the first area of the list; `at` throws if the list is empty.
    const AreaInfo& country = view.list_otherInfo.at(0);
    view.OnClickFoward(country.ID, country.name);
}

void ShowMenu(void (*act)(UIQuickBag&)) {
    BeReader(false);
    OpenAnew<UIQuickBag>(EUIPanel::UIQuickBag, act);
}

void ShowSettings(void (*act)(UISet&)) {
    // Set before opening: music at 68%, sound silent, so that both kinds of slider position are
    // seen.
    AudioManager::SetMusicValume(0.68f);
    AudioManager::SetSoundValume(0);
    OpenAnew<UISet>(EUIPanel::UISet, act);
}

// As if the first books of the library had been read.
void FillCache(UISet& view) {
    std::vector<BookCacheRef>& cache = view.viewCache->cache;
    const auto add = [&](BookCache book) { cache.push_back(std::make_shared<BookCache>(std::move(book))); };
    cache.clear();
    // This entry comes on top of the books taken from the library.
    add({"withdrawn", "The Last Ferry", "", "Nov 28, 2026 08:12 AM", 5e6f});
    for (const BookRef& book : BookLogic::Instance->books())
        if (const auto count = static_cast<float>(cache.size()); count < 6)
            add({book->ID, book->name, book->icon, "Dec 26, 2026 10:05 PM", 9e6f * count});
    view.viewCache->Sort(UICacheClear::kByName);
    view.viewCache->Refresh();
    view.viewCache->SetActive(true);
    // The rows have to be there before one can be selected, so this follows Refresh.
    view.viewCache->items.front()->OnClickSelect();
}

// From now on every sign-in fails.
void TakeAccountsAway() {
    const core::Json failure = core::Json::Object({{"error", "there is no account on this device"}});
    // The cast throws when the bridge is not the desktop one. Assigning replaces all answers set
    // before, not just these two.
    dynamic_cast<DesktopBridge&>(PlatformBridge::Get()).answers =
        core::Json::Object({{"google.signIn", failure}, {"facebook.logIn", failure}});
}

const Situations kAll = {
    {"no-account", TakeAccountsAway, Situation::DrivenOnly},
    {"me", ShowMe<true>},
    {"me-guest", ShowMe<false>},
    {"profile", [] { ShowSignedIn<UIUC_Edit>(EUIPanel::UIViewEdit); }},
    {"profile-follow", [] { ShowStrip("UIUC_OP_Follow"); }},
    {"profile-report", [] { ShowStrip("UIUC_OP_Report"); }},
    {"avatar", [] { ShowSignedIn<UIChoiceHead>(EUIPanel::UIChoiceHead); }},
    {"region", [] { ShowSignedIn<UIUC_Position_New>(EUIPanel::UIViewEditPos); }},
    {"region-states", [] { ShowSignedIn<UIUC_Position_New>(EUIPanel::UIViewEditPos, OpenAustralia); }},
    {"quick-menu", [] { ShowMenu([](UIQuickBag&) {}); }},
    {"quick-volume", [] { ShowMenu([](UIQuickBag& view) { view.OnClickVolume(); }); }},
    {"app-settings", [] { ShowSettings([](UISet&) {}); }},
    {"cache", [] { ShowSettings(FillCache); }},
    {"cache-empty", [] { ShowSettings([](UISet& view) { view.OnClickClearCache(); }); }},
    {"cache-sort",
     [] {
         ShowSettings([](UISet& view) {
             FillCache(view);
             // The widget is pressed after the cache was filled and shown, so it acts on a list
             // with entries.
             view.viewCache->OnClickWidget();
         });
     }},
    {"help", [] { OpenAnew(EUIPanel::UIHelp); }},
    {"rating", [] { OpenAnew(EUIPanel::UIEvaluate); }},
};

}  // namespace

}  // namespace UI::ProfileSituations
