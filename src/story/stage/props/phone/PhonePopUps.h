#pragma once

// What a character sees on a phone: a mail, a piece of news, a feed of posts. Two taps put it away.

#include <optional>
#include <string>
#include <vector>

#include "engine/layout/Layout.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "story/data/state/ZelGameUIData.h"
#include "story/stage/fitting/OverflowView.h"
#include "story/stage/props/StoryPopUp.h"

class PhonePopUp : public StoryPopUp {
    CLASS_TYPE(PhonePopUp)

public:
    float intervalTime = 3;  // from the first tap to the second, at most: hands may be slow
    float allTimer = 0;      // since it was shown, or last scrolled
    int clickCount = 0;

    void OnClick();
    void InitClickState();
    void Hide() override;

protected:
    virtual bool TimesOut() const { return true; }  // it goes by itself when it can have been read
    void OnFrame(float dt) override;

private:
    float TimeToRead() const;
    float timer = 0;
};

class PhoneMailUI : public PhonePopUp {
    CLASS_TYPE(PhoneMailUI)
    CLASS_FIELDS((engine::Ref<engine::Label>, nameText, msgText))

public:
    // "{mira}" in the message stands for the name that the reader knows this character by.
    void Show(const std::string& name, const std::string& message, Callback completion);
};

class PhoneNewsUI : public PhonePopUp {
    CLASS_TYPE(PhoneNewsUI)
    CLASS_FIELDS((engine::Ref<engine::Label>, topText, topTitleText, titleText, msgText),
                 (engine::Ref<engine::Image>, image))

public:
    void Show(const PhoneNewsData& news, Callback completion);

private:
    std::optional<engine::SpriteRef> usualPicture;  // the layout's, for news without one
};

class DynamicMsgItemUI : public engine::Component {
    CLASS_TYPE(DynamicMsgItemUI)
    CLASS_FIELDS((engine::Ref<engine::Image>, headSprite), (engine::Ref<engine::Label>, nameText, timeText, msgText))

public:
    StoryPopUp::Callback m_action;

    void ShowMsg(const DynamicMsgData& post, StoryPopUp::Callback action);
    void OnItemClick() { m_action(); }
};

class PhoneDynamicUI : public PhonePopUp {
    CLASS_TYPE(PhoneDynamicUI)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, content), (engine::Ref<OverflowView>, scroll),
                 (engine::Template, post))

public:
    void Init() override;
    void Show(const std::string& json, Callback completion);
    // [{"nn": name, "hi": head, "t": time, "c": text} …]; none for anything else.
    std::vector<DynamicMsgData> GetDataFromJson(const std::string& text) const;
    void Clear(int first);  // the posts from this one on
    void OnCloseScroll() { OnClick(); }
    void Hide() override;

protected:
    bool TimesOut() const override { return false; }
};
