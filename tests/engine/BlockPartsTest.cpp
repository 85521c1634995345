/*
 * Checks the parts that layouts are put together from, by parsing XML, making its objects and
 * looking at what is shown and where. The gallery test reads the real layout files of the source
 * tree; the others bring small layouts of their own. Movement is followed by ticking the engine by
 * hand.
 */
#include <set>

#include "EngineFixture.h"
#include "core/Files.h"
#include "engine/layout/Layout.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Slide.h"
#include "engine/ui/States.h"

namespace engine {
namespace {

using BlockPartsTest = EngineTest;

TEST_F(BlockPartsTest, TheGalleryShowsEveryBlock) {
    const std::string folder = SOURCE_DIR "/assets/layouts/";
    std::set<std::string> shown;
    // The parser calls back for the text of each block it meets. The lambda notes the file name on
    // the way: insert returns the entry whether it is new or already there, so a block used twice
    // is read again without trouble.
    LayoutFile::Parse(core::Files::Read(folder + "Gallery.xml").value(), "Gallery", [&](std::string_view block) {
        return core::Files::Read(folder + "blocks/" + *shown.insert(std::string(block) + ".xml").first);
    });
    for (const core::Files::Entry& block : core::Files::List(folder + "blocks"))
        EXPECT_TRUE(shown.contains(block.name)) << "add " << block.name << " to Gallery.xml";
}

TEST_F(BlockPartsTest, StatesShowOnlyTheirOwnChildren) {
    SceneObject& made = LayoutFile::Parse(R"(
        <States state="ready"><Object name="is-ready"/><Object name="is-done"/><Object name="icon"/></States>)",
                                          "Test")
                            ->Make(nullptr);
    // Lists the active children in their order, so one string shows both what is visible and what
    // is hidden.
    const auto shown = [&] {
        std::string names;
        for (const auto& child : made.Children())
            if (child->Active()) names += child->name + " ";
        return names;
    };
    // The icon has no state in its name and stays in both lists; the two others take turns.
    EXPECT_EQ(shown(), "is-ready icon ");
    made.Get<States>()->SetState("done");
    EXPECT_EQ(shown(), "is-done icon ");
}

TEST_F(BlockPartsTest, ACursorGlidesFromTabToTab) {
    std::string xml = "<ToggleGroup>";
    for (const std::string tab : {"name='a' on='true' left='0'", "name='b' left='400'"})
        xml += "<Toggle mark='cursor' width='100' " + tab + "><Slide name='cursor'/></Toggle>";
    SceneObject& tabs = LayoutFile::Parse(xml + "</ToggleGroup>", "Test")->Make(nullptr);
    const auto choose = [&](const char* tab) { tabs.Child(tab)->Get<Toggle>()->SetOn(true); };
    // The shift by 498 makes the left edge read 0 under tab a, which puts tab b at 400.
    const auto cursor = [&] { return tabs.GetAll<Slide>().at(0)->Transform().WorldRect().x + 498; };
    EXPECT_NEAR(cursor(), 0, 0.01);

    choose("b");
    // Choosing alone moves nothing on the screen: the glide starts at the old place and advances
    // with the ticks. After two of them it must be between the tabs.
    EXPECT_NEAR(cursor(), 0, 0.01);
    engine.Tick(0.05f);
    engine.Tick(0.05f);
    const float onTheWay = cursor();
    EXPECT_GT(onTheWay, 100);
    EXPECT_LT(onTheWay, 399);
    choose("a");
    EXPECT_NEAR(cursor(), onTheWay, 0.01) << "it turns where it is";
    // Six ticks are 0.3 seconds, enough for the way back.
    for (int i = 0; i < 6; ++i) engine.Tick(0.05f);
    EXPECT_NEAR(cursor(), 0, 0.01);
}

}  // namespace
}  // namespace engine
