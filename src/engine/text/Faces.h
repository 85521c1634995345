#pragma once

// The font files behind the names: what shapes text and what draws its glyphs. Only for the text folder.

#include <pango/pango.h>

#include <cstdint>
#include <string>

#include "engine/text/Font.h"

typedef struct FT_FaceRec_* FT_Face;

namespace engine {

struct Face {
    std::string file;
    int index = 0;
    FT_Face outlines = nullptr;  // null when the file cannot be opened
    int strike = 0;              // pixels an em of its coloured pictures; 0: outlines
    bool bold = false, italic = false;
    float ascent = 0.9f, descent = 0.25f;  // in ems, both positive
    float underlineTop = 0.12f, underlineThickness = 0.06f;
};

class Faces {
public:
    // False until a font was loaded: then nothing can be shaped.
    static bool Any();
    static PangoContext* Context();
    // The number of the face that a shaped run uses.
    static std::uint16_t Number(PangoFont* font);
    static const Face& At(std::uint16_t number);
    // The face of a style itself, for the measures of its lines.
    static const Face& For(const TextStyle& style);
    static PangoFontDescription* Description(const TextStyle& style);  // the caller frees it
};

}  // namespace engine
