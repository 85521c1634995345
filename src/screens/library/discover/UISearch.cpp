/*
 * Joins the search box to the lists below it. Typed text goes through the word filter and a tapped
 * chip's text does not, but both end in Seek, which fills the box, calls onSearch and shows or
 * hides the cancel button. Submitting and tapping also report the search to BookLogic, yet only a
 * submitted text enters the reader's history, which is saved at each change. The keyword lists and
 * the ranking are filled at creation and again when BookLogic raises onKeywords.
 */
#include "screens/library/discover/UISearch.h"

#include <fmt/format.h>

#include "app/helpers/Extensions.h"
#include "app/texts/BlockedTextLogic.h"
#include "core/Utf.h"
#include "engine/Engine.h"
#include "services/books/BookLogic.h"

void UISearch::OnCreate() {
    for (SearchHistory* const chips : {&*fhistory, &*shistory, &*lhistory}) {
        chips->Init(chips != shistory.Get());
        // The handlers are in place before the lists are first filled below, so a change of height
        // during that filling is stacked too.
        chips->onValueChanged = {this, [this] { OnValueChanged(); }};
        chips->onSearch = {this, &UISearch::OnSearch};
    }
    for (const auto& place : rhistory) place->onSearch = {this, &UISearch::OnSearch};
    input->onChange.Add(this, [this](const std::string& text) { OnValueChanged(text); });
    input->onSubmit.Add(this, &UISearch::OnSubmit);
    btn_cancel->onClick.Add(this, &UISearch::OnClickCancel);
    btn_clear->onClick.Add(this, &UISearch::OnClickClear);
    btn_return->onClick.Add(this, &UISearch::OnClickReturn);
    btn_recomment->onClick.Add(this, &UISearch::OnClickRecomment);

    BookLogic::Instance->onKeywords.Add(this, &UISearch::RefreshKeywords);

    // Must come before RefreshHistory, which shows the list in memory and does not read the
    // settings.
    HistoryInit();
    RefreshHistory();
    RefreshKeywords();
}

std::string UISearch::Suggestion() {
    // The keywords "love" and "magic" give "love|magic"; with no keywords the joined text is empty
    // and "Search" takes its place.
    const std::string words = fmt::format("{}", fmt::join(BookLogic::Instance->searchFirst(), "|"));
    return words.empty() ? "Search" : words;
}

void UISearch::SetActive(bool active) {
    view->SetActive(active);
    // Closed in both cases, so a ranking opened earlier does not come back with the rest when the
    // box is emptied.
    viewR->SetActive(false);
}

// --- The box

// Titles are written in all scripts, so a text in another one stays as it is.
void UISearch::OnValueChanged(const std::string& text) {
    Seek(BlockedTextLogic::LosesLetters(text) ? text : BlockedTextLogic::Instance->DetectionOfInput(text));
}

void UISearch::Seek(const std::string& text) {
    // Written only when the filter or a chip has made the text differ from the box, and silently,
    // so that onChange does not lead back into Seek.
    if (text != input->Value()) input->SetValueSilently(text);
    onSearch(text);
    btn_cancel->Owner().SetActive(!text.empty());
}

void UISearch::OnSubmit(const std::string& text) {
    onSearch(text);
    // The listener gets the text as typed, the record and the history get it trimmed: " cats " is
    // kept as "cats". Nothing but spaces becomes empty, which the history refuses.
    const std::string sought(core::Trim(text));
    BookLogic::Instance->RequestUploadSearchRecords(sought);
    HistoryAddOrReplace(sought);
    RefreshHistory();
}

void UISearch::OnSearch(const std::string& text) {
    Seek(text);  // the app's own words are shown as they are
    BookLogic::Instance->RequestUploadSearchRecords(text);
}

void UISearch::OnClickCancel() {
    input->SetValue({});
    onSearch({});
}

// --- The reader's own searches

void UISearch::HistoryInit() {
    history = Extensions::ToStringList(engine::Engine::Get().settings.GetText(HISTORY_KEY), ',');
    // Splitting can leave empty entries, which would otherwise become blank chips.
    std::erase(history, "");
}

// A text that is already there moves to the front: with a, b, c stored, "b" gives b, a, c. A new
// text beyond HISTORY_COUNT pushes out the oldest.
void UISearch::HistoryAddOrReplace(const std::string& text) {
    if (text.empty()) return;
    std::string newest = text;  // which may be one of the list
    std::erase(history, newest);
    history.insert(history.begin(), std::move(newest));
    // HISTORY_COUNT is a signed public field; a negative one would turn into a huge size here, so
    // it counts as 0.
    if (std::ssize(history) > HISTORY_COUNT) history.resize(std::max(0, HISTORY_COUNT));
    SaveHistory();
}

void UISearch::HistoryClear() {
    history.clear();
    SaveHistory();
}

void UISearch::SaveHistory() const {
    engine::Engine::Get().settings.SetText(HISTORY_KEY, fmt::format("{}", fmt::join(history, ",")));
}

void UISearch::OnClickClear() {
    HistoryClear();
    shistory->Reset();
    RefreshHistory();
}

// --- Below the box

void UISearch::RefreshKeywords() {
    placeholder->SetLiteral(Suggestion());
    RefreshFirst();
    RefreshLabel();
    RefreshRank();
}

void UISearch::RefreshFirst() { fhistory->Refresh(BookLogic::Instance->searchFirst()); }

void UISearch::RefreshHistory() {
    shistory->Refresh(history);
    btn_clear->Owner().SetActive(!history.empty());
}

void UISearch::RefreshLabel() { lhistory->Refresh(BookLogic::Instance->searchParameter()); }

void UISearch::RefreshRank() {
    const auto& ranking = BookLogic::Instance->searchBookRank();
    // The places are fixed: with five of them and three ranked books, the last two are hidden.
    // Books beyond the places appear only in the list that RefreshPopular builds.
    for (std::size_t i = 0; i < rhistory.size(); ++i)
        i < ranking.size() ? rhistory[i]->Refresh(ranking[i]) : rhistory[i]->SetActive(false);
    recomment->Owner().SetActive(!ranking.empty());
    RefreshPopular();
}

void UISearch::RefreshPopular() {
    const auto& ranking = BookLogic::Instance->searchBookRank();
    for (std::size_t i = 0; i < ranking.size(); ++i) {
        ItemSearch& row = recommentTemplate.At(popular, i);
        // The handler keeps its own copy of the ID, because the ranking may have been replaced by
        // the time of the tap. Unlike a chip, a row asks for the book itself and starts no search.
        row.onSearch = [id = ranking[i]->ID](const std::string&) { BookLogic::Instance->RequestBookDetail(id, false); };
        row.Refresh(ranking[i]->name, ItemSearch::kLeastWidth, ItemSearch::kMostWidth);
        if (engine::SceneObject* const above = row.Owner().Child("line")) above->SetActive(i > 0);
    }
    // Rows are reused by index, so those left from a longer ranking have to be hidden.
    recommentTemplate.HideFrom(popular, ranking.size());
}

// Stacks the blocks from the top, y going down. Heights of 100, 60 and 80 put them at 0, -100 and
// -160 and the ranking at -240; if that is 300 high, the parent becomes 540.
void UISearch::OnValueChanged() {
    float top = 0;
    for (SearchHistory* const chips : {&*fhistory, &*shistory, &*lhistory}) {
        chips->SetPosition({0, -top});
        top += chips->Height();
    }
    recomment->SetAnchoredPosition({0, -top});
    recomment->Owner().Parent()->Transform().SetSize(engine::Axis::Vertical, top + recomment->Height());
}

CLASS_MEMBERS(UISearch, engine::Component, onSearch, HISTORY_KEY, HISTORY_COUNT, history, SetActive,
              OVERLOAD(OnValueChanged, void(const std::string&)), OVERLOAD(OnValueChanged, void()), OnSubmit, OnSearch,
              OnClickCancel, HistoryInit, HistoryAddOrReplace, HistoryClear, OnClickClear, RefreshFirst, RefreshHistory,
              RefreshLabel, RefreshRank, OnClickRecomment, OnClickReturn)
