#pragma once
// The tab "Books": the way to the search, banners, characters, and a row for each bookcase of the server's shelf.
//
// A refresh fills the rows that are in view at once and the others in the following frames, one in each.

#include <deque>

#include "app/EventManager.h"
#include "engine/ui/LayoutGroup.h"
#include "screens/library/home/ItemBookGroup.h"
#include "ui/UISubView.h"

class UIMainBook : public UI::UISubView {
    CLASS_TYPE(UIMainBook)
    CLASS_FIELDS((std::vector<engine::Ref<engine::SceneObject>>, view),
                 (engine::Ref<engine::RectTransform>, parent_group, layoutGroup), (std::vector<engine::Template>, rows),
                 (UI::PrefabAndParent, pap_point), (engine::Ref<engine::Label>, placeholder),
                 (engine::Ref<InfiniteLoopScroll>, scroll_banner, scroll_engagement),
                 (engine::Ref<engine::Button>, btn_search), (engine::Ref<engine::SceneObject>, view_empty))

public:
    enum Area { kSearch, kBanners, kPoints, kCharacters };  // of `view`

    ItemPoint::Points item_points;
    std::vector<engine::Ref<ItemBookGroup>> groups;  // as the shelf has them
    engine::Ref<ItemBookGroup> collect, final;       // the reader's collection, and what was read last
    int count = 0;                                   // of banners

    void Init() override;
    void Refresh() override;  // only the first one, and the first after the library has changed
    void Refresh(int event, const EventArgs& args);
    void RefreshCollect(int event, const EventArgs& args);
    void RefreshFinalReading(int event, const EventArgs& args);
    ItemBookGroup* Create(BookcaseType type, BookcaseStyle style);

    void OnValueChanged(int index, const core::Any& item);
    void OnClickSearch();

protected:
    void OnCreate() override;
    void OnFrame(float dt) override;

private:
    struct Unfilled {
        engine::Ref<ItemBookGroup> row;
        BookcaseRef bookcase;
    };

    UI::PrefabAndParent BannerTemplate() const { return {scroll_banner->prefab}; }
    void ShowSuggestion();
    void SetEmpty(Area area, bool empty);
    void RefreshBanners();
    void RefreshRows();
    void PlaceByServer();
    void FillView();
    void FillNextRow();

    bool isEmpty[kCharacters + 1] = {};  // the areas for which the shelf has nothing
    std::deque<Unfilled> unfilled;       // from the top down
    bool filledInThisFrame = false;
};
