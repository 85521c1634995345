#pragma once

// The cache tool: the books whose files lie on this device, and a way to delete them.

#include <map>

#include "screens/user/settings/ItemCache.h"
#include "ui/UISubView.h"
#include "ui/lists/PrefabAndParent.h"

class UICacheClear;

// Its sort menu.
class UICacheClearWidget : public engine::Component {
    CLASS_TYPE(UICacheClearWidget)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, target),
                 (engine::Ref<engine::Button>, btn_sortByName, btn_sortBySize, btn_cancel))

public:
    engine::Ref<UICacheClear> view;

    void Register(UICacheClear& tool);
    void SetActive(bool active);
    void OnClickSortByName();
    void OnClickSortBySize();
    void OnClickCancel() { SetActive(false); }

private:
    void SortBy(int type);
};

class UICacheClear : public UI::UISubView {
    CLASS_TYPE(UICacheClear)
    CLASS_FIELDS((UI::PrefabAndParent, prefab), (engine::Ref<engine::RectTransform>, parent),
                 (engine::Ref<engine::Label>, txt_cacheSize), (engine::Ref<engine::SceneObject>, obj_empty),
                 (engine::Ref<UICacheClearWidget>, widget),
                 (engine::Ref<engine::Button>, btn_widget, btn_all, btn_delete, btn_close))

public:
    enum Order { kByName, kBySize };

    std::vector<BookCacheRef> cache;
    std::vector<engine::Ref<ItemCache>> items;
    bool allSelect = false;

    void Init() override { widget->SetActive(false); }
    // Lists the books, by name. Their sizes follow when a worker has walked their folders.
    void Compute();
    void Sort(int type);
    void Refresh() override;  // nothing is selected then

    void OnSelected();
    void OnClickWidget() { widget->SetActive(true); }
    void OnClickAll();
    void OnClickDelete();
    void OnClickClose();

protected:
    void OnCreate() override;

private:
    using Sizes = std::map<std::string, float>;  // by the book's id
    void Measure(std::map<std::string, std::string> folders);
    void TakeSizes(const Sizes& sizes);
    void ShowTotal();
    std::vector<std::string> Selected() const;

    int order = kByName;
    int measurings = 0;  // only the last one counts
};
