#pragma once

// Opens and closes the app's panels.
//
//     UI::UIManager& ui = *UI::UIManager::instance;
//     ui.OpenPanel(EUIPanel::UIMail);
//     ui.Open<CtrlItemInfo>([&](CtrlItemInfo& info) { info.itemDatas = items; });  // with what it shows
//     ui.OpenPanel_MessageBox("Message_Home", "", [] { ... }, nullptr, 1);
//
// A panel has a controller, which stays (UICtrlBase.h), and a view that is made when it first opens, is kept while it
// is closed, and ends with RemovePanel.

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/Delegate.h"
#include "ui/UICtrlBase.h"

class RewardInformation;

namespace UI {

using Callback = core::Delegate<void()>;

// Which controllers there are from the start. Each room adds its panels in one function; ui/Panels.cpp calls them all.
class PanelTable {
public:
    template <class Controller>
    void Add(EUIPanel panel) {
        panelOf<Controller> = panel;
        rows.push_back({panel, []() -> std::unique_ptr<UICtrlBase> { return std::make_unique<Controller>(); }});
    }
    struct Row {
        EUIPanel panel;
        std::unique_ptr<UICtrlBase> (*make)();
    };
    std::vector<Row> rows;

    template <class Controller>
    static inline EUIPanel panelOf = EUIPanel::Null;
};

class UIManager : public HotFix::ScriptBase {
    CLASS_TYPE(UIManager)

public:
    static inline UIManager* instance = nullptr;

    UIManager();
    void Init();
    void Breathe();

    // --- Panels. A name that no controller is registered for gets a plain one when it first opens.
    void OpenUIPanel(const std::string& panel, UIShowType showType, PanelType layer);
    void OpenPanel(EUIPanel panel) { OpenPanel(NameOf(panel), PanelType::Null); }
    void OpenPanel(EUIPanel panel, PanelType layer) { OpenPanel(NameOf(panel), layer); }
    void OpenPanel(const std::string& panel) { OpenPanel(panel, PanelType::Null); }
    void OpenPanel(const std::string& panel, PanelType layer) { OpenUIPanel(panel, UIShowType::Null, layer); }
    // By the class of its controller, which `fill` gives its data first.
    template <class Controller>
    void Open(const auto& fill) {
        Open<Controller>(PanelType::Null, fill);
    }
    template <class Controller>
    void Open(PanelType layer, const auto& fill) {
        if (Controller* const controller = GetController<Controller>()) {
            fill(*controller);
        } else {
            WarnUnfilled(PanelTable::panelOf<Controller>, Controller::StaticType());
        }
        OpenPanel(PanelTable::panelOf<Controller>, layer);
    }
    void HidePanel(const std::string& panel);  // keeps the view
    void ClosePanel(EUIPanel panel);           // the same, as readers do it
    void RemovePanel(EUIPanel panel);          // destroys the view
    // What the button of a pop-up does. The panel closes also when the callback fails, and stays when that opens it
    // anew.
    void CallThenClose(EUIPanel panel, const Callback& callback);
    // All but the message box and the screen that opens a book.
    void CloseAllPanel();
    void SetPanelOrder(EUIPanel panel, int order);
    // It is seen, or will be as soon as its layout is there.
    bool IsOpen(EUIPanel panel) const;
    // Nothing but this panel is shown.
    bool IsSinglePanel(const std::string& panel) const;
    void OpenPanel_Main(int index);  // the home screen, on one of its tabs

    // In place of the controller that the name has. Scripts and tests bring their own.
    void SetController(const std::string& panel, std::shared_ptr<UICtrlBase> controller);
    // --- Null when there is none, or none of that class.
    UICtrlBase* GetController(const std::string& panel) const;
    UICtrlBase* GetController(EUIPanel panel) const { return GetController(NameOf(panel)); }
    template <class T>
    T* GetController(const std::string& panel) const {
        return core::As<T>(GetController(panel));
    }
    template <class T>
    T* GetController(EUIPanel panel) const {
        return GetController<T>(NameOf(panel));
    }
    template <class T>
    T* GetController() const {
        return GetController<T>(PanelTable::panelOf<T>);
    }
    template <class T>
    T* GetPanel(const std::string& panel) const {
        UICtrlBase* const controller = GetController(panel);
        return controller ? core::As<T>(controller->GetBaseUI()) : nullptr;
    }
    template <class T>
    T* GetPanel(EUIPanel panel) const {
        return GetPanel<T>(NameOf(panel));
    }
    engine::SceneObject* GetParent(PanelType layer) const;

    core::Signal<const std::string&> onOpening{"UIManager.onOpening"};  // with the panel's name
    core::Signal<> onClosed{"UIManager.onClosed"};

    // --- Pop-ups. Texts are keys of the text table.
    // `key` names "title|message|ok|cancel"; with a message of its own the key itself is the title. type 0: one button
    // that confirms, 1: cancel and confirm.
    void OpenPanel_MessageBox(const std::string& key, const std::string& message, Callback confirm, Callback cancel,
                              int type);
    // The same, with values in place of {0}, {1} … in the text.
    void MessageBox(const std::string& key, Callback confirm, Callback cancel, int type,
                    const std::vector<core::Any>& args = {});
    // A key, or plain text. time 0: as long as such notices usually stay.
    void OpenPanel_Notice(const std::string& content, NoticeType type, float time = 0,
                          const std::vector<core::Any>& args = {});
    // Covers the screen. autoClose: ends after waitTime seconds; without, after 10 with a notice that it took too long.
    void OpenPanel_Waitting(const std::string& textKey, bool autoClose = false, float waitTime = 0);
    void OpenPanel_WaittingWhite(const std::string& textKey, bool autoClose = false, float waitTime = 0);
    // Only ClosePanel_Waitting with the same command ends it.
    void OpenPanel_WaittingWithCommond(const std::string& command, const std::string& textKey);
    void ClosePanel_Waitting(const std::string& command = {});
    void ClosePanel_WaittingWhite(const std::string& command = {});
    using Reward = std::shared_ptr<RewardInformation>;
    void OpenPanel_Reward(const Reward& reward, Callback action = {});
    void OpenPanel_RewardWithEffect(const Reward& reward, Callback action = {});
    void OpenPanel_UserAgreementAndPrivacyPolicy(const std::string& title, const std::string& key);
    void OpenPanel_UserAgreeServer(const std::string& title, const std::string& key);

    // --- The screen
    engine::RectTransform* UI2DRoot() const { return root.Get(); }
    engine::Vec2 AutoFitSize() const;  // what the 996 x 2160 design becomes here
    engine::Vec2 Resolution() const;   // of the root, in units
    float ScreenRatio() const;
    float UISuitRatio() const;  // smaller on wide screens
    bool currentMathTypeIsWidth() const;
    void ChangeCanvasMatch(bool forceToHeight);
    // The panels' root takes all of a wide screen, as the stage does, or a column of the design's width in its middle.
    static void FillScreen(engine::RectTransform& root, bool all);
    void ChnageOffset(engine::RectTransform* rect, bool showOffset);
    void ChangeScreenIsStrange();

private:
    void InitUICtrl();
    void Init_UIRoot();
    void WarnUnfilled(EUIPanel panel, const core::Type& wanted) const;
    void OpenWaitting(EUIPanel panel, const std::string& textKey, bool autoClose, std::optional<float> waitTime,
                      const std::string& command);

    void Show(int event, const EventArgs& args);
    void Remove(int event, const EventArgs& args);
    void Hide(int event, const EventArgs& args);
    void Show_Ctrl(int event, const EventArgs& args);
    void Hide_Ctrl(int event, const EventArgs& args);
    void OnReceiveMessageBox(int event, const EventArgs& args);
    void OnReceiveNotice(int event, const EventArgs& args);

    std::map<std::string, engine::Ref<engine::SceneObject>> m_Parent;  // layers by name
    std::map<std::string, std::shared_ptr<UICtrlBase>> m_panel;
    engine::Ref<engine::RectTransform> root;
    bool onlyOnce = true;
};

}  // namespace UI
