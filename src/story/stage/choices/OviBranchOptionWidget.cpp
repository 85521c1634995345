/*
 * Runs one option of a choice, as text or as a picture, from its entrance through the tap to its
 * exit. After Init, SetOptionsWidget fills it and plans its entrance. A tap goes through OnClicked
 * to ExecClicked, which takes a free option directly, asks about the payment first, or reports
 * missing diamonds. Taking it closes the option, calls clickAtOnce, and then click, for text after
 * an effect. A watched video joins the same path with the price waived. Timed steps are planned
 * with After and dropped by StopAll, so the order of the two matters throughout.
 */
#include "story/stage/choices/OviBranchOptionWidget.h"

#include <fmt/core.h>

#include "app/start/MainLogic.h"
#include "core/Numbers.h"
#include "engine/Engine.h"
#include "engine/anim/Animator.h"
#include "engine/ui/LayoutGroup.h"
#include "net/account/PlayerLogic.h"
#include "sdk/Adsdk.h"
#include "sdk/StatisticsSDK.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/data/fonts/GameFontProfile.h"
#include "story/player/OptionADLogic.h"
#include "story/player/ZelGameFontLogic.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/ZelGameScriptLogic.h"
#include "story/player/scene/ZelGameAudioLogic.h"
#include "story/player/ui/ZelGameUILogic.h"
#include "story/stage/OviAnimationSettings.h"
#include "story/stage/choices/Prices.h"
#include "story/stage/choices/SelectBranchMono.h"
#include "story/stage/fitting/ShrinkText.h"
#include "ui/UIManager.h"

namespace {

constexpr float kOptionStagger = 0.08f;
constexpr float kPassedOver = 0.45f;  // the alpha of the others after a pick
constexpr float kShowSeconds = 0.3f, kHideSeconds = 0.1f, kHideAfterPickSeconds = 0.3f;  // as long as the clips

void MirrorPicture(const engine::Component& part, float scale) { part.Transform().SetLocalScale({scale, 1, 1}); }

}  // namespace

void OviBranchOptionWidget::Init(bool isImage) {
    m_IsImage = isImage;
    animator = Get<engine::Animator>();
    m_TextNode->Owner().SetActive(!isImage);
    m_ImageNode->Owner().SetActive(isImage);
    if (isImage) Transform().SetSize(m_ImageNode->Size());
    const auto listen = [this](const engine::Ref<engine::Button>& button, void (OviBranchOptionWidget::*handler)()) {
        if (!button) return;
        // Cleared first, so that a second Init does not make one tap count twice.
        button->onClick.ClearCode();
        button->onClick.Add(this, handler);
    };
    for (const auto& button : {textButton, imageTextBtn, imageIconBtn})
        listen(button, &OviBranchOptionWidget::OnClicked);
    listen(Video().button, &OviBranchOptionWidget::OnClickVideoPlay);
    if (const auto button = Video().button; button && !button->Owner().Children().empty()) {
        // The button's first child lends its sprite for the waiting state, and the button's own
        // serves for a video that is ready. The child is then switched off.
        engine::SceneObject& waiting = *button->Owner().Children().front();
        if (const auto* image = waiting.Get<engine::Image>()) waitADSprite = image->GetSprite();
        if (const auto* image = button->Get<engine::Image>()) adSprite = image->GetSprite();
        waiting.SetActive(false);
    }
    StopAll();
    touchLock = closed = m_playNormalHide = false;
}

void OviBranchOptionWidget::OnEnable() {
    ScriptComponentBase::OnEnable();
    // Not while the answer is sent: it may end this choice and open the next.
    if (std::exchange(listens, true)) return;
    // Reached once per widget, however often it is enabled, so the static handler is not added
    // twice.
    engine::Engine::Get().AtFrameEnd(core::Delegate<void()>(this, [this] {
        EventManager::AddStaticHandler({this, &OviBranchOptionWidget::CheckUserPayStateOver},
                                       {EEvent::CheckUserPayState});
    }));
}

// --- What it shows

void OviBranchOptionWidget::SetOptionsWidget(int position, ZelJDNode& node, float scale) {
    // Steps planned for the option shown before go first; they would otherwise act on the new one.
    StopAll();
    Owner().SetActive(false);
    isWaittingCallBack = closed = m_playNormalHide = false;
    index = position;
    currentKey = node.key;
    m_Speed = static_cast<float>(position) * kOptionStagger;
    message = ZelGameJLogic::GetMessage(node);
    // Undoes the dimming that InvokeHideNormalPlayAnimation leaves on an option passed over.
    engine::StopTweens(Owner());
    engine::SetAlphaOf(m_TextNode->Owner(), 1);
    textDiamondEffect->SetActive(false);
    textFreeEffect->SetActive(false);

    const bool paid = WasTaken(node.key, "p");
    // A price that is no number counts as 0, a free option.
    const int price = core::TryParseInteger<int>(ZelGameScriptLogic::GetVariousValue(node.payDiamond())).value_or(0);
    isPayDiamond = price > 0;
    // isPayDiamond follows the price and sets the look, while payDiamond is what is still owed. An
    // option priced 12 and taken before keeps the look of a priced one, yet costs 0 and goes
    // straight to Take.
    payDiamond = paid ? 0 : price;
    // Needs payDiamond from above. The video is offered when something is owed, no activity waives
    // it and the reader cannot afford it.
    SetVideoState(payDiamond > 0 && !ZelGameJLogic::isFreeByActivity && !PlayerLogic::instance->DiamondEnough(price));
    m_IsImage ? ShowAsImage(node, paid, scale) : ShowAsText(paid, scale);
    if (payDiamond > 0) EventManager::SendEvent(EEvent::CTRL_Show_FrameFront_Diamind);

    for (const auto& button : {textButton, imageTextBtn, imageIconBtn})
        if (button) button->SetPriced(payDiamond > 0);
    // A tap that was meant for the line before takes nothing that was not yet seen.
    touchLock = true;
    // For a text option at position 2 the clip starts at branchOptionPlayDelay + 0.16 s, and the
    // lock opens 0.3 s later, when the clip is over.
    const float delay = (m_IsImage ? 0 : OviAnimationSettings::instance().branchOptionPlayDelay) + m_Speed;
    After(delay + kShowSeconds, [this] { ShowPlayComplate(); });
    if (m_IsImage) {
        Owner().SetActive(true);
        // An image option is active from the start, merely invisible; a text option stays off
        // until ShowPlayAnimation. ExecClicked and ClickInvokeIndex tell by that switch whether
        // the entrance must be made up for.
        engine::SetAlphaOf(Owner(), 0);
        After(delay, [this] { PlayAnimation("Show"); });
    } else {
        After(delay, [this] { ShowPlayAnimation(); });
    }
}

void OviBranchOptionWidget::ShowAsText(bool paid, float scale) {
    for (const auto& label : {textPayText, textFreeText}) label->SetColor(paid ? selectColor : engine::Color{});
    const engine::Ref<engine::Image>& panel = isPayDiamond ? textDiamondPanel : textFreePanel;
    textButton->target = panel;
    MirrorPicture(*panel, scale);
    textDiamondPanel->Owner().SetActive(isPayDiamond);
    textFreePanel->Owner().SetActive(!isPayDiamond);
    textPayText->Owner().Parent()->SetActive(isPayDiamond);
    textFreeText->Owner().SetActive(!isPayDiamond);
    (isPayDiamond ? textPayText : textFreeText)->SetText(message);
    obj_freeDimaond->SetActive(ZelGameJLogic::isFreeByActivity && payDiamond > 0);
    ShowPrice(*diamondTextPrice, *payMoneyImageForText, payDiamond, paid);
}

void OviBranchOptionWidget::ShowAsImage(const ZelJDNode& node, bool paid, float scale) {
    constexpr float kSmallestCaption = 22;
    MirrorPicture(*m_ImageNode, scale);
    textForImageFree->Owner().SetActive(!isPayDiamond);
    textForImagePay->Owner().SetActive(isPayDiamond);
    engine::Label& caption = *(isPayDiamond ? textForImagePay : textForImageFree);
    caption.SetText(message);
    caption.SetColor(paid ? selectColor : engine::Color{});
    // Has to follow SetText, as the fit depends on the words.
    ShrinkTextIntoPlace(caption, kSmallestCaption);

    iconImage->SetSprite(ZelResourceManager::GetSelectImageSprite(node.imagePath()));
    // Alpha 0 hides the white rectangle that an image without a sprite would be.
    iconImage->SetAlpha(iconImage->GetSprite() ? 1 : 0);
    pricedCard->SetActive(isPayDiamond);
    diamondPanelForImage->Owner().SetActive(isPayDiamond);
    obj_freeDimaondForImage->SetActive(ZelGameJLogic::isFreeByActivity && payDiamond > 0);
    ShowPrice(*diamondCountTextForImage, *payMoneyForImage, payDiamond, paid);
}

// Beside a video's button the price moves up onto the rim, and a lock stands before the text.
float OviBranchOptionWidget::FitText() {
    // Returns the height that the option needs. It must run after SetVideoState, because the
    // layout depends on whether the video button is on. For a priced option without a lock and
    // with a tag 100 wide, 132 is taken, so the text starts 64 from the left edge and ends 156
    // from the right. A text 60 high then gives 96, raised to 128.
    constexpr float kLowest = 128, kAroundText = 36, kSide = 64, kAfterLock = 116, kTagSide = 32, kBeforeTag = 24;
    constexpr float kTagOnRim = 0.62f, kBesideCount = 80;
    engine::Label& label = *(isPayDiamond ? textPayText : textFreeText);
    const bool locked = textVideoBtn && textVideoBtn->Owner().ActiveSelf();
    lockMark->SetActive(locked);
    lockedPanel->SetActive(locked);
    // Lays the tag out now, because its width is read right after.
    if (auto* const row = priceTag->Get<engine::LayoutGroup>()) row->RebuildNow();
    const float taken = locked ? -textVideoBtn->Transform().OffsetMin().x : kTagSide + priceTag->Width();
    const float tagScale = locked ? kTagOnRim : 1, tagHeight = locked ? 1 : 0.5f;
    priceTag->SetAnchors({1, tagHeight}, {1, tagHeight});
    priceTag->SetAnchoredPosition({locked ? -kBesideCount : -kTagSide, 0});
    priceTag->SetLocalScale({tagScale, tagScale, 1});
    label.Transform().SetOffsetMin({locked ? kAfterLock : kSide, 0});
    label.Transform().SetOffsetMax({isPayDiamond ? -taken - kBeforeTag : -kSide, 0});
    // Asked last, since the wrapped height depends on the offsets just set.
    return std::max(kLowest, label.PreferredHeight() + kAroundText);
}

void OviBranchOptionWidget::ChangeFrameColor() {
    const UIFrameData* const style = ZelGameUILogic::currentUIFrameData.get();
    if (!style) return;
    style->Apply(UIFrameData::UIFramePos::SelectOptionFree, textFreePanel.Get());
    style->Apply(UIFrameData::UIFramePos::SelectOptionPay, textDiamondPanel.Get());
}

void OviBranchOptionWidget::ChangeFont() {
    for (const auto& label : {textFreeText, textPayText})
        ZelGameFontLogic::SetFontsDataByPos(label.Get(), FontSettingPos::MainOpitionText);
}

// --- Taking it

bool OviBranchOptionWidget::IsWaived() const { return videoPlayOver || ZelGameJLogic::isFreeByActivity; }

void OviBranchOptionWidget::OnClicked() {
    // The lock holds back taps alone: a direct call of ExecClicked passes it, even before the
    // option is in view.
    if (!touchLock) ExecClicked();
}

void OviBranchOptionWidget::ExecClicked() {
    if (closed || isWaittingCallBack) return;
    if (payDiamond < 1) return Take();
    // Neither case needs an answer: CheckBuyStateSuccess takes a waived option and reports the
    // lack of diamonds for the other.
    if (IsWaived() || !PlayerLogic::instance->DiamondEnough(payDiamond)) return CheckBuyStateSuccess();
    // The answer names no option, so only one of a list may wait for it.
    if (const auto* list = Owner().GetInParents<SelectBranchMono>(); list && list->AwaitsAnswer()) return;
    if (!Owner().ActiveSelf()) ShowPlayAnimation();  // the countdown was shorter than its way onto the stage
    // Set before the request, so that an answer arriving within the call is not turned away.
    isWaittingCallBack = true;
    GameLogic::CheckPayOpitionState(currentKey, "p", payDiamond, {this, &OviBranchOptionWidget::CheckUserPayStateOver});
}

// Reached both by the request's own callback and by the CheckUserPayState event. The first to come
// clears the flag, so a second answer does nothing. An answer that is false or empty leaves the
// option open to another tap.
void OviBranchOptionWidget::CheckUserPayStateOver(int, const EventArgs& args) {
    const bool waited = std::exchange(isWaittingCallBack, false);
    if (waited && ActiveAndEnabled() && !args.empty() && args[0].Get<bool>()) CheckBuyStateSuccess();
}

void OviBranchOptionWidget::CheckBuyStateSuccess() {
    if (closed) return;
    // Asked again, as the balance may have changed while the answer was awaited.
    if (IsWaived() || PlayerLogic::instance->DiamondEnough(payDiamond)) return Take();
    TellDiamondsLack("Message_Shop");
}

void OviBranchOptionWidget::Take() {
    for (const auto& effect : {textDiamondEffect, textFreeEffect})
        effect->Transform().SetLocalScale({Transform().Width() / defaultWidth, 1, 1});
    if (isPayDiamond) ZelGameAudioLogic::PlaySelectAudio();
    ClickInvokeIndex();
}

void OviBranchOptionWidget::ClickInvokeIndex() {
    // Without a connection it stops before Close, so the option can still be taken later.
    if (closed || !MainLogic::ForceCheckNet(true, true)) return;
    if (!videoPlayOver && payDiamond > 0) TellDiamondsSpent(payDiamond, message);
    StatisticsSDK::Instance->ChoiceBookOption(GameLogic::currentBookId,
                                              GameLogic::currentChapter().GetChapterCombineId(), GameLogic::currentKey,
                                              payDiamond, message, videoPlayOver);
    // Has to come before the After below, as its StopAll would drop the hand-over. It also bars a
    // second pick while the effect plays.
    Close();
    clickAtOnce(index);
    const auto handOver = [this] {
        // Set before click runs, so that whoever handles the pick can read it.
        if (videoPlayOver) ZelGameJLogic::isNextByVideo = true;
        if (!m_IsImage) Owner().SetActive(false);
        click(index);
    };
    if (m_IsImage) return handOver();
    if (!Owner().ActiveSelf()) ShowPlayAnimation();
    textDiamondEffect->SetActive(true);
    textFreeEffect->SetActive(true);
    After(OviAnimationSettings::instance().branchOptionHideDelay + kHideAfterPickSeconds, handOver);
}

void OviBranchOptionWidget::Close() {
    touchLock = true;
    isWaittingCallBack = false;
    // Stops the timers on the first call alone. InvokeHideNormalPlayAnimation also closes the
    // option already picked, and a second StopAll would take its pending hand-over away.
    if (!std::exchange(closed, true)) StopAll();
}

// --- A video in place of the price

OviBranchOptionWidget::VideoParts OviBranchOptionWidget::Video() const {
    if (m_IsImage) return {imageVideoBtn, imageVideoTimeDownText, imageVideoCountText};
    return {textVideoBtn, textVideoTimeDownText, textVideoCountText};
}

void OviBranchOptionWidget::SetVideoState(bool show) {
    beginDownVideoTime = videoPlayOver = false;
    videoTimer = 0;
    showVideo = show && OptionADLogic::instance->CheckHaveVideoTime();
    if (const auto button = Video().button) button->Owner().SetActive(showVideo && videoDebug);
    if (showVideo) SetVideoTime();
}

void OviBranchOptionWidget::SetVideoTime() {
    const VideoParts video = Video();
    if (!video.button) return;
    const OptionADLogic& videos = *OptionADLogic::instance;
    const int wait = videos.currentWaitTime;
    beginDownVideoTime = videos.isWaitAD && wait > 0;
    std::string time = "<color=#FFF4C0>Free</color>";
    if (beginDownVideoTime) {
        // 754 s gives 12:34, minutes and seconds; 5400 s are 90 minutes and give 01:30, hours and
        // minutes.
        const int small = wait < 3600 ? wait : wait / 60;  // seconds, or from an hour on minutes
        time += fmt::format("\n{:02}:{:02}", small / 60, small % 60);
    } else {
        videoTimer = 0;
    }
    const bool counted = !beginDownVideoTime && videos.viewTimes != -1;
    video.time->SetText(time);
    video.count->SetText(counted ? std::to_string(videos.viewTimes) : "");
    video.count->Owner().Parent()->SetActive(counted);
    if (auto* plate = video.button->Get<engine::Image>())
        plate->SetSprite(beginDownVideoTime ? waitADSprite : adSprite);
}

void OviBranchOptionWidget::OnFrame(float dt) {
    if (!beginDownVideoTime || (videoTimer += dt) < 1) return;
    // Keeping the rest, 0.02 of 1.02 s, stops the display from drifting. The wait itself is read
    // anew from OptionADLogic, not counted here.
    videoTimer -= 1;
    SetVideoTime();
}

void OviBranchOptionWidget::OnClickVideoPlay() {
    if (touchLock || !OptionADLogic::instance->CheckCouldShowAD()) return;
    // By the time that the video is over, the button may show another option.
    const auto end = [this, key = currentKey] {
        if (key == currentKey) VideoPlayOver();
    };
    const core::Delegate<void()> watched{this, end};
    UI::UIManager::instance->OpenPanel_MessageBox(
        "Message_PlayVideoOption", "", [watched] { Adsdk::instance->ShowVideo(watched, AdPositon::Option); }, {}, 1);
}

void OviBranchOptionWidget::VideoPlayOver() {
    if (closed || !Owner().Active() || !MainLogic::ForceCheckNet(true, true)) return;
    // Resets videoPlayOver, so the next line must stay behind it. With the flag set, OnClicked
    // leads to Take without asking about diamonds.
    SetVideoState(showVideo);
    videoPlayOver = true;
    OnClicked();
}

// --- Coming and going

void OviBranchOptionWidget::PlayAnimation(const std::string& name) {
    if (animator) animator->Play(name);
}

void OviBranchOptionWidget::ShowPlayAnimation() {
    if (Owner().ActiveSelf()) return;
    Owner().SetActive(true);
    PlayAnimation("Show");
}

// An option closed during its entrance stays locked.
void OviBranchOptionWidget::ShowPlayComplate() { touchLock = closed; }

void OviBranchOptionWidget::InvokeHideNormalPlayAnimation(int num, int currentChoice) {
    const OviAnimationSettings& times = OviAnimationSettings::instance();
    Close();
    m_playNormalHide = true;
    // Later positions leave earlier: with a hide delay of 0.5 s and a space of 0.1 s, position 2
    // starts at 0.3 s and position 0 at 0.5 s.
    const float delay = times.branchOptionHideDelay - times.branchOptionHideSpace * static_cast<float>(num);
    const bool picked = num == currentChoice;
    // The picked one stays to the end, so that it is seen which it was.
    After(picked ? times.branchOptionHideDelay : delay, [this] { PlayAnimation("Hide_Nomal"); });
    // A picked text option is switched off by the hand-over of ClickInvokeIndex instead.
    if (picked) return;
    engine::ValueTo(Owner(), 1, kPassedOver, kHideSeconds,
                    [this](float alpha) { engine::SetAlphaOf(m_TextNode->Owner(), alpha); });
    After(delay + kHideAfterPickSeconds, [this] { Owner().SetActive(false); });
}

void OviBranchOptionWidget::InvokeHidePlayAnimation() {
    Close();
    StopAll();  // a pick that a jump has overtaken
    // Already on its way out by the other exit, whose timers StopAll has just dropped; without
    // this it would stay in view.
    if (m_playNormalHide) return Owner().SetActive(false);
    // Options leave in the order they came, 0.08 s apart, and are switched off when the 0.1 s clip
    // is over.
    After(m_Speed, [this] { PlayAnimation("Hide"); });
    After(m_Speed + kHideSeconds, [this] { Owner().SetActive(false); });
}

CLASS_MEMBERS(OviBranchOptionWidget, HotFix::ScriptComponentBase, animator, selectColor, defaultWidth, videoDebug,
              waitADSprite, adSprite, beginDownVideoTime, videoTimer, m_playNormalHide, clickAtOnce, click, index,
              currentKey, message, m_IsImage, isPayDiamond, payDiamond, m_Speed, touchLock, isWaittingCallBack,
              showVideo, videoPlayOver, Init, SetOptionsWidget, ChangeFrameColor, ChangeFont, OnClicked, ExecClicked,
              CheckUserPayStateOver, CheckBuyStateSuccess, ClickInvokeIndex, SetVideoState, SetVideoTime,
              OnClickVideoPlay, VideoPlayOver, ShowPlayAnimation, ShowPlayComplate, InvokeHideNormalPlayAnimation,
              InvokeHidePlayAnimation, PlayAnimation)
