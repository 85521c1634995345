// What lies around a book: its outline and the votes for it, and its achievements.

#include "app/helpers/Extensions.h"
#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"
#include "sdk/StatisticsSDK.h"
#include "services/books/BookLogic.h"
#include "ui/UIManager.h"

using core::Json;
using UI::EUIPanel;

void BookLogic::RequestBookPreview(const BookRef& book) {
    if (!book) return;
    if (bookPreview && bookPreview->ID != book->ID) bookPreview = nullptr;
    bookDetail = BookDetailInformation::Of(book);
    NetProtocolManager::Ask(ENetProtocolId::BookPreviewGet, About(book->ID));
    UI::UIManager::instance->OpenPanel(EUIPanel::UIBookPreview);
}

void BookLogic::OnReceive_BookPreviewGet(NetProtocol& protocol) {
    if (TellIfRefused(protocol)) return;
    if (IsBookSelf(GetBookID(protocol.data))) bookPreview = std::make_shared<BookPreviewInformation>(protocol.data);
    EventManager::SendEvent(EEvent::Book_Refresh_Preview);
}

void BookLogic::RequestBookPreviewSubmit() {
    if (bookDetail) NetProtocolManager::Ask(ENetProtocolId::BookPreviewSubmit, About(bookDetail->simple->ID));
}

void BookLogic::OnReceive_BookPreviewSubmit(NetProtocol& protocol) {
    if (TellIfRefused(protocol)) return;
    if (IsBookSelf(GetBookID(protocol.data)) && bookPreview) {
        bookPreview->vote = true;
        bookPreview->poll = protocol.data.GetInt("voteCnt");
    }
    EventManager::SendEvent(EEvent::Book_Refresh_Preview);
}

// --- Achievements

void BookLogic::RequestAchievement() {
    if (!bookDetail) return;
    bookAchievement->Reset();
    AskForAchievements();
    UI::UIManager::instance->OpenPanel(EUIPanel::UIAchievement);
}

void BookLogic::AskForAchievements() {
    NetProtocolManager::Ask(ENetProtocolId::BookAchievement, About(bookDetail->simple->ID));
}

void BookLogic::OnReceive_Achievement(NetProtocol& protocol) {
    if (TellIfRefused(protocol)) return;
    if (IsBookSelf(GetBookID(protocol.data))) bookAchievement->Read(protocol.data);
    EventManager::SendEvent(EEvent::Book_Refresh_Achievement);
}

void BookLogic::RequestAchievementAward(int ID) {
    if (!bookDetail) return;
    claiming.Send(ENetProtocolId::BookAchievementAward,
                  Json::Object({{"bookId", bookDetail->simple->ID}, {"achieveId", ID}}));
}

void BookLogic::OnReceive_AchievementAward(NetProtocol& protocol) {
    if (TellIfRefused(protocol)) {
        AskForDetailAgain();  // for the mark that something can be claimed
        return AskForAchievements();
    }
    if (IsBookSelf(GetBookID(protocol.data))) {
        const auto type = Extensions::GetEnum<AchievementType>(protocol.data, "rewardType");
        const int ID = protocol.data.GetInt("achieveId");
        bookAchievement->AchievementAward(type, ID);
        if (!bookAchievement->RedDot()) {
            bookDetail->achievement = false;
            EventManager::SendEvent(EEvent::Book_Refresh_Detail);
        }
        StatisticsSDK& statistics = *StatisticsSDK::Instance;
        if (type == AchievementType::Other) {
            const RewardRef reward = bookAchievement->Reward(type, ID);
            statistics.OnReward(reward->diamond, "diamond", "achievement");
            statistics.OnReward(reward->bookcoupons, "bookcoupons", "achievement");
            UI::UIManager::instance->OpenPanel_Reward(reward);
        }
        statistics.Trigger("getAchievementAward", {std::string(core::EnumName(type)), std::to_string(ID)});
    }
    EventManager::SendEvent(EEvent::Book_Refresh_Achievement);
}
