/*
 * Copies objects that were made from a layout and changed afterwards, and checks what the copy
 * takes over, what it shares and what it has for itself. The fixture builds a view with a title, a
 * disabled button, an inactive input field and a clip. Creation and clicks are noted in the shared
 * list of events, so a test empties it with Events() before the part it wants to watch.
 */
#include "engine/EngineFixture.h"
#include "engine/anim/Animator.h"
#include "engine/layout/Layout.h"
#include "engine/text/Font.h"
#include "engine/ui/InputField.h"

namespace engine {

// A view whose title and buttons are found by the names in the layout, while its price comes from
// an attribute. Its events carry its object's name, which tells a click on the copy from one on
// the original.
class ChoiceView : public Component {
    CLASS_TYPE(ChoiceView)
    CLASS_FIELDS((Ref<Label>, txt_title), (std::vector<Ref<Button>>, buttons))

    int price = 0;
    Ref<SceneObject> list;
    core::Delegate<void()> chosen;
    void Choose(int number) { events.push_back(Name() + " chose " + std::to_string(number)); }

protected:
    void OnCreate() override { events.push_back("created " + txt_title->Text()); }
};
// Choose is listed with the fields because the layout calls it by name, in onClick="Choose 3".
CLASS_MEMBERS(ChoiceView, Component, price, list, chosen, Choose)

class CopyTest : public EngineTest {
protected:
    // Runs once before the first test, since the fixture makes a label in its member initializers.
    static void SetUpTestSuite() { Fonts::Load(BINARY_DIR "/assets/fonts"); }
    SceneObject& list = Make("list");
    SceneObject& original = LayoutFile::Parse(R"(
        <ChoiceView name="choice" at="10 20 300 90" price="12">
            <Label name="txt_title" text="Stay" rich="true" style="title" fontSize="50"/>
            <Image with="Button" name="buttons[0]" onClick="Choose 3" disabledColor="#808080" interactable="false"/>
            <Object with="InputField" name="field" value="Ann" active="false"/>
            <Clip name="Show"><Track value="X" keys="0:-50 1:0"/></Clip>
        </ChoiceView>)",
                                              "Test")
                                ->Make(&list);
    ChoiceView& view = *original.Get<ChoiceView>();
};

TEST_F(CopyTest, IsTheSameOnceMoreAndRefersToItsOwnParts) {
    // A sprite made in memory, with no file to load it from again, so the copy must take over the
    // reference itself.
    const SpriteRef downloaded = Sprite::Whole(std::make_shared<Texture>(1, 1, std::vector<std::uint8_t>(4), "cover"));
    view.buttons[0]->Get<Image>()->SetSprite(downloaded);
    view.txt_title->SetLiteral("<b>Go");
    view.list = list;
    view.chosen = [] {};
    Events();

    // With false the copy starts inactive. That holds back OnCreate, and the event appears once
    // the copy is switched on, already with the changed title.
    SceneObject& copy = original.Copy(&list, false);
    EXPECT_EQ(copy.name, "choice");
    EXPECT_EQ(copy.Transform().WorldRect(), original.Transform().WorldRect());
    EXPECT_THAT(Events(), testing::IsEmpty());
    copy.SetActive(true);
    EXPECT_THAT(Events(), testing::ElementsAre("created <b>Go"));

    const ChoiceView& other = *copy.Get<ChoiceView>();
    EXPECT_EQ(other.price, 12);
    // The list lies outside the copied tree, so the reference still points to the same object. The
    // title lies inside it, so the copy refers to its own. The delegate set at run time is not
    // taken over.
    EXPECT_EQ(other.list, &list);
    EXPECT_FALSE(other.chosen);
    EXPECT_EQ(other.txt_title->Owner().Parent(), &copy);
    EXPECT_EQ(other.txt_title->PlainText(), "<b>Go");
    EXPECT_EQ(other.txt_title->Format(), view.txt_title->Format());
    EXPECT_EQ(other.buttons[0]->Get<Image>()->GetSprite(), downloaded);
    EXPECT_FALSE(copy.Child("field")->ActiveSelf());
    EXPECT_TRUE(copy.Get<Animator>()->Play("Show"));

    copy.name = "second";
    // The original was copied while disabled and grey. If that grey had been copied as the image's
    // own colour, enabling the button would not bring back the plain one.
    other.buttons[0]->SetInteractable(true);
    EXPECT_EQ(other.buttons[0]->Get<Image>()->GetColor(), Color{}) << "the grey was only a state";
    other.buttons[0]->Click();
    EXPECT_THAT(Events(), testing::ElementsAre("second chose 3"));
}

TEST_F(CopyTest, OfAPartStillCallsTheViewAroundIt) {
    SceneObject& second = view.buttons[0]->Owner().Copy(&original);
    // The new object becomes a child of the one being copied, so the copying must not run on into
    // its own result.
    Button& third = *second.Copy(&second).Get<Button>();  // into itself
    Events();
    // The copies are disabled like the button in the layout, and a click would do nothing before
    // this.
    third.SetInteractable(true);
    third.Click();
    EXPECT_THAT(Events(), testing::ElementsAre("choice chose 3"));
}

TEST_F(CopyTest, DoesNotDoubleWhatAComponentMadeForItself) {
    SceneObject& field = *original.Child("field");
    // The field is inactive in the layout. It is switched on first so that the component has made
    // its parts before the copy is taken.
    field.SetActive(true);
    SceneObject& copy = field.Copy(&original);
    // If those parts were copied and then made once more, the copy would have more components than
    // the field.
    EXPECT_EQ(copy.GetAll<Component>(true).size(), field.GetAll<Component>(true).size());
    copy.Get<InputField>()->SetValue("Bo");
    EXPECT_EQ(copy.Get<InputField>()->text->Text(), "Bo");
    EXPECT_EQ(field.Get<InputField>()->text->Text(), "Ann");
}

}  // namespace engine
