#include "screens/library/picks/UIMainRecommend.h"

#include <algorithm>

#include "resource/renewable/RenewableUtils.h"
#include "screens/library/picks/UIRecommentContent.h"
#include "sdk/StatisticsSDK.h"
#include "services/books/BookLogic.h"

void ItemRecommendToday::Refresh(const BookPackageRef& shown) {
    if (!shown) return;
    package = shown;
    img_cover->CreateAsset(package->cover, Resource::RenewableUtils::AssetKey(package->cover), 0,
                           {this, [this] { standIn->SetActive(false); }});
    RefreshText(*txt_title, package->title);
    RefreshText(*txt_subTitle, package->subTitle);
    RefreshText(*txt_description, package->description);
}

void ItemRecommendToday::RefreshText(engine::Label& text, const TextInformation& information) {
    constexpr int kLargest = 200;
    text.SetLiteral(information.content);
    text.SetColor(information.color);
    if (information.size <= 0) return;
    const float size = static_cast<float>(std::min(information.size, kLargest));
    const float lineHeight = text.LineHeight() * size / text.FontSize();
    text.SetFontSize(size);
    text.SetLineHeight(lineHeight);
}

void ItemRecommendToday::OnClick() {
    if (!package) return;
    StatisticsSDK::Instance->Trigger("todayw_" + std::to_string(package->ID));
    CtrlRecommentContent::ShowRecommentContentUI(package->ID);
}

void UIMainRecommend::Refresh() {
    if (IgnoreRefresh) return;
    const std::vector<BookPackageRef>& picks = BookLogic::Instance->bookToday();
    IgnoreRefresh = !picks.empty();
    view_empty->SetActive(picks.empty());
    for (std::size_t i = 0; i < picks.size(); ++i) prefab.At(items, i).Refresh(picks[i]);
}

void UIBookPackage::Refresh(const BookPackage& package) {
    const BookList books = package.books();
    for (std::size_t i = 0; i < books.size(); ++i) prefab.At(items, i).Refresh(books[i]);
    prefab.HideFrom(items, books.size());
}

CLASS_MEMBERS(ItemRecommendToday, engine::Component, NAMED(default, &ItemRecommendToday::standIn), package, Refresh,
              RefreshText, OnClick)
CLASS_MEMBERS(UIMainRecommend, UI::UISubView, items)
CLASS_MEMBERS(UIBookPackage, UIBase, items, Refresh)
