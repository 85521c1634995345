// A book or a chapter begins anew: because the reader wants it, or because it was rewritten.

#include "app/DL.h"
#include "app/start/MainLogic.h"
#include "net/NetProtocolManager.h"
#include "net/account/PlayerLogic.h"
#include "sdk/StatisticsSDK.h"
#include "services/books/BookLogic.h"
#include "story/player/GameLogic.h"
#include "ui/UIManager.h"

using core::Json;
using UI::EUIPanel;

void BookLogic::RequestResetBook() { RequestReset(ENetProtocolId::BookResetProc); }
void BookLogic::RequestResetChapter() { RequestReset(ENetProtocolId::BookResetChapterProc); }
void BookLogic::OnReceive_ResetBook(NetProtocol& protocol) { OnReset(protocol, true); }
void BookLogic::OnReceive_ResetChapter(NetProtocol& protocol) { OnReset(protocol, false); }

void BookLogic::RequestReset(ENetProtocolId id) {
    if (!bookDetail || !MainLogic::ForceCheckNet(true, true) || resetting.Waiting()) return;
    bookToReset = bookDetail->simple->ID;
    UpdateVariety(bookToReset, true);  // also when the reply is lost, it may have been done
    UpdateDetection(bookToReset, false);
    resetting.Send(id, Json::Object({{"bookId", bookToReset}}));
}

void BookLogic::OnReset(const NetProtocol& protocol, bool wholeBook) {
    UI::UIManager& ui = *UI::UIManager::instance;
    const auto onItsCover = [this](const std::string& id) {
        return IsBookSelf(id) && !GameLogic::GetInGameOrLoadGame();
    };
    if (Refused(protocol, wholeBook ? "Notice_ResetBookFailed" : "Notice_ResetChapterFail")) {
        if (!onItsCover(bookToReset)) return;
        UpdateDetection(bookToReset, !bookDetail->preview);
        return ui.OpenPanel(EUIPanel::UIReset);
    }
    DisplayNotice(wholeBook ? "Notice_ResetBookSuccess" : "Notice_ResetChapterSuccess");
    ui.ClosePanel(EUIPanel::UIReset);
    const std::string id = GetBookID(protocol.data);
    UpdateVariety(id, true);
    RequestBookPregress(id);
    if (onItsCover(id)) {
        const int tickets = static_cast<int>(PlayerLogic::instance->bookCoupons());
        if (!wholeBook && bookDetail->simple->progress > 0)
            StatisticsSDK::Instance->OnPurchase("reset chapter", 1, tickets, 0, "");
        RequestBookDetail(id, false);
    }
    EventManager::SendEvent(wholeBook ? EEvent::CTRL_Reset_Book : EEvent::CTRL_Reset_Chapter);
}

// Zeros and an empty version mean the newest one.
void BookLogic::SendResetChapterByVersion() {
    const BookDetailInformation* const detail = bookDetail.get();
    Json body = Json::Object({{"bookId", GameLogic::currentBookId}});
    body.Set("mainChptNo", detail ? detail->newVerMainChapter : chapter->mainChapter)
        .Set("subChptNo", detail ? detail->newVerSubChapter : chapter->subChapter)
        .Set("chapterVer", detail ? detail->newVersion : chapter->newVersion)
        .Set("revisionId", detail ? detail->revisionId : chapter->revisionId);
    if (detail) UpdateVariety(detail->simple->ID, true);
    bookToReset = GameLogic::currentBookId;
    Send(ENetProtocolId::ResetChapterByVersion, body);
    UI::UIManager::instance->OpenPanel_Waitting("Waiting...", false, 30);
}

void BookLogic::OnReceive_ResetChapterByVersion(NetProtocol& protocol) {
    EventManager::SendEvent(EEvent::UI_Hide, {UI::NameOf(EUIPanel::UIWaitting)});
    if (protocol.code != 0) DL::Log("返回检查版本出现错误");
    // It may be so late that the reader has turned to another book, or has gone on with the old version.
    if (GameLogic::currentBookId != bookToReset || GameLogic::GetInGameOrLoadGame()) return;
    // Perhaps an earlier request, whose reply was lost, has done it already: the cover must learn that.
    if (Refused(protocol, "Notice_ResetChapterFail")) return RequestBookDetail(OrCurrentBook(), false);
    const auto load = [] { GameLogic::LoadGame(ELoadGameFromWhere::NewVersion); };
    // What was paid for choices of the old version
    const int refund = protocol.data.GetInt("refundDiamond");
    if (refund < 1) return load();
    UI::UIManager::instance->OpenPanel_Reward(std::make_shared<RewardInformation>(refund, 0, std::vector<ItemRef>{}),
                                              load);
}
