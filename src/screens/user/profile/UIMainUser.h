#pragma once

// The tab "Me": who the reader is, what they have read and written, and the ways to settings and help.

#include "engine/ui/Controls.h"
#include "net/account/ProfileLogic.h"
#include "screens/library/home/ItemBookGroup.h"
#include "ui/UISubView.h"
#include "ui/effects/UIEffectClip.h"

class PlayerData;

class UIMainUser : public UI::UISubView {
    CLASS_TYPE(UIMainUser)
    CLASS_FIELDS((engine::Ref<engine::RectTransform>, contentRect, userPart), (engine::Ref<engine::Image>, img_head),
                 (engine::Ref<engine::Label>, txt_name, txt_introduce, txt_position, txt_comment, txt_collect,
                  txt_giveLike),
                 (engine::Ref<engine::Button>, btn_position, btn_signin, btn_edit, btn_head, btn_comment, btn_collect,
                  btn_liked, btn_giveLike, btn_services, btn_setting, btn_privcy, btn_help),
                 (engine::Ref<engine::SceneObject>, userExtendPanel, effectObj),
                 (engine::Ref<UIEffectClipAreaSetRepeatedly>, scrollRectArea),
                 (engine::Ref<ItemBookGroupHistory>, historyGroup))

public:
    // The change that was sent last
    ChangeUserInfoType currentType = ChangeUserInfoType::Head;
    std::string currentData;

    bool isLogin() const;
    std::shared_ptr<PlayerData> mPlayData() const;

    void Init() override {}
    void Refresh() override;
    void RefreshUserInfo();  // all of it

    // --- Events
    void RefreshUserData(int, const EventArgs&) { RefreshUserInfo(); }
    void RefreshUserInfo(int, const EventArgs&) { ShowTexts(); }
    void RefreshUserHeader(int, const EventArgs&) { ShowHead(); }
    void RefreshLibrary(int, const EventArgs&) {}
    void RefreshCollect(int, const EventArgs&) { ShowFavourites(); }
    void RefreshUserCollect(int, const EventArgs&) { ShowFavourites(); }
    void RefreshHistory(int, const EventArgs&) { ShowHistory(); }
    void RefreshUserComment(int event, const EventArgs& args);
    void RefreshUserGiveLike(int event, const EventArgs& args);
    void SendToServerUserInfo(int event, const EventArgs& args);  // the kind of a change, and its value
    void ChangeUserInfo(NetProtocol& protocol) { ProfileLogic::instance->OnAnswer(protocol); }

    // --- Taps
    void OnClick_SignIn();
    void OnClickHead();
    void OnClick_Edit();
    void OnClickPosition();
    void OnClickComment();
    void OnClickCollect();
    void OnClickLiked();     // what the reader likes
    void OnClickGiveLike();  // who likes and answers what the reader wrote
    void OnClickUervices();
    void OnClickPrivcy();
    void OnClickSetting();
    void OnClickHelp();

protected:
    void OnCreate() override;
    void OnStart() override;

private:
    void ShowTexts();
    void ShowHead();
    void ShowFavourites();
    void ShowHistory();
};
