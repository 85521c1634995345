/*
 * Splits an article page into a view that fills and stacks the parts and a controller that holds
 * the record and hears the events. The record is handed over through the static currentData, so it
 * can be set before a view exists. The view keeps its own reference to what it shows and compares
 * the two on each update.
 */
#pragma once
// The article behind one of today's picks: its head at once, and paragraphs, pictures and books as they come.

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "engine/ui/ScrollView.h"
#include "resource/renewable/RenewableAsset.h"
#include "services/books/records/Bookcase.h"
#include "ui/UICtrlBase.h"

class UIRecommentContent : public UIBase {
    CLASS_TYPE(UIRecommentContent)
    CLASS_FIELDS((engine::Ref<engine::RectTransform>, top), (engine::Ref<engine::Image>, cover),
                 (engine::Ref<RenewableAsset>, coverRene), (engine::Ref<engine::ScrollView>, scrollView),
                 (std::vector<engine::Ref<engine::Label>>, text), (std::vector<engine::Ref<engine::Image>>, image),
                 (engine::Ref<engine::Label>, mainTitleText, subTitleText, briefText),
                 (std::vector<engine::Ref<engine::RectTransform>>, bookListNode),
                 (engine::Ref<engine::SceneObject>, view_waiting), (engine::Ref<engine::Button>, closeBtn))

public:
    engine::Ref<UI::UICtrlBase> ctrl;
    // Null if the scroll view lacks these objects; check before use.
    engine::Ref<engine::RectTransform> m_Viewport, m_Content;
    // What the page shows now. UpdateUI takes it from currentData, and it may be null.
    BookPackageRef package;

    bool Init() override;
    void UpdateUI() override;
    void ShowBookListNode(int index, const BookList& books);
    void UpdateLayoutByData();  // and back to the top
    void DownloadImageComplate(const std::string& imageName);
    static void AdjustImageProportionalSize(engine::Image& image);
    void OnClickRetry();
    void OnClickClose() override;

private:
    void ShowImage(std::size_t place);
    void ShowBooks(const BookList& books);
    void Stack();

    // The sprite the cover had at Init, put back when the record changes.
    engine::SpriteRef standIn;
};

class CtrlRecommentContent : public UI::UICtrlBase {
    CLASS_TYPE(CtrlRecommentContent)

public:
    static inline const std::string kPictureGroup = "recommentContnet";  // in the cache, as scripts spell it
    // Set when an article is opened and emptied by HideAfter; null tells late events to do
    // nothing.
    static inline BookPackageRef currentData;
    // Each picture name asked for since the last ClearCache, held once.
    static inline std::vector<std::string> cacheSpriteNameList;
    engine::Ref<UIRecommentContent> m_View;

    static void ShowRecommentContentUI(int id);
    static void SyncLoadSprite();
    static void ClearCache();
    static void RemoveAllRecmmentContentTexture();

    void GetTodayRecmmentContentDetail(int event, const EventArgs& args);
    void GetDownloadImage(int event, const EventArgs& args);
    void OnCreated(core::Object* made) override;
    void ShowAfterUpdate() override;
    void HideAfter() override;
};
