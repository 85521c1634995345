/*
 * Puts pictures into a label's text in two passes. The first replaces each complete tag with a
 * hidden placeholder and notes the byte of its "#" in the text as the reader sees it. Then the
 * label gets the finished text, and the second pass asks its layout where those bytes landed and
 * adds an image object there as a child. The order matters: positions exist only once the whole
 * text is set, and the old children must go before new ones come.
 */
#include "app/texts/ExtensionEmoji.h"

#include "engine/io/Assets.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"

namespace {

constexpr std::string_view kEmojiOpens = "<emoji=", kEmojiCloses = "/>";
constexpr std::size_t kMostEmojis = 100;  // each has the text read once more
// An alpha of 00 hides both characters, while the layout still gives them their width.
constexpr std::string_view kEmojiRoom = "<color=#FFFFFF00>X#</color>";

// The name may be a server's, and becomes that of a file.
engine::SpriteRef EmojiSprite(const std::string& name) {
    // Without dots, slashes or capitals in it, a name cannot lead out of the "emoji" folder.
    if (name.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789_") != name.npos) return nullptr;
    const std::optional<std::string> bytes = engine::Assets::Get().Read("emoji/" + name + ".png");
    return bytes ? engine::Sprite::Whole(engine::Texture::Decode(*bytes, name)) : nullptr;
}

}  // namespace

void ExtensionEmoji::SetTextWithEmoji(engine::Label& label, const std::string& content) {
    ClearEmoji(&label.Transform());
    std::string text;
    std::vector<std::unique_ptr<EmojiInformation>> emojis;
    std::string_view rest = content;
    for (std::size_t tag; emojis.size() < kMostEmojis && (tag = rest.find(kEmojiOpens)) != rest.npos;) {
        // The end is sought from the name's second byte on, so a name has at least one character.
        const std::size_t name = tag + kEmojiOpens.size(), end = rest.find(kEmojiCloses, name + 1);
        // A tag that is never closed stays in the text as it was written, with all that follows
        // it.
        if (end == rest.npos) break;
        text.append(rest.substr(0, tag)).append(kEmojiRoom);
        EmojiInformation& emoji = *emojis.emplace_back(std::make_unique<EmojiInformation>());
        emoji.name = rest.substr(name, end - name);
        // The placeholder was just appended, so its "#" is the last visible byte: "A <emoji=cat/>"
        // becomes "A X#", 4 bytes, index 3.
        emoji.index = static_cast<int>(engine::ParseTags(text).plain.size()) - 1;
        emoji.size = {label.FontSize(), label.FontSize()};
        rest.remove_prefix(end + kEmojiCloses.size());
    }
    if (!emojis.empty()) label.SetRich(true);
    label.SetText(text.append(rest));

    for (const auto& emoji : emojis) {
        const engine::TextLayout& lines = label.Lines();
        const auto byte = static_cast<std::uint32_t>(emoji->index);
        // Indices grow from tag to tag, so once one is hidden the later ones are too.
        if (byte >= lines.VisibleBytes()) break;
        const engine::Vec2 caret = lines.CaretAt(byte), origin = label.LinesOrigin();
        // Half the difference in height centres the picture in its line: a caret of 30 and a
        // picture of 24 move it down by 3.
        emoji->position = {origin.x + caret.x, origin.y - caret.y - (lines.CaretHeight() - emoji->size.y) / 2};
        if (emoji->position.y - emoji->size.y / 2 < label.Transform().LocalRect().y) break;
        CreateImageEmoji(emoji.get(), &label.Transform());
    }
}

void ExtensionEmoji::ClearEmoji(engine::RectTransform* parent) {
    if (!parent) return;
    // The children are gathered first, because destroying one may change the list that is walked.
    std::vector<engine::Ref<engine::SceneObject>> children;
    for (const auto& child : parent->Owner().Children()) children.push_back(child.get());
    for (; !children.empty(); children.pop_back())
        if (children.back()) children.back()->Destroy();
}

void ExtensionEmoji::CreateImageEmoji(const EmojiInformation* emoji, engine::RectTransform* parent) {
    if (!emoji || !parent) return;
    engine::SceneObject& object = engine::SceneObject::Create("emoji", &parent->Owner());
    engine::RectTransform& place = object.Transform();
    // Both anchors lie on the label's pivot, the point from which the position was measured.
    place.SetAnchors(parent->Pivot(), parent->Pivot());
    // Of a picture 20 wide, 11 lie left of the caret and 9 right of it.
    place.SetPivot({0.55f, 1});
    place.SetAnchoredPosition(emoji->position);
    place.SetSizeDelta(emoji->size);
    engine::Image& image = object.Add<engine::Image>();
    image.SetSprite(EmojiSprite(emoji->name));
    if (!image.GetSprite()) image.SetAlpha(0);
}

CLASS_MEMBERS(ExtensionEmoji::EmojiInformation, core::Object, CONSTRUCTOR(), name, index, position, size)
CLASS_MEMBERS(EmojiInformation, ExtensionEmoji::EmojiInformation, CONSTRUCTOR())
CLASS_MEMBERS(ExtensionEmoji, core::Object, special, SetTextWithEmoji, ClearEmoji, CreateImageEmoji)
