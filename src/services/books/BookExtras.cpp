// What lies around a book: its outline and the votes for it, and its achievements.

#include <algorithm>

#include "app/helpers/Extensions.h"
#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"
#include "sdk/StatisticsSDK.h"
#include "services/books/BookLogic.h"
#include "ui/UIManager.h"

using core::Json;
using UI::EUIPanel;

// Fetches a book's outline with its votes, and its achievements with their rewards, for the book
// in bookDetail. Opening an outline makes that book the current one, so the replies can be matched
// against it; a reply for another book changes no data, though the screens are still told to
// refresh. A claim for an achievement whose answer was lost is settled by fetching the lists again
// and passing a made-up answer to the usual handler, so rewards are handled in one place.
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
    // The outline may have been dropped or changed since the vote. The count is the server's and
    // not the old one plus one, so votes of others are in it.
    if (IsBookSelf(GetBookID(protocol.data)) && bookPreview) {
        bookPreview->vote = true;
        bookPreview->poll = protocol.data.GetInt("voteCnt");
    }
    EventManager::SendEvent(EEvent::Book_Refresh_Preview);
}

// --- Achievements

namespace {

// Looks through the three lists for an achievement with this ID that has been received, skipping
// null entries. Nothing is returned if it is absent or still unclaimed, which the caller takes as
// a claim that failed.
std::optional<AchievementType> TypeOfClaimed(const BookAchievement& all, int ID) {
    const auto isClaimed = [ID](const auto& each) {
        return each && each->ID == ID && each->status == TaskStatus::Received;
    };
    if (std::ranges::any_of(all.achievement, isClaimed)) return AchievementType::Other;
    if (std::ranges::any_of(all.poster, isClaimed)) return AchievementType::Poster;
    if (std::ranges::any_of(all.chapter, isClaimed)) return AchievementType::ExtraChapter;
    return {};
}

// A claim that is refused after its answer was lost may have been done then. The newest lists tell, and its handler
// hears so.
QuestionRef AskWhetherClaimed(const NetProtocol& refusal) {
    // The claim, code and message are copied, because the refusal may be gone by the time the
    // lists arrive.
    const auto look = [claim = refusal.question->body, code = refusal.code, words = refusal.msg](NetProtocol& newest) {
        BookLogic& library = *BookLogic::Instance;
        // The lists must be read first, as the search below looks at the library's own copy.
        library.OnReceive_Achievement(newest);
        const auto claimed = TypeOfClaimed(*library.bookAchievement, claim.GetInt("achieveId"));
        // Code 0 if the lists show the claim as done, otherwise the first refusal with its
        // message. No question is set on it, so the handler does not take it for a repeated claim
        // and look again.
        NetProtocol answer;
        answer.code = claimed ? 0 : code;
        answer.msg = words;
        answer.data = claim;
        // The claim only held the book and the achievement, and the handler needs the type to find
        // the reward.
        if (claimed) answer.data.Set("rewardType", static_cast<int>(*claimed));
        library.OnReceive_AchievementAward(answer);
    };
    const Json book = Json::Object({{"bookId", refusal.question->body.GetText("bookId")}});
    return NetProtocolManager::Ask(ENetProtocolId::BookAchievement, book, {BookLogic::Instance, look});
}

}  // namespace

void BookLogic::RequestAchievement() {
    if (!bookDetail) return;
    // Emptied before the panel opens, so it does not show the achievements of the book before.
    bookAchievement->Reset();
    AskForAchievements();
    UI::UIManager::instance->OpenPanel(EUIPanel::UIAchievement);
}

// Needs a current detail, since bookDetail is used without a test.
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
    if (claiming.Repeat(protocol)) return;
    // The first sending may have succeeded, so a refused repeat is not shown to the reader yet.
    // The claim stays open until the question for the lists is answered.
    if (protocol.code != 0 && protocol.question && protocol.question->isRepeated)
        return claiming.Await(AskWhetherClaimed(protocol));
    if (TellIfRefused(protocol)) {
        AskForDetailAgain();  // for the mark that something can be claimed
        return AskForAchievements();
    }
    // The reader may have gone to another book; then neither the lists nor the rewards of the
    // current one are touched.
    if (IsBookSelf(GetBookID(protocol.data))) {
        const auto type = Extensions::GetEnum<AchievementType>(protocol.data, "rewardType");
        const int ID = protocol.data.GetInt("achieveId");
        // Marked before RedDot is asked, so that the answer covers this claim too. When nothing is
        // left to claim, the mark on the cover goes as well.
        bookAchievement->AchievementAward(type, ID);
        if (!bookAchievement->RedDot()) {
            bookDetail->achievement = false;
            EventManager::SendEvent(EEvent::Book_Refresh_Detail);
        }
        StatisticsSDK& statistics = *StatisticsSDK::Instance;
        // Only this type has a reward of diamonds and coupons to show. Posters and extra chapters
        // are just reported in the statistics below.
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
