/*
 * Passes a tap upwards through nested views: a row hands over its mail, the tab adds its kind, and
 * the screen opens the letter. Redrawing runs downwards, from UIMail through its tabs to the rows.
 * The owner sets the callbacks, so a row or tab must have one before it can be tapped. CtrlMail
 * holds the screen and refreshes it after an update.
 */
#pragma once

// The mailbox: a tab of letters, a tab of notices, and the letter that is open.

#include "services/mail/LocalMailLogic.h"
#include "ui/UICtrlBase.h"
#include "ui/UISubView.h"
#include "ui/items/ItemProp.h"
#include "ui/lists/PrefabAndParent.h"
#include "ui/touch/ToggleGroupHelper.h"

class ItemMail : public ItemBase {
    CLASS_TYPE(ItemMail)
    CLASS_FIELDS((engine::Ref<engine::Image>, img_reward),
                 (engine::Ref<engine::Label>, txt_title, txt_sender, txt_countdown),
                 (std::vector<engine::Ref<engine::SceneObject>>, obj_status), (engine::Ref<engine::Button>, button))

public:
    core::Delegate<void(MailRef)> callback;
    // The mail that a tap sends; set by Refresh and null before the first one.
    MailRef mail;

    void Refresh(const MailRef& mail);
    void RefreshStatus(TaskStatus status);

protected:
    void OnCreate() override;
};

// One tab.
class UIMailContent : public UI::UISubView {
    CLASS_TYPE(UIMailContent)
    CLASS_FIELDS((UI::PrefabAndParent, prefab), (engine::Ref<engine::SceneObject>, empty, menu),
                 (engine::Ref<engine::Button>, btn_award, btn_clear))

public:
    // Chooses the list that the tab shows, and goes along with its taps and its bulk requests.
    MailKind kind = MailKind::Mail;
    core::Delegate<void(MailKind, MailRef)> callback;  // a row was tapped
    std::vector<engine::Ref<ItemMail>> items;
    const MailList& list() const;

    // Nothing to do here: the buttons are wired in OnCreate.
    void Init() override {}
    void Refresh() override;
    void RefreshMenu();
    void OnClickMail(MailRef mail) { callback(kind, std::move(mail)); }
    void OnClickAward();
    void OnClickClear();

protected:
    void OnCreate() override;
};

// Holds the ID of its letter and no reference to it, so on a refresh it must look the letter up
// again.
class UIMailDetail : public UI::UISubView {
    CLASS_TYPE(UIMailDetail)
    CLASS_FIELDS((UI::PrefabAndParent, prefab),
                 (engine::Ref<engine::Label>, txt_title, txt_sender, txt_time, txt_countdown, txt_mail),
                 (engine::Ref<engine::RectTransform>, letter, bottom),
                 (engine::Ref<engine::Button>, btn_award, btn_delete, btn_close))

public:
    int mailID = 0;
    std::vector<engine::Ref<ItemProp>> items;

    void Init() override {}
    // Without a mail there is nothing to draw; callers use the overload that takes one.
    void Refresh() override {}
    void Refresh(const MailInformation& mail);
    void RefreshReward(const PropList& props);
    void RefreshStatus(TaskStatus status);
    void OnClickAward();
    void OnClickDelete();
    void OnClickClose() { SetActive(false); }

protected:
    void OnCreate() override;
    void OnEnable() override;
};

class UIMail : public UIBase {
    CLASS_TYPE(UIMail)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_title), (engine::Ref<ToggleGroupHelper>, toggle),
                 (std::vector<engine::Ref<UIMailContent>>, contents), (engine::Ref<UIMailDetail>, mailDetail),
                 (engine::Ref<engine::SceneObject>, mailTips), (engine::Ref<engine::Button>, btn_tips, btn_close))

public:
    static constexpr int MAX = 50;  // rows of a tab
    int index = 0;                  // the tab, which is a MailKind
    // At most MAX, even when the list is longer.
    int count = 0;                  // in the title

    void Refresh();
    void Switch(int index);
    void OnClickMail(MailKind kind, MailRef mail);
    void OnClickTips();
    void OnClickCloseTips();
    void OnClickClose() override;

protected:
    void OnCreate() override;

private:
    void RefreshTitle();
};

class CtrlMail : public UI::UICtrlBase {
    CLASS_TYPE(CtrlMail)

public:
    engine::Ref<UIMail> view;

    // The parameter hides the member of the same name, hence this->view.
    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowAfterUpdate() override;
};
