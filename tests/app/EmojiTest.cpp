// Pictures inside a label.

#include <gtest/gtest.h>

#include "app/texts/ExtensionEmoji.h"
#include "engine/Engine.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"

// Each valid tag becomes the two characters X# in the plain text, with an image laid over them. A
// tag without a name or without an end stays as text. An unknown name, or one that leads out of
// the folder, keeps its place but gets no picture.
TEST(Emoji, EachTagGetsItsPictureWhereItStands) {
    engine::Engine engine({.assetFolder = BINARY_DIR "/assets"});
    engine::Label& label = engine::SceneObject::Create("label").Add<engine::Label>();
    // The height matters to the last case, where the tag on the third line gets no image.
    label.Transform().SetSizeDelta({600, 104});
    using Names = std::vector<std::string>;
    const struct {
        const char *content, *plain;
        Names pictures;
    } cases[] = {
        {"Hi <emoji=sparkles/>!", "Hi X#!", {"sparkles"}},
        {"No tag, <emoji=/> or <emoji=open", "No tag, <emoji=/> or <emoji=open", {}},
        {"#1 <color=#FF0000>é</color><emoji=gem_stone/><emoji=wrapped_present/>",
         "#1 éX#X#",
         {"gem_stone", "wrapped_present"}},
        {"<emoji=unknown/><emoji=../ui_0/>", "X#X#", {"", ""}},
        {"a\n<emoji=sparkles/>\n<emoji=gem_stone/>", "a\nX#\nX#", {"sparkles"}},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.content);
        // The label is used again for each case, so images of the case before must be gone.
        ExtensionEmoji::SetTextWithEmoji(label, each.content);
        EXPECT_EQ(label.PlainText(), each.plain);
        Names pictures;
        std::size_t room = 0;
        for (const engine::Image* image : label.Owner().GetAll<engine::Image>()) {
            pictures.push_back(image->GetSprite() ? image->GetSprite()->texture->name : "");
            // One past the X lands between the two characters, which is the middle of the gap, and
            // lets the next search begin behind this match.
            room = label.PlainText().find("X#", room) + 1;
            const engine::Vec2 caret = label.Lines().CaretAt(static_cast<std::uint32_t>(room));
            const engine::Rect box = image->Transform().WorldRect(), all = label.Transform().WorldRect();
            EXPECT_NEAR(box.x + 0.55f * label.FontSize(), all.x + caret.x, 0.5);
            EXPECT_NEAR(box.y + label.FontSize() / 2, all.Top() - caret.y - label.Lines().CaretHeight() / 2, 0.5);
        }
        EXPECT_EQ(pictures, each.pictures);
    }
}
