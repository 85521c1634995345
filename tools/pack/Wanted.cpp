#include "Wanted.h"

#include <fmt/core.h>

#include "core/Utf.h"
#include "story/data/StoryWords.h"
#include "story/data/chapter/ChapterFile.h"

namespace pack {

using core::Json;

namespace {

constexpr std::string_view kTexts = "chapters/";  // begins the path of each

bool IsIn(const std::set<std::string>& names, const std::string& name) { return names.contains(core::ToLower(name)); }

}  // namespace

Wanted::Wanted(const BookFiles& files, const BookTexts& texts, const Json& book, const Json& info)
    : files(files),
      hasMusic(!book.GetText("bgm").empty()),
      namedToday{"book", "audio", kHeadIcons} {  // the player asks for them by itself
    AddTexts(book, namedToday);
    AddTexts(info, namedToday);
    texts.AddNames(namedToday);
    namedEver = namedToday;
    for (const auto& [path, digest] : files.LastFiles().Members()) {
        if (!path.starts_with(kTexts)) continue;
        try {
            AddTexts(Json::Parse(ChapterFile::Unpack(ReadFile(files.content / path))), namedEver);
        } catch (const std::runtime_error&) {  // damaged, as after a power cut
        }
    }
}

bool Wanted::Includes(const fs::path& path) const {
    const std::string& name = path.native();
    if (name.starts_with(kTexts) || name == files.list) return false;
    if (name.starts_with("covers/") || name.starts_with("android/picture/")) return true;
    if (name.starts_with("audio/")) return hasMusic && name == files.music;
    return IsIn(namedEver, files.IsBundle(name) ? path.filename() : path.stem());  // a bundle's name has no ending
}

bool Wanted::IncludesScript(const std::string& name) const { return IsIn(namedEver, name); }

bool Wanted::IncludesSingle(const fs::path& folder, const std::string& name) const {
    return HasFile(folder, name) || IsIn(namedToday, name);
}

BookFolder::Mistakes Wanted::LossOf(const std::string& name) const {
    if (!IsIn(namedEver, name)) return {};
    return {
        fmt::format("\"{}\" is gone, and with it what readers have bought: if it only has another name now, let it "
                    "keep the old one",
                    name)};
}

}  // namespace pack
