#pragma once

namespace engine {
class Label;
}

constexpr float kSmallestStoryText = 34;

// Sets a text smaller, its lines too, until it is no higher than this or as small as it may get.
void ShrinkText(engine::Label& label, float height, float smallest);
// The same for the label's own rectangle; what does not fit even then ends with "…".
void ShrinkTextIntoPlace(engine::Label& label, float smallest);
