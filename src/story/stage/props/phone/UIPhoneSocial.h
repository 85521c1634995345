#pragma once

// A post on the phone with its comments, as "open.phoneSocial" lists them: {"role", "nickname", "content"} each, the
// post first. It takes no touch: a tap goes on with the story, and the runner closes it.

#include "core/Json.h"
#include "engine/layout/Layout.h"
#include "engine/ui/Label.h"
#include "story/stage/fitting/OverflowView.h"
#include "story/stage/phone/RoundPortrait.h"
#include "ui/UICtrlBase.h"

class UIPhoneSocialItem : public engine::Component {
    CLASS_TYPE(UIPhoneSocialItem)
    CLASS_FIELDS((engine::Ref<RoundPortrait>, m_HeadIcon), (engine::Ref<engine::Label>, m_NickName, m_Content),
                 (engine::Ref<engine::Image>, m_Panel))

public:
    engine::Ref<OviCharacterArt> m_CharArt;

    void Init() { m_CharArt = m_HeadIcon->art; }
    void UpdateUI(const core::Json& comment);
};

class UIPhoneSocial : public UIBase {
    CLASS_TYPE(UIPhoneSocial)
    CLASS_FIELDS((engine::Template, itemModel), (engine::Ref<UIPhoneSocialItem>, topPanel),
                 (engine::Ref<engine::SceneObject>, commentPanel), (engine::Ref<OverflowView>, scroll))

public:
    void UpdateUI() override;  // from the node that is being read
    void UpdateTopUI(const core::Json& post) { topPanel->UpdateUI(post); }
    void UpdateCommentUI(const core::Json& list);  // all but its first
};

class CtrlPhoneSocial : public UI::UICtrlBase {
    CLASS_TYPE(CtrlPhoneSocial)

public:
    engine::Ref<UIPhoneSocial> ui;
    core::Json posts;  // to be shown once, in place of those of the node

    void OnCreated(core::Object* view) override { KeepView(ui, view); }
    void ShowBeforeUpdate() override;
};
