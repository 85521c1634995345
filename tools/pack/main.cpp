// Makes the bundles that the content server gives out.
//
//     pack publish ASSETS CONTENT KEYS
//         Every bundle of the app from the folder assets/ of a build, which has the drawn art too, with their list, in
//         CONTENT. What has not changed is left as it is. The list's version is the time of the last change, so it
//         rises with every change and only then.
//     pack covers FOLDER CONTENT KEYS
//         Each picture of the folder as a bundle of its own, under every name by which the app asks for a book's
//         picture.
//     pack bundle NAME FOLDER FILE KEYS
//         One bundle from all files of a folder, each under its name without the ending. Prints its hash.
//
// KEYS is a folder with the publisher's keys. Where it has none, a pair is made: for development only. Keep
// publisher.private to yourself; the other one is the app's setting publisherKey.
#include <fmt/core.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <map>
#include <stdexcept>
#include <string>
#include <string_view>

#include "core/Digest.h"
#include "core/Ed25519.h"
#include "core/Files.h"
#include "core/Utf.h"
#include "resource/bundles/AssetPlace.h"
#include "resource/bundles/BundleFile.h"
#include "resource/bundles/ResourceXmlData.h"

namespace fs = std::filesystem;
using core::Files;
using Resource::AssetData;
using Resource::AssetType;
using Resource::BundleWriter;
using Resource::ResourceXmlData;

namespace {

constexpr const char* kList = "wwwResourceS.xml";
constexpr const char* kPrivateKey = "/publisher.private";

std::string ReadFile(const fs::path& path) {
    std::optional<std::string> bytes = Files::Read(path.string());
    if (!bytes) throw std::runtime_error(path.string() + " is missing");
    return std::move(*bytes);
}

std::string PrivateKey(const std::string& folder) {
    const std::string secret = folder + kPrivateKey, open = folder + "/publisher.key";
    if (const std::optional<std::string> text = Files::Read(secret)) {
        if (const std::optional<std::string> key = core::FromBase64(core::Trim(*text))) return *key;
        throw std::runtime_error(secret + " is no key");
    }
    const core::Ed25519::KeyPair pair = core::Ed25519::MakeKeys();
    // The private one last: once it is there, the pair counts as made.
    Files::Write(open, core::ToBase64(pair.publicKey) + "\n");
    Files::Write(secret, core::ToBase64(pair.privateKey) + "\n", Files::Access::Private);
    return pair.privateKey;
}

bool WriteIfChanged(const std::string& file, const std::string& bytes) {
    if (Files::Read(file) == bytes) return false;
    Files::Write(file, bytes, Files::Access::Normal, Files::Flush::Later);
    return true;
}

// --- All of the app

// In seconds since 1970.
std::int64_t ChangedAt(const fs::path& path) {
    const auto time =
        std::chrono::file_clock::to_sys(std::min(fs::last_write_time(path), fs::file_time_type::clock::now()));
    return std::chrono::duration_cast<std::chrono::seconds>(time.time_since_epoch()).count();
}

struct App {
    std::map<std::string, BundleWriter> bundles;
    std::int64_t changedAt = 0;
};

App Collect(const fs::path& assets) {
    App app;
    auto& bundles = app.bundles;
    for (const fs::directory_entry& each :
         fs::recursive_directory_iterator(assets, fs::directory_options::follow_directory_symlink)) {
        if (!each.is_regular_file()) continue;
        const auto place = Resource::PlaceOf(each.path().lexically_relative(assets).generic_string());
        if (!place) continue;
        BundleWriter& bundle = bundles[place->bundle];
        bundle.name = place->bundle;
        bundle.assets.push_back({place->asset, place->type, ReadFile(each.path())});
        // Its folder tells when a file beside it was removed.
        app.changedAt = std::max({app.changedAt, ChangedAt(each.path()), ChangedAt(each.path().parent_path())});
    }
    // Panels are built from the shared blocks.
    if (bundles.contains("ui/blocks"))
        for (auto& [name, bundle] : bundles)
            if (name.starts_with("ui/") && name != "ui/blocks" && bundle.assets.front().type == AssetType::Layout)
                bundle.dependencies = {"ui/blocks"};
    return app;
}

void Publish(const fs::path& assets, const std::string& content, const std::string& keys) {
    const std::string key = PrivateKey(keys), listFile = content + "/" + kList;
    ResourceXmlData before, list;
    if (Files::Exists(listFile)) before.Read(listFile);

    const App app = Collect(assets);
    // An empty list would take every bundle from every device.
    if (app.bundles.empty()) throw std::runtime_error(assets.string() + " has no assets of the app");

    int written = 0;
    for (const auto& [name, bundle] : app.bundles) {
        const std::string bytes = bundle.Write(key), file = content + "/" + name;
        written += WriteIfChanged(file, bytes);
        auto entry = std::make_shared<AssetData>(name, 0, name, "", static_cast<double>(bytes.size()));
        entry->state = AssetData::EState::VersionCompare;
        entry->md5 = core::Md5Text(bytes);
        for (const std::string& each : bundle.dependencies)
            entry->dependencies += (entry->dependencies.empty() ? "" : ",") + each;
        list.AddAssetData(entry);
    }
    list.version = before.version;
    if (list.ToText() == before.ToText()) return;

    const std::int64_t changedAt = std::max(app.changedAt, ChangedAt(keys + kPrivateKey));
    list.version = std::max(static_cast<int>(changedAt), before.version + 1);
    list.Write(listFile);
    for (const auto& each : before.assetDataList())
        if (!list.GetAssetDataByName(each->name)) Files::Remove(Files::JoinPath(content, each->name));
    fmt::print("{} of {} bundles have changed\n", written, list.assetDataList().size());
}

// --- Pictures of books

void Covers(const fs::path& folder, const std::string& content, const std::string& keys) {
    constexpr const char* kinds[] = {"icon", "cover", "title", "banner", "square", "recommend", "recommend2", "today"};
    const std::string key = PrivateKey(keys);
    for (const fs::directory_entry& each : fs::directory_iterator(folder)) {
        const std::string book = each.path().stem().string();
        const BundleWriter bundle{.name = book, .assets = {{book, AssetType::Texture, ReadFile(each.path())}}};
        const std::string bytes = bundle.Write(key);
        for (const char* kind : kinds)
            WriteIfChanged(fmt::format("{}/android/picture/{}/{}_{}", content, kind, kind, book), bytes);
    }
}

// --- One bundle

AssetType TypeOf(const fs::path& file) {
    static const std::map<std::string, AssetType> types = {
        {".xml", AssetType::Layout},  {".txt", AssetType::Text},      {".script", AssetType::Text},
        {".json", AssetType::Data},   {".atlas", AssetType::Atlas},   {".png", AssetType::Texture},
        {".jpg", AssetType::Texture}, {".webp", AssetType::Texture},  {".ogg", AssetType::Audio},
        {".wav", AssetType::Audio},   {".mp3", AssetType::Audio},     {".mat", AssetType::Material},
        {".font", AssetType::Font},   {".effect", AssetType::Effect}, {".clip", AssetType::Clip},
    };
    const auto found = types.find(core::ToLower(file.extension().string()));
    if (found == types.end())
        throw std::runtime_error(file.string() + ": files of this kind have no place in a bundle");
    return found->second;
}

void MakeBundle(const std::string& name, const fs::path& folder, const std::string& file, const std::string& keys) {
    BundleWriter bundle{.name = name};
    for (const fs::directory_entry& each : fs::directory_iterator(folder))
        if (each.is_regular_file())
            bundle.assets.push_back({each.path().stem().string(), TypeOf(each.path()), ReadFile(each.path())});
    const std::string bytes = bundle.Write(PrivateKey(keys));
    Files::Write(file, bytes);
    fmt::print("{}\n", Resource::BundleFile::FromBytes(bytes)->Hash());
}

}  // namespace

int main(int count, char** words) {
    const std::string_view what = count > 1 ? words[1] : "";
    try {
        if (what == "publish" && count == 5) {
            Publish(words[2], words[3], words[4]);
        } else if (what == "covers" && count == 5) {
            Covers(words[2], words[3], words[4]);
        } else if (what == "bundle" && count == 6) {
            MakeBundle(words[2], words[3], words[4], words[5]);
        } else {
            fmt::print(stderr,
                       "pack publish ASSETS CONTENT KEYS\npack covers FOLDER CONTENT KEYS\npack bundle NAME FOLDER "
                       "FILE KEYS\n");
            return 2;
        }
        return 0;
    } catch (const std::exception& error) {
        fmt::print(stderr, "The bundles could not be packed: {}\n", error.what());
        return 1;
    }
}
