/*
 * Lists the cached books with their sizes and deletes the selected ones. Compute collects the
 * books at once with unknown sizes and hands their folders to a worker; TakeSizes later fills the
 * sizes in, sorts again and restores the selection. The selection lives in the rows, not in the
 * books, and Refresh rebinds the rows to the cache by position and clears it, so whoever wants to
 * keep it must read it first.
 */
#include "screens/user/settings/UICacheClear.h"

#include "app/audio/AudioHelper.h"
#include "app/audio/AudioManager.h"
#include "app/helpers/CommonFunc.h"
#include "app/time/TimeUtils.h"
#include "engine/Engine.h"
#include "engine/io/Workers.h"
#include "services/books/BookLogic.h"
#include "story/data/book/ZelBookManager.h"
#include "ui/UIManager.h"
#include "ui/effects/Afterimage.h"

namespace {

// Name and icon come from the book if it is known, else from its noted summary, else the id serves
// as the name. The time is the noted one, or the present when there is none.
BookCacheRef DescribeCached(const std::string& id) {
    const auto entry = std::make_shared<BookCache>();
    entry->bookId = entry->name = id;
    entry->size = BookCache::kUnmeasured;
    const BookSimpleRef noted = BookLogic::Instance->GetBookSimpleInformation(id);
    if (const BookRef book = BookLogic::Instance->Get(id)) {
        entry->name = book->name;
        entry->icon = book->icon;
    } else if (noted) {
        entry->name = noted->name;
        entry->icon = noted->icon;
    }
    entry->time = Utils::TimeUtils::ToString(noted ? noted->time : Utils::TimeUtils::Ticks());
    return entry;
}

}  // namespace

void UICacheClear::OnCreate() {
    btn_widget->onClick.Add(this, &UICacheClear::OnClickWidget);
    btn_all->onClick.Add(this, &UICacheClear::OnClickAll);
    btn_delete->onClick.Add(this, &UICacheClear::OnClickDelete);
    btn_close->onClick.Add(this, &UICacheClear::OnClickClose);
    widget->Register(*this);
}

// --- The list

void UICacheClear::Compute() {
    cache.clear();
    std::map<std::string, std::string> folders;
    for (const std::string& id : ZelBookManager::GetBookCacheList()) {
        const ZelBookRef book = ZelBookManager::GetBook(id, true);
        if (!book) continue;
        book->Init();
        folders[id] = book->cachePath;
        cache.push_back(DescribeCached(id));
    }
    Sort(kByName);
    Measure(std::move(folders));
}

void UICacheClear::Measure(std::map<std::string, std::string> folders) {
    // The walk owns its map of folders and touches no member, so the list can change while it
    // runs.
    const auto walk = [folders = std::move(folders)] {
        Sizes sizes;
        for (const auto& [id, path] : folders)
            sizes[id] = static_cast<float>(Common::CommonFunc::GetDirectorySize(path));
        return sizes;
    };
    // Each run takes the next number. If Compute is called twice, the runs hold 1 and 2 while
    // measurings is 2, so the sizes of the first are dropped however late they come.
    engine::Engine::Get().workers->Run<Sizes>(this, walk, [this, measuring = ++measurings](const Sizes& sizes) {
        if (measuring == measurings) TakeSizes(sizes);
    });
}

// The reader may have sorted or selected meanwhile.
void UICacheClear::TakeSizes(const Sizes& sizes) {
    for (const BookCacheRef& book : cache)
        if (const auto size = sizes.find(book->bookId); size != sizes.end()) book->size = size->second;
    // Read before Refresh, which deselects every row. Ids are kept, not positions, because sorting
    // by size may move a book to another row.
    const std::vector<std::string> selected = Selected();
    Sort(order);
    Refresh();
    for (const auto& row : items) row->SetSelect(std::ranges::count(selected, row->Key) > 0);
    // SetSelect does not report back, so allSelect is worked out here. With nothing selected it
    // stays false, as Refresh left it; an empty list would otherwise count as fully selected, 0
    // being equal to 0.
    if (!selected.empty()) OnSelected();
}

void UICacheClear::Sort(int type) {
    // An unknown type changes neither the list nor the remembered order.
    if (type != kByName && type != kBySize) return;
    order = type;
    // Stable, so equal books keep their places: sorted by size before the measuring is done, all
    // are -1 and stay by name. The order is remembered, and TakeSizes applies it to the real
    // sizes.
    std::stable_sort(cache.begin(), cache.end(), [type](const BookCacheRef& a, const BookCacheRef& b) {
        return type == kByName ? a->name < b->name : a->size > b->size;
    });
}

void UICacheClear::Refresh() {
    std::erase(items, nullptr);
    for (std::size_t i = 0; i < cache.size(); ++i) {
        ItemCache& row = prefab.At(items, i);
        row.callBack = {this, &UICacheClear::OnSelected};
        row.Init(*cache[i]);
        row.SetSelect(false);
        if (engine::SceneObject* const line = row.Owner().Child("line")) line->SetActive(i > 0);
    }
    // Rows left over are destroyed from the end: with 5 rows and 3 books the last two go.
    for (; items.size() > cache.size(); items.pop_back()) items.back()->Owner().Destroy();
    allSelect = false;
    parent->Owner().SetActive(!cache.empty());
    obj_empty->SetActive(cache.empty());
    ShowTotal();
}

void UICacheClear::ShowTotal() {
    float total = 0;
    for (const BookCacheRef& book : cache) total += book->size;  // negative until they are measured
    txt_cacheSize->SetText("Cache size " + ItemCache::SizeText(total));
}

// --- Selecting and deleting

std::vector<std::string> UICacheClear::Selected() const {
    std::vector<std::string> ids;
    for (const auto& row : items)
        if (row && row->Select) ids.push_back(row->Key);
    return ids;
}

void UICacheClear::OnSelected() { allSelect = Selected().size() == items.size(); }

void UICacheClear::OnClickAll() {
    // With 2 of 3 rows selected allSelect is false, so the first tap selects all three and the
    // next one none.
    allSelect = !allSelect;
    for (const auto& row : items) row->SetSelect(allSelect);
}

void UICacheClear::OnClickDelete() {
    if (Selected().empty()) return;
    const auto remove = [this] {
        // The selection is read when this runs, not when the message box opens. Selected returns
        // copies of the ids, and the rows are rebuilt only after the loop.
        for (const std::string& id : Selected()) ZelBookManager::RemoveCacheRes(id);
        Compute();
        Refresh();
    };
    UI::UIManager::instance->OpenPanel_MessageBox("Message_ClearCache", "", {this, remove}, nullptr, 1);
}

void UICacheClear::OnClickClose() {
    AudioManager::PlaySound(AudioHelper::GetSound(Sound::Cancel));
    SetActive(false);
}

// --- The sort menu

void UICacheClearWidget::Register(UICacheClear& tool) {
    // A repeated call replaces the view but adds no second set of handlers, which would sort twice
    // for each tap.
    if (std::exchange(view, &tool)) return;
    btn_sortByName->onClick.Add(this, &UICacheClearWidget::OnClickSortByName);
    btn_sortBySize->onClick.Add(this, &UICacheClearWidget::OnClickSortBySize);
    btn_cancel->onClick.Add(this, &UICacheClearWidget::OnClickCancel);
}

void UICacheClearWidget::SetActive(bool active) {
    if (!target) return;
    // The afterimage is taken while the menu is still active, before it is hidden.
    if (!active) LeaveAfterimage(*target);
    target->SetActive(active);
}

void UICacheClearWidget::OnClickSortByName() { SortBy(UICacheClear::kByName); }
void UICacheClearWidget::OnClickSortBySize() { SortBy(UICacheClear::kBySize); }

void UICacheClearWidget::SortBy(int type) {
    view->Sort(type);
    view->Refresh();
    SetActive(false);
}

CLASS_MEMBERS(UICacheClear, UI::UISubView, cache, items, allSelect, Compute, Sort, OnSelected, OnClickWidget,
              OnClickAll, OnClickDelete, OnClickClose)
CLASS_MEMBERS(UICacheClearWidget, engine::Component, view, Register, SetActive, OnClickSortByName, OnClickSortBySize,
              OnClickCancel)
