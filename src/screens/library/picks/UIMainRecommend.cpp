/*
 * Shows a card for each of today's packages that BookLogic holds. The first Refresh draws them if
 * they are there and otherwise shows the waiting view and requests them; the event
 * Book_Refresh_Recommend then leads to ShowPicks, which reuses the cards in `items` and hides
 * those left over. A tap on a card opens the article by the package's ID.
 */
#include "screens/library/picks/UIMainRecommend.h"

#include <algorithm>

#include "app/EventManager.h"
#include "resource/renewable/RenewableUtils.h"
#include "screens/library/picks/UIRecommentContent.h"
#include "sdk/StatisticsSDK.h"
#include "services/books/BookLogic.h"
#include "ui/WaitAnew.h"

void ItemRecommendToday::Refresh(const BookPackageRef& shown) {
    if (!shown) return;
    package = shown;
    Owner().SetActive(true);
    img_cover->CreateAsset(package->cover, RenewableUtils::AssetKey(package->cover), 0,
                           {this, [this] { standIn->SetActive(false); }});
    RefreshText(*txt_title, package->title);
    RefreshText(*txt_subTitle, package->subTitle);
    RefreshText(*txt_description, package->description);
}

void ShowInformation(engine::Label& text, const TextInformation& information) {
    constexpr int kLargest = 200;
    text.SetText(information.content);
    text.SetColor(information.color);
    // Without a positive size the label keeps the size and line height of its layout.
    if (information.size <= 0) return;
    const float size = static_cast<float>(std::min(information.size, kLargest));
    // Keeps the ratio of line to font: from size 20 with line height 30, size 40 gives 60. It is
    // worked out before SetFontSize, as FontSize would afterwards return the new size and the
    // ratio would be lost.
    const float lineHeight = text.LineHeight() * size / text.FontSize();
    text.SetFontSize(size);
    text.SetLineHeight(lineHeight);
}

void ItemRecommendToday::OnClick() {
    if (!package) return;
    StatisticsSDK::Instance->Trigger("todayw_" + std::to_string(package->ID));
    CtrlRecommentContent::ShowRecommentContentUI(package->ID);
}

void UIMainRecommend::OnCreate() {
    EventManager::AddStaticHandler({this, [this](int, const EventArgs&) { ShowPicks(); }},
                                   {EEvent::Book_Refresh_Recommend});
}

// The login's request for them may have been refused or lost.
void UIMainRecommend::Refresh() {
    if (std::exchange(IgnoreRefresh, true)) return;
    BookLogic::Instance->bookToday().empty() ? OnClickRetry() : ShowPicks();
}

void UIMainRecommend::OnClickRetry() {
    UI::WaitAnew(*view_waiting);
    BookLogic::Instance->RequestToday();
}

void UIMainRecommend::ShowPicks() {
    const std::vector<BookPackageRef>& picks = BookLogic::Instance->bookToday();
    for (std::size_t i = 0; i < picks.size(); ++i) prefab.At(items, i).Refresh(picks[i]);
    prefab.HideFrom(items, picks.size());
    // An empty answer ends the waiting too; view_empty then takes its place.
    view_waiting->SetActive(false);
    view_empty->SetActive(picks.empty());
}

CLASS_MEMBERS(ItemRecommendToday, engine::Component, NAMED(default, &ItemRecommendToday::standIn), package, Refresh,
              RefreshText, OnClick)
CLASS_MEMBERS(UIMainRecommend, UI::UISubView, items, OnClickRetry)
