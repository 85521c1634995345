/*
 * Puts the mail, activity, achievement and bag screens into named situations with made-up data.
 * Each entry of the table at the end runs a function that, as a rule, first overwrites the records
 * of a service or a controller and then opens the panel anew, so that the view starts from these
 * records. What has to be done to the view itself, such as choosing a tab or opening a letter, is
 * passed along and runs once the panel is shown. The records stay in the services afterwards.
 */
#include "app/time/TimeUtils.h"
#include "net/NetProtocolManager.h"
#include "screens/user/OpenAnew.h"
#include "screens/user/achievements/UIAchievement.h"
#include "screens/user/achievements/UIAchievementExtraChapter.h"
#include "screens/user/achievements/UIAchievementPoster.h"
#include "screens/user/activities/UIActivity.h"
#include "screens/user/activities/UIConversionCode.h"
#include "screens/user/activities/UIDayTicketFree.h"
#include "screens/user/activities/UITimeLimitFreeDiamond.h"
#include "screens/user/bag/UIItemInfo.h"
#include "screens/user/invite/UIInvite.h"
#include "screens/user/mail/UIMail.h"
#include "services/RedDotLogic.h"
#include "services/activities/ActivityLogic.h"
#include "services/books/BookLogic.h"
#include "services/items/ItemLogic.h"
#include "services/mail/MailLogic.h"
#include "ui/Situations.h"
#include "ui/UIManager.h"

namespace UI::GiftSituations {

namespace {

using core::Json;
using enum TaskStatus;

// An hour is 3,600,000 ticks: 0.5 gives a moment 1,800,000 ticks from now, and a negative number
// one in the past.
std::int64_t InHours(double hours) { return Utils::TimeUtils::Ticks() + static_cast<std::int64_t>(hours * 3600'000); }

// The gifts take the way through JSON so that they are read by the same code as any other list of
// props.
PropList Gifts(std::initializer_list<std::pair<const char*, int>> gifts) {
    Json rows = Json::Array();
    for (const auto& [icon, count] : gifts) rows.Add(Json::Object({{"icon", icon}, {"qty", count}}));
    return PropInformation::ListOf(rows);
}

// --- Mail

void FillMailbox() {
    // Emptied first, so that opening a second mail situation does not double the letters and the
    // IDs start at 1 again.
    MailList& mails = MailLogic::Instance->mails;
    mails.clear();
    const auto add = [&](const char* title, const char* sender, double hours, TaskStatus status, PropList props) {
        // The reference is to the letter, not to its place in the list, so it holds even when the
        // list grows.
        MailInformation& mail = *mails.emplace_back(std::make_shared<MailInformation>());
        // Taken after the letter was added: the first gets 1, the last of the six gets 6. Places
        // in the list count from 0, so the letter at place 2 has ID 3.
        mail.ID = static_cast<int>(mails.size());
        mail.title = title;
        mail.sender = sender;
        mail.content =
            "Every story here goes somewhere else when you do. Take these with you; some doors cost a diamond, and one "
            "or two are worth it.\n\nGood night, and good reading.";
        mail.rcvTime = InHours(-2);
        // The half hour keeps the time left above the number asked for while somebody looks: 144
        // hours remain 144 and some minutes, where an exact end would drop to 143 at once.
        mail.endTime = InHours(hours + 0.5);
        mail.status = status;
        mail.props = std::move(props);
    };
    add("Thank you for coming", "The Vorelle team", 144, Undone, Gifts({{"diamond", 10}, {"gift", 1}}));
    add("A ticket for the ferry", "Lantern Quarter", 312, Undone, Gifts({{"day-ticket", 1}}));
    add("A small light for a long night", "The Vorelle team", 20, Available,
        Gifts({{"gift", 1}, {"diamond", 20}, {"book-ticket", 2}, {"day-ticket", 1}}));
    add("The Orchard opens on Friday", "Orchard of Small Bells", 48, Received, {});
    add("How choices are kept", "The Vorelle team", 576, Received, {});
    add("Three tickets for the train", "The 23:40 to Norrhaven", 696, Received, Gifts({{"book-ticket", 3}}));
}

// The mailbox is filled before the panel opens. `act` is a plain function pointer, so it takes
// lambdas without captures and instances of OpenLetter.
void ShowMail(void (*act)(UIMail&)) {
    FillMailbox();
    OpenAnew<UIMail>(EUIPanel::UIMail, act);
}

// The place is a template argument because ShowMail takes a function without further parameters.
// It counts from 0 and has to be below 6, the number of letters that FillMailbox makes.
template <int place>
void OpenLetter(UIMail& view) {
    view.mailDetail->Refresh(*MailLogic::Instance->mails[place]);
}

// --- Activities

void ShowActivities(std::initializer_list<std::pair<ActivityType, TaskStatus>> rows, int popup = -1) {
    // Replaces all activities by the given rows and opens their panel. A `popup` of 0 or more is
    // handed to the view together with the first row, so it needs at least one row; -1 leaves the
    // list alone.
    ActivityLogic& service = *ActivityLogic::Instance;
    service.activities.clear();
    for (const auto& [type, status] : rows) {
        ActivityInformation& row = *service.activities.emplace_back(std::make_shared<ActivityInformation>());
        row.type = type;
        row.status = status;
        row.countdown = 110;
    }
    // The count is kept apart from the list and has to follow it: 7 for ShowAllActivities, 0 for
    // the waiting situation.
    service.count = static_cast<int>(rows.size());
    // Both dots are lit whatever the rows are, even when the list has no sign-in or invitation.
    for (const RedKey key : {RedKey::SignIn, RedKey::Invite}) RedDotLogic::Instance->SetActive(key, true);
    // `popup` is copied, because this runs in a later frame, when ShowActivities has long
    // returned.
    OpenAnew<UIActivity>(EUIPanel::UIActivity, [popup](UIActivity& view) {
        if (popup >= 0) view.OpenPopup(popup, ActivityLogic::Instance->activities.front());
    });
}

void ShowAllActivities() {
    using enum ActivityType;
    ShowActivities({{SignIn, Undone},
                    {Survey, Undone},
                    {Advertisement, Available},
                    {FiveComment, Undone},
                    {TimeLimitFreeDiamond, Undone},
                    {Invite, Undone},
                    {Exchange, Undone}});
}

void ShowFilms() {
    using enum ActivityType;
    // Advertisement stands here twice, so that its open and its received state can be seen side by
    // side.
    ShowActivities({{Invite, Undone}, {Exchange, Undone}, {Advertisement, Undone}, {Advertisement, Received}});
}

void ShowSignIn(bool claimed) {
    Json state = Json::Parse(R"({"activityLogin": {"freeDiamond1": 5, "freeTicket2": 1, "freeDiamond3": 5,
        "freeTicket4": 1, "freeDiamond5": 8, "freeTicket6": 2, "freeDiamond7": 8, "freeTicket14": 2,
        "freeDiamond21": 10, "freeDiamond28": 15, "freeTicket28": 3}})");
    // The list of days is not in the text above and grows here. Days 1 to 3 are received in any
    // case and day 4 only when `claimed`: the received values are 1, 1, 1, 0 for a gift that waits
    // and 1, 1, 1, 1 afterwards.
    for (int day = 1; day <= 4; ++day)
        state.At("userLoginPeriodList").Add(Json::Object({{"got", 1}, {"received", day < 4 || claimed ? 1 : 0}}));
    ActivityLogic::Instance->signIn = std::make_shared<ActivitySignInInformation>(state);
    OpenAnew(EUIPanel::UISignIn);
}

void ShowInvitations(int tab, bool mayBeInvited = true) {
    // The local name and the service share one object, so what is set on it below also holds for
    // the service. The tasks mix rewarded, received and open ones to show each kind of row.
    const auto invite = ActivityLogic::Instance->invite = std::make_shared<ActivityInviteInformation>(Json::Parse(R"({
        "inviterCode": "K7RM42", "invitedNumber": 4,
        "countAwardList": [{"invitedNum": 1, "receiveStatus": true},
            {"invitedNum": 3, "diamondNum": 15, "rewardStatus": true}, {"invitedNum": 10, "diamondNum": 60}],
        "transmittedTask": [
            {"taskName": "Friends who came back on three days", "taskType": 2, "taskNum": 3, "rewardStatus": true,
             "propsList": [{"icon": "book-ticket", "qty": 1}]},
            {"taskName": "Friends who finished two chapters", "taskType": 3,
             "propsList": [{"icon": "day-ticket", "qty": 1}]}],
        "completedTask": [
            {"taskName": "Enter a friend’s code", "taskType": 1, "propsList": [{"icon": "diamond", "qty": 5}]},
            {"taskName": "Come back on three days", "taskType": 2, "taskNum": 3, "targetNum": 3, "rewardStatus": true,
             "propsList": [{"icon": "book-ticket", "qty": 1}]},
            {"taskName": "Finish two chapters", "taskType": 3, "receiveStatus": true,
             "propsList": [{"icon": "gift", "qty": 1}]}]})"));
    // Set after the parsing, since the text above says nothing about it.
    invite->invitedStatus = mayBeInvited;
    // Tab 0 is the "invited" situation, tab 1 the "invite" one; `tab` is copied for the later
    // frame.
    OpenAnew<UIInvite>(EUIPanel::UIInvite, [tab](UIInvite& view) { view.toggle->DesignatedIndex(tab); });
}

// The free chapters run from `firstChapter` to 3, so it should not be above 3. The offer began an
// hour ago and is therefore already running; `hours` counts from now to its end.
BookRef FreeBook(const char* id, const char* name, const char* brief, int firstChapter, double hours) {
    auto book = std::make_shared<BookInformation>(Json::Object({{"bookId", id}, {"bookName", name}, {"brief", brief}}));
    book->bookExtra = std::make_shared<BookExtraInformation>();
    book->bookExtra->begin = firstChapter;
    book->bookExtra->end = 3;
    book->bookExtra->beginTime = InHours(-1);
    book->bookExtra->endTime = InHours(hours);
    return book;
}

void ShowFreeBooks(UITimeLimitFreeDiamond& view) {
    // One offer covers chapters 1 to 3 and has days left; the other begins and ends at chapter 3
    // and has 7.7 hours, which is 7 hours and 42 minutes.
    view.Init({FreeBook("orchard-of-small-bells", "Orchard of Small Bells", "Every tree wears a bell.", 1, 80),
               FreeBook("lantern-quarter", "Lantern Quarter", "Mira folds lanterns for the dead.", 3, 7.7)});
}

void ShowDayTicket() {
    ActivityLogic::Instance->initial["UIDayTicketFree"] = true;
    // The controller gets its book before the panel opens. With 0 hours the offer ends at the very
    // moment it is made; name and brief are left empty.
    UIManager::instance->GetController<CtrlDayTicketFree>()->books = {
        FreeBook("what-the-lighthouse-owes-me", "", "", 1, 0)};
    OpenAnew(EUIPanel::UIDayTicketFree);
}

// --- Achievements

void ShowAchievements(
    int tab, void (*act)(UI::UISubView&) = [](UI::UISubView&) {}) {
    // Fills the achievements of the book, opens the panel on `tab` and gives that tab's view to
    // `act`, which does nothing unless a caller passes one.
    BookAchievement& reached = *BookLogic::Instance->bookAchievement;
    reached.Read(Json::Parse(R"({
        "posterList": [{"get": true, "receive": true, "picUrl": "lantern-quarter"},
            {"get": true, "picUrl": "lantern-quarter"}, {}, {}, {}, {}],
        "extraList": [
            {"description": "The ferryman’s first crossing", "chapterName": "The ferryman’s first crossing", "get": true},
            {"description": "What Teo did with the ladder", "chapterName": "What Teo did with the ladder", "get": true},
            {"description": "The lantern that nobody folded"}],
        "otherList": [
            {"description": "Dance as if nobody kept books", "freeDiamond": 4, "freeTicket": 1, "get": true},
            {"description": "Give the ferryman the lucky coin", "freeDiamond": 3, "get": true},
            {"description": "Count all seven corners", "freeDiamond": 5},
            {"description": "Cross the paper bridge before the clock strikes", "freeDiamond": 8, "freeTicket": 2},
            {"description": "Eat a fish roll in disguise", "freeTicket": 1, "get": true, "receive": true},
            {"description": "Jump aboard", "freeDiamond": 2, "get": true, "receive": true}]})"));
    // Only possible after Read, which makes the chapters. The first is finished, the second stands
    // at 50%, and the third, which has not been reached, keeps what Read gave it.
    reached.chapter[0]->progress = 1;
    reached.chapter[1]->progress = 0.5f;
    OpenAnew<UIAchievement>(EUIPanel::UIAchievement, [tab, act](UIAchievement& view) {
        // Enabling the view chooses a tab of its own, startIndex or one where an award waits, so
        // the wanted tab is set once the panel is shown.
        view.toggle->DesignatedIndex(tab);
        act(*view.view[tab]);
    });
}

// Both poster situations use the first poster; only the flag given to the popup tells the obtained
// look from the locked one.
template <bool obtained>
void OpenPoster(UI::UISubView& tab) {
    tab.Get<UIAchievementPoster>()->popup->Refresh(BookLogic::Instance->bookAchievement->poster[0], obtained);
}

// Goes with tab 1, where the extra chapters are. Place 0 is the finished chapter, 1 the half-read
// one and 2 the locked one.
template <int place>
void OpenExtra(UI::UISubView& tab) {
    tab.Get<UIAchievementExtraChapter>()->popup->Refresh(BookLogic::Instance->bookAchievement->chapter[place]);
}

// --- The bag

void FillBag(int kinds) {
    // Brings the first `kinds` of these six into the bag, so the number has to be from 0 to 6. The
    // order matters: the bag situation asks for five and so leaves out the trunk, which only
    // ShowItem needs.
    const Json items = Json::Parse(R"([
        {"count": 3, "propId": 3, "propName": "Gift box", "icon": "gift",
         "brief": "Something for a long night. Open it to see what.",
         "propGroupList": [{"propList": [{"icon": "diamond", "quantity": 5}, {"icon": "book-ticket", "quantity": 1}]}]},
        {"count": 1, "propId": 4, "propName": "Day ticket", "icon": "day-ticket", "limitMinute": 1, "endTime": 2,
         "remainSecond": 1122128},
        {"count": 2, "propId": 4, "propName": "Day ticket", "icon": "day-ticket", "limitMinute": 1, "endTime": 1,
         "remainSecond": 26130},
        {"count": 4, "propId": 2, "propName": "Book ticket", "icon": "book-ticket", "brief": "Opens one chapter.",
         "txtAttr1": "0"},
        {"count": 25, "propId": 1, "propName": "Diamonds", "icon": "diamond"},
        {"count": 1, "propId": 5, "propName": "Ferryman’s trunk", "icon": "gift",
         "brief": "What passengers forgot in nineteen years, sorted by nobody, and given to whoever dares to open it.",
         "propGroupList": [{"propList": [{"icon": "diamond", "quantity": 120}, {"icon": "book-ticket", "quantity": 10},
            {"icon": "day-ticket", "quantity": 2}, {"icon": "gift", "quantity": 1}, {"icon": "lucky-coin", "quantity": 3}]}]}
        ])");
    NetProtocol reply;
    // The reply has one entry for each piece, not for each kind: a count of 3 adds the same row
    // three times. Five kinds make 3 + 1 + 2 + 4 + 25 = 35 entries, and 0 kinds add none.
    for (const Json& item : items.Items().first(kinds))
        for (int i = 0; i < item.GetInt("count"); ++i) reply.data.At("bagPropList").Add(item);
    // Handed over like an answer from the server, so the service does its own grouping.
    ItemLogic::instance->OnReceive_GetUserItemsData(reply);
}

void ShowBag(int kinds) {
    FillBag(kinds);
    OpenAnew(EUIPanel::UIMyBag);
}

// The number before the underscore is the propId of a sample above: "3_0" is the gift box, "5_0"
// the trunk, "2_0" the book ticket.
void ShowItem(const char* group) {
    // All six kinds, since the trunk is the last one. This has to come before the lookup, which
    // reads what the service made of the reply.
    FillBag(6);
    UIManager::instance->GetController<CtrlItemInfo>()->itemDatas = ItemLogic::itemDataWithCountDic[group];
    OpenAnew(EUIPanel::UIItemInfo);
}

// --- For driven runs

void DoWithoutPopUps() {
    // The marks are set before the panels are closed. The keys are not the panel names throughout:
    // "SignIn" and "FreeDiamond" go with UISignIn and UITimeLimitFreeDiamond.
    for (const char* each : {"SignIn", "FreeDiamond", "UIDayTicketFree"}) ActivityLogic::Instance->initial[each] = true;
    for (const EUIPanel each : {EUIPanel::UISignIn, EUIPanel::UITimeLimitFreeDiamond, EUIPanel::UIDayTicketFree})
        UIManager::instance->ClosePanel(each);
}

// Each name stands for a function without arguments. Lambdas wrap those that need some, also where
// only default arguments are meant, because a function pointer does not carry its defaults.
const Situations kGiftSituations = {
    {"mail", [] { ShowMail([](UIMail&) {}); }},
    {"mail-notices", [] { ShowMail([](UIMail& view) { view.toggle->DesignatedIndex(1); }); }},
    {"mail-tips", [] { ShowMail([](UIMail& view) { view.OnClickTips(); }); }},
    {"mail-letter", [] { ShowMail(OpenLetter<0>); }},
    {"mail-four-gifts", [] { ShowMail(OpenLetter<2>); }},
    {"mail-no-gift", [] { ShowMail(OpenLetter<3>); }},
    {"activities", ShowAllActivities},
    {"activities-films", ShowFilms},
    {"activities-waiting", [] { ShowActivities({}); }},
    {"survey",
     [] {
         // The same popup serves both survey situations; only the status of the single row
         // differs.
         ShowActivities({{ActivityType::Survey, Undone}}, 1);
     }},
    {"survey-answered",
     [] {
         ShowActivities({{ActivityType::Survey, Available}}, 1);
     }},
    {"activities-rating",
     [] {
         ShowActivities({{ActivityType::FiveComment, Undone}}, 2);
     }},
    {"daily-gift", [] { ShowSignIn(false); }},
    {"daily-gift-claimed", [] { ShowSignIn(true); }},
    {"invited", [] { ShowInvitations(0); }},
    {"invite", [] { ShowInvitations(1); }},
    {"invite-only", [] { ShowInvitations(1, false); }},
    {"redeem",
     [] {
         // The form has no record to prepare; its result is switched on directly once the view is
         // shown.
         OpenAnew<UIConversionCode>(EUIPanel::UIConversionCode, [](UIConversionCode& view) { view.ShowParse(true); });
     }},
    {"day-ticket", ShowDayTicket},
    {"free-books", [] { OpenAnew<UITimeLimitFreeDiamond>(EUIPanel::UITimeLimitFreeDiamond, ShowFreeBooks); }},
    {"posters", [] { ShowAchievements(0); }},
    {"poster", [] { ShowAchievements(0, OpenPoster<true>); }},
    {"poster-locked", [] { ShowAchievements(0, OpenPoster<false>); }},
    {"extras", [] { ShowAchievements(1); }},
    {"extra-finished", [] { ShowAchievements(1, OpenExtra<0>); }},
    {"extra", [] { ShowAchievements(1, OpenExtra<1>); }},
    {"extra-locked", [] { ShowAchievements(1, OpenExtra<2>); }},
    {"deeds", [] { ShowAchievements(2); }},
    {"bag", [] { ShowBag(5); }},
    {"bag-empty", [] { ShowBag(0); }},
    {"item", [] { ShowItem("3_0"); }},
    {"item-full", [] { ShowItem("5_0"); }},
    {"item-unusable", [] { ShowItem("2_0"); }},
    {"no-pop-ups", DoWithoutPopUps, Situation::DrivenOnly},
};

}  // namespace

}  // namespace UI::GiftSituations
