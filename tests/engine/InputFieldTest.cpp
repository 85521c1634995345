/*
 * Drives an input field with raw text, key and compose events and checks its value, caret,
 * selection, shown text and callbacks. The fixture builds the field with its three labels, hangs
 * listeners on it that write to one shared event list, and switches it on last. Send feeds one
 * event and ticks the engine, so that it has been handled before a test looks. Events() hands out
 * what was noted since it was last asked, so each expectation lists just the new entries.
 */
#include "engine/ui/InputField.h"

#include "engine/EngineFixture.h"
#include "engine/text/Font.h"

namespace engine {
namespace {

using testing::ElementsAre;

struct InputFieldTest : EngineTest {
    static void SetUpTestSuite() { Fonts::Load(BINARY_DIR "/assets/fonts"); }
    // The object stays switched off until the last line here, so the field comes to life with its
    // labels and listeners already in place.
    InputFieldTest() {
        field.text = Make("text", &field.Owner(), {}, {360, 50}).Add<Label>();
        field.hint = Make("hint", &field.Owner()).Add<Label>();
        field.counter = Make("counter", &field.Owner()).Add<Label>();
        field.onChange.Add(&field, [](const std::string& value) { events.push_back("change " + value); });
        field.onSubmit.Add(&field, [](const std::string& value) { events.push_back("submit " + value); });
        field.onFocus.Add(&field, [](bool on) { events.push_back(on ? "focus" : "blur"); });
        field.onEndEdit.Add(&field, [](const std::string& value) { events.push_back("end " + value); });
        object.SetActive(true);
    }
    void Type(const std::string& text) { Send({.kind = RawInput::Text, .text = text}); }
    void Press(std::initializer_list<int> keys) {
        for (int key : keys) Send({.kind = RawInput::Key, .key = key});
    }
    void Send(RawInput input) {
        engine.pointers->Feed(std::move(input));
        engine.Tick(0.01f);
    }

    static InputField& AddTo(SceneObject& object) {
        object.SetActive(false);  // until it has its parts, as in a layout
        return object.Add<InputField>();
    }

    // Declared before the field, because members are set up in this order and AddTo needs the
    // object.
    SceneObject& object = Make("field", nullptr, {}, {400, 96});
    InputField& field = AddTo(object);
};

const std::string kFamily = "👨‍👩‍👧";  // one character of three people
const std::string kAccent = "e\u0301";             // e and an accent that joins it

TEST_F(InputFieldTest, TypesWhereItWasTapped) {
    // Without focus the text goes nowhere: the first entry below is the focus, and no change comes
    // before it.
    Type("nobody listens");
    Tap({0, 0});
    Type("Ann");
    EXPECT_THAT(Events(), ElementsAre("focus", "change Ann"));
    EXPECT_FALSE(field.hint->Owner().Active());
    Press({Keys::Enter});
    EXPECT_THAT(Events(), ElementsAre("blur", "end Ann", "submit Ann"));
    Tap({0, 0});
    // Losing the focus ends the edit but submits nothing. Enter above gave the same blur and end,
    // followed by a submit.
    Tap({450, 450});  // beside it
    EXPECT_THAT(Events(), ElementsAre("focus", "blur", "end Ann"));
    Tap({0, 0});
    Press({Keys::Back});
    EXPECT_FALSE(engine.pointers->KeyDown(Keys::Back));  // ended the typing, not the screen
    EXPECT_FALSE(field.Focused());
}

TEST_F(InputFieldTest, MovesAndErasesWholeCharacters) {
    field.SetValue("a" + kFamily + kAccent);
    field.Focus();
    // The caret starts at the end, and one Backspace takes both the e and the accent that joins
    // it.
    Press({Keys::Backspace});
    EXPECT_EQ(field.Value(), "a" + kFamily);
    Press({Keys::Left});
    EXPECT_EQ(field.Caret(), 1u);
    // The first Delete removes the family behind the caret. The second finds nothing there and
    // leaves "a" alone.
    Press({Keys::Delete, Keys::Delete});
    EXPECT_EQ(field.Value(), "a");
    Press({Keys::Left});
    Type("b");
    EXPECT_EQ(field.Value(), "ba");
    // The caret stands between b and a, so this selects the a, and the next letter typed replaces
    // it.
    Press({Keys::Right + Keys::Shift});
    EXPECT_EQ(field.SelectedText(), "a");
    Type("c");
    EXPECT_EQ(field.Value(), "bc");

    Press({Keys::SelectAll, Keys::Cut});
    EXPECT_EQ(field.Value(), "");
    Press({Keys::Paste, Keys::Paste});
    EXPECT_EQ(field.Value(), "bcbc");
}

TEST_F(InputFieldTest, TakesWhatItsKindAndLimitAllow) {
    struct Case {
        InputKind kind;
        // Counts characters as a reader sees them, not bytes or code points, and 0 means no limit.
        // With 2, two of three families stay; with 1, an e with its accent still fits.
        int limit;
        std::string typed, value;
    };
    // What does not fit is dropped and the rest goes on. In "-12a-3." the letter, the second minus
    // and the point fall out, which leaves "-123".
    const Case cases[] = {
        {InputKind::Any, 0, "two\nlines\t", "twolines"},
        {InputKind::Any, 3, "abcd", "abc"},
        {InputKind::Any, 2, kFamily + kFamily + kFamily, kFamily + kFamily},
        {InputKind::Any, 1, kAccent, kAccent},
        {InputKind::Any, 0,
         "\xff"
         "a",
         "\uFFFD"
         "a"},
        {InputKind::Integer, 0, "-12a-3.", "-123"},
        {InputKind::Decimal, 0, "-1.2.5e", "-1.25"},
        {InputKind::Pin, 0, "-12 34", "1234"},
        {InputKind::Alphanumeric, 0, "Ab 1-é", "Ab1"},
        {InputKind::Name, 0, "Zoë O'Neil-2!", "Zoë O'Neil-"},
        {InputKind::Email, 0, "ann lee@(mail)@.org", "annlee@mail.org"},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.typed);
        field.kind = each.kind;
        field.limit = each.limit;
        field.SetValue("");
        field.Focus();
        Type(each.typed);
        EXPECT_EQ(field.Value(), each.value);
    }
    field.kind = InputKind::Any;
    field.limit = 25;
    field.SetValue("Lantern");
    EXPECT_EQ(field.counter->Text(), "7/25");
    field.kind = InputKind::Password;
    field.SetValue("Ann");
    EXPECT_EQ(field.text->Text(), "•••");
}

TEST_F(InputFieldTest, ShowsTheUnfinishedTextOfAnInputMethod) {
    field.SetValue("ab");
    field.Focus();
    Press({Keys::Left});
    // Throws away the entries so far, so that the list below holds the change by the finished text
    // alone.
    Events();
    Send({.kind = RawInput::Compose, .text = "ni"});
    EXPECT_EQ(field.text->Text(), "anib");
    EXPECT_EQ(field.Value(), "ab");
    // An empty text takes back the unfinished one before the finished one arrives.
    Send({.kind = RawInput::Compose, .text = ""});
    Type("你");
    EXPECT_EQ(field.text->Text(), "a你b");
    EXPECT_THAT(Events(), ElementsAre("change a你b"));
    Send({.kind = RawInput::Compose, .text = "hao"});
    // Ending the edit writes the pending "hao" at the caret, between 你 and b.
    field.StopEditing();
    EXPECT_EQ(field.Value(), "a你haob");  // nothing that was written is lost
}

TEST_F(InputFieldTest, KeepsTheCaretInView) {
    field.Focus();
    Type(std::string(200, 'm'));
    // The line is far wider than its label, so the label moves left to show the caret at the end.
    // Home brings it back.
    EXPECT_LT(field.text->Transform().AnchoredPosition().x, -1000);
    Press({Keys::Home});
    EXPECT_NEAR(field.text->Transform().AnchoredPosition().x, 0, 3);
}

}  // namespace
}  // namespace engine
