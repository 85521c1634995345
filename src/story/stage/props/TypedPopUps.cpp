/*
 * Types a story's text into a pop-up and lets the reader close it only after the typing. SetType
 * turns the story's texts into size, line height and pace for both kinds. The black screen counts
 * taps and times; the warning first picks one of two styles, and everything after that works on
 * the chosen one. Both end in Finish, which calls their Hide.
 */
#include "story/stage/props/TypedPopUps.h"

#include "core/Numbers.h"
#include "engine/anim/Tween.h"
#include "engine/ui/LayoutGroup.h"
#include "story/player/scene/ZelGameAudioLogic.h"
#include "story/player/ui/ZelGameUILogic.h"
#include "story/stage/OviAnimationSettings.h"
#include "story/stage/fitting/TextFit.h"

void TypedPopUp::SetType(OviTypewriterWidget& typewriter, const std::string& fontSize, float lineFactor,
                         const std::string& interval, float usualInterval) {
    // "72" gives 72, while an empty text, "abc", "-5" or an infinite value gives the usual number.
    const auto number = [](const std::string& text, float usual) {
        const auto value = static_cast<float>(core::TryParseDouble(text).value_or(0));
        return value > 0 && std::isfinite(value) ? value : usual;
    };
    engine::Label& label = typewriter.Text();
    label.SetFontSize(number(fontSize, 48));
    // The size must be set first: 48 * 1.35 = 64.8 becomes a line height of 65.
    label.SetLineHeight(std::round(label.FontSize() * lineFactor));
    typewriter.typeWriterCharInterval = number(interval, usualInterval);
}

// --- Words on black

void BlackTypeWriteMono::TypeText(const std::string& text, const std::string& fontSize, const std::string& interval,
                                  const std::string&, Callback completion) {
    constexpr float kLeastToRead = 0.8f, kUntilHint = 5;
    m_Action = std::move(completion);
    m_IsDurtion = false;
    SetType(*typeText, fontSize, 1.35f, interval, 0.1f);
    typeText->writeOneAction = &ZelGameAudioLogic::PlayTypeWriterSound;
    typeText->complete = Callback(this, [this] {
        // Both times count from the end of the typing: closing is allowed after 0.8 seconds, the
        // hint comes after 5.
        After(kLeastToRead, [this] { m_IsDurtion = true; });
        After(kUntilHint, [this] { AfterExec(); });
    });
    typeText->PlayText(text);
}

void BlackTypeWriteMono::OnClick() {
    // A tap during the typing only completes the text. One within the 0.8 seconds after it does
    // nothing.
    if (typeText->playing) return typeText->CompleteCurrentText();
    if (m_IsDurtion) Finish();
}

void BlackTypeWriteMono::AfterExec() {
    ZelGameUILogic::RestartTipTiming();  // the hint only shows while its time is counted
    ZelGameUILogic::ForceShowOnClickUI();
}

void BlackTypeWriteMono::Hide() {
    // A timer left over from this text could otherwise allow closing the next one too early, or
    // show the hint for it.
    StopAll();
    TypedPopUp::Hide();
}

// --- The warning

void WarningTextMono::Show() {
    // Open moves the pop-up to the top of its layer, so the index can only be set afterwards.
    TypedPopUp::Show();
    Owner().SetSiblingIndex(0);  // under the reading bar
    EventManager::SendEvent(EEvent::CTRL_Show_FrameFront_Top, {true});
}

void WarningTextMono::WarningText(const std::string& text, const std::string& showButton, const std::string& fontSize,
                                  const std::string& interval, Callback completion) {
    m_Action = std::move(completion);
    isShowOK = showButton == "show";
    okStyle->SetActive(isShowOK);
    anyStyle->SetActive(!isShowOK);
    // From here on typeText and typeImageBG point into the chosen style; the size and the frame
    // below rely on it.
    typeText = isShowOK ? okTypeText : anyTypeText;
    typeImageBG = isShowOK ? okImageBg : anyImageBG;
    SetType(*typeText, fontSize, isShowOK ? 1.35f : 1.2f, interval,
            OviAnimationSettings::instance().ctypewriterCharInterval());

    // What shows the way on, button or hint, stays invisible until the text is complete. The
    // callback keeps its own reference to it.
    const engine::Ref<engine::SceneObject> wayOn = isShowOK ? &okBtn->Owner() : anyHint.Get();
    engine::StopTweens(*wayOn);
    engine::SetAlphaOf(*wayOn, 0);
    typeText->complete = Callback(this, [wayOn] { engine::FadeTo(*wayOn, 1, 0.2f); });
    // The plate gets its final size before the first character, so it does not grow during the
    // typing.
    ForceUpdateFrameSize(text);
    typeText->PlayText(text);
}

void WarningTextMono::ForceUpdateFrameSize(const std::string& text) {
    if (!typeText || !typeImageBG) return;
    typeText->Prepare(text);
    TextFit* const fit = TextFit::Of(typeText->Text());
    if (fit) fit->Fit();
    const float textHeight = fit ? fit->Transform().Height() : typeText->Text().PreferredHeight();
    // Low texts get more room: a height of 50 gives 150, one of 80 gives 140, and a button adds 50
    // to either.
    const float height = textHeight + (textHeight < 60 ? 100.f : 60.f) + (isShowOK ? 50.f : 0.f);
    engine::RectTransform &plate = typeImageBG->Transform(), &button = okBtn->Transform();
    plate.SetSize(engine::Axis::Vertical, height);
    engine::LayoutGroup::MarkDirty(plate.Owner());
    // The button follows the lower edge: with the plate at 0 and a height of 200 it goes to -300.
    if (isShowOK) button.SetAnchoredPosition({button.AnchoredPosition().x, plate.AnchoredPosition().y - height - 100});
}

void WarningTextMono::OKOnClick() {
    if (typeText && !typeText->playing) Finish();
}

void WarningTextMono::Hide() {
    TypedPopUp::Hide();
    // Counterpart of the event sent in Show.
    EventManager::SendEvent(EEvent::CTRL_Hide_FrameFront_Top);
}

CLASS_MEMBERS(TypedPopUp, StoryPopUp, Show, NAMED(Hide, &TypedPopUp::HideFromScript))
CLASS_MEMBERS(BlackTypeWriteMono, TypedPopUp, m_IsDurtion, TypeText, OnClick, AfterExec)
CLASS_MEMBERS(WarningTextMono, TypedPopUp, isShowOK, typeText, typeImageBG, WarningText, ForceUpdateFrameSize,
              OKOnClick)
