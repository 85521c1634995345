#pragma once
// What the search offers to be tapped: words as chips, and the books that are searched most.

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "services/books/records/BookInformation.h"
#include "ui/items/ItemBase.h"
#include "ui/lists/PrefabAndParent.h"

class ItemSearch : public ItemBase {
    CLASS_TYPE(ItemSearch)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_value), (engine::Ref<engine::Button>, button))

public:
    static constexpr int kLeastWidth = 100, kMostWidth = 380;

    bool layout = false;                        // it is as wide as its text
    engine::Ref<engine::RectTransform> target;  // what takes that width; its own rectangle when not set
    float space = 0;                            // on top of the text's
    std::string content;
    core::Delegate<void(const std::string& text)> onSearch;

    void Refresh(const std::string& text, int minWidth, int maxWidth);
    virtual void OnClick();

protected:
    void OnCreate() override { button->onClick.Add(this, &ItemSearch::OnClick); }
};

// A place of the ranking; a tap opens its book.
class ItemSearchPro : public ItemSearch {
    CLASS_TYPE(ItemSearchPro)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_no, txt_number),
                 (engine::Ref<engine::SceneObject>, sign_up, sign_down, sign_hot, sign_new))

public:
    std::shared_ptr<BookRankInformation> m_data;

    using ItemSearch::Refresh;
    void Refresh(const std::shared_ptr<BookRankInformation>& entry);
    void OnClick() override;
};

// Chips that flow into rows, of which only the first are shown until the reader asks for all.
class SearchHistory : public engine::Component {
    CLASS_TYPE(SearchHistory)
    CLASS_FIELDS((UI::PrefabAndParent, prefab), (std::vector<engine::Ref<engine::RectTransform>>, parents),
                 (std::vector<engine::Ref<engine::SceneObject>>, states), (engine::Ref<engine::Button>, button),
                 (engine::Ref<engine::SceneObject>, empty))

public:
    float CellSize = 0, CellSpace = 0, min = 0;  // of a row, between two, and its height without any
    engine::Ref<engine::RectTransform> target;   // what takes its height; its own rectangle when not set
    int hold = 2;                                // rows while it is collapsed
    bool end = false;                            // the button follows the last chip
    bool active = false;                         // it is expanded
    float height = 0;
    std::vector<engine::Ref<ItemSearch>> items;
    std::vector<engine::Ref<engine::RectTransform>> childs;  // of the chips in use
    core::Delegate<void()> onValueChanged;                   // its height
    core::Delegate<void(const std::string& text)> onSearch;

    void Init(bool expanded);
    virtual void Refresh(const std::vector<std::string>& texts);
    virtual void OnClick();         // expands or collapses it
    void SetActive(bool expanded);  // only the mark of the button
    void Reset() { Init(false); }
    void Layout();
    void LayoutTail();
    void SetPosition(engine::Vec2 position) { Box().SetAnchoredPosition(position); }
    float Height() const { return height; }

protected:
    void OnCreate() override;

private:
    engine::RectTransform& Box() const { return target ? *target : Transform(); }
};
