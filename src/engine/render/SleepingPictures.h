#pragma once

// Large pictures that will not be seen for a long while give back their pixels, here and on the card, and keep only
// the bytes of their file. Nobody who holds one notices: it wakes when it is drawn.

#include <string_view>

#include "engine/render/Sprite.h"

namespace engine {

class SleepingPictures {
public:
    // All that have been decoded until now, as when the screens that show them make way for a story. Single
    // pictures that are on the screen stay awake.
    static void PutToSleep(Texture::Use use = Texture::Use::Picture);
    // Workers decode them again, so that they need not be when they are drawn. Not those that fill a screen.
    static void WakeSoon();

    // --- For the decoder, on any thread, and the card
    static void Remember(const TextureRef& picture, std::string_view file, Texture::Limits limits);
    static TextureRef Wake(const Texture& picture);  // one with its pixels; null when it does not sleep
};

}  // namespace engine
