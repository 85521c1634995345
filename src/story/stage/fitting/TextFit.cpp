/*
 * Watches a label each late frame and, when its text or style has changed, puts it back to its own
 * size, shrinks it into the room and settles what is still too high. TextFit limits the lines;
 * StoryText gives the whole height to a scrolling window that follows the typing. The style before
 * shrinking is kept in own, the one after it in shown.
 */
#include "story/stage/fitting/TextFit.h"

#include <stdexcept>

#include "engine/ui/LayoutGroup.h"
#include "story/stage/fitting/OverflowView.h"
#include "story/stage/fitting/ShrinkText.h"

namespace {

template <class T>
T& PartOfText(const engine::SceneObject* object) {
    T* const part = object ? object->Get<T>() : nullptr;
    if (!part) throw std::runtime_error("a fitted text lacks its " + std::string(T::StaticType().name));
    return *part;
}

void SetStyleOf(engine::Label& label, const engine::TextStyle& style) {
    engine::TextFormat format = label.Format();
    format.style = style;
    label.SetFormat(format);
}

}  // namespace

TextFit* TextFit::Of(const engine::Label& label) { return label.Owner().GetInParents<TextFit>(); }

engine::Label& TextFit::Text() const { return PartOfText<engine::Label>(&Owner()); }

void TextFit::OnLateFrame(float) {
    if (Text().Text() != fitted || Text().Format().style != shown) Fit();
}

void TextFit::Unshrink() {
    // If the label no longer has the shown style, someone has set another, and Fit must take that
    // as the new own size.
    if (shown != own && Text().Format().style == shown) SetStyleOf(Text(), own);
}

void TextFit::Fit() {
    Unshrink();
    engine::Label& label = Text();
    label.SetMaxLines(0);
    own = label.Format().style;
    ShrinkText(label, Room() + 0.5f, smallest);
    shown = label.Format().style;
    fitted = label.Text();
    Settle(label.PreferredHeight());
}

void TextFit::Settle(float textHeight) {
    // A room of 100 with lines of 40 keeps 2 lines; one line always stays.
    if (textHeight > Room() + 0.5f)
        Text().SetMaxLines(std::max(1, static_cast<int>(Room() / std::max(1.f, shown.lineHeight))));
}

OverflowView& StoryText::Window() const { return PartOfText<OverflowView>(Owner().Child("window")); }

engine::Label& StoryText::Text() const {
    const auto& inside = Window().Owner().Children();
    return PartOfText<engine::Label>(inside.empty() ? nullptr : inside.front().get());
}

void StoryText::Settle(float textHeight) {
    OverflowView& window = Window();
    // With upTo at 0 the window is never lower than the room: a text of 60 in a room of 200 gets
    // 200.
    window.Fit(upTo > 0 ? textHeight : std::max(textHeight, Room()), Room());
    if (upTo <= 0) return;
    Transform().Grow({Transform().Width(), window.Transform().Height()});
    engine::LayoutGroup::MarkDirty(Owner());
}

void StoryText::OnLateFrame(float dt) {
    // Fitting comes first, because it sends the window back to the beginning and restarts the
    // count that Follow goes by.
    TextFit::OnLateFrame(dt);
    Window().Follow(Text());
}

CLASS_MEMBERS(TextFit, engine::Component, smallest, Fit, Unshrink)
CLASS_MEMBERS(StoryText, TextFit, upTo)
