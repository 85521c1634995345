/*
 * Builds the tab from what BookLogic holds and reuses the rows of earlier refreshes. The order in
 * Refresh matters: RefreshRows makes the rows and queues them in `unfilled`, PlaceByServer moves
 * some and sorts the queue by place, and FillView then fills from the top until the tab's height
 * is covered. OnFrame takes the rest of the queue, a row at a time. The events for the collection
 * and for the last reading refresh their own row alone, through `collect` and `final`.
 */
#include "screens/library/home/UIMainBook.h"

#include <algorithm>

#include "app/ConfigLogic.h"
#include "core/Numbers.h"
#include "screens/library/discover/UIBookAll.h"
#include "screens/library/home/CarouselItems.h"
#include "screens/library/home/LogOnce.h"
#include "sdk/StatisticsSDK.h"
#include "services/books/BookLogic.h"
#include "ui/UIManager.h"

namespace {

// Which of the layout's `rows` shows such a bookcase.
std::size_t TemplateOf(BookcaseType type, BookcaseStyle style) {
    //                                     None, HorizontalA to G, VerticalA, B, SingleA to C, Matrix2x2
    static constexpr std::size_t kByStyle[] = {0, 2, 2, 2, 2, 3, 4, 5, 10, 11, 7, 8, 9, 6};
    if (type == BookcaseType::TimeLimit) return 12;
    if (type == BookcaseType::Collect) return 1;
    // For the other types the style's number is the place in the table: SingleA stands at place 10
    // and gives template 7. A style past the end gives template 0, and so does a negative one,
    // which turns into a huge number in the cast.
    const auto place = static_cast<std::size_t>(style);
    return place < std::size(kByStyle) ? kByStyle[place] : 0;
}

void PlaceAsSet(engine::SceneObject& part, const char* setting) {
    // A setting that is missing or is no integer leaves the part where the layout has it.
    const auto place = core::TryParseInteger<int>(ConfigLogic::Instance->GetInformation(setting).value_or(""));
    if (place) part.SetSiblingIndex(*place);
}

}  // namespace

void UIMainBook::Init() { ItemBookGroupHorizontalE::Index = 0; }

void UIMainBook::OnCreate() {
    const auto onLibrary = [this](int event, const EventArgs& args) { Refresh(event, args); };
    EventManager::AddStaticHandler({this, onLibrary}, {EEvent::Book_Refresh_Library});
    EventManager::AddStaticHandler({this, &UIMainBook::RefreshCollect}, {EEvent::Book_Refresh_Collect});
    EventManager::AddStaticHandler({this, &UIMainBook::RefreshFinalReading}, {EEvent::Book_Refresh_FinalReading});
    BookLogic::Instance->onKeywords.Add(this, &UIMainBook::ShowSuggestion);
    scroll_banner->onValueChanged = {this, &UIMainBook::OnValueChanged};
    btn_search->onClick.Add(this, &UIMainBook::OnClickSearch);
}

void UIMainBook::Refresh(int, const EventArgs&) {
    IgnoreRefresh = false;
    Refresh();
}

void UIMainBook::Refresh() {
    LogOnce("show_bookmain");
    // Reads the flag and sets it in one step: the first call goes on, and later ones end here
    // until the library event clears the flag in the overload above.
    if (std::exchange(IgnoreRefresh, true)) return;
    const BookLogic& library = *BookLogic::Instance;
    ShowSuggestion();
    RefreshBanners();
    const auto& characters = library.engagement();
    SetEmpty(kCharacters, characters.empty());
    if (!characters.empty()) ShowInCarousel(*scroll_engagement, characters);  // a published layout may lack it
    RefreshRows();
    PlaceByServer();
    FillView();
}

void UIMainBook::ShowSuggestion() { placeholder->SetLiteral(UISearch::Suggestion()); }

// What a hot-fix has hidden stays so for as long as there is something for it.
void UIMainBook::SetEmpty(Area area, bool empty) {
    // Only a change between empty and filled touches the object. The flags begin as false, so an
    // area that has content from the start stays as the layout has it. An area that the layout's
    // `view` lacks is passed over.
    if (area < std::ssize(view) && std::exchange(isEmpty[area], empty) != empty) view[area]->SetActive(!empty);
}

// --- Banners

void UIMainBook::RefreshBanners() {
    const BookList banners = BookLogic::Instance->bookBanner();
    count = static_cast<int>(banners.size());
    for (const Area each : {kBanners, kPoints}) SetEmpty(each, banners.empty());
    // The carousel keeps its former banners, but its area and the points have just been hidden.
    if (banners.empty()) return;
    const bool isNew = ShowInCarousel(*scroll_banner, banners);
    ItemPoint::Show(item_points, pap_point, banners.size());
    if (isNew) OnValueChanged(0, {});
}

void UIMainBook::OnValueChanged(int index, const core::Any&) {
    // The index can run on past the last banner: with 3 banners, index 7 selects point 1. The test
    // of `count` prevents a division by zero.
    ItemPoint::Select(item_points, count > 0 ? index % count : index);
    if (engine::LayoutGroup* const points = layoutGroup->Owner().Has().layout) points->RebuildNow();
}

// --- Rows

ItemBookGroup* UIMainBook::Create(BookcaseType type, BookcaseStyle style) {
    return &engine::Template::Of(rows, TemplateOf(type, style)).Make<ItemBookGroup>(false);
}

void UIMainBook::RefreshRows() {
    const BookLogic& library = *BookLogic::Instance;
    // Rows still waiting from an earlier refresh are dropped, and so are the two special rows,
    // since the new shelf may not have them.
    unfilled.clear();
    collect = final = nullptr;
    std::size_t i = 0;
    for (BookcaseRef bookcase : library.bookShelf()) {
        if (i == groups.size()) groups.push_back(Create(bookcase->type, bookcase->style));
        engine::Ref<ItemBookGroup>& row = groups[i++];
        // After another login, a bookcase of another kind may stand in this place.
        if (row->Name() != engine::Template::Of(rows, TemplateOf(bookcase->type, bookcase->style)).name) {
            // The old row is held by reference because `row` is assigned anew in the next line.
            // Its place among its siblings must be read before it is destroyed.
            engine::SceneObject& former = row->Owner();
            row = Create(bookcase->type, bookcase->style);
            row->Owner().SetSiblingIndex(former.SiblingIndex());
            former.Destroy();
        }
        row->Init(bookcase->type);
        // These two kinds show the reader's own bookcase instead of the shelf's entry, and their
        // rows are remembered so that their events can reach them.
        if (row->type == BookcaseType::Last) {
            final = row;
            bookcase = library.bookFinalReading;
        } else if (row->type == BookcaseType::Collect) {
            collect = row;
            bookcase = library.bookCollection;
        }
        unfilled.push_back({row, bookcase});
    }
    for (; i < groups.size(); ++i) groups[i]->SetActive(false);  // another reader's shelf may be shorter
}

void UIMainBook::PlaceByServer() {
    if (kCharacters < std::ssize(view)) PlaceAsSet(*view[kCharacters], ConfigLogic::InformationKey::IndexEngagement);
    if (final) PlaceAsSet(final->Owner(), ConfigLogic::InformationKey::IndexLast);
    // The moves above and the shelf's own order may disagree, so the queue is sorted by the real
    // places. FillView and FillNextRow rely on its front being the topmost row that is still
    // unfilled.
    std::ranges::sort(unfilled, {}, [](const Unfilled& each) { return each.row->Owner().SiblingIndex(); });
}

// Fills the front row for as long as the active parts above it are lower than the tab. The heights
// are added up anew each time, because a row just filled may have changed its own. In a tab 1000
// high, with 300, then 600, then 1100 above the next row, two rows are filled and the third waits
// for OnFrame.
void UIMainBook::FillView() {
    const auto heightAbove = [this](const engine::SceneObject& row) {
        float height = 0;
        for (const auto& part : parent_group->Owner().Children()) {
            if (part.get() == &row) break;
            if (part->ActiveSelf()) height += part->Transform().Height();
        }
        return height;
    };
    while (!unfilled.empty() && heightAbove(unfilled.front().row->Owner()) < Transform().Height()) FillNextRow();
    // Makes the next OnFrame pass without filling a row, since this call may have filled several.
    filledInThisFrame = true;
    const auto shown = [](const auto& row) { return row->Owner().ActiveSelf(); };
    // Rows that still wait rule the empty view out: the loop above leaves them only when the parts
    // over them reach the tab's height.
    view_empty->SetActive(count == 0 && unfilled.empty() && std::ranges::none_of(groups, shown) &&
                          BookLogic::Instance->engagement().empty());
}

void UIMainBook::FillNextRow() {
    const Unfilled next = std::move(unfilled.front());
    unfilled.pop_front();
    // An entry whose row is gone is taken from the queue without being filled.
    if (next.row) next.row->Refresh(next.bookcase);
}

void UIMainBook::OnFrame(float) {
    // The exchange stands first so that the flag is cleared even when no row waits.
    if (!std::exchange(filledInThisFrame, false) && !unfilled.empty()) FillNextRow();
}

void UIMainBook::RefreshCollect(int, const EventArgs&) {
    if (collect) collect->Refresh(BookLogic::Instance->bookCollection);
}

void UIMainBook::RefreshFinalReading(int, const EventArgs&) {
    if (final) final->Refresh(BookLogic::Instance->bookFinalReading);
}

void UIMainBook::OnClickSearch() {
    UI::UIManager::instance->Open<CtrlBookAll>([](CtrlBookAll& search) { search.Init(BookLogic::Instance->books()); });
    StatisticsSDK::Instance->Trigger("sou_page");
}

CLASS_MEMBERS(UIMainBook, UI::UISubView, item_points, groups, collect, final, count,
              ACCESSOR(pap_banner, BannerTemplate), OVERLOAD(Refresh, void()),
              OVERLOAD(Refresh, void(int, const EventArgs&)), RefreshCollect, RefreshFinalReading, Create,
              OnValueChanged, OnClickSearch)
