/*
 * Edits a line or a block of text and shows it on a label. The value is UTF-8, and caret and
 * anchor are byte offsets into it; the part between them is selected. The label may show something
 * else, with dots for a hidden value and unfinished text at the caret, so ToShown and FromShown
 * translate between the two. Edits go through Replace, which filters and limits them, then
 * ShowText fills the label and ShowCaret scrolls it. Focus selects the field with the engine's
 * pointers, and Deselected finishes the editing.
 */
#include "engine/ui/InputField.h"

#include <algorithm>
#include <cmath>

#include "core/Utf.h"
#include "engine/Engine.h"
#include "engine/platform/Window.h"
#include "engine/text/Characters.h"
#include "engine/ui/Canvas.h"

namespace engine {

CLASS_MEMBERS(InputField, Selectable, text, hint, counter, limit, kind, multiline, markColor, focusSprite, errorSprite,
              onChange, onSubmit, onEndEdit, onFocus, ShowError, Focus, StopEditing, SetValueSilently,
              ACCESSOR(value, Value, SetValue))

namespace {
constexpr std::string_view kDot = "•";
constexpr double kBlinkSeconds = 0.5, kDoubleClickSeconds = 0.35;

// The starts include the end of the text, so there is one more of them than characters.
int CountCharacters(std::string_view utf8) { return static_cast<int>(CharacterStarts(utf8).size()) - 1; }

// At most so many whole characters from the beginning.
std::string_view FirstCharacters(std::string_view utf8, int count) {
    const std::vector<std::uint32_t> starts = CharacterStarts(utf8);
    // A negative count gives an empty text, one that is too large the whole.
    return utf8.substr(0, starts[std::min<std::size_t>(std::max(0, count), starts.size() - 1)]);
}

// Whether a field of this kind takes a character between two texts.
bool Fits(InputKind kind, char32_t c, std::string_view before, std::string_view after) {
    const bool digit = c >= '0' && c <= '9';
    const auto first = [&](char mark) { return before.find(mark) == before.npos && after.find(mark) == after.npos; };
    switch (kind) {
        case InputKind::Integer:
        case InputKind::Decimal:
            // Nothing may stand before a minus sign.
            if (after.starts_with('-')) return false;
            // The text before includes what was already taken from the same paste, so "1.2.3"
            // becomes "1.23" in a Decimal field and "123" in an Integer one.
            return digit || (c == '-' && before.empty()) || (c == '.' && kind == InputKind::Decimal && first('.'));
        case InputKind::Pin:
            return digit;
        case InputKind::Alphanumeric:
            return digit || (c < 127 && core::IsLetter(c));
        case InputKind::Name:  // beyond ASCII also the marks that join letters
            return core::IsLetter(c) || c == ' ' || c == '\'' || c == '-' || (c > 127 && !core::IsDecimalDigit(c));
        case InputKind::Email:
            if (c == '@') return first('@');
            return c > ' ' && c < 127 && std::string_view("\"(),:;<>[\\]").find(static_cast<char>(c)) == before.npos;
        default:
            return true;
    }
}
}  // namespace

// Caret, selection and the line under unfinished text, drawn over the label.
class FieldMarks : public Graphic {
    CLASS_TYPE(FieldMarks)

public:
    Ref<InputField> field;

    void Paint(Painter& painter) override {
        if (!field || !field->focused || !field->text) return;
        const InputField& of = *field;
        const std::size_t first = std::min(of.caret, of.anchor), last = std::max(of.caret, of.anchor);
        const std::size_t at = of.ToShown(of.caret);
        if (first != last) PaintRange(painter, of.ToShown(first), of.ToShown(last), 1, of.markColor.WithAlpha(0.25f));
        // ToShown puts the caret behind the unfinished text, so that text begins its own length
        // earlier. With "ab", the caret at 1 and "xy" unfinished, the line runs from 1 to 3.
        if (!of.composing.empty()) PaintRange(painter, at - of.composing.size(), at, 0.06f, of.markColor);
        if (!of.caretSeen) return;
        const Rect line = LineAt(at);
        painter.Fill({line.x - 1.5f, line.y, 3, line.height}, of.markColor);
    }

private:
    // The caret's place before a byte of the shown text, without width.
    Rect LineAt(std::size_t byte) const {
        const Label& label = *field->text;
        const Vec2 at = label.Lines().CaretAt(static_cast<std::uint32_t>(byte)), origin = label.LinesOrigin();
        const float height = label.Lines().CaretHeight();
        // The layout counts down from its origin and the label counts up, hence the minus signs; y
        // is the foot of the line.
        return {origin.x + at.x, origin.y - at.y - height, 0, height};
    }

    // `part` of the height of each line, from its foot.
    void PaintRange(Painter& painter, std::size_t from, std::size_t to, float part, const Color& color) const {
        const Rect begin = LineAt(from), end = LineAt(to), all = field->text->Transform().LocalRect();
        auto fill = [&](float left, float right, const Rect& line) {
            painter.Fill({left, line.y, right - left, line.height * part}, color);
        };
        // Both ends are on one line when their heights differ by less than a unit.
        if (std::abs(begin.y - end.y) < 1) return fill(std::min(begin.x, end.x), std::max(begin.x, end.x), begin);
        fill(begin.x, all.Right(), begin);
        // Fills the whole lines between the first and the last. With lines of 20 from 60 down to 0
        // it paints 40 and 20; the half line of slack keeps rounding from adding the last line
        // here as well.
        for (float y = begin.y - begin.height; y > end.y + end.height / 2; y -= begin.height) {
            fill(all.x, all.Right(), {0, y, 0, begin.height});
        }
        fill(all.x, end.x, end);
    }
};
CLASS_MEMBERS(FieldMarks, Graphic)

void InputField::OnCreate() {
    if (!text) text = SceneObject::Create("text", &Owner()).Add<Label>();
    SceneObject& label = text->Owner();
    // A label that already lies in a window has another parent, so it is not wrapped a second
    // time.
    if (label.Parent() == &Owner() && label.ActiveSelf()) {
        // A window in the label's place, behind which a text that is longer than the field moves.
        SceneObject& window = SceneObject::Create(label.name + "_window", &Owner());
        // The window takes over the label's place among its siblings and then its layout, before
        // the label moves in and is stretched to fill it. Later the label's anchored position is
        // free to serve as the scroll offset.
        window.SetSiblingIndex(label.SiblingIndex());
        RectTransform &place = window.Transform(), &inner = label.Transform();
        place.SetAnchors(inner.AnchorMin(), inner.AnchorMax());
        place.SetPivot(inner.Pivot());
        place.SetSizeDelta(inner.SizeDelta());
        place.SetAnchoredPosition(inner.AnchoredPosition());
        window.Add<ClipMask>();
        label.SetParent(&window);
        inner.SetAnchors({0, 0}, {1, 1});
        inner.SetSizeDelta({0, 0});
        inner.SetAnchoredPosition({0, 0});
    }
    // Marks that are already there are used again, and are tied to this field below.
    SceneObject* const copied = label.Child("marks");
    SceneObject& over = copied ? *copied : SceneObject::Create("marks", &label);
    over.Transform().SetAnchors({0, 0}, {1, 1});
    over.Transform().SetSizeDelta({0, 0});
    FieldMarks& made = over.GetOrAdd<FieldMarks>();
    over.Transform().SetPivot(label.Transform().Pivot());  // it draws in the label's units
    made.field = this;
    marks = made;

    text->SetWrap(multiline);
    Selectable::OnCreate();
    // Passes the initial value through the filter and the limit and shows it, without telling
    // onChange.
    SetValueSilently(value);
}

void InputField::OnDisable() {
    StopEditing();
    Selectable::OnDisable();
}

void InputField::ShowState() {
    // Deselected calls ShowState again, but clears focused first, so StopEditing does nothing the
    // second time. After this an error goes before focus, and a field that is not available shows
    // neither.
    if (!interactable) StopEditing();
    if (interactable && error) return Show(errorSprite, {});
    if (interactable && focused) return Show(focusSprite, {});
    Selectable::ShowState();
}

void InputField::ShowError(bool on) {
    error = on;
    ShowState();
}

// --- Focus

void InputField::Focus() {
    // A second call while focused must not start another Blink or send onFocus again.
    if (focused || !interactable || !ActiveAndEnabled()) return;
    Engine::Get().pointers->Select(this);
    focused = true;
    // The caret starts at the end; a click moves it to the pressed place afterwards.
    caret = anchor = value.size();
    ShowState();
    ShowText();
    // Blink runs while focused is true, so that must be set before.
    Run(Blink());
    onFocus.Emit(true);
}

void InputField::StopEditing() {
    if (focused) Engine::Get().pointers->Select(nullptr);
}

void InputField::Deselected() {
    if (!focused) return;
    // The copy is needed: Typed takes a reference and clears composing first, which would empty
    // its own argument. It also comes before onEndEdit, so that the final value has this text.
    if (!composing.empty()) Typed(std::string(composing));  // nothing written is lost
    focused = false;
    anchor = caret;
    ShowState();
    ShowText();
    onFocus.Emit(false);
    onEndEdit.Emit(std::string(value));
}

Routine InputField::Blink() {
    while (focused) {
        const double shownFor = Engine::Get().time.app - caretSince;
        // Half a second seen, half a second not: 0.7 seconds after the last move the caret is
        // hidden, after 1.2 it is back. The picture is marked as changed only when this switches,
        // not in each frame.
        const bool seen = std::fmod(shownFor, 2 * kBlinkSeconds) < kBlinkSeconds;
        if (seen != caretSeen) {
            caretSeen = seen;
            if (marks) marks->Owner().PictureChanged();
        }
        co_await NextFrame{};
    }
}

// --- The value

std::string InputField::Accepted(std::string_view typed, std::string_view before, std::string_view after) const {
    // Begins with the text before, so that the rules for signs and points see what has been taken
    // so far; that beginning is cut off again at the end.
    std::string text(before);
    for (std::size_t i = 0; i < typed.size();) {
        const char32_t each = core::NextCharacter(typed, i);
        const bool control = each < 32 || each == 127;
        // Of the control characters a line break alone is taken, and only in a multiline field:
        // "a\r\nb" becomes "a\nb" there and "ab" elsewhere.
        if (control ? each == '\n' && multiline : Fits(kind, each, text, after)) core::AppendUtf8(text, each);
    }
    return text.substr(before.size());
}

// Puts the accepted part of the typed text in place of the bytes from one offset to the other, and
// tells whether the value changed. The offsets must be in order and lie on character starts.
bool InputField::Replace(std::size_t from, std::size_t to, std::string_view typed) {
    const std::string before = value.substr(0, from), after = value.substr(to), with = Accepted(typed, before, after);
    std::string_view taken = with;
    if (limit > 0) {
        // An accent that joins the character before it needs no room, so the whole is counted.
        int room = limit - CountCharacters(before + after) + 1;
        taken = FirstCharacters(with, room);
        // With a limit of 5, three characters kept and "xyz" typed, room is 3; the result would
        // have 6, so room falls to 2 and "xy" is taken. When the kept text is already too long
        // nothing is taken, but erasing still works.
        while (!taken.empty() && CountCharacters(before + std::string(taken) + after) > limit) {
            taken = FirstCharacters(with, --room);
        }
    }
    std::string changed = before + std::string(taken) + after;
    // The caret moves even when the value stays the same, as when a selected letter is typed
    // again.
    caret = anchor = from + taken.size();
    if (changed == value) return false;
    value = std::move(changed);
    return true;
}

void InputField::SetValueSilently(std::string wanted) {
    composing.clear();
    Replace(0, value.size(), wanted);
    ShowText();
}

void InputField::SetValue(std::string wanted) {
    const std::string before = value;
    SetValueSilently(std::move(wanted));
    // Compared after filtering, so "12x" given to an Integer field that holds 12 tells nobody.
    if (value != before) onChange.Emit(std::string(value));
}

void InputField::Insert(std::string_view typed) {
    // An empty text just removes the selection. The label is brought up to date before onChange,
    // so a listener finds the new value shown.
    const bool changed = Replace(std::min(caret, anchor), std::max(caret, anchor), typed);
    ShowText();
    if (changed) onChange.Emit(std::string(value));
}

void InputField::Erase(bool forwards) {
    // Without a selection the neighbouring character becomes one. At either end of the text the
    // neighbour is the caret itself, and nothing happens.
    if (caret == anchor) anchor = Neighbour(caret, forwards);
    if (caret != anchor) Insert({});
}

// --- Typing

void InputField::Typed(const std::string& utf8) {
    composing.clear();
    Insert(utf8);
}

void InputField::Composed(const std::string& utf8) {
    // Unfinished text replaces the selection as soon as it begins; an empty one leaves the
    // selection alone.
    if (caret != anchor && !utf8.empty()) Insert({});
    // It stays outside the value, and is filtered here without its surroundings. Typed checks it
    // again in its place, and applies the limit.
    composing = Accepted(utf8);
    ShowText();
}

void InputField::KeyPressed(int key) {
    const bool selecting = key & Keys::Shift;
    switch (key & ~Keys::Shift) {
        case Keys::Backspace:
            return Erase(false);
        case Keys::Delete:
            return Erase(true);
        case Keys::Left:
            // With a selection, an arrow without Shift goes to that side of it and no further:
            // from 2 to 5, Left gives 2 and Right gives 5.
            if (caret != anchor && !selecting) return MoveCaret(std::min(caret, anchor), false);
            return MoveCaret(Neighbour(caret, false), selecting);
        case Keys::Right:
            if (caret != anchor && !selecting) return MoveCaret(std::max(caret, anchor), false);
            return MoveCaret(Neighbour(caret, true), selecting);
        case Keys::Up:
            return MoveCaret(Beside(caret, -1), selecting);
        case Keys::Down:
            return MoveCaret(Beside(caret, 1), selecting);
        case Keys::Home: {
            // The search starts one byte back, because a line break at the caret ends the present
            // line. In "ab\ncd" the caret at 2 goes to 0, and at 4 to 3. At 0 the subtraction
            // would wrap around.
            const std::size_t end = caret == 0 ? std::string::npos : value.rfind('\n', caret - 1);
            return MoveCaret(end == std::string::npos ? 0 : end + 1, selecting);
        }
        case Keys::End:
            // Without a further line break find gives npos, and the minimum turns it into the end
            // of the text.
            return MoveCaret(std::min(value.find('\n', caret), value.size()), selecting);
        case Keys::SelectAll:
            return SelectRange(0, value.size());
        case Keys::Copy:
        case Keys::Cut:
            // A hidden value does not reach the clipboard, and Cut leaves it as it is.
            if (Hidden() || caret == anchor) return;
            Device::SetClipboard(SelectedText());
            if (key == Keys::Cut) Insert({});
            return;
        case Keys::Paste:
            return Insert(Device::Clipboard());
        case Keys::Enter:
            if (multiline) return Insert("\n");
            // Focus is given up before onSubmit, so a listener can focus another field without
            // losing it again here.
            StopEditing();
            return onSubmit.Emit(std::string(value));
        case Keys::Back:
            return StopEditing();
        default:
            return;
    }
}

// --- The caret

std::size_t InputField::Neighbour(std::size_t at, bool forwards) const {
    const std::vector<std::uint32_t> starts = CharacterStarts(value);
    if (forwards) {
        // In "aéb" the starts are 0, 1, 3 and 4: forwards from 1 leads to 3, backwards from 3 to
        // 1, so a character of several bytes is not split.
        const auto next = std::upper_bound(starts.begin(), starts.end(), at);
        return next == starts.end() ? value.size() : *next;
    }
    const auto here = std::lower_bound(starts.begin(), starts.end(), at);
    return here == starts.begin() ? 0 : *(here - 1);
}

std::size_t InputField::Beside(std::size_t at, int lines) const {
    if (!text) return at;
    const TextLayout& layout = text->Lines();
    const Vec2 place = layout.CaretAt(static_cast<std::uint32_t>(ToShown(at)));
    // Aims at the middle of the other line. With lines of 20 and the caret's line at 20, up gives
    // 10 and down 50. Above the first line the caret goes to the beginning, below the last to the
    // end.
    const float y = place.y + layout.CaretHeight() * (0.5f + static_cast<float>(lines));
    if (y < 0) return 0;
    if (y > layout.Size().y) return value.size();
    return FromShown(layout.ByteAt({place.x, y}));
}

// While selecting the anchor stays; otherwise it comes along and the selection is gone.
void InputField::MoveCaret(std::size_t to, bool selecting) { SelectRange(selecting ? anchor : to, to); }

void InputField::SelectRange(std::size_t from, std::size_t to) {
    anchor = std::min(from, value.size());
    caret = std::min(to, value.size());
    ShowCaret();
}

std::string InputField::SelectedText() const {
    return value.substr(std::min(caret, anchor), std::max(caret, anchor) - std::min(caret, anchor));
}

void InputField::SelectWord() {
    // The offset is taken by value because NextCharacter moves on the index it is given. In "one
    // two" with the caret at 5 the search stops at 4 and 7 and selects "two".
    auto isBreak = [&](std::size_t at) { return core::IsWhiteSpace(core::NextCharacter(value, at)); };
    std::size_t from = caret, to = caret;
    while (from > 0 && !isBreak(Neighbour(from, false))) from = Neighbour(from, false);
    while (to < value.size() && !isBreak(to)) to = Neighbour(to, true);
    SelectRange(from, to);
}

void InputField::PointerClick(Pointer& pointer) {
    if (!interactable) return;
    // Read before Focus sets the flag, so the click that gives the focus does not count as the
    // second of two.
    const bool again = focused && pointer.pressTime - lastClick < kDoubleClickSeconds;
    lastClick = pointer.pressTime;
    Focus();
    if (!text || value.empty()) return;
    if (again) return SelectWord();
    const Vec2 at = text->Transform().ToLocal(pointer.position), origin = text->LinesOrigin();
    // Turns the label's upward units into the layout's downward ones, the reverse of LineAt.
    MoveCaret(FromShown(text->Lines().ByteAt({at.x - origin.x, origin.y - at.y})), false);
}

// --- What is shown

std::string InputField::Shown() const {
    std::string shown = value;
    if (Hidden()) {
        shown.clear();
        for (int i = CountCharacters(value); i > 0; --i) shown += kDot;
    }
    // ToShown counts the unfinished text in at the caret, so its length is taken off to find where
    // it goes: "abcd" with the caret at 2 and "xy" becomes "abxycd".
    const std::size_t at = ToShown(caret) - composing.size();
    return shown.insert(std::min(at, shown.size()), composing);
}

std::size_t InputField::ToShown(std::size_t byte) const {
    // A dot takes three bytes, so in a hidden "1234" offset 2 is shown at 6.
    const std::size_t place = Hidden() ? CountCharacters(value.substr(0, byte)) * kDot.size() : byte;
    return byte >= caret ? place + composing.size() : place;
}

std::size_t InputField::FromShown(std::size_t byte) const {
    const std::size_t begin = ToShown(caret) - composing.size();
    // A place inside the unfinished text counts as the caret: in "abxycd" 3 becomes 2, while 5
    // behind it becomes 3. The inner minimum keeps the unsigned subtraction from going below 0.
    if (byte > begin) byte = std::max(begin, byte - std::min(byte, composing.size()));
    if (!Hidden()) return std::min(byte, value.size());
    return FirstCharacters(value, static_cast<int>(byte / kDot.size())).size();
}

void InputField::ShowText() {
    if (!text) return;
    std::string shown = Shown();
    // Unfinished text hides the hint too, though the value is still empty.
    if (hint) hint->Owner().SetActive(shown.empty());
    if (counter)
        counter->SetLiteral(limit > 0 ? std::to_string(CountCharacters(value)) + "/" + std::to_string(limit)
                                      : std::string());
    // The label must have its new text before ShowCaret measures the caret in its lines.
    text->SetLiteral(std::move(shown));
    ShowCaret();
}

// Moves a text that is longer than its window so far that the caret is seen.
void InputField::ShowCaret() {
    if (!text || !marks) return;
    // Starts the blinking anew, so the caret is seen at once after each move.
    caretSince = Engine::Get().time.app;
    caretSeen = focused;
    marks->Owner().PictureChanged();

    RectTransform& place = text->Transform();
    const Rect area = place.LocalRect();
    const TextLayout& lines = text->Lines();
    const Vec2 at = lines.CaretAt(static_cast<std::uint32_t>(ToShown(caret))), origin = text->LinesOrigin();
    auto along = [](float shift, float low, float high, float areaLow, float areaHigh, bool fits) {
        if (fits) return 0.f;
        // Shifts no more than needed. In a window from 0 to 100 a caret from 148 to 152 gives -52;
        // going back to 100 leaves it there, and going to 30 gives -28. The maximum keeps the
        // range valid when the caret is taller than the window, and a text that fits goes back to
        // 0.
        return std::clamp(shift, areaLow - low, std::max(areaLow - low, areaHigh - high));
    };
    const float x = origin.x + at.x, top = origin.y - at.y, foot = top - lines.CaretHeight();
    const Vec2 shift = place.AnchoredPosition();
    place.SetAnchoredPosition({along(shift.x, x - 2, x + 2, area.x, area.Right(), lines.Size().x <= area.width),
                               along(shift.y, foot, top, area.y, area.Top(), lines.Size().y <= area.height)});
}

}  // namespace engine
