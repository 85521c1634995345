/*
 * Holds what the invitation screen keeps between refreshes: the last state, the typed code and
 * whether a first tab was chosen. Refresh takes the state and calls the parts in turn, while the
 * click handlers read what is kept.
 */
#pragma once

// Invitations, from both sides. In all its lists 0 is that of a reader who was invited, 1 that of one who invites.

#include "engine/ui/InputField.h"
#include "screens/user/invite/ItemTask.h"
#include "ui/UICtrlBase.h"
#include "ui/touch/ToggleGroupHelper.h"

class UIInvite : public UIBase {
    CLASS_TYPE(UIInvite)
    CLASS_FIELDS((engine::Ref<ToggleGroupHelper>, toggle),
                 (std::vector<engine::Ref<engine::SceneObject>>, titles, views),
                 (std::vector<engine::Ref<UITaskContent>>, contents), (std::vector<engine::Ref<ItemTask>>, progress),
                 (engine::Ref<engine::InputField>, input_invite),
                 (engine::Ref<engine::Label>, txt_invite, txt_inviteNumber),
                 (engine::Ref<engine::Button>, btn_confirm, btn_copy, btn_share, btn_close),
                 (engine::Ref<engine::SceneObject>, obj_waiting))

public:
    // Null until the first state arrives, so whatever reads it checks first. Sharing it keeps the
    // state alive here even if the service replaces its own.
    std::shared_ptr<ActivityInviteInformation> invite;
    std::string code;  // that was typed
    bool once = true;  // no tab was picked yet

    void Refresh();
    // This and the two below draw from `invite` and return at once without it, so they may be
    // called at any time.
    void RefreshTitle();
    void RefreshInvited();
    void RefreshInviter();
    // Called by a click on a tab and by RefreshTitle, with the same numbering.
    void Switch(int index);

    void OnEdit(const std::string& text) { code = text; }
    void OnClickConfirm();
    void OnClickCopy();
    void OnClickShare();
    void OnClickRetry();
    void OnClickInvitedTaskAward(int id);
    void OnClickInviterTaskAward(int id);
    void OnClickProgressAward(int id);
    void OnClickClose() override;

protected:
    void OnCreate() override;
};

class CtrlInvite : public UI::UICtrlBase {
    CLASS_TYPE(CtrlInvite)

public:
    engine::Ref<UIInvite> view;

    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowAfterUpdate() override;
};
