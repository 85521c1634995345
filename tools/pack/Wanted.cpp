/*
 * Decides which files of a book's last edition are kept although the folder does not give them
 * now. The constructor gathers the names in today's records and texts, copies them, and widens the
 * copy by the chapter texts of the last edition. Includes sorts a path by its folder first and
 * asks the wider set last.
 */
#include "Wanted.h"

#include "core/Utf.h"
#include "story/data/StoryWords.h"
#include "story/data/chapter/ChapterFile.h"

namespace pack {

using core::Json;

namespace {

constexpr std::string_view kTexts = "chapters/";  // begins the path of each

}  // namespace

Wanted::Wanted(const BookFiles& files, const BookTexts& texts, const Json& book, const Json& info)
    : files(files),
      hasMusic(!book.GetText("bgm").empty()),
      today{"book", "audio", kHeadIcons} {  // the player asks for them by itself
    AddTexts(book, today);
    AddTexts(info, today);
    texts.AddNames(today);
    // Copied once today's names are complete, so the older texts below widen only the copy.
    ever = today;
    for (const auto& [path, digest] : files.LastFiles().Members()) {
        if (!path.starts_with(kTexts)) continue;
        try {
            AddTexts(Json::Parse(ChapterFile::Unpack(ReadFile(files.content / path))), ever);
        } catch (const std::runtime_error&) {  // damaged, as after a power cut
        }
    }
}

bool Wanted::Includes(const fs::path& path) const {
    const std::string& name = path.native();
    if (name.starts_with(kTexts) || name == files.list) return false;
    if (name.starts_with("covers/") || name.starts_with("android/picture/")) return true;
    if (name.starts_with("audio/")) return hasMusic && name == files.music;
    // So "backgrounds/Hall.png", when it is no bundle, is looked up as "hall".
    return IsNamedEver(files.IsBundle(name) ? path.filename() : path.stem());  // a bundle's name has no ending
}

bool Wanted::IsNamedToday(const std::string& name) const { return today.contains(core::ToLower(name)); }
bool Wanted::IsNamedEver(const std::string& name) const { return ever.contains(core::ToLower(name)); }

}  // namespace pack
