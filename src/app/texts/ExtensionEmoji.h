#pragma once

// Small pictures inside a label: "A gift for you <emoji=wrapped_present/>". Their names are Unicode's, in lower case
// with "_" between the words; the build takes the pictures out of the emoji font (tools/emoji.py).
//
// The label shows an unseen "X#" in each tag's place, and a child of it lies over that.

#include <memory>
#include <string>

#include "core/Type.h"
#include "engine/scene/Math.h"

namespace engine {
class Label;
class RectTransform;
}  // namespace engine

class ExtensionEmoji : public core::Object {
    CLASS_TYPE(ExtensionEmoji)

public:
    class EmojiInformation : public core::Object {
        CLASS_TYPE(EmojiInformation)

    public:
        std::string name;
        int index = 0;          // of its "#" in the text without tags, in bytes
        engine::Vec2 position;  // of the picture's top, from the label's pivot
        engine::Vec2 size;
    };

    static constexpr char special = '#';

    // The label loses all its children. It must have its size: the pictures do not follow when its lines change.
    static void SetTextWithEmoji(engine::Label& label, const std::string& content);
    static void ClearEmoji(engine::RectTransform* parent);
    static void CreateImageEmoji(const EmojiInformation* emoji, engine::RectTransform* parent);
};

// The same, by the name that scripts had for it first.
class EmojiInformation : public ExtensionEmoji::EmojiInformation {
    CLASS_TYPE(EmojiInformation)
};
