#pragma once
// The box into which the reader types, and what stands below it while it is empty: a suggestion, the reader's own
// searches, more keywords, and the books that are searched most.

#include "engine/ui/InputField.h"
#include "screens/library/discover/SearchHistory.h"

class UISearch : public engine::Component {
    CLASS_TYPE(UISearch)
    CLASS_FIELDS((engine::Ref<engine::InputField>, input), (engine::Ref<engine::Label>, placeholder),
                 (engine::Ref<engine::SceneObject>, view, viewR), (engine::Ref<engine::RectTransform>, recomment),
                 (UI::PrefabAndParent, recommentTemplate), (engine::Ref<SearchHistory>, fhistory, shistory, lhistory),
                 (std::vector<engine::Ref<ItemSearchPro>>, rhistory),
                 (engine::Ref<engine::Button>, btn_cancel, btn_clear, btn_return, btn_recomment))

public:
    core::Delegate<void(const std::string& text)> onSearch;  // with every key

    static std::string Suggestion();  // for an empty box
    void SetActive(bool active);      // all but the box

    // --- The box
    void OnValueChanged(const std::string& text);
    void OnSubmit(const std::string& text);
    void OnSearch(const std::string& text);  // a chip was tapped
    void OnClickCancel();

    // --- The reader's own searches, the newest first
    std::string HISTORY_KEY = "search";  // in the settings, joined by commas
    int HISTORY_COUNT = 10;
    std::vector<std::string> history;

    void HistoryInit();
    void HistoryAddOrReplace(const std::string& text);
    void HistoryClear();
    void OnClickClear();

    // --- Below the box
    void RefreshFirst();
    void RefreshHistory();
    void RefreshLabel();
    void RefreshRank();
    void OnValueChanged();  // one of the parts has another height
    void OnClickRecomment() { viewR->SetActive(true); }
    void OnClickReturn() { viewR->SetActive(false); }

protected:
    void OnCreate() override;

private:
    void Seek(const std::string& text);
    void RefreshKeywords();
    void SaveHistory() const;
    void RefreshPopular();

    std::vector<engine::Ref<ItemSearch>> popular;
};
