/*
 * Works out how high a frame is and where its top lies, from its text and the choices below it. A
 * new text or a list of choices leads to Arrange, which fits the text into the room left, sizes
 * both windows and lets Rise move the frame. The style from before shrinking is kept in unshrunk,
 * so each fitting starts from the full size.
 */
#include "story/stage/frames/StoryFrame.h"

#include "app/helpers/Util.h"
#include "engine/Engine.h"
#include "engine/ui/Image.h"
#include "story/stage/StageBase.h"
#include "story/stage/fitting/ShrinkText.h"

namespace {

// Over the foot of the stage.
constexpr float kLineFoot = 260;  // the tap hint lies below

constexpr float kLeastChoicesRoom = 496;  // a long question leaves so much to a long list
constexpr float kRiseSeconds = 0.3f;

}  // namespace

void StoryFrame::ForceUpdateFrameSize(const std::string& text) {
    Typewriter().Prepare(text);
    Arrange();
}

void StoryFrame::MakeRoomForChoices(float height) {
    choicesHeight = height;
    // Without them it stays where it is until its next text: it may be about to leave.
    if (height > 0)
        Arrange();
    else
        choiceWindow->Fit(0, 0);
}

void StoryFrame::Arrange() {
    const bool choices = choicesHeight > 0;
    const float gap = choices ? -choiceWindow->Transform().AnchoredPosition().y : 0;
    // The most that text and choices may take together. Without choices and with the default
    // heights it is 1130 - 260 = 870.
    const float room = highestTop - gap - (choices ? lowestChoicesFoot : kLineFoot);
    // A list reserves its own height for itself, but no more than 496; a longer one gets what the
    // text leaves over.
    const float height = HasBox() ? FitText(room - std::min(choicesHeight, kLeastChoicesRoom)) : 0;
    if (auto* const box = Get<engine::Image>()) box->SetEnabled(HasBox());
    Transform().SetSize(engine::Axis::Vertical, height);
    choiceWindow->Fit(choicesHeight, room - height);
    // The top that would put the foot at its usual place, then held between usualTop and
    // highestTop. Without choices, a height of 300 asks for 560 and gets 650, while 500 asks for
    // 760 and gets it.
    const float wanted = height + gap + choicesHeight + (choices ? choicesFoot : kLineFoot);
    top = std::min(std::max(wanted, usualTop), highestTop);
    Rise();
}

// Answers with the frame's height.
float StoryFrame::FitText(float room) {
    engine::Label& label = Typewriter().Text();
    // Undone before the style is saved, or a size already shrunk would be kept as the full one and
    // a short text after a long one would stay small.
    UndoShrinking();
    unshrunk = label.Format().style;
    // The margin is taken off for the largest text first, then added again below for the height
    // that is really shown.
    const float most = room - MarginAround(room);
    ShrinkText(label, most, kSmallestStoryText);
    textWindow->Fit(label.PreferredHeight(), most);
    const float shown = textWindow->Transform().Height();
    return shown + MarginAround(shown);
}

void StoryFrame::UndoShrinking() {
    if (!unshrunk) return;
    Typewriter().Text().SetFontSize(unshrunk->size);
    Typewriter().Text().SetLineHeight(unshrunk->lineHeight);
    unshrunk.reset();
}

void StoryFrame::Rise() {
    const StageBase* const stage = Owner().GetInParents<StageBase>();
    const engine::RectTransform& ground = stage ? stage->Transform() : engine::Engine::Get().scene.Root().Transform();
    // The height counts from the foot of the stage, or from the lower edge of the scene's root
    // without one. It goes through world space into that of the parent, where the frame's position
    // is set.
    const engine::Vec2 world = ground.ToWorld()({0, (stage ? stage->Foot() : ground.LocalRect().y) + top});
    const float from = Transform().LocalPosition().y, to = Owner().Parent()->Transform().ToLocal(world).y;
    const auto moveTo = [this](float y) { Transform().SetLocalPosition({Transform().LocalPosition().x, y}); };
    // An earlier glide would go on moving the frame away from its new place.
    rising.Stop();
    // It glides only under the eyes of the reader.
    if (std::abs(from - to) < 1 || !Owner().Active() || engine::AlphaOf(Owner()) < 1) return moveTo(to);
    rising = engine::ValueTo(Owner(), from, to, kRiseSeconds, moveTo, engine::Ease::Smooth);
}

void StoryFrame::TintCountdown(engine::Color color) {
    if (auto* ring = Common::Util::FindDeepChild<engine::Image>(branch->countEffect.Get(), "CountImage"))
        ring->SetColor(color);
}

void StoryFrame::OnLateFrame(float) { textWindow->Follow(Typewriter().Text()); }

CLASS_MEMBERS(StoryFrame, engine::Component, usualTop, highestTop, choicesFoot, lowestChoicesFoot, ForceUpdateFrameSize,
              PROPERTY(playing))
