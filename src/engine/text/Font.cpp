/*
 * Keeps the app's own set of font files and connects the three libraries that use it: fontconfig
 * chooses a file, Pango shapes with it and FreeType opens it for its outlines and measures.
 * Loading a folder or adding bytes extends the one configuration, after which the font map must be
 * told and the remembered styles dropped. A font that Pango chose is traced back through its
 * pattern to file and index, and these get a number that stays the same from then on. All of it
 * shares one state, made at first use.
 */
#include "engine/text/Font.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include <pango/pangofc-font.h>
#include <pango/pangofc-fontmap.h>
#include <pango/pangoft2.h>
#include FT_FREETYPE_H
#include FT_TRUETYPE_TABLES_H
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <deque>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <stdexcept>
#include <vector>

#include "core/Log.h"
#include "engine/text/Faces.h"

namespace engine {

namespace {

struct NamedStyle {
    std::string_view name;
    TextStyle style;
};
// Style returns references into this table and falls back on "body", so that entry has to stay.
const NamedStyle kStyles[] = {
    {"display", {"Linux Libertine", true, false, 68, 80}},
    {"headline", {"Linux Libertine", true, false, 54, 62}},
    {"title", {"Linux Libertine", true, false, 46, 56}},
    {"story", {"Linux Libertine", false, false, 46, 62}},
    {"thought", {"Linux Libertine", false, true, 46, 62}},
    {"strong", {"Inter", true, false, 36, 46}},
    {"body", {"Inter", false, false, 36, 52}},
    {"label", {"Inter", true, false, 30, 40}},
    {"caption", {"Inter", false, false, 30, 42}},
    {"micro", {"Inter", true, false, 26, 32}},
};

// Only the app's own faces are known here. What a family lacks comes from the ones behind it, in this order; "emoji" is
// the name under which the shaper asks for coloured pictures. Those come in one size, and their widths are scaled with
// the text.
constexpr char kRules[] = R"(<?xml version="1.0"?><!DOCTYPE fontconfig SYSTEM "fonts.dtd"><fontconfig>
<match target="pattern"><test name="family" qual="any"><string>Linux Libertine</string></test>
  <edit name="family" mode="assign" binding="same"><string>Linux Libertine O</string></edit></match>
<match target="pattern"><test name="family" qual="any"><string>emoji</string></test>
  <edit name="family" mode="prepend" binding="same"><string>Noto Color Emoji</string></edit></match>
<match target="pattern"><edit name="lang" mode="delete_all"/><edit name="family" mode="append_last">
  <string>Inter</string><string>Noto Sans Arabic</string><string>Noto Sans CJK SC</string>
  <string>Noto Color Emoji</string></edit></match>
<match target="font"><test name="outline" compare="eq"><bool>false</bool></test>
  <edit name="pixelsizefixupfactor" mode="assign"><divide><name target="pattern">pixelsize</name>
    <name target="font">pixelsize</name></divide></edit>
  <edit name="matrix" mode="assign"><matrix><name>pixelsizefixupfactor</name><double>0</double>
    <double>0</double><name>pixelsizefixupfactor</name></matrix></edit></match>
</fontconfig>)";

struct System {
    FcConfig* config = nullptr;
    PangoFontMap* map = nullptr;
    PangoContext* context = nullptr;
    FT_Library freetype = nullptr;
    std::deque<Face> faces;  // references to them stay good
    std::set<std::string> folders;
    // Face numbers by family, weight and slant, as Faces::For found them.
    std::map<std::string, std::uint16_t, std::less<>> byStyle;
    // Names already reported, so that each is logged once and not at every text.
    std::set<std::string, std::less<>> unknownStyles, unknownFamilies;

    System() {
        config = FcConfigCreate();
        FcConfigParseAndLoadFromMemory(config, reinterpret_cast<const FcChar8*>(kRules), FcTrue);
        // The font map asks the current rules, not only those that it is given; the system's would bring in its own
        // faces.
        FcConfigSetCurrent(config);
        map = pango_ft2_font_map_new();
        pango_fc_font_map_set_config(PANGO_FC_FONT_MAP(map), config);
        context = pango_font_map_create_context(map);
        // Texts are laid out in design units; the pixels of one screen must not show in their widths.
        pango_context_set_round_glyph_positions(context, FALSE);
        pango_context_set_language(context, pango_language_from_string("en"));
        FT_Init_FreeType(&freetype);
    }
    // Only files added by the app are in this set. It may be null before the first one, so callers
    // check.
    const FcFontSet* Loaded() const { return FcConfigGetFonts(config, FcSetApplication); }
    bool AddFile(const std::string& file) {
        return FcConfigAppFontAddFile(config, reinterpret_cast<const FcChar8*>(file.c_str()));
    }
    // To be called after every change of the files or their names: both the font map and byStyle
    // may hold choices that would now fall on another file. The faces stay, so numbers already
    // given out remain good.
    void Changed() {
        pango_fc_font_map_config_changed(PANGO_FC_FONT_MAP(map));
        byStyle.clear();
    }
};

// Lives as long as the program: shaped texts and glyph pages point into it.
System& Get() {
    static System* system = new System;
    return *system;
}

// Empty when there is no n-th value, which is how EachOfFamily finds the end of the names. The
// text belongs to the pattern; copy it to keep it longer.
std::string_view TextOf(const FcPattern* pattern, const char* property, int n = 0) {
    FcChar8* text = nullptr;
    return FcPatternGetString(pattern, property, n, &text) == FcResultMatch ? reinterpret_cast<const char*>(text) : "";
}

// Calls visit for each loaded font of the family until it returns true.
template <class Visit>
void EachOfFamily(std::string_view family, Visit visit) {
    const FcFontSet* fonts = Get().Loaded();
    const auto named = [&](std::string_view own) {
        // The family may carry an added " O" in the file: "Linux Libertine" also finds "Linux
        // Libertine O", in line with the rule above.
        return own == family || (own.starts_with(family) && own.substr(family.size()) == " O");
    };
    for (int i = 0; fonts && i < fonts->nfont; ++i) {
        for (int n = 0;; ++n) {
            const std::string_view own = TextOf(fonts->fonts[i], FC_FAMILY, n);
            if (own.empty()) break;
            if (!named(own)) continue;
            if (visit(fonts->fonts[i])) return;
            // A font may bear several names; one match is enough, so it is visited no more than
            // once.
            break;
        }
    }
}

// On failure the face is still returned, with null outlines and the default measures. NumberOf
// stores it like any other, so the file is not tried again and the error is logged once.
Face Open(const std::string& file, int index) {
    Face face;
    face.file = file;
    face.index = index;
    FT_Face ft = nullptr;
    if (FT_New_Face(Get().freetype, file.c_str(), index, &ft) != 0) {
        core::Log::Error("Font {} cannot be opened; its text stays invisible", file);
        return face;
    }
    face.outlines = ft;
    face.italic = ft->style_flags & FT_STYLE_FLAG_ITALIC;
    face.bold = ft->style_flags & FT_STYLE_FLAG_BOLD;
    // The weight in the OS/2 table overrides the style flag. From 600, semibold, a face counts as
    // bold, which fits the weight that Description asks for.
    if (const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(ft, FT_SFNT_OS2)))
        face.bold = os2->usWeightClass >= 600;
    if (!FT_IS_SCALABLE(ft) && ft->num_fixed_sizes > 0) {
        FT_Select_Size(ft, 0);
        // FreeType gives this size in 64ths of a pixel: 6400 becomes 100.
        face.strike = static_cast<int>(ft->available_sizes[0].y_ppem >> 6);
    }
    // A font of pictures alone may have no units per em; the default measures stay then, and
    // nothing is divided by zero.
    if (ft->units_per_EM > 0) {
        const float em = ft->units_per_EM;
        face.ascent = ft->ascender / em;
        // The descender lies below the baseline and is negative in the font, so the sign is
        // turned: -500 of 2000 units becomes 0.25.
        face.descent = -ft->descender / em;
        if (ft->underline_thickness > 0) {
            face.underlineThickness = ft->underline_thickness / em;
            // FreeType gives the middle of the line, negative below the baseline. With position
            // -200, thickness 100 and 1000 units, the thickness is 0.1 and the top lies 0.2 - 0.05
            // = 0.15 below the baseline.
            face.underlineTop = -ft->underline_position / em - face.underlineThickness / 2;
        }
    }
    return face;
}

// The number is the place in the deque, so faces must never be removed or reordered. The index
// counts as well as the file, since a collection holds several faces.
std::uint16_t NumberOf(const std::string& file, int index) {
    std::deque<Face>& faces = Get().faces;
    const auto known =
        std::find_if(faces.begin(), faces.end(), [&](const Face& f) { return f.file == file && f.index == index; });
    if (known != faces.end()) return static_cast<std::uint16_t>(known - faces.begin());
    faces.push_back(Open(file, index));
    return static_cast<std::uint16_t>(faces.size() - 1);
}

}  // namespace

void Fonts::Load(const std::string& folder) {
    System& system = Get();
    // A folder is read once. It is noted before reading, so a later call does not try again even
    // if this one fails.
    if (!system.folders.insert(folder).second) return;
    std::error_code error;
    std::vector<std::string> files;
    // With the error code, a folder that cannot be opened yields no entries instead of an
    // exception, and the error is logged below.
    for (const auto& entry : std::filesystem::directory_iterator(folder, error)) {
        const std::string ending = entry.path().extension().string();
        if (ending == ".otf" || ending == ".ttf" || ending == ".ttc") files.push_back(entry.path().string());
    }
    if (error) core::Log::Error("Fonts folder {} cannot be read: {}", folder, error.message());
    // Makes the order of adding independent of the file system; the binary search below needs it
    // too.
    std::sort(files.begin(), files.end());
    for (const std::string& file : files) {
        if (!system.AddFile(file)) core::Log::Error("Font {} is damaged; another one stands in for it", file);
    }
    std::ifstream list(folder + "/fonts.txt");
    for (std::string line; std::getline(list, line);) {
        // The file name ends at the first space, and the rest of the line is ignored: "a.otf b c"
        // asks for a.otf. Empty lines and those that begin with # are skipped. Without a list,
        // nothing is reported missing.
        const std::string file = folder + "/" + line.substr(0, line.find(' '));
        if (!line.empty() && !line.starts_with('#') && !std::ranges::binary_search(files, file))
            core::Log::Error("Font {} is missing; another one stands in for it", file);
    }
    system.Changed();
}

void Fonts::Add(const std::string& family, std::string bytes) {
    System& system = Get();
    FT_Face face = nullptr;
    // A trial opening, so that damaged bytes are refused before anything is registered. FreeType
    // reads straight from the bytes and does not copy them, so the face is closed at once.
    if (FT_New_Memory_Face(system.freetype, reinterpret_cast<const FT_Byte*>(bytes.data()),
                           static_cast<FT_Long>(bytes.size()), 0, &face) != 0)
        throw std::runtime_error("Font " + family + " is damaged or in an unknown form");
    FT_Done_Face(face);

    // The libraries beneath read fonts by file name; this one has no place in any folder. It stays open, as fonts do.
    const int file = memfd_create("font", MFD_CLOEXEC);
    // A partial write counts as a failure too.
    const bool written = file >= 0 && write(file, bytes.data(), bytes.size()) == static_cast<ssize_t>(bytes.size());
    const FcFontSet* fonts = system.Loaded();
    // New fonts are appended to the set, so those from this place on came from this call.
    const int before = fonts ? fonts->nfont : 0;
    // The path leads to the open descriptor and ends with it; therefore the file is closed only
    // when adding fails.
    if (!written || !system.AddFile("/proc/self/fd/" + std::to_string(file))) {
        if (file >= 0) close(file);
        throw std::runtime_error("Font " + family + " cannot be loaded");
    }
    fonts = system.Loaded();
    for (int i = before; i < fonts->nfont; ++i) {
        // The names in the file are replaced by the given one, for every face if it is a
        // collection. The font is then found under that name alone, and Changed has to come after
        // this.
        FcPatternDel(fonts->fonts[i], FC_FAMILY);
        FcPatternAddString(fonts->fonts[i], FC_FAMILY, reinterpret_cast<const FcChar8*>(family.c_str()));
    }
    system.Changed();
}

bool Fonts::Has(std::string_view family) {
    bool found = false;
    EachOfFamily(family, [&](const FcPattern*) { return found = true; });
    return found;
}

bool Fonts::Has(std::string_view family, char32_t character) {
    bool found = false;
    EachOfFamily(family, [&](const FcPattern* pattern) {
        FcCharSet* characters = nullptr;
        // Returning false goes on to the next font of the family, so one that has the character is
        // enough, even if the regular face lacks it.
        return found = FcPatternGetCharSet(pattern, FC_CHARSET, 0, &characters) == FcResultMatch &&
                       FcCharSetHasChar(characters, character);
    });
    return found;
}

const TextStyle& Fonts::Style(std::string_view name) {
    const TextStyle* body = nullptr;
    for (const NamedStyle& each : kStyles) {
        if (name == each.name) return each.style;
        // An unknown name runs through the whole table, so "body" has been met by the end of the
        // loop.
        if (each.name == "body") body = &each.style;
    }
    if (Get().unknownStyles.emplace(name).second)
        core::Log::Warning("There is no text style \"{}\"; \"body\" stands in for it", name);
    return *body;
}

bool Fonts::HasStyle(std::string_view name) {
    return std::ranges::find(kStyles, name, &NamedStyle::name) != std::end(kStyles);
}

bool Faces::Any() {
    const FcFontSet* fonts = Get().Loaded();
    return fonts && fonts->nfont > 0;
}

PangoContext* Faces::Context() { return Get().context; }

std::uint16_t Faces::Number(PangoFont* font) {
    static const GQuark key = g_quark_from_static_string("face-number");
    // The number is kept on the font object itself, so the pattern is read and the faces are
    // searched only once for each.
    if (const gpointer known = g_object_get_qdata(G_OBJECT(font), key))
        return static_cast<std::uint16_t>(GPOINTER_TO_UINT(known) - 1);
    const FcPattern* pattern = pango_fc_font_get_pattern(PANGO_FC_FONT(font));
    int index = 0;
    FcPatternGetInteger(pattern, FC_INDEX, 0, &index);
    const std::uint16_t number = NumberOf(std::string(TextOf(pattern, FC_FILE)), index);
    // Stored one higher, because 0 would read back as null, that is, as not yet known: face 0 is
    // kept as 1.
    g_object_set_qdata(G_OBJECT(font), key, GUINT_TO_POINTER(number + 1u));
    return number;
}

// Takes only numbers that Number has given out; the range is not checked.
const Face& Faces::At(std::uint16_t number) { return Get().faces[number]; }

PangoFontDescription* Faces::Description(const TextStyle& style) {
    PangoFontDescription* description = pango_font_description_new();
    pango_font_description_set_family(description, style.family.c_str());
    pango_font_description_set_weight(description, style.bold ? PANGO_WEIGHT_SEMIBOLD : PANGO_WEIGHT_NORMAL);
    pango_font_description_set_style(description, style.italic ? PANGO_STYLE_ITALIC : PANGO_STYLE_NORMAL);
    // Pango counts in 1024ths of a unit, so 36 becomes 36864. Sizes below 1 are raised to 1.
    pango_font_description_set_absolute_size(description, std::max(1.f, style.size) * PANGO_SCALE);
    return description;
}

const Face& Faces::For(const TextStyle& style) {
    System& system = Get();
    // The size is left out because the measures are in ems and hold for every size. Bold upright
    // Inter becomes "Inter+|", regular italic "Inter /".
    const std::string name = style.family + (style.bold ? "+" : " ") + (style.italic ? "/" : "|");
    const auto known = system.byStyle.find(name);
    if (known != system.byStyle.end()) return system.faces[known->second];
    if (!Fonts::Has(style.family) && system.unknownFamilies.insert(style.family).second)
        core::Log::Warning("There is no font \"{}\"; another one stands in for it", style.family);
    PangoFontDescription* description = Description(style);
    // Goes the same way as shaping, through the font map, so a family that is not there yields the
    // measures of the face that stands in for it.
    PangoFont* font = pango_font_map_load_font(system.map, system.context, description);
    const std::uint16_t number = Number(font);
    pango_font_description_free(description);
    // The font may go now: its number is kept in byStyle and the face in the deque, to which the
    // returned reference points.
    g_object_unref(font);
    system.byStyle.emplace(name, number);
    return system.faces[number];
}

}  // namespace engine
