#pragma once

// One option of a choice, as a text or as a picture: the block `stage-option`. It settles the price and then gives its
// index to the list.
//
// Paying has one order: enough diamonds, the server's leave (CheckUserPayState), the event ConsumeDiamond. The diamonds
// themselves are taken when the runner sends the choice. From a pick on, every button of the list is closed.

#include <string>

#include "app/EventManager.h"
#include "engine/anim/Animator.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "hotfix/ScriptComponentBase.h"

class ZelJDNode;

class OviBranchOptionWidget : public HotFix::ScriptComponentBase {
    CLASS_TYPE(OviBranchOptionWidget)
    CLASS_FIELDS((engine::Ref<engine::RectTransform>, m_TextNode, m_ImageNode, priceTag),
                 (engine::Ref<engine::SceneObject>, textDiamondEffect, textFreeEffect, obj_freeDimaond,
                  obj_freeDimaondForImage, lockMark, lockedPanel, pricedCard),
                 (engine::Ref<engine::Label>, textPayText, textFreeText, diamondTextPrice, textForImageFree,
                  textForImagePay, diamondCountTextForImage),
                 (engine::Ref<engine::Label>, textVideoTimeDownText, textVideoCountText, imageVideoTimeDownText,
                  imageVideoCountText),
                 (engine::Ref<engine::Image>, textDiamondPanel, textFreePanel, payMoneyImageForText, iconImage,
                  diamondPanelForImage, payMoneyForImage),
                 (engine::Ref<engine::Button>, textButton, textVideoBtn, imageIconBtn, imageTextBtn, imageVideoBtn))

public:
    engine::Ref<engine::Animator> animator;
    engine::Color selectColor;  // of the text of an option that was bought before
    float defaultWidth = 858;   // for which the click effects are made
    bool videoDebug = true;     // off: no video is ever offered

    core::Delegate<void(int index)> clickAtOnce, click;  // when it is picked; when the pick has been shown

    // --- The option that it shows
    int index = 0;
    std::string currentKey, message;
    bool m_IsImage = false;
    bool isPayDiamond = false;  // it has a price, paid before or not
    int payDiamond = 0;         // what is to pay now
    float m_Speed = 0;          // seconds by which it comes and goes later than the first one
    bool touchLock = false;
    bool isWaittingCallBack = false;
    bool showVideo = false, videoPlayOver = false;

    void Init(bool isImage);
    void SetOptionsWidget(int index, ZelJDNode& node, float scale);
    float FitText();  // answers with the height that the text variant needs
    void ChangeFrameColor();
    void ChangeFont();

    // --- Taking it
    void OnClicked();
    void ExecClicked();  // also before it has come
    void CheckUserPayStateOver(int event, const EventArgs& args);
    void CheckBuyStateSuccess();
    void ClickInvokeIndex();
    void Close();  // neither a touch nor a late answer takes it any more

    // --- A video in place of the price
    void SetVideoState(bool show);
    void SetVideoTime();
    void OnClickVideoPlay();
    void VideoPlayOver();

    // --- Coming and going
    void ShowPlayAnimation();
    void ShowPlayComplate();
    void InvokeHideNormalPlayAnimation(int num, int currentChoice);  // after a pick
    void InvokeHidePlayAnimation();                                  // without one
    void PlayAnimation(const std::string& name);

protected:
    void OnEnable() override;
    void OnFrame(float dt) override;

private:
    struct VideoParts {
        engine::Ref<engine::Button> button;
        engine::Ref<engine::Label> time, count;
    };
    VideoParts Video() const;
    void ShowAsText(bool paid, float scale);
    void ShowAsImage(const ZelJDNode& node, bool paid, float scale);
    bool IsWaived() const;  // by a video or an activity
    void Take();

    bool listens = false, closed = false, m_playNormalHide = false, beginDownVideoTime = false;
    float videoTimer = 0;
    engine::SpriteRef waitADSprite, adSprite;
};
