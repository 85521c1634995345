/*
 * Turns a book's picture files into what the library shows: bundles for the kinds of picture, and
 * a plain JPEG for "advert". FindUses settles which kinds each file serves, then each file gets
 * one job, in which NameOf derives the published name. What a job throws becomes a fault of its
 * own file.
 */
#include "BookPictures.h"

#include <fmt/core.h>

#include <algorithm>
#include <map>
#include <stdexcept>
#include <vector>

#include "core/Utf.h"

namespace pack {

using Resource::AssetType;
using Resource::BundleWriter;

namespace {

struct Kind {
    std::string_view name, fallback;
};
// Each chain of fallbacks has to end in "": in a circle, FindUses would search forever when no
// file stands along it.
constexpr Kind kKinds[] = {
    {"cover", ""},       {"icon", "cover"},        {"recommend", "cover"},   {"title", ""},
    {"banner", "cover"}, {"recommend2", "banner"}, {"advert", "recommend2"}, {"square", "cover"},
    {"today", "square"}, {"poster", "cover"},      {"character", ""},        {"characterBG", "banner"},
};

const Kind* FindKind(std::string_view name) {
    const auto found = std::ranges::find(kKinds, name, &Kind::name);
    return found == std::end(kKinds) ? nullptr : found;
}

// What each file is used as.
std::map<fs::path, std::vector<std::string>> FindUses(const std::vector<fs::path>& pictures) {
    std::map<std::string, fs::path, std::less<>> own;
    std::map<fs::path, std::vector<std::string>> uses;
    for (const fs::path& file : pictures) {
        const std::string name = file.stem(), kind = name.substr(0, name.find('-'));
        own[name] = file;
        // A file with a suffix, such as "cover-2", serves its own kind alone. One of an unknown
        // kind is entered too, so that its job reports it.
        if (name != kind || !FindKind(kind)) uses[file] = {kind};
    }
    for (const Kind& kind : kKinds) {
        // With "cover" alone, "advert" goes by "recommend2" and "banner" to "cover", while "title"
        // has no fallback and gets no picture.
        const Kind* from = &kind;
        while (from && !own.contains(from->name)) from = FindKind(from->fallback);
        if (from) uses[own.find(from->name)->second].emplace_back(kind.name);
    }
    return uses;
}

std::string NameOf(const fs::path& file, const std::string& book, const std::set<std::string>& rivals) {
    // Without a hyphen, min turns npos into an empty rest: for the book "tale", "cover" becomes
    // "tale", and "cover-2" becomes "tale-2".
    const std::string stem = file.stem(), name = book + stem.substr(std::min(stem.find('-'), stem.size()));
    CheckName(name);
    for (const std::string& rival : rivals)
        if (name == rival || name.starts_with(rival + "-"))
            throw std::runtime_error(fmt::format(
                "it would be called \"{}\", like a picture of the book \"{}\"; give it another name", name, rival));
    return name;
}

}  // namespace

void PlanPictures(BookFolder& folder, BookFiles& files, const Drawings& drawings, const std::set<std::string>& rivals) {
    // Jobs run later, so `rivals` is copied, while folder, files and drawings must outlive them.
    const auto pack = [=, &folder, &files, &drawings](const fs::path& file, const std::vector<std::string>& kinds) {
        const std::string name = NameOf(file, files.id, rivals);
        if (!FindKind(kinds.front()))
            throw std::runtime_error("the library has no pictures of the kind " + kinds.front());
        const std::string picture = drawings.File(file, Drawings::Form::Picture);
        folder.Note(file, Drawings::MistakesIn(file));
        const auto bundled = [&](const std::string& bytes) {
            return BundleWriter{.name = name, .assets = {{name, AssetType::Texture, bytes}}}.Write(files.key);
        };
        const std::string whole = bundled(picture);
        for (const std::string& kind : kinds) {
            if (kind != "advert") {
                const std::string bundle = kind == "icon" ? bundled(drawings.File(file, Drawings::Form::Icon)) : whole;
                files.Put(fmt::format("android/picture/{}/{}_{}", kind, core::ToLower(kind), name), bundle,
                          BookFiles::Renewed::Yes);
                continue;
            }
            // A JPEG opens with these two bytes and goes out unchanged; others are drawn anew.
            const bool isJpeg = picture.starts_with("\xff\xd8");
            files.Put("covers/" + name + ".jpg", isJpeg ? picture : drawings.File(file, Drawings::Form::Photo),
                      BookFiles::Renewed::Yes);
        }
    };
    const auto pictures = folder.FilesIn(folder / "pictures", Drawings::IsPicture, Drawings::kKind);
    for (const auto& use : FindUses(pictures)) folder.Plan(use.first, [=] { pack(use.first, use.second); });
}

}  // namespace pack
