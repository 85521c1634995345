/*
 * Asks the server for activities, the daily sign-in and invitations, keeps the latest answers, and
 * tells the screens by events when they change. Claims of gifts share one SingleRequest, so while
 * one is on its way another is not sent, whatever its kind. The gift is noted when the claim goes
 * out, because the lists may have been replaced by the time the reply comes. A lost claim is sent
 * again, and if the repeat is refused, the state is fetched to learn whether the first one had
 * worked. The pop-ups at the end draw on the same state and on the red dots.
 */
#include "services/activities/ActivityLogic.h"

#include <algorithm>

#include "app/ConfigLogic.h"
#include "net/ENetProtocolId.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/Refusal.h"
#include "net/account/UserLogic.h"
#include "sdk/StatisticsSDK.h"
#include "services/Links.h"
#include "services/RedDotLogic.h"
#include "services/ScheduleLogic.h"
#include "services/Screens.h"
#include "services/books/BookLogic.h"
#include "services/items/ItemLogic.h"
#include "ui/InFront.h"
#include "ui/UIManager.h"

using core::Json;
using UI::EUIPanel;

namespace {
RewardRef CurrencyReward(int diamonds, int tickets = 0) {
    return std::make_shared<RewardInformation>(diamonds, tickets, std::vector<ItemRef>{});
}
}  // namespace

void ActivityLogic::Register() {
    using Id = ENetProtocolId;
    // These take the replies to questions that were sent without a handler of their own. Claims
    // from this class bring their own, which knows the gift.
    constexpr std::pair<Id, void (ActivityLogic::*)(NetProtocol&)> handlers[] = {
        {Id::Activity, &ActivityLogic::OnReceive_Activity},
        {Id::ActivitySurveyOpen, &ActivityLogic::OnReceive_ActivitySurveyOpen},
        {Id::ActivitySurveyAward, &ActivityLogic::OnReceive_ActivitySurveyAward},
        {Id::ActivityAdvertisementAward, &ActivityLogic::OnReceive_ActivityAdvertisementAward},
        {Id::ActivitySignIn, &ActivityLogic::OnReceive_ActivitySignIn},
        {Id::ActivitySignInAward, &ActivityLogic::OnReceive_ActivitySignInAward},
        {Id::ActivityInvite, &ActivityLogic::OnReceive_ActivityInvite},
        {Id::ActivityInviteReddot, &ActivityLogic::OnReceive_ActivityInviteReddot},
        {Id::ActivityInvitedCode, &ActivityLogic::OnReceive_ActivityInvitedCode},
        {Id::ActivityInvitedTaskAward, &ActivityLogic::OnReceive_ActivityInvitedTaskAward},
        {Id::ActivityInviterTaskAward, &ActivityLogic::OnReceive_ActivityInviterTaskAward},
        {Id::ActivityInviterProgressAward, &ActivityLogic::OnReceive_ActivityInviterProgressAward}};
    for (const auto& [id, handler] : handlers) NetProtocolManager::Add(id, {this, handler});
}

void ActivityLogic::First() {
    RequestActivitySignIn();
    // It may be another reader, and the last one's may still be on the screen.
    if (!activities.empty()) RequestActivity();
    // An invitation state that is held is fetched anew as a whole. Without one, the lighter
    // question about the dot is enough, and only if the dot is on.
    if (invite)
        RequestActivityInvite();
    else if (RedDotLogic::Instance->Get({RedKey::Invite}))
        RequestActivityInviteRedddot();
}

// `invite` stays, so First() will refresh it. Without `signIn`, PopSignIn() asks for it again.
void ActivityLogic::Dispose() {
    activities.clear();
    signIn = nullptr;
}

// True when the claim went through. The order matters: a lost reply is first sent again, and only
// a reply that was not repeated is put to TellIfRefused(). On false the callers fetch the state
// anew.
bool ActivityLogic::TakeClaim(const NetProtocol& protocol) {
    return !claim.Repeat(protocol) && !TellIfRefused(protocol);
}

void ActivityLogic::DisplayOfNotification(const std::string& message) {
    UI::UIManager::instance->OpenPanel_Notice(message, UI::NoticeType::Fade);
}

void ActivityLogic::DisplayOfReward(const PropList& props) { ItemLogic::ShowGiven(ItemData::FromProps(props)); }

// --- The list

void ActivityLogic::RequestActivity() { NetProtocolManager::Ask(ENetProtocolId::Activity); }

void ActivityLogic::OnReceive_Activity(NetProtocol& protocol) {
    constexpr int kOrderOfCodes = 9;
    if (TellIfRefused(protocol)) return;
    const Json& data = protocol.data;
    // The list is rebuilt from nothing, so a pointer from FirstOf() must not be kept beyond a
    // reply.
    activities.clear();
    // The order of these lists decides between rows of equal order, as Sort() is stable.
    for (const char* list :
         {"activityQuestionnaireList", "activityFivestarPraiseList", "activityAdvList", "activitySimpleList"})
        for (const Json& row : data[list].Items()) activities.push_back(std::make_shared<ActivityInformation>(row));
    if (const Json& row = data["activityLogin"]; !row.IsNull()) {
        activities.push_back(std::make_shared<ActivityInformation>(row));
        // Without a waiting gift the sign-in row sinks. This relies on the dot, which is why
        // TakeSignIn() asks for the list again when the dot changes.
        if (!RedDotLogic::Instance->Get({RedKey::SignIn})) activities.back()->order = ToBottom;
    }
    if (data.GetBool("invitationCodeActivity")) {
        AddOwnRow(ActivityType::Invite, 0);
        RequestActivityInviteRedddot();
    }
    if (const auto free = BookLogic::Instance->bookTimeLimit(); free && !free->empty())
        AddOwnRow(ActivityType::TimeLimitFreeDiamond, 0);
    // The row for codes needs nothing from the server, so the list has at least this one.
    AddOwnRow(ActivityType::Exchange, kOrderOfCodes);
    Sort();
    count = static_cast<int>(activities.size());
    mode = count > 0;
    // The events go out last, when the rows, their order and the count agree.
    EventManager::SendEvent(EEvent::Refresh_Entry);
    EventManager::SendEvent(EEvent::Refresh_Activity);
}

void ActivityLogic::AddOwnRow(ActivityType type, int order) {
    ActivityInformation& row = *activities.emplace_back(std::make_shared<ActivityInformation>());
    row.type = type;
    row.order = order;
}

void ActivityLogic::Sort() {
    // Null rows must go first, since the sort reads `order` through the pointers. Rows of equal
    // order keep their places: orders 2, 0, 2 become 0, 2, 2 with the earlier 2 still ahead.
    std::erase(activities, nullptr);
    std::ranges::stable_sort(activities, {}, &ActivityInformation::order);
}

// An empty deputyID matches the first row of the type. The row still belongs to `activities`, and
// the result is null when there is no match.
ActivityInformation* ActivityLogic::FirstOf(ActivityType type, const std::string& deputyID) const {
    const auto found = std::ranges::find_if(activities, [&](const ActivityRef& row) {
        return row && row->type == type && (deputyID.empty() || row->deputyID == deputyID);
    });
    return found == activities.end() ? nullptr : found->get();
}

RewardRef ActivityLogic::GiftOf(ActivityType type, const std::string& deputyID) const {
    constexpr float kMost = 2e9f;  // within an int
    const ActivityInformation* const row = FirstOf(type, deputyID);
    // A float beyond the range of int must not be cast, and the comparison is false for NaN too,
    // so both give 0. Fractions are cut off: 2.9 becomes 2. A missing row gives an empty reward,
    // not null, so callers may use the result unchecked.
    return CurrencyReward(row && std::abs(row->diamondFree) < kMost ? static_cast<int>(row->diamondFree) : 0);
}

void ActivityLogic::Claim(ENetProtocolId id, const Json& body, OnClaimed answered, const RewardRef& gift) {
    // `gift` is captured by value and so stays as it was at the tap. If another claim is still
    // open, Send() does nothing and this one is dropped.
    claim.Send(id, body, {this, [=, this](NetProtocol& protocol) { (this->*answered)(protocol, gift); }});
}

// --- Surveys and films. Their replies name none, but the question does; without one, the first of its kind is meant.

namespace {
// The ID is read back from the body that was sent. An empty result makes FirstOf() take the first
// survey.
std::string SurveyOf(const NetProtocol& reply) {
    return reply.question ? reply.question->body.GetText("questionId") : std::string();
}
std::string FilmOf(const NetProtocol& reply) {
    // The ID was sent as a number, while rows hold it as text, so it is converted before it is
    // compared.
    return reply.question ? std::to_string(reply.question->body.GetInt("advId")) : std::string();
}
}  // namespace

void ActivityLogic::RequestSurveyOpen(const std::string& questionID) {
    // No browser opens once the reader has gone on.
    const auto then = [this, list = UI::InFront()](NetProtocol& protocol) {
        // With another panel in front the reply is dropped whole, so the survey stays Undone and
        // can be opened by a later tap.
        if (UI::InFront() == list) OnReceive_ActivitySurveyOpen(protocol);
    };
    NetProtocolManager::Ask(ENetProtocolId::ActivitySurveyOpen, Json::Object({{"questionId", questionID}}),
                            {this, then});
}

void ActivityLogic::OnReceive_ActivitySurveyOpen(NetProtocol& protocol) {
    if (TellIfRefused(protocol)) return;
    std::string address;
    if (ActivityInformation* const survey = FirstOf(ActivityType::Survey, SurveyOf(protocol))) {
        if (survey->status != TaskStatus::Undone) return;  // it has opened already: the reader tapped twice
        // From here its gift counts as waiting, and a second reply stops at the check above.
        survey->status = TaskStatus::Available;
        address = survey->address;
    }
    EventManager::SendEvent(EEvent::Refresh_Activity);
    Links::Open("survey", address);
}

void ActivityLogic::RequestSurveyAward(const std::string& questionID) {
    Claim(ENetProtocolId::ActivitySurveyAward, Json::Object({{"questionId", questionID}}),
          &ActivityLogic::OnSurveyClaimed, GiftOf(ActivityType::Survey, questionID));
}

void ActivityLogic::OnReceive_ActivitySurveyAward(NetProtocol& protocol) {
    OnSurveyClaimed(protocol, GiftOf(ActivityType::Survey));
}

QuestionRef ActivityLogic::AskWhetherDone(const NetProtocol& protocol, ENetProtocolId list,
                                          const std::function<bool()>& isDone, const std::function<void()>& show) {
    // Handles a claim whose first answer was lost and whose repeat was refused, perhaps because
    // the first had worked. A lost reply is no refusal and is left to the caller, as is a question
    // that went out once; null tells the caller to go on as usual.
    const bool isRefused = protocol.code != 0 && protocol.code != NetProtocol::kLost;
    if (!isRefused || !protocol.question || !protocol.question->isRepeated) return nullptr;
    // The callbacks and the message are copied, because this runs after the present call has
    // returned.
    const auto look = [=, this, words = protocol.msg](NetProtocol& newest) {
        // The usual handler must run first, so that isDone() looks at the new state. If the gift
        // turns out to have been given it is shown, otherwise the reader gets the words of the
        // refusal.
        list == ENetProtocolId::Activity ? OnReceive_Activity(newest) : OnReceive_ActivityInvite(newest);
        isDone() ? show() : DisplayOfNotification(words);
    };
    return NetProtocolManager::Ask(list, {}, {this, look});
}

bool ActivityLogic::AsksWhetherGiven(const NetProtocol& protocol, ActivityType type, const std::string& deputyID,
                                     const RewardRef& gift) {
    const auto isGiven = [=, this] {
        const ActivityInformation* const row = FirstOf(type, deputyID);
        // It is enough that the row no longer waits: a film that was paid for may be Undone again
        // while the next one counts down. A row that has gone proves nothing and counts as not
        // given.
        return row && row->status != TaskStatus::Available;
    };
    const auto show = [gift] { UI::UIManager::instance->OpenPanel_Reward(gift); };
    return AskWhetherDone(protocol, ENetProtocolId::Activity, isGiven, show) != nullptr;
}

void ActivityLogic::OnSurveyClaimed(const NetProtocol& protocol, const RewardRef& gift) {
    const std::string id = SurveyOf(protocol);
    // This comes before TakeClaim(), which would report the refusal before it is known whether the
    // gift was given.
    if (AsksWhetherGiven(protocol, ActivityType::Survey, id, gift)) return;
    if (!TakeClaim(protocol)) return RequestActivity();
    // The new status of a survey is known here, so the row is changed in place and no new list is
    // needed.
    if (ActivityInformation* const survey = FirstOf(ActivityType::Survey, id)) survey->status = TaskStatus::Received;
    EventManager::SendEvent(EEvent::Refresh_Activity);
    UI::UIManager::instance->OpenPanel_Reward(gift);
}

void ActivityLogic::RequestAdvertisementAward(int ID) {
    Claim(ENetProtocolId::ActivityAdvertisementAward, Json::Object({{"advId", ID}}), &ActivityLogic::OnFilmClaimed,
          GiftOf(ActivityType::Advertisement, std::to_string(ID)));
}

void ActivityLogic::OnReceive_ActivityAdvertisementAward(NetProtocol& protocol) {
    OnFilmClaimed(protocol, GiftOf(ActivityType::Advertisement));
}

void ActivityLogic::OnFilmClaimed(const NetProtocol& protocol, const RewardRef& gift) {
    if (AsksWhetherGiven(protocol, ActivityType::Advertisement, FilmOf(protocol), gift)) return;
    if (!TakeClaim(protocol)) return RequestActivity();
    StatisticsSDK::Instance->OnReward(gift->diamond, "diamond", "activity");
    UI::UIManager::instance->OpenPanel_Reward(gift);
    // How many films are left and when the next one comes is for the server to say, so here the
    // list is fetched again.
    RequestActivity();
}

// --- The daily sign-in

void ActivityLogic::RequestActivitySignIn() {
    // The `true` here is matched by `false` in OnReceive_ActivitySignIn(), which reports it before
    // looking for a refusal, so that a failed reply ends the step too.
    NetManager::SendStaticLoadMain(ELoadMainProcess::GetSignInActivity, true);
    NetProtocolManager::Ask(ENetProtocolId::ActivitySignIn);
}

void ActivityLogic::OnReceive_ActivitySignIn(NetProtocol& protocol) {
    NetManager::SendStaticLoadMain(ELoadMainProcess::GetSignInActivity, false,
                                   "code: " + std::to_string(protocol.code));
    if (TellIfRefused(protocol)) return;
    TakeSignIn(protocol.data);
    ScheduleLogic::Instance->ScheduleUpdate(Schedule::SignIn, 1);
}

void ActivityLogic::TakeSignIn(const Json& state) {
    signIn = std::make_shared<ActivitySignInInformation>(state);
    // The list is asked for only when the dot changes. Its reply does not ask for the sign-in in
    // turn, so the two cannot go round in a circle.
    if (RedDotLogic::Instance->Get({RedKey::SignIn}) != signIn->available) {
        RedDotLogic::Instance->SetActive(RedKey::SignIn, signIn->available);
        if (!activities.empty()) RequestActivity();  // its row stands elsewhere now
    }
    EventManager::SendEvent(EEvent::Refresh_Activity_SignIn);
}

// Adds up the waiting days, since one claim takes them together. If day 3 waits with 10 diamonds
// and day 4 with 20 and a coupon, the gift is 30 diamonds and 1 coupon. Without a state it is
// empty, not null.
RewardRef ActivityLogic::GiftOfSignIn() const {
    const RewardRef gift = CurrencyReward(0);
    if (!signIn) return gift;
    for (const auto& day : signIn->data) {
        if (!day || day->status != TaskStatus::Available) continue;
        gift->diamond += day->diamond;
        gift->bookcoupons += day->bookcoupons;
    }
    return gift;
}

void ActivityLogic::RequestActivitySignInAward() {
    Claim(ENetProtocolId::ActivitySignInAward, {}, &ActivityLogic::OnSignInClaimed, GiftOfSignIn());
}

void ActivityLogic::OnReceive_ActivitySignInAward(NetProtocol& protocol) { OnSignInClaimed(protocol, GiftOfSignIn()); }

void ActivityLogic::OnSignInClaimed(const NetProtocol& protocol, const RewardRef& gift) {
    if (!TakeClaim(protocol)) return RequestActivitySignIn();
    int diamonds = protocol.data.GetInt("freeDiamond"), tickets = protocol.data.GetInt("freeTicket");
    // A repeated claim may succeed with nothing in it because the first had already given the
    // gift. Then the amounts noted at the tap are used: with 30 and 1 noted and 0 and 0 in the
    // reply, the reader is shown 30 and 1. For a claim that went out once, zeros stay zeros and no
    // panel opens.
    const bool wasGivenBefore = diamonds + tickets == 0 && protocol.question && protocol.question->isRepeated;
    if (wasGivenBefore) {
        diamonds = gift->diamond;
        tickets = gift->bookcoupons;
    }
    if (signIn) {
        // The waiting days are marked together, to match GiftOfSignIn(). `gift` was worked out
        // before, as afterwards the sum would be 0.
        for (const auto& day : signIn->data)
            if (day && day->status == TaskStatus::Available) day->status = TaskStatus::Received;
        signIn->available = false;
    }
    EventManager::SendEvent(EEvent::Refresh_Activity_SignIn);

    StatisticsSDK::Instance->OnReward(diamonds, "diamond", "activity");
    StatisticsSDK::Instance->OnReward(tickets, "bookcoupons", "activity");
    if (diamonds >= 1 || tickets >= 1)
        UI::UIManager::instance->OpenPanel_RewardWithEffect(CurrencyReward(diamonds, tickets));

    // The dot and the row are changed here directly, without TakeSignIn(), so no new list is
    // requested.
    RedDotLogic::Instance->SetActive(RedKey::SignIn, false);
    if (ActivityInformation* const row = FirstOf(ActivityType::SignIn)) row->order = ToBottom;
    Sort();
    EventManager::SendEvent(EEvent::Refresh_Activity);
}

// --- Invitations

void ActivityLogic::RequestActivityInvite() { NetProtocolManager::Ask(ENetProtocolId::ActivityInvite); }

void ActivityLogic::OnReceive_ActivityInvite(NetProtocol& protocol) {
    if (TellIfRefused(protocol)) return;
    // A reply without data leaves the state that is held, but the screens are still told, so that
    // they can stop waiting.
    if (!protocol.data.IsNull()) {
        invite = std::make_shared<ActivityInviteInformation>(protocol.data);
        RedDotLogic::Instance->SetActive(RedKey::Invite, invite->HasAvailable());
    }
    EventManager::SendEvent(EEvent::Refresh_Activity_Invite);
}

void ActivityLogic::RequestActivityInviteRedddot() { NetProtocolManager::Ask(ENetProtocolId::ActivityInviteReddot); }

void ActivityLogic::OnReceive_ActivityInviteReddot(NetProtocol& protocol) {
    if (protocol.code != 0) return DisplayOfNotification(protocol.msg);
    if (protocol.data.IsNull()) return;
    const bool neverSeen = UserLogic::instance->isFirst_Login && !invite;
    // Here `receiveStatus` turns the dot on, while in a task the same key says that the gift was
    // taken. At a first login the dot also shows until an invitation state has been loaded.
    RedDotLogic::Instance->SetActive(RedKey::Invite, protocol.data.GetBool("receiveStatus") || neverSeen);
}

void ActivityLogic::RequestActivityInvitedCode(const std::string& code) {
    // This has a SingleRequest of its own, so an open claim does not hold up a code.
    friendsCode.Send(ENetProtocolId::ActivityInvitedCode, Json::Object({{"inviteCode", code}}));
}

// The button of a code that was accepted stays until the new state is in, and so long it sends nothing.
void ActivityLogic::OnReceive_ActivityInvitedCode(NetProtocol& protocol) {
    if (friendsCode.Repeat(protocol)) return;
    const auto isEntered = [this] { return invite && !invite->invitedCode.empty(); };
    // Nothing is shown when the code proves to be entered, since the handler of the new state
    // already refreshes the screen. Awaiting that question keeps the button locked until its
    // answer.
    if (const QuestionRef asked = AskWhetherDone(protocol, ENetProtocolId::ActivityInvite, isEntered, [] {}))
        return friendsCode.Await(asked);
    TellIfRefused(protocol);
    // The state is fetched after a refusal as well as after success.
    friendsCode.Await(NetProtocolManager::Ask(ENetProtocolId::ActivityInvite));
}

void ActivityLogic::RequestActivityInvitedTaskAward(int ID) {
    // The three kinds of task differ in their message and their list. The list is passed as a
    // pointer to member, so that it can be found again in whatever `invite` is current when the
    // reply comes.
    ClaimTask(ENetProtocolId::ActivityInvitedTaskAward, &ActivityInviteInformation::invitedTask, ID);
}
void ActivityLogic::RequestActivityInviterTaskAward(int ID) {
    ClaimTask(ENetProtocolId::ActivityInviterTaskAward, &ActivityInviteInformation::inviterTask, ID);
}
void ActivityLogic::RequestActivityInviterProgressAward(int ID) {
    ClaimTask(ENetProtocolId::ActivityInviterProgressAward, &ActivityInviteInformation::progress, ID);
}

void ActivityLogic::OnReceive_ActivityInvitedTaskAward(NetProtocol& protocol) {
    OnTaskClaimed(protocol, &ActivityInviteInformation::invitedTask);
}
void ActivityLogic::OnReceive_ActivityInviterTaskAward(NetProtocol& protocol) {
    OnTaskClaimed(protocol, &ActivityInviteInformation::inviterTask);
}
void ActivityLogic::OnReceive_ActivityInviterProgressAward(NetProtocol& protocol) {
    OnTaskClaimed(protocol, &ActivityInviteInformation::progress);
}

// The task belongs to `invite`, which a reply may replace. Later steps therefore keep the ID and
// search again instead of holding the pointer.
TaskInformation* ActivityLogic::FindTask(Tasks list, int ID) const {
    if (!invite) return nullptr;
    for (const auto& task : (*invite).*list)
        if (task && task->ID == ID) return task.get();
    return nullptr;
}

void ActivityLogic::ClaimTask(ENetProtocolId id, Tasks list, int ID) {
    // Its button too stays until the new state is in.
    const TaskInformation* const task = FindTask(list, ID);
    // Only a task known to be claimed is stopped here. One that is not in the list is still sent,
    // with an empty gift.
    if (task && task->status == TaskStatus::Received) return;
    const auto then = [=, this, gift = task ? task->rewards : PropList()](NetProtocol& protocol) {
        OnTaskClaimed(protocol, list, ID, gift);
    };
    claim.Send(id, Json::Object({{"taskId", ID}}), {this, then});
}

void ActivityLogic::OnTaskClaimed(const NetProtocol& protocol, Tasks list) {
    const int ID = protocol.data.GetInt("taskId");
    const TaskInformation* const task = FindTask(list, ID);
    // Here the reply itself must name the task. A success for an unknown one is dropped, as there
    // is nothing to mark or show, while a failure goes on so that it can be repeated or reported.
    if (protocol.code != 0 || task) OnTaskClaimed(protocol, list, ID, task ? task->rewards : PropList());
}

void ActivityLogic::OnTaskClaimed(const NetProtocol& protocol, Tasks list, int ID, const PropList& gift) {
    const auto isGiven = [=, this] {
        const TaskInformation* const task = FindTask(list, ID);
        // A task ends as Received, so unlike a row of activities it must have exactly that status
        // to count as given.
        return task && task->status == TaskStatus::Received;
    };
    const auto show = [=, this] { DisplayOfReward(gift); };
    if (AskWhetherDone(protocol, ENetProtocolId::ActivityInvite, isGiven, show)) return;
    if (TakeClaim(protocol)) {
        if (TaskInformation* const task = FindTask(list, ID)) task->status = TaskStatus::Received;
        show();
    }
    // Reached after success, refusal and loss alike. When AskWhetherDone() has taken over, the
    // same state is already on its way.
    RequestActivityInvite();
}

// --- Pop-ups

void ActivityLogic::Popup() {
    // At most one panel opens in a call: the next is tried only when the one before had nothing to
    // show or was shown already.
    if (!PopSignIn() && !PopTimeLimitFreeDiamond()) PopUIDayTicketFree();
}

// What the reader has just closed counts as shown, in place of coming straight back.
void ActivityLogic::PopupAfter(EUIPanel closed) {
    justClosed = closed;
    Popup();
    justClosed = {};
}

bool ActivityLogic::PopSignIn() {
    // The dot is looked at first, because PopOnce() uses up its key. The other way round, a call
    // without a gift would spend the one showing.
    if (!RedDotLogic::Instance->Get({RedKey::SignIn}) || !PopOnce("SignIn", EUIPanel::UISignIn)) return false;
    if (!signIn) RequestActivitySignIn();  // it went with the screen of activities
    return true;
}

bool ActivityLogic::PopTimeLimitFreeDiamond() {
    const auto free = BookLogic::Instance->bookTimeLimit();
    if (!free || free->empty()) return false;  // their time is over, or they were another reader's
    // PopOnce() stands last here for the same reason: a setting or dot that is off must not use up
    // the key.
    return ConfigLogic::Instance->GetInformation(ConfigLogic::InformationKey::PopupTimeLimitFreeDiamond) == "1" &&
           RedDotLogic::Instance->Get({RedKey::TimeLimitFreeDiamond}) &&
           PopOnce("FreeDiamond", EUIPanel::UITimeLimitFreeDiamond);
}

bool ActivityLogic::PopUIDayTicketFree() {
    return Screens::hasDayTickets() && PopOnce("UIDayTicketFree", EUIPanel::UIDayTicketFree);
}

bool ActivityLogic::PopOnce(const char* key, EUIPanel panel) {
    // The key is entered before the panel is compared, so a panel that was just closed is recorded
    // as shown although it is not opened. After PopupAfter(UISignIn) with a gift waiting, "SignIn"
    // is spent and the free books are tried next.
    if (!initial.emplace(key, true).second || panel == justClosed) return false;
    UI::UIManager::instance->OpenPanel(panel);
    return true;
}

// `_activities` is a second name for the same list, not a copy.
CLASS_MEMBERS(ActivityLogic, HotFix::ScriptBase, PROPERTY(Instance), ToBottom, Init, Register, First, Dispose,
              ACCESSOR(requesting, Requesting, SetRequesting), activities,
              NAMED(_activities, &ActivityLogic::activities), count, mode, signIn, invite, initial, RequestActivity,
              RequestSurveyOpen, RequestSurveyAward, RequestAdvertisementAward, RequestActivitySignIn,
              RequestActivitySignInAward, RequestActivityInvite, RequestActivityInviteRedddot,
              RequestActivityInvitedCode, RequestActivityInvitedTaskAward, RequestActivityInviterTaskAward,
              RequestActivityInviterProgressAward, Popup, PopSignIn, PopTimeLimitFreeDiamond, PopUIDayTicketFree,
              DisplayOfNotification, DisplayOfReward, OnReceive_Activity, OnReceive_ActivitySurveyOpen,
              OnReceive_ActivitySurveyAward, OnReceive_ActivityAdvertisementAward, OnReceive_ActivitySignIn,
              OnReceive_ActivitySignInAward, OnReceive_ActivityInvite, OnReceive_ActivityInviteReddot,
              OnReceive_ActivityInvitedCode, OnReceive_ActivityInvitedTaskAward, OnReceive_ActivityInviterTaskAward,
              OnReceive_ActivityInviterProgressAward)
