// A book or a chapter begins anew: because the reader wants it, or because it was rewritten.

#include "app/start/MainLogic.h"
#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"
#include "net/account/PlayerLogic.h"
#include "sdk/StatisticsSDK.h"
#include "services/books/BookLogic.h"
#include "services/items/LostGift.h"
#include "story/player/GameLogic.h"
#include "ui/UIManager.h"

using core::Json;
using UI::EUIPanel;

namespace {
// The server's lists may no longer have it.
std::string NameInNotices(const std::string& id) {
    const BookRef book = BookLogic::Instance->Get(id);
    return book ? book->name : id;
}
}  // namespace

void BookLogic::RequestResetBook() { RequestReset(ENetProtocolId::BookResetProc); }
void BookLogic::RequestResetChapter() { RequestReset(ENetProtocolId::BookResetChapterProc); }
void BookLogic::OnReceive_ResetBook(NetProtocol& protocol) { OnReset(protocol, true); }
void BookLogic::OnReceive_ResetChapter(NetProtocol& protocol) { OnReset(protocol, false); }

// Both kinds of reset come through here and do nothing without a loaded bookDetail or a network.
// GameLogic is told by BeginAnew before the request goes out; OnReset later gives it the result
// code through HearBegunAnew.
void BookLogic::RequestReset(ENetProtocolId id) {
    if (!bookDetail || !MainLogic::ForceCheckNet(true, true)) return;
    const std::string book = bookDetail->simple->ID;
    // The slot is kept per book, not per kind of reset. While a reset of the whole book is
    // waiting, a chapter reset of the same book is dropped too, and the other way round.
    if (resetting[book].Waiting()) return;
    UpdateDetection(book, false);
    GameLogic::BeginAnew(book);
    resetting[book].Send(id, About(book));
}

// Handles answers to our own requests as well as news the server sends unasked. The steps above
// the refusal check run for success and refusal alike, so progress is requested again in both
// cases.
void BookLogic::OnReset(const NetProtocol& protocol, bool wholeBook) {
    UI::UIManager& ui = *UI::UIManager::instance;
    // An answer is matched to its book by what was asked; only a message without a question has to
    // name the book in its own data.
    const std::string id = GetBookID(protocol.question ? protocol.question->body : protocol.data);
    const std::string name = NameInNotices(id);
    const bool onItsCover = IsBookSelf(id) && !GameLogic::GetInGameOrLoadGame();
    GameLogic::HearBegunAnew(id, protocol.code);
    UpdateVariety(id, true);
    RequestBookPregress(id);
    if (onItsCover) AskForDetailAgain();
    if (TellIfRefused(protocol, wholeBook ? "Notice_ResetBookFailed" : "Notice_ResetChapterFail", name)) {
        // After a refusal the reader gets the reset panel back to try again. News must not open
        // it, since the reader asked for nothing.
        if (onItsCover && !protocol.isNews) ui.OpenPanel(EUIPanel::UIReset);
        return;
    }
    DisplayNotice(wholeBook ? "Notice_ResetBookSuccess" : "Notice_ResetChapterSuccess", {name});
    if (onItsCover && !protocol.isNews) ui.ClosePanel(EUIPanel::UIReset);
    if (onItsCover && !wholeBook && bookDetail->simple->progress > 0) {
        const int tickets = static_cast<int>(PlayerLogic::instance->bookCoupons());
        StatisticsSDK::Instance->OnPurchase("reset chapter", 1, tickets, 0, "");
    }
    EventManager::SendEvent(wholeBook ? EEvent::CTRL_Reset_Book : EEvent::CTRL_Reset_Chapter);
}

// Zeros and an empty version mean the newest one.
void BookLogic::SendResetChapterByVersion() {
    // All four version fields come from one source, the loaded detail or else the current chapter,
    // so they belong together. Without a detail, chapter must be set, as it is read unchecked.
    const BookDetailInformation* const detail = bookDetail.get();
    Json body = About(GameLogic::currentBookId);
    body.Set("mainChptNo", detail ? detail->newVerMainChapter : chapter->mainChapter)
        .Set("subChptNo", detail ? detail->newVerSubChapter : chapter->subChapter)
        .Set("chapterVer", detail ? detail->newVersion : chapter->newVersion)
        .Set("revisionId", detail ? detail->revisionId : chapter->revisionId);
    GameLogic::BeginAnew(GameLogic::currentBookId);
    // What comes back for the old version is shown also when the answer is lost.
    const auto then = [this, before = Belongings()](NetProtocol& reply) {
        // Belongings() was taken when the callback was built, before the request went out, so the
        // difference shows what arrived meanwhile. A lost answer still goes on to the normal
        // handler below, which takes the waiting panel away.
        if (reply.code == NetProtocol::kLost) ShowGiftSince(before);
        OnReceive_ResetChapterByVersion(reply);
    };
    NetProtocolManager::AskOnce(ENetProtocolId::ResetChapterByVersion, body, {this, then});
    UI::UIManager::instance->OpenPanel_Waitting("Waiting...");
}

void BookLogic::OnReceive_ResetChapterByVersion(NetProtocol& protocol) {
    // Closes the panel that SendResetChapterByVersion opened. News had no such panel.
    if (!protocol.isNews) EventManager::SendEvent(EEvent::UI_Hide, {UI::NameOf(EUIPanel::UIWaitting)});
    const std::string id = GetBookID(protocol.question ? protocol.question->body : protocol.data);
    GameLogic::HearBegunAnew(id, protocol.code);
    if (TellIfRefused(protocol, "Notice_ResetChapterFail", NameInNotices(id))) return AskForDetailAgain();
    // isNews is copied because the reward panel keeps this callback and may run it after the
    // method has returned, when the protocol reference can no longer be used. News never loads the
    // game.
    const auto load = [isLate = protocol.isNews] {
        if (!isLate) GameLogic::LoadGame(ELoadGameFromWhere::NewVersion);
    };
    // What was paid for choices of the old version
    const int refund = protocol.data.GetInt("refundDiamond");
    // With a refund of 0 the game loads at once. With 30, the reward panel shows 30 diamonds and
    // is handed load to run itself, so loading does not cover the reward.
    if (refund < 1) return load();
    UI::UIManager::instance->OpenPanel_Reward(std::make_shared<RewardInformation>(refund, 0, std::vector<ItemRef>{}),
                                              load);
}
