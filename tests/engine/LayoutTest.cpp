/*
 * Reads layouts from XML strings and checks the warnings, the objects made and the places they
 * get. Parse gives a file that keeps its warnings, with shared blocks taken from the fixture's
 * map, and Make builds the objects from it. The components declared first supply the fields and
 * methods that the XML names. Most mistakes become a warning while the rest is still built, but
 * text that is no layout, or one that grows beyond bounds, throws. Blocks, palette and clips have
 * to be in place before the parse that uses them.
 */
#include "engine/layout/Layout.h"

#include "EngineFixture.h"
#include "core/Log.h"
#include "engine/anim/Animator.h"
#include "engine/io/Assets.h"
#include "engine/scene/MathText.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/Material.h"

namespace engine {

// A view as the app writes them.
class LetterRow : public Component {
    // The field has the same name as one in LetterView, which shows that a row binds its own label
    // and not the view's.
    CLASS_TYPE(LetterRow)
    CLASS_FIELDS((Ref<Label>, txt_title))
};
// Objects are bound to the fields by name, and to a place in a list by the index in brackets, as
// in "tabs[1]". The two methods are called from onClick and onChange and note what they were
// given.
class LetterView : public Component {
    CLASS_TYPE(LetterView)
    CLASS_FIELDS((Ref<Label>, txt_title), (std::vector<Ref<Button>>, tabs), (Ref<SceneObject>, empty), (Template, rows))
public:
    std::vector<int> calls;
    void OnTab(int tab) { calls.push_back(tab); }
    void OnSwitch(bool on) { calls.push_back(on ? 100 : -100); }

protected:
    // Reads a bound label while the view is being created, which works only if the fields are
    // filled before this call.
    void OnCreate() override { events.push_back("title was " + txt_title->Text()); }
};
// Written in XML as "size=20 30; price=2.5". A member that is left out keeps its default, so the
// price is then 1.
struct Postage {
    STRUCT_TYPE(Postage)
    Vec2 size;
    float price = 1;
};
class Envelope : public Component {
    CLASS_TYPE(Envelope)
public:
    std::vector<Color> inks;
    std::vector<Postage> stamps;
    std::vector<Ref<Label>> lines;
};
// What is listed here can be named in the XML: data members as attributes, methods as targets of
// onClick and onChange.
CLASS_MEMBERS(Postage, void, size, price)
CLASS_MEMBERS(Envelope, Component, inks, stamps, lines)
CLASS_MEMBERS(LetterRow, Component)
CLASS_MEMBERS(LetterView, Component, OnTab, OnSwitch)

class LayoutTest : public EngineTest {
protected:
    // Warnings call the file "Test.xml" after the name given here. A block that is not in the map
    // is reported to the parser as nullopt, which becomes a warning.
    std::shared_ptr<const LayoutFile> Parse(std::string_view xml) {
        return LayoutFile::Parse(xml, "Test", [this](std::string_view name) -> std::optional<std::string> {
            const auto found = blocks.find(std::string(name));
            return found == blocks.end() ? std::nullopt : std::optional(found->second);
        });
    }
    std::map<std::string, std::string> blocks;
};

TEST_F(LayoutTest, FillsTheFieldsOfViewsBeforeTheyComeToLife) {
    // Both the list and the row in it are called "rows". The field is a Template, so it takes the
    // one marked as a template.
    const auto file = Parse(R"(
        <LetterView panel.layer="Top">
            <Label name="txt_title" text="Letters"/>
            <Object name="rows">
                <LetterRow name="rows" template="true" with="Button" onClick="OnTab 3"><Label name="txt_title" text="one"/></LetterRow>
            </Object>
            <Object with="Button" name="tabs[1]" onClick="OnTab 7"/>
            <Object with="Button" name="tabs[0]"/>
            <Object with="Toggle" name="sound" onChange="OnSwitch"/>
            <Object name="nobody" bind="empty" active="false"/>
        </LetterView>)");
    EXPECT_THAT(file->Warnings(), testing::IsEmpty());
    // The prefix "panel." marks an attribute of the file itself, which is asked for without it.
    EXPECT_EQ(file->Attribute("layer"), "Top");
    SceneObject& made = file->Make(nullptr);
    EXPECT_THAT(Events(), testing::ElementsAre("title was Letters"));

    LetterView& view = *made.Get<LetterView>();
    // tabs[1] is written before tabs[0], so the index in the name decides the place, not the order
    // in the file.
    ASSERT_EQ(view.tabs.size(), 2u);
    EXPECT_EQ(view.tabs[0]->Name(), "tabs[0]");
    // The object is called "nobody"; its bind attribute ties it to the field "empty".
    EXPECT_FALSE(view.empty->ActiveSelf());
    // The click brings the 7 written in the XML. The toggle below passes its new state, which
    // OnSwitch notes as 100.
    view.tabs[1]->Click();
    made.FindDeep("sound")->Get<Toggle>()->SetOn(true);
    EXPECT_THAT(view.calls, testing::ElementsAre(7, 100));

    LetterRow& row = view.rows.Make<LetterRow>();
    EXPECT_EQ(row.txt_title->Text(), "one");
    // A row made from the template is put where the template stood, under the list.
    EXPECT_EQ(row.Owner().Parent()->name, "rows");
    EXPECT_EQ(view.txt_title->Text(), "Letters") << "a row's names are its own";
    row.Get<Button>()->Click();
    EXPECT_EQ(view.calls.back(), 3) << "a row calls the view around its list";

    // From here on Make gives null, which a caller has to expect once the list is gone.
    row.Owner().Parent()->Destroy();
    EXPECT_EQ(view.rows.Make(), nullptr) << "a row without its list would stand loose on the screen";
}

TEST_F(LayoutTest, ReadsListsRecordsAndMaterials) {
    UsePalette(core::Json::Parse(R"({"rose": "#C42A5B"})"));
    const auto file = Parse(R"(
        <Envelope inks="rose | #010203" stamps="size=20 30; price=2.5 | size=8" lines="b | a">
            <Label name="a" fontSize="50" style="title"/>
            <Label name="b"/>
            <Image material="blur; _Blur=0.36"/>
        </Envelope>)");
    EXPECT_THAT(file->Warnings(), testing::IsEmpty());
    SceneObject& made = file->Make(nullptr);
    const Envelope& envelope = *made.Get<Envelope>();
    // A bar parts the entries of a list. An entry may be a colour's name from the palette or its
    // hex value.
    EXPECT_THAT(envelope.inks, testing::ElementsAre(Color::Hex(0xC42A5B), Color::Hex(0x010203)));
    ASSERT_EQ(envelope.stamps.size(), 2u);
    EXPECT_EQ(envelope.stamps[0].size, (Vec2{20, 30}));
    EXPECT_EQ(envelope.stamps[0].price, 2.5f);
    // The second record names no price and so keeps the default.
    EXPECT_EQ(envelope.stamps[1].price, 1);
    ASSERT_EQ(envelope.lines.size(), 2u);
    // The entries keep the order written, "b | a", so index 1 is label a. Its fontSize stands
    // before the style and still wins over it.
    EXPECT_EQ(envelope.lines[1]->FontSize(), 50) << "wherever the style is named";
    // After the material's name come its numbers. An object without a name is found by that of its
    // element, here "Image".
    EXPECT_FLOAT_EQ(made.Child("Image")->Get<Image>()->GetMaterial()->Number("_Blur"), 0.36f);
}

TEST_F(LayoutTest, AnObjectWithClipsHasAnAnimator) {
    // Asked before the usual sources. It answers for one path and returns nullopt for the others,
    // which leaves them to those sources.
    engine.assets->PutInFront([](std::string_view path) -> std::optional<std::string> {
        if (path != "clips/stage.xml") return std::nullopt;
        return "<Clips><Clip name='Show'><Track value='Alpha' keys='0:0 1:1'/></Clip></Clips>";
    });
    // "stage/Show" means the clip Show in clips/stage.xml. The XML names no Animator; the clips
    // attribute brings one along, and playOnEnable starts the clip as the object comes to life.
    SceneObject& made = Parse("<Image clips='stage/Show' playOnEnable='Show'/>")->Make(nullptr);
    EXPECT_EQ(made.Get<Animator>()->Current(), "Show");
}

TEST_F(LayoutTest, PlacesAsTheDesignCounts) {
    struct Case {
        const char* attributes;
        Rect expected;  // from the parent's top left corner, y down; the parent is 200 x 100
    };
    // An inset runs top, right, bottom, left: '1 2 3 4' gives x 4, y 1, width 200 - 2 - 4 = 194
    // and height 100 - 1 - 3 = 96. From the right and bottom, x is 200 - 10 - 30 = 160 and y is
    // 100 - 20 - 40 = 40. A center is an offset from the middle, y down: 75 + 10 = 85 and 25 + 5 =
    // 30. Three numbers in at make a square, and no attributes fill the parent.
    for (const Case& each : std::initializer_list<Case>{
             {"at='10 20 30 40'", {10, 20, 30, 40}},
             {"at='10 20 30'", {10, 20, 30, 30}},
             {"", {0, 0, 200, 100}},
             {"inset='8'", {8, 8, 184, 84}},
             {"inset='1 2 3 4'", {4, 1, 194, 96}},
             {"right='10' bottom='20' width='30' height='40'", {160, 40, 30, 40}},
             {"left='10' right='10' top='5' height='20'", {10, 5, 180, 20}},
             {"width='50' height='50' center='10 5'", {85, 30, 50, 50}},
             {"right='10' width='30' top='0' height='10' pivot='0 1'", {160, 0, 30, 10}},
         }) {
        SceneObject& parent = Make("parent", nullptr, {}, {200, 100});
        SceneObject& made = Parse(std::string("<Object ") + each.attributes + "/>")->Make(&parent);
        const Rect world = made.Transform().WorldRect(), around = parent.Transform().WorldRect();
        // World y points up, so the distance is taken from top to top to count downwards.
        const Rect place{world.x - around.x, around.Top() - world.Top(), world.width, world.height};
        EXPECT_NEAR(place.x, each.expected.x, 1e-3) << each.attributes;
        EXPECT_NEAR(place.y, each.expected.y, 1e-3) << each.attributes;
        EXPECT_NEAR(place.width, each.expected.width, 1e-3) << each.attributes;
        EXPECT_NEAR(place.height, each.expected.height, 1e-3) << each.attributes;
    }
}

TEST_F(LayoutTest, PutsSharedBlocksInPlace) {
    // The attributes of a Block are its parameters with their defaults, put in wherever {text}
    // stands. What a Use has inside goes to the Slot.
    blocks["button"] = R"(<Block text="OK" look="main"><Image with="Button" color="#112233">
                              <Label name="Label" text="{text}"/><Slot/><Object name="last"/></Image></Block>)";
    // Passes its text on with a "!" added. The width is no parameter of the inner block, so it
    // goes to that block's outermost object, as the name "btn" does below.
    blocks["wide"] = R"(<Block text=""><Use template="button" text="{text}!" width="300"/></Block>)";
    SceneObject& made =
        Parse(R"(<Use template="wide" text="Read on" name="btn"><Object name="icon"/></Use>)")->Make(nullptr);
    EXPECT_EQ(made.name, "btn");
    EXPECT_EQ(made.Transform().Width(), 300);
    EXPECT_EQ(made.Child("Label")->Get<Label>()->Text(), "Read on!");
    // The icon takes the place of the Slot, between the Label at 0 and "last".
    EXPECT_EQ(made.Child("icon")->SiblingIndex(), 1);

    // On a Use, template already names the block, so isTemplate is what marks the object as a
    // template.
    std::string nested = "<Use template='wide' name='row' isTemplate='true'/>";
    // Twenty buttons inside one another, each in the slot of the next. This must not be taken for
    // a block that contains itself.
    for (int i = 0; i < 20; ++i) nested = "<Use template='button'>" + nested + "</Use>";
    const auto file = Parse(nested);
    EXPECT_THAT(file->Warnings(), testing::IsEmpty()) << "what stands inside a block is no part of it";
    EXPECT_TRUE(file->HasTemplate("row"));
}

TEST_F(LayoutTest, NamesEachMistakeWithItsPlaceAndShowsTheRest) {
    // A mistake that shows up inside a block is reported with two places: that of the Use and, in
    // brackets, that in the block.
    blocks["tinted"] = "<Block color='ink'><Object><Image color='{color}'/></Object></Block>";
    struct Case {
        const char* xml;
        const char* warning;
    };
    // Each text must give exactly one warning, so an unknown element does not complain about its
    // attributes as well. Values such as nan and 1e30 are refused although they read as numbers.
    // The unbound attribute lists fields that may stay empty, which keeps their absence from
    // adding warnings of its own.
    for (const Case& each : std::initializer_list<Case>{
             {"<Object>\n<Lable text='x' color='ink'/></Object>", "Test.xml:2: there is no component named \"Lable\""},
             {"<Label txet='x'/>", "<Label> has no property \"txet\""},
             {"<Label Name='x'/>", "<Label> has no property \"Name\""},
             {"<LayoutGroup/>", "there is no component named \"LayoutGroup\""},
             {"<Label fontSize='big'/>", "fontSize=\"big\" is no possible"},
             {"<Label fontSize='nan'/>", "fontSize=\"nan\" is no possible"},
             {"<ColumnGroup padding='0 1e30'/>", "padding=\"0 1e30\" is no possible"},
             {"<Label style='tilte'/>", "there is no text style \"tilte\""},
             {"<Label family='Nobody'/>", "there is no font \"Nobody\""},
             {"<Object Graphic.alpha='1'/>", "there is no component named \"Graphic\""},
             {"<Image material='blur; _Area=1'/>", "material=\"blur; _Area=1\" is no possible"},
             {"<Envelope stamps='prize=1'/>", "stamps=\"prize=1\" is no possible"},
             {"<Envelope lines='a'><Label name='a' template='true'/></Envelope>", "because of a template"},
             {"<Object width='-5'/>", "is no possible place"},
             {"<Object inset='1 2 3'/>", "is no possible place"},
             {"<Object>\n<Use template='tinted' color='pinkish'/></Object>", "Test.xml:2 (blocks/tinted.xml:1): color"},
             {"<LetterView unbound='tabs empty rows'><Label name='txt_title' with='Button' onClick='OnTab "
              "one'/></LetterView>",
              "\"OnTab\" cannot be called with \"one\""},
             {"<Object at='1e30 0 1 1'/>", "is no possible place"},
             {"<Object><Clip name='a' length='nan'/></Object>", "clip a: length=\"nan\" is no time"},
             {"<Use template='nothing' text='x'/>", "there is no block named \"nothing\""},
             {"<LetterRow><Label name='txt_titel'/></LetterRow>", "has a field \"txt_title\""},
             {"<LetterRow><Object name='txt_title'/></LetterRow>", "\"txt_title\" must be a Label"},
             {"<LetterRow unbound='txt_title'><Object with='Button' onClick='Nope'/></LetterRow>",
              "has a method \"Nope\""},
         }) {
        const auto file = Parse(each.xml);
        EXPECT_THAT(file->Warnings(), testing::ElementsAre(testing::HasSubstr(each.warning)));
        // Building must still go through after the warning.
        file->Make(nullptr);
    }
}

TEST_F(LayoutTest, AViewGoesOnWithoutTheObjectsThatWereMisspelt) {
    // "txt_titel" has two letters swapped, and "tabs[O]" has the letter O in place of a zero.
    const auto file = Parse(R"(
        <LetterView unbound="empty rows">
            <Label name="txt_titel"/>
            <Object with="Button" name="tabs[O]"/>
            <Object with="Button" name="tabs[1]"/>
        </LetterView>)");
    // The gap at tabs[0] is noticed because tabs[1] makes the list two long.
    EXPECT_THAT(file->Warnings(), testing::ElementsAre(testing::HasSubstr("txt_title"), testing::HasSubstr("tabs[0]")));
    LetterView& view = *file->Make(nullptr).Get<LetterView>();
    // Both fields point to something in spite of the misspelt names, so a view can use them
    // without asking first.
    ASSERT_TRUE(view.txt_title && view.tabs.at(0));
    view.txt_title->Owner().SetActive(true);
    // Such an object stays hidden even when the view switches it on.
    EXPECT_FALSE(view.txt_title->Owner().Active());
    EXPECT_FALSE(view.empty) << "what may be missing stays so";
}

TEST_F(LayoutTest, APlaceholderStandsWhereSomethingUnknownWasMeant) {
    // Each text is set in as an element, once as an unknown component and once as an unknown
    // block. Name and place are kept in both cases.
    for (const std::string what : {"Lable", "Use template='nothing'"}) {
        SceneObject& made = Parse("<Object><" + what + " name='x' at='0 0 30 40'/></Object>")->Make(nullptr);
        ASSERT_TRUE(made.Child("x") && made.Child("x")->Get<Image>()) << what;
        EXPECT_EQ(made.Child("x")->Get<Image>()->SpriteName(), "placeholder");
        EXPECT_EQ(made.Child("x")->Transform().Size(), (Vec2{30, 40}));
    }
    EXPECT_THAT(engine.assets->Missing(), testing::IsEmpty()) << "one line tells of it, not two";

    // Reads the pixels anew at each call, because ShowPlaceholders changes them.
    const auto pixels = [&] { return engine.assets->Placeholder()->texture->Pixels(); };
    EXPECT_THAT(pixels(), testing::Each(0)) << "a reader sees nothing there";
    engine.assets->ShowPlaceholders();
    EXPECT_THAT(pixels(), testing::Contains(255));
}

TEST_F(LayoutTest, SaysWhereAMissingPictureIsAskedFor) {
    std::vector<std::string> lines;
    // Kept in a variable because the same delegate has to be removed again. It refers to the local
    // list, so it must be gone before this test ends.
    const core::Delegate<void(core::LogKind, const std::string&)> note(
        [&](core::LogKind, const std::string& line) { lines.push_back(line); });
    core::Log::onLine.Add(note);
    SceneObject& made =
        Parse("<Object>\n<Image sprite='no-such' with='Button' pressedSprite='held'/></Object>")->Make(nullptr);
    // Asked for outside a layout, so the line in the log has no place in front.
    engine.assets->GetSprite("nor-this");
    core::Log::onLine.Remove(note);
    EXPECT_THAT(lines, testing::ElementsAre(testing::StartsWith("Test.xml:2: The picture \"no-such\""),
                                            testing::StartsWith("Test.xml:2: The picture \"held\""),
                                            testing::StartsWith("The picture \"nor-this\"")));
    EXPECT_EQ(made.Child("Image")->Get<Image>()->SpriteName(), "placeholder");
}

TEST_F(LayoutTest, RefusesWhatIsNoLayoutOrGrowsWithoutEnd) {
    // One text is nested 100 deep and the other has 6000 children side by side; both are more than
    // the parser accepts.
    std::string deep, many = "<Object>";
    for (int i = 0; i < 100; ++i) deep += "<Object>";
    for (int i = 0; i < 6000; ++i) many += "<Object/>";
    for (int i = 0; i < 100; ++i) deep += "</Object>";
    for (const std::string& xml :
         {std::string(), std::string("<Object"), std::string("no xml"), deep, many + "</Object>"})
        EXPECT_THROW(Parse(xml), std::runtime_error) << xml.substr(0, 40);
    // Each round makes the text eight times as long: 2 letters become 16, then 128, then 1024.
    blocks["echo"] = "<Block a=''><Use template='echo' a='{a}{a}{a}{a}{a}{a}{a}{a}'/></Block>";
    // Each round doubles the number of uses, so even a modest depth would give a huge tree.
    blocks["twins"] = "<Block><Object><Use template='twins'/><Use template='twins'/></Object></Block>";
    EXPECT_THROW(Parse("<Use template='echo' a='ha'/>"), std::runtime_error);
    EXPECT_THROW(Parse("<Use template='twins'/>"), std::runtime_error);
    blocks["loop"] = "<Block><Object><Use template='loop'/></Object></Block>";
    // A plain loop does not multiply, so it ends with a warning where the two above throw.
    EXPECT_THAT(Parse("<Use template='loop'/>")->Warnings(), testing::Contains(testing::HasSubstr("contains itself")));
}

}  // namespace engine
