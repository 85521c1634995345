#pragma once
// The tab "Explore": the categories, and the books of the chosen one, which are asked for when it is first chosen.

#include "app/EventManager.h"
#include "screens/library/discover/BookLists.h"
#include "ui/UISubView.h"

class ItemCategory : public engine::Component {
    CLASS_TYPE(ItemCategory)
    CLASS_FIELDS((engine::Ref<engine::Toggle>, toggle), (std::vector<engine::Ref<engine::Label>>, txt_category),
                 (engine::Ref<engine::Image>, picture))

public:
    std::string category;
    core::Delegate<void(const std::string& key)> callback;  // it was chosen

    void Refresh(const std::string& key);
    void Select() { toggle->SetOn(true); }
    void OnClick();

protected:
    void OnCreate() override;
};

class UIMainCategory : public UI::UISubView {
    CLASS_TYPE(UIMainCategory)
    CLASS_FIELDS((std::vector<engine::Ref<engine::SceneObject>>, views), (UI::PrefabAndParent, pap_categroy, pap_book),
                 (engine::Ref<engine::SceneObject>, view_waiting, view_empty),
                 (engine::Ref<DynamicInfinityListRenderer>, dynamic))

public:
    enum Status { kWaiting, kEmpty, kBooks };

    std::vector<engine::Ref<engine::ScrollView>> scrolls;
    std::vector<engine::Ref<ItemCategory>> categories;
    std::vector<engine::Ref<ItemBook>> items;
    std::string current;
    bool waiting = false;  // for the books of the current one

    void Init() override {}
    void Refresh() override {}
    void RefreshCategroy();                                    // the categories
    void RefreshCategories(int event, const EventArgs& args);  // the books of one have come
    void RefreshView(int status);
    void OnClickCategory(const std::string& key);
    void OnClickRetry();

protected:
    void OnCreate() override;
    void OnStart() override;

private:
    void ShowBooks(const BookList& books);
};
