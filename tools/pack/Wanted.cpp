#include "Wanted.h"

#include <fmt/core.h>

#include "core/Utf.h"
#include "story/data/chapter/ChapterFile.h"

namespace pack {

using core::Json;

namespace {

constexpr std::string_view kTexts = "chapters/";  // begins the path of each

}  // namespace

Wanted::Wanted(const BookFiles& files, const BookTexts& texts, const Json& book, const Json& people)
    : files(files),
      hasMusic(!book.GetText("bgm").empty()),
      today{"book", "audio", "headicon"} {  // the player asks for them by itself
    AddTexts(book, today);
    AddTexts(people, today);
    texts.AddNames(today);
    allTexts = today;
    for (const auto& [path, digest] : files.LastFiles().Members()) {
        if (!path.starts_with(kTexts)) continue;
        try {
            AddTexts(Json::Parse(ChapterFile::Unpack(ReadFile(files.content / path))), allTexts);
        } catch (const std::runtime_error&) {  // damaged, as after a power cut
        }
    }
}

bool Wanted::IsIn(const Names& names, const std::string& name) { return names.contains(core::ToLower(name)); }

bool Wanted::HasFile(const fs::path& path) const {
    const std::string& name = path.native();
    if (name.starts_with(kTexts) || name == files.list) return false;
    if (name.starts_with("covers/") || name.starts_with("android/picture/")) return true;
    return name.starts_with("audio/") ? hasMusic && name == files.music : IsIn(allTexts, path.stem());
}

bool Wanted::HasSingle(const fs::path& folder, const std::string& name) const {
    return pack::HasFile(folder, name) || IsIn(today, name);
}

BookFolder::Mistakes Wanted::LossOf(const std::string& name) const {
    if (!IsIn(allTexts, name)) return {};
    return {
        fmt::format("\"{}\" is gone, and with it what readers have bought: if it only has another name now, let it "
                    "keep the old one",
                    name)};
}

}  // namespace pack
