#pragma once

// The controller of a panel. It lives as long as the app, keeps the panel's data, and decides whether the panel is to
// be seen; its view comes and goes.
//
//     class CtrlMail : public UICtrlBase {
//         CLASS_TYPE(CtrlMail)
//     public:
//         engine::Ref<UIMail> view;
//         MailRef mail;
//         void OnCreated(core::Object* view) override { KeepView(this->view, view); }
//         void ShowAfterUpdate() override { if (view) view->Refresh(*mail); }     // runs twice after an animation
//     };
//
// The first showing: Open only asks for the layout, so its caller may still give the controller its data. At the start
// of a later frame: OnCreated, the view's Init, the controller's Init; at the end of that frame: ShowBeforeUpdate, the
// view's Show, ShowAfterUpdate. With an opening animation the last three run again when it ends. A panel that is closed
// or removed while it loads gets its view all the same, hidden.

#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "app/EventManager.h"
#include "hotfix/ScriptBase.h"
#include "ui/UIBase.h"

namespace engine {
class LayoutFile;
}

namespace UI {

class UICtrlBase : public HotFix::ScriptBase {
    CLASS_TYPE(UICtrlBase)

public:
    CLASS_ENUM(EState, Null = 0, Loading = 1, Loaded = 2, Init = 3)

    std::string name, abName, resName;  // of the panel, and of its layout
    int UIMode = 1;
    engine::Ref<engine::SceneObject> m_Parent;  // the layer
    bool m_IsShow = false;                      // it is seen
    bool m_IsLogicShow = true;                  // it is to be seen
    engine::Ref<UIBase> logicUI;                // the view; null until it is made, and after Remove
    engine::Ref<UIBase> originalUI;             // a second view, for subclasses
    PanelType m_PanelType = PanelType::Null;
    UIShowType m_ShowType = UIShowType::Null;
    EState loadState = EState::Null;
    bool m_IsOriginaling = false;
    bool m_IsCheckCondition = false;  // it is only shown while CheckCondition holds
    int m_Order = 0;

    bool isLoaded() const { return loadState == EState::Loaded || loadState == EState::Init; }
    int Openings() const { return openings; }

    // --- For subclasses
    virtual void OnCreated(core::Object* view);
    virtual void Init();
    virtual bool CheckCondition() { return true; }
    virtual void ShowBeforeUpdate() {}
    virtual void ShowAfterUpdate() {}
    virtual void HideBefore() {}
    virtual void HideAfter() {}
    virtual void OnLoadFailed();  // its layout is missing or broken: tells the reader

    // --- For the panel manager
    void SetName(const std::string& panel);
    virtual void Open(UIShowType showType, PanelType layer);
    virtual void SetShow(bool show) { m_IsLogicShow = show; }
    virtual bool Show();
    virtual bool Hide();
    virtual void Remove();
    virtual bool IsShow() { return m_IsShow; }
    virtual UIBase* GetBaseUI() { return logicUI.Get(); }
    void SetOrder(int order);
    void SetParent(engine::SceneObject* parent);
    void SetShowType(UIShowType showType) { m_ShowType = showType; }

    // --- Steps of the way from a name to a view
    void LoadUI();
    void CreateNewObject(std::shared_ptr<const engine::LayoutFile> layout);
    virtual void LoadCompleted();
    virtual bool Check();
    virtual void UpdateShowHideState();
    virtual void ShowActionCompleted();
    virtual void RemoveUI();

    // --- Events that need the view wait until there is one
    void RegEventAgent_CheckCreated(int event, const GlobalEventHandler& handler);
    void RegEventAgent_CheckOriginal(int event, const GlobalEventHandler& handler);
    void OnEventCreated(int event, const EventArgs& args);
    void OnEventOrignal(int event, const EventArgs& args);
    virtual bool ReqOriginal(const core::Any& argument);
    virtual void OnOriginal(UIBase* view);

protected:
    // First line of a subclass's OnCreated: keeps the view as what it is, then does what the base does.
    template <class View>
    void KeepView(engine::Ref<View>& mine, core::Object* view) {
        mine = core::As<View>(view);
        UICtrlBase::OnCreated(view);
    }

private:
    void OnLayoutLoaded(std::shared_ptr<const engine::LayoutFile> layout);

    struct Agent {
        std::map<int, std::vector<GlobalEventHandler>> handlers;
        std::vector<std::pair<int, EventArgs>> hold;  // arrived while there was no view
        void Receive(bool ready, int event, const EventArgs& args);
        void Replay();
    };
    Agent created, original;
    int openings = 0;
    bool showsSoon = false;  // a new view, at the end of this frame
};

}  // namespace UI
