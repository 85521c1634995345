/*
 * Runs the carousel of large cards with its points, arrows and skip button. Refresh makes the
 * cards from BookLogic's first books, and the scroll reports the card in the middle to Switch,
 * which sets the index, circle and history that the arrows, points and statistics work from. The
 * skip button comes through Switch, through the timer in OnFrame, or at once if there are no
 * books. Opening a book and closing both remove the panel.
 */
#include "screens/library/picks/UIRecommend.h"

#include <fmt/format.h>

#include "app/ConfigLogic.h"
#include "app/audio/AudioHelper.h"
#include "app/audio/AudioManager.h"
#include "core/Numbers.h"
#include "engine/ui/LayoutGroup.h"
#include "screens/library/home/LogOnce.h"
#include "sdk/StatisticsSDK.h"
#include "services/books/BookLogic.h"
#include "story/player/GameLogic.h"
#include "ui/UIManager.h"
#include "ui/effects/UIFadeIn.h"

// --- A card

void ItemRecommendFirst::OnCreate() {
    btn_book->onClick.Add(this, &ItemRecommendFirst::OnClickBook);
    asset_cover->onShown.Add(this, &ItemRecommendFirst::ShowFootOfCover);
    ShowFootOfCover();
}

void ItemRecommendFirst::Refresh(const BookRef& shown) {
    book = shown;
    if (!book) return;
    asset_cover->CreateAssetImmediate(book->cover, book->ID);
    txt_name->SetLiteral(book->name);
    // A card is used again for other books, and OnTitleShown may have hidden the name for the one
    // before.
    txt_name->Owner().SetActive(true);
    asset_title->Owner().GetOrAdd<UIFadeIn>().Default();
    asset_title->CreateAsset(book->title, book->ID, 0, {this, &ItemRecommendFirst::OnTitleShown});
    txt_label->SetLiteral(fmt::format("{}", fmt::join(book->tags, ", ")));
    txt_description->SetLiteral(book->description);
}

// The lettering at the head of the cover is cut off, because the card has its own.
void ItemRecommendFirst::ShowFootOfCover() {
    auto* const image = asset_cover->Owner().Get<engine::Image>();
    if (!image || !image->GetSprite()) return;
    const engine::Vec2 frame = image->Transform().Size();
    // Works on a copy, so that the loaded sprite stays whole. The part kept has the proportions of
    // the frame: 600 by 900 pixels in a square frame become 600 by 600, and y moves on by 300. A
    // sprite that is not too tall keeps its full height, and a second run in the same frame cuts
    // nothing more.
    auto foot = std::make_shared<engine::Sprite>(*image->GetSprite());
    const float height = std::min(foot->pixels.height, foot->pixels.width * frame.y / std::max(1.f, frame.x));
    foot->pixels.y += foot->pixels.height - height;
    foot->pixels.height = height;
    image->SetSprite(std::move(foot));
}

// The plain name stands in until then, and for a book that has no lettering.
void ItemRecommendFirst::OnTitleShown() {
    txt_name->Owner().SetActive(false);
    asset_title->Owner().GetOrAdd<UIFadeIn>().Begin();
}

void ItemRecommendFirst::OpenBook() {
    BookLogic& library = *BookLogic::Instance;
    const BookRef chosen = book;
    if (!chosen) return;
    // A refusal leaves the panel open, so that another card can be chosen.
    if (!library.PlayDetection(*chosen)) return BookLogic::DisplayNotice("Notice_NoGamesAllowed");
    GameLogic::SetCurrentBookID(chosen->ID);
    StatisticsSDK::Instance->Trigger("first_" + chosen->ID);
    library.UpdateBookDetailInformation(BookDetailInformation::Of(chosen));
    library.Play(chosen, ETypeRead::Common);
    UI::UIManager::instance->RemovePanel(UI::EUIPanel::UIRecommend);
    library.FirstRecommendEnterGame();
}

// --- The screen

void UIRecommend::OnCreate() {
    UIBase::OnCreate();
    scroll->callBack = {this, &UIRecommend::Switch};
    if (btn_skip) btn_skip->onClick.Add(this, &UIRecommend::OnClickClose);
    btn_left->onClick.Add(this, &UIRecommend::OnClickLeft);
    btn_right->onClick.Add(this, &UIRecommend::OnClickRight);
    const auto onFirst = [this](int, const EventArgs&) {
        // While the screen is inactive the event is passed over.
        if (Owner().Active()) Refresh();
    };
    EventManager::AddStaticHandler({this, onFirst}, {EEvent::Book_Refresh_First});

    const auto setting = ConfigLogic::Instance->GetInformation(ConfigLogic::InformationKey::FIRSTRECOMMENDSKIPTIME);
    // If the setting is missing or is no number, the 10 seconds from the header stay.
    interval = static_cast<float>(core::TryParseDouble(setting.value_or("")).value_or(interval));
    // Has to come before Refresh, which scales the cards by the ratio found here.
    FitScreen();
    Refresh();
}

// The cards, and the distance of the points from the middle.
void UIRecommend::FitScreen() {
    // The cell size and the position of the points already contain the former ratio, hence the
    // factor of new over old: after 1, 1.5 and 1.2 they stand at 1.2 times the layout's values.
    // The cards are given the ratio itself.
    const float before = std::exchange(ratio, UI::UIManager::instance->UISuitRatio());
    if (auto* const cells = scroll->content ? scroll->content->Get<Content>() : nullptr)
        cells->size = cells->size * (ratio / before);
    layoutGroup->SetAnchoredPosition(layoutGroup->AnchoredPosition() * (ratio / before));
    for (const auto& card : items) card->SetScale(ratio);
}

void UIRecommend::OnResize() {
    if (ratio == UI::UIManager::instance->UISuitRatio()) return;
    FitScreen();
    scroll->FormatPosition();
    // The size of the cells has changed, so the scroll is brought back to the card that was in the
    // middle.
    scroll->Jump(index);
}

void UIRecommend::Refresh() {
    const BookList books = BookLogic::Instance->bookFirst();
    count = static_cast<int>(books.size());
    // Two books give two circles and 4 cards, of which card 3 shows book 1; a single book, or four
    // and more, give one circle. Without books `number` is 0 and the loop below does not run, so
    // there is no division by zero.
    circle = count == 2 || count == 3 ? 2 : 1;
    number = count * circle;
    for (int i = 0; i < number; ++i) {
        ItemRecommendFirst& card = prefab.At(items, i);
        card.Owner().SetActive(true);
        card.SetScale(ratio);
        card.Refresh(books[i % count]);
    }
    prefab.HideFrom(items, number);
    scroll->FormatPosition();

    ItemPoint::Show(item_points, point, books.size());
    // A point stays within the circle in the middle: with 3 books and circleIndex 1, point 2 jumps
    // to card 5. The circle is read at the tap and not when the callback is set.
    for (const auto& each : item_points)
        each->callBack = {this, [this](int place) { scroll->Jump(place + count * circleIndex); }};
    for (const auto& arrow : {btn_left, btn_right}) arrow->Owner().SetActive(count > 1);
    // With nothing to look at, the way out is open at once.
    if (count == 0) return SetActiveSkip(skip = true);
    scroll->Jump(0);
    Switch(0);
}

void UIRecommend::Switch(int card) {
    // Also guards the divisions below, for which `count` must not be 0.
    if (count <= 0 || card < 0) return;
    index = card;
    circleIndex = card / count;
    const int place = card % count;
    ItemPoint::Select(item_points, place);
    // Tested before this book is counted: with 3 books seen one after another, the button comes
    // with the switch after the third and not with the third itself.
    if (std::ssize(history) >= count) skip = true;
    ++history[place];
    SetActiveSkip(skip);
    const std::string nth = std::to_string(place + 1);
    LogOnce("firstshowbook" + nth, BookInMiddle(), "SignRecommendBook_" + nth);
    if (engine::LayoutGroup* const points = layoutGroup->Owner().Has().layout) points->RebuildNow();
}

void UIRecommend::Turn(int cards) {
    // Adding `number` keeps the sum from going negative: of 4 cards, one step back from card 0
    // gives (0 + 4 - 1) % 4 = 3.
    if (number > 0) scroll->Jump((index % number + number + cards) % number);
}

std::string UIRecommend::BookInMiddle() const {
    // The index may point past the cards, or at a card without a book; the ID is then empty.
    const bool there = index >= 0 && index < std::ssize(items) && items[index]->book;
    return there ? items[index]->book->ID : std::string();
}

void UIRecommend::OnFrame(float dt) {
    // Once `skip` is set, by whichever way, the time is no longer counted.
    if (!skip && (timer += dt) > interval) SetActiveSkip(skip = true);
}

void UIRecommend::SetActiveSkip(bool active) {
    if (btn_skip) btn_skip->Owner().SetActive(active);
}

void UIRecommend::OnClickClose() {
    // Comes before the panel is removed, because the book's ID is read from its cards.
    LogOnce("firstshowskip", BookInMiddle());
    NetManager::SendStatisticsData("firstshowskipstotal", {}, {}, "1");
    AudioManager::PlaySound(AudioHelper::GetSound(Sound::Cancel));
    UI::UIManager::instance->RemovePanel(UI::EUIPanel::UIRecommend);
}

CLASS_MEMBERS(ItemRecommendFirst, engine::Component, book, Refresh, SetScale, OnClickBook, OpenBook)
CLASS_MEMBERS(UIRecommend, UIBase, skip, timer, interval, ratio, count, circle, number, index, circleIndex, items,
              item_points, history, Refresh, Switch, SetActiveSkip, OnClickLeft, OnClickRight)
