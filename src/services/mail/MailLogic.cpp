/*
 * Keeps the reader's letters in memory, on the device through LocalMailLogic, and in step with the
 * server. Reload fills the lists from the files and asks for what is new, and the handlers
 * connected in Register take the replies. A change is made in memory first, then saved, then
 * announced by an event. Claims and deletions work on a list of letters, which is either named by
 * the reply or noted when the question was sent.
 */
#include "services/mail/MailLogic.h"

#include <algorithm>
#include <functional>
#include <ranges>
#include <unordered_map>
#include <unordered_set>

#include "app/time/TimeUtils.h"
#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"
#include "net/Refusal.h"
#include "services/RedDotLogic.h"
#include "services/ScheduleLogic.h"
#include "services/items/ItemLogic.h"
#include "ui/UIManager.h"

using core::Json;

namespace {

// The product, 604,800,000, is computed as an int before it is widened. That fits, but 25 days
// would already overflow.
constexpr std::int64_t kKeptAfterClaim = 7 * 24 * 3600 * 1000;  // milliseconds

auto HasMailId(int ID) {
    return [ID](const MailRef& mail) { return mail && mail->ID == ID; };
}
// An empty entry counts as done, so it never lights the red dot.
bool IsDoneWith(const MailRef& mail) { return !mail || mail->status == TaskStatus::Received; }

}  // namespace

void MailLogic::Register() {
    NetProtocolManager::Add(ENetProtocolId::MailList, {this, &MailLogic::OnReceive_Mail});
    NetProtocolManager::Add(ENetProtocolId::MailAward, {this, &MailLogic::OnReceive_Award});
    NetProtocolManager::Add(ENetProtocolId::MailDelete, {this, &MailLogic::OnReceive_Delete});
    NetProtocolManager::Add(ENetProtocolId::MailStatus, {this, &MailLogic::OnReceive_Status});
}

void MailLogic::Reload() {
    // Load only appends, so letters of an earlier load would otherwise stay.
    mails.clear();
    notices.clear();
    const bool hasMail = local->Load(MailKind::Mail, mails);
    local->Load(MailKind::Notice, notices);
    // Without its file the device needs those again that it had acknowledged.
    NetProtocolManager::Ask(ENetProtocolId::MailList, hasMail ? Json() : Json::Object({{"all", true}}));
    // Shows the state of the device's own letters at once; OnReceive_Mail sets the dot again when
    // the server has answered.
    Reddot();
}

MailRef MailLogic::Get(MailKind kind, int ID) const {
    if (kind != MailKind::Mail && kind != MailKind::Notice) return nullptr;
    const MailList& list = kind == MailKind::Mail ? mails : notices;
    const auto found = std::ranges::find_if(list, HasMailId(ID));
    return found == list.end() ? nullptr : *found;
}

// --- Arriving

void MailLogic::RequestMail() {
    Tidy();
    RequestMail(MailKind::Mail);
    UI::UIManager::instance->OpenPanel(UI::EUIPanel::UIMail);
}

void MailLogic::RequestMail(MailKind kind) {
    if (kind == MailKind::Mail) NetProtocolManager::Ask(ENetProtocolId::MailList);
}

void MailLogic::OnReceive_Mail(NetProtocol& protocol) {
    if (TellIfRefused(protocol)) return;
    std::unordered_map<int, std::size_t> places;
    // Notes the position of each letter by ID. The positions hold only as long as nothing is
    // removed or sorted, so Sort waits until all rows are in.
    for (std::size_t i = 0; i < mails.size(); ++i)
        if (mails[i]) places.try_emplace(mails[i]->ID, i);
    std::string arrived;
    for (const Json& row : protocol.data["mailList"].Items()) {
        const auto mail = std::make_shared<MailInformation>(row);
        // Letters that were already held are listed too, so they are acknowledged once more.
        arrived += (arrived.empty() ? "" : ",") + std::to_string(mail->ID);
        // A known ID yields its position, and a new one is entered with the position that
        // emplace_back fills next. With IDs 5, 6 and 7 held, a row with 6 replaces position 1 and
        // a row with 9 goes to position 3. A second row with 9 would replace that one instead of
        // adding another.
        const auto [held, isNew] = places.try_emplace(mail->ID, mails.size());
        (isNew ? mails.emplace_back() : mails[held->second]) = mail;
    }
    Sort();
    // The arrival is confirmed only once the letters are in the file. The server sends each letter
    // once, so one confirmed without being saved could be lost.
    if (SaveMail() && !arrived.empty()) RequestStatus(MailKind::Mail, TaskStatus::Undone, arrived);
    EventManager::SendEvent(EEvent::Book_Refresh_Mail);
    Reddot();
    ScheduleLogic::Instance->ScheduleUpdate(Schedule::Mail, 1);
}

// --- Reading

void MailLogic::RequestRead(MailKind kind, int ID, TaskStatus status) {
    if (kind != MailKind::Mail) return;
    // To the server, any word of a letter says that it arrived.
    if (SetStatus(status, Named(ID))) RequestStatus(kind, status, std::to_string(ID));
    EventManager::SendEvent(EEvent::Book_Refresh_Mail);
}

void MailLogic::RequestStatus(MailKind kind, TaskStatus status, const std::string& list) {
    if (kind != MailKind::Mail) return;
    NetProtocolManager::Send(ENetProtocolId::MailStatus,
                             Json::Object({{"inId", list}, {"statusType", static_cast<int>(status)}}), true);
}

void MailLogic::OnReceive_Status(NetProtocol& protocol) { TellIfRefused(protocol); }

// Changes the status on the device only; RequestRead also tells the server.
void MailLogic::UpdateStatus(MailKind kind, TaskStatus status, int ID) {
    if (kind == MailKind::Mail) SetStatus(status, Named(ID));
    EventManager::SendEvent(EEvent::Book_Refresh_Mail);
}

// False when it could not be kept.
bool MailLogic::SetStatus(TaskStatus status, const MailList& letters) {
    // The pointers are shared with `mails`, so this changes the letters there. They must not be
    // null, which Named and the lists made from it ensure.
    for (const MailRef& mail : letters) mail->status = status;
    Sort();
    return SaveMail();
}

// --- Claiming and deleting

void MailLogic::RequestAward(MailKind kind, int ID) {
    Request(kind, ENetProtocolId::MailAward, Json::Object({{"inId", ID}}));
}
void MailLogic::RequestAwardAll(MailKind kind) {
    Tidy();  // the time of some may have run out while they were shown
    // The letters are chosen when the question is sent, so one that arrives meanwhile is not
    // marked as claimed. Held looks them up again by ID, because OnReceive_Mail may have put new
    // objects in their place.
    const auto then = [this, all = WithGifts()](NetProtocol& protocol) { OnAwarded(protocol, Held(all)); };
    Request(kind, ENetProtocolId::MailAward, {}, {this, then});
}
void MailLogic::RequestDelete(MailKind kind, int ID) {
    Request(kind, ENetProtocolId::MailDelete, Json::Object({{"inId", ID}}));
}
void MailLogic::RequestDeleteAll(MailKind kind) {
    // Noted before sending for the same reason: a letter that is done with only later is not
    // deleted along with these.
    const auto then = [this, done = Done()](NetProtocol& protocol) { OnDeleted(protocol, Held(done)); };
    Request(kind, ENetProtocolId::MailDelete, {}, {this, then});
}

void MailLogic::Request(MailKind kind, ENetProtocolId id, const Json& body, const HandleProtocol& then) {
    if (kind == MailKind::Mail) request.Send(id, body, then);
}

void MailLogic::OnReceive_Award(NetProtocol& protocol) {
    const int ID = protocol.data.GetInt("inId");
    // An ID of 0 stands for all letters with gifts, here as they are when the reply comes.
    OnAwarded(protocol, ID == 0 ? WithGifts() : Named(ID));
}

void MailLogic::OnAwarded(const NetProtocol& protocol, const MailList& letters) {
    if (request.Repeat(protocol)) return;
    if (TellIfRefused(protocol)) return Tidy();  // its time may have run out meanwhile
    if (protocol.data.IsNull()) return;
    PropList given = PropInformation::ListOf(protocol.data["propsList"]), offered;
    for (const MailRef& mail : letters) {
        // A claimed letter stays for seven more days at most. One with 30 days left is cut to 7,
        // one with 2 days left keeps them, and an end of 0 remains 0.
        mail->endTime = std::min(mail->endTime, Utils::TimeUtils::Ticks() + kKeptAfterClaim);
        // The props are collected before SetStatus below, which marks the letters as received;
        // after it none would count as offered.
        if (!IsDoneWith(mail)) std::ranges::copy(mail->props, std::back_inserter(offered));
    }
    // An empty list for letters that still have gifts here means that they were claimed earlier. A
    // reply without any list does not count as that.
    const bool wasGivenBefore = protocol.data["propsList"].IsArray() && given.empty() && !offered.empty();
    // Once the file is put aside, the next Reload finds none and asks the server for all letters.
    if (!SetStatus(TaskStatus::Received, letters)) local->Forget(MailKind::Mail);
    EventManager::SendEvent(EEvent::Book_Refresh_Mail);
    // After a repeated question the earlier claim is taken to be this device's own, so the
    // letters' props are shown as the gift. Otherwise the reader gets a notice, and `given` stays
    // empty, so no reward panel opens.
    if (wasGivenBefore && protocol.question && protocol.question->isRepeated)
        given = offered;
    else if (wasGivenBefore)
        UI::UIManager::instance->OpenPanel_Notice("Notice_TakenElsewhere", UI::NoticeType::Fade);
    ItemLogic::ShowGiven(ItemData::FromProps(given));
    Reddot();
}

void MailLogic::OnReceive_Delete(NetProtocol& protocol) {
    const int ID = protocol.data.GetInt("inId");
    // Searches from the end, so if two letters share an ID the last one is deleted, whereas Get
    // returns the first.
    const auto last = std::find_if(mails.rbegin(), mails.rend(), HasMailId(ID));
    OnDeleted(protocol, ID == 0 ? Done() : last == mails.rend() ? MailList() : MailList{*last});
}

void MailLogic::OnDeleted(const NetProtocol& protocol, const MailList& letters) {
    if (request.Repeat(protocol) || TellIfRefused(protocol) || protocol.data.IsNull()) return;
    // Letters are matched by object and not by ID, so another letter with the same ID stays.
    const std::unordered_set<MailRef> deleted(letters.begin(), letters.end());
    std::erase_if(mails, [&](const MailRef& mail) { return deleted.contains(mail); });
    if (!SaveMail()) local->Forget(MailKind::Mail);
    EventManager::SendEvent(EEvent::Book_Refresh_Mail);
    Reddot();
}

// --- What all of them share

MailList MailLogic::Named(int ID) const {
    // An ID of 0 means all letters. Get returns null for an unknown ID, which the next line
    // removes, so the result is then empty.
    MailList named = ID == 0 ? mails : MailList{Get(MailKind::Mail, ID)};
    std::erase(named, nullptr);
    return named;
}

MailList MailLogic::Done() const {
    MailList done = Named(0);
    std::erase_if(done, std::not_fn(IsDoneWith));
    return done;
}

MailList MailLogic::WithGifts() const {
    MailList waiting = Named(0);
    std::erase_if(waiting, [](const MailRef& mail) { return !mail->GiftsWait(); });
    return waiting;
}

// Turns letters noted earlier into the objects held now. Those deleted or hidden since then drop
// out.
MailList MailLogic::Held(const MailList& letters) const {
    std::unordered_set<int> IDs;
    for (const MailRef& letter : letters) IDs.insert(letter->ID);
    MailList held = Named(0);
    std::erase_if(held, [&](const MailRef& mail) { return !IDs.contains(mail->ID); });
    return held;
}

void MailLogic::Sort() {
    // Has to come before the sorting, which reads through every pointer.
    std::erase(mails, nullptr);
    local->HideExpired(MailKind::Mail, mails);
    // Orders by status and, within one status, from the oldest to the newest.
    std::ranges::stable_sort(mails, {}, [](const MailRef& mail) { return std::pair(mail->status, mail->rcvTime); });
}

void MailLogic::Tidy() {
    // Nothing is saved here: hidden letters are written by Save as well, so the file would hold
    // the same letters.
    Sort();
    Reddot();
    EventManager::SendEvent(EEvent::Book_Refresh_Mail);
}

void MailLogic::Reddot() const {
    // Notices count as well as mail. Two empty lists are done, so the dot goes out.
    const bool done = std::ranges::all_of(mails, IsDoneWith) && std::ranges::all_of(notices, IsDoneWith);
    RedDotLogic::Instance->SetActive(RedKey::Mail, !done);
}

CLASS_MEMBERS(MailLogic, HotFix::ScriptBase, PROPERTY(Instance), Init, Register, Reload, mails, notices,
              NAMED(_mails, &MailLogic::mails), NAMED(_notices, &MailLogic::notices), local, Get, SaveMail, Reddot,
              ACCESSOR(requesting, Requesting, SetRequesting), OVERLOAD(RequestMail, void()),
              OVERLOAD(RequestMail, void(MailKind)), RequestRead, RequestStatus, UpdateStatus, RequestAward,
              RequestAwardAll, RequestDelete, RequestDeleteAll, OnReceive_Mail, OnReceive_Award, OnReceive_Delete,
              OnReceive_Status)
