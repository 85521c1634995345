/*
 * Fills a virtual list with look-back entries and makes each row as high as its text needs.
 * Refresh copies the entries, drops those that have no row and reloads the list; the list then
 * asks the three callbacks from Init for an entry's kind, for a row of that kind, and for the
 * height of the filled row. CtrlHistoryBack calls Refresh before the panel's update and Adapt
 * after it, so the view goes to the end only once the new entries are in place.
 */
#include "story/stage/hud/UIHistoryBack.h"

#include <fmt/core.h>

#include "story/data/book/ZelResourceManager.h"
#include "story/player/BookPlotLookBackLogic.h"
#include "ui/UIManager.h"

// --- Rows

void ItemDialog::FitTo(engine::Label& text, float least) {
    // A label that stretches with its row has a negative size delta. With 20 left above and 20
    // below it is -40, so around is 40, and a text 100 high makes a row of 140, unless least is
    // more.
    const float around = -text.Transform().SizeDelta().y;
    Transform().SetSize(engine::Axis::Vertical, std::max(least, text.PreferredHeight() + around));
}

void ItemHistoryBackNarrative::ShowData(const BookLookBackData& data) {
    txt_dialog->SetText(data.msg);
    FitTo(*txt_dialog);
}

void ItemHistoryBackCharacterDialog::ShowLine(const BookLookBackData& data, const std::string& text) {
    constexpr float kNameRow = 48;
    const std::string name = engine::AsLiteral(data.name);
    // An empty name still leaves a colon in the label, which is why its object is switched off
    // below.
    txt_name->SetText(data.isSelf ? fmt::format("<color=#8B70FE>{}</color>:", name) : name + ":");
    txt_name->Owner().SetActive(!name.empty());
    engine::RectTransform& place = txt_dialog->Transform();
    // -48 keeps a strip for the name above the text, and 0 gives that strip to the text. This has
    // to come before FitTo, which takes the room around the text from the label's size delta.
    place.SetOffsetMax({place.OffsetMax().x, name.empty() ? 0 : -kNameRow});
    txt_dialog->SetText(text);
    FitTo(*txt_dialog);
}

void ItemHistoryBackCharacterDialog::ShowData(const BookLookBackData& data) { ShowLine(data, data.msg); }

void ItemHistoryBackBranch::ShowData(const BookLookBackData& data) {
    ShowLine(data, fmt::format("<color=#989696>{}</color>:", data.msg));
}

void ItemHistoryBackBrachOptionText::ShowData(const BookLookBackData& data) {
    constexpr float kLowest = 128;
    payObj->SetActive(data.isPay);
    freeObj->SetActive(!data.isPay);
    // Only the label that belongs to the active object gets the text, and the row's height is
    // measured on that same label.
    engine::Label& text = *(data.isPay ? txt_pay : txt_free);
    text.SetText(data.msg);
    FitTo(text, kLowest);
}

void ItemHistoryBackBrachOptionImage::ShowData(const BookLookBackData& data) {
    constexpr float kLowest = 208;
    imageOpiton->SetSprite(ZelResourceManager::GetSelectImageSprite(data.imagePath));
    // An option without a picture keeps the height of at least 208.
    imageOpiton->Owner().SetActive(imageOpiton->GetSprite() != nullptr);
    payObj->SetActive(data.isPay);
    txt_dialog->SetText(data.msg);
    FitTo(*txt_dialog, kLowest);
}

// --- The screen

bool UIHistoryBack::Init() {
    // The kind is an index into prefabList: type 3 uses template 2. Null has no template, and
    // Refresh has removed such entries before the list asks.
    scroll->kindOf = {this, [this](int index) { return static_cast<int>(Entry(index).lookBackType) - 1; }};
    scroll->make = {
        this, [this](int kind) { return engine::Template::Of(prefabList, static_cast<std::size_t>(kind)).Make(); }};
    scroll->fill = {this, [this](engine::SceneObject& row, int index) {
                        // ShowData is virtual, so the row's own class does the filling. The height
                        // is read afterwards because ShowData sets it.
                        row.GetOrAdd<ItemDialog>().ShowData(Entry(index));
                        return row.Transform().Height();
                    }};
    return UIBase::Init();
}

void UIHistoryBack::OnClickClose() { UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIHistoryBack); }

void UIHistoryBack::Refresh(const Entries& list) {
    entries = list;
    // Entry dereferences without a test, so null pointers must go here, and before the count is
    // handed to the list.
    std::erase_if(entries, [](const auto& each) { return !each || each->lookBackType == LookBackType::Null; });
    scroll->Reload(static_cast<int>(entries.size()));
    txt_empty->SetActive(entries.empty());
}

void UIHistoryBack::Adapt() { scroll->ShowEnd(); }

CLASS_MEMBERS(ItemDialog, engine::Component, ShowData)
CLASS_MEMBERS(ItemHistoryBackNarrative, ItemDialog)
CLASS_MEMBERS(ItemHistoryBackCharacterDialog, ItemDialog)
CLASS_MEMBERS(ItemHistoryBackBranch, ItemHistoryBackCharacterDialog)
CLASS_MEMBERS(ItemHistoryBackBrachOptionText, ItemDialog)
CLASS_MEMBERS(ItemHistoryBackBrachOptionImage, ItemDialog)
CLASS_MEMBERS(UIHistoryBack, UIBase, Refresh, Adapt, onSkipToBottomShow)

namespace UI {

void CtrlHistoryBack::ShowBeforeUpdate() {
    if (view) view->Refresh(BookPlotLookBackLogic::Instance->booklookBackDataList);
}

void CtrlHistoryBack::ShowAfterUpdate() {
    if (view) view->Adapt();
}

CLASS_MEMBERS(CtrlHistoryBack, UICtrlBase, view)

}  // namespace UI
