/*
 * Packs the app's own assets into bundles in the content folder and lists them for devices.
 * PublishApp holds the folder's lock and returns early while the stored stamp still matches.
 * Otherwise WriteBundles collects and checks the assets, writes the bundles that differ, then the
 * hashes for each platform, then the signed list, and last deletes what the list has dropped. A
 * refusal while collecting or checking comes before any bundle is written. ListMaze takes the same
 * lock and renews just the map's entry in a list.
 */
#include "App.h"

#include <fmt/core.h>

#include <algorithm>
#include <cctype>
#include <cstring>
#include <map>
#include <pugixml.hpp>
#include <stdexcept>
#include <tuple>
#include <utility>

#include "core/Colors.h"
#include "core/Digest.h"
#include "core/Files.h"
#include "core/FolderLock.h"
#include "core/Json.h"
#include "engine/audio/SoundReader.h"
#include "engine/render/PictureFile.h"
#include "proofreading/Outline.h"
#include "resource/bundles/AssetPlace.h"
#include "resource/bundles/ResourceXmlData.h"

namespace pack {

using core::Files;
using Resource::AssetData;
using Resource::AssetType;
using Resource::BundleWriter;
using Resource::ResourceXmlData;

namespace {

constexpr const char* kList = "wwwResourceS.xml";
constexpr const char* kShipped = "shipped.xml";

[[noreturn]] void Refuse(const fs::path& file, const std::string& why) {
    throw std::runtime_error(Shown(file) + ": " + why);
}

// In an address #, ? and % are no part of a name, and on a device neither \ nor a last _temp is.
bool CanBeFetched(const std::string& bundle) {
    const auto isOdd = [](char c) { return std::iscntrl(static_cast<unsigned char>(c)) || std::strchr("#?%\\", c); };
    return std::ranges::none_of(bundle, isOdd) && !bundle.ends_with("_temp") && Shown(bundle) == bundle;
}

// A text, script or layout that the app could not read would shut its readers out.
std::string ReadChecked(const fs::path& file) {
    std::string text = fs::is_empty(file) ? "" : ReadText(file);
    if (EndsIn(file, {".xml"})) {
        const pugi::xml_parse_result result = pugi::xml_document().load_buffer(text.data(), text.size());
        const auto end = text.begin() + std::min(result.offset, std::ssize(text));
        if (!result)
            Refuse(file, fmt::format("line {}: {}", 1 + std::count(text.begin(), end, '\n'), result.description()));
    } else if (EndsIn(file, {".json"})) {
        try {
            const core::Json read = core::Json::Parse(text);
            // Only this file gets a second check. Its Refuse throws a plain runtime_error, which
            // the handler for JsonError below does not catch, so the message keeps the name of the
            // colour.
            if (file.filename() == "colors.json")
                for (const auto& [name, color] : read.Members())
                    if (!color.TextView().starts_with('#') || !core::TryParseColor(color.TextView()))
                        Refuse(file, fmt::format("\"{}\" needs a colour like \"#C42A5B\"", name));
        } catch (const core::JsonError& error) {
            Refuse(file, error.what());
        }
    } else if (EndsIn(file, {".script"})) {
        if (const auto fault = ScriptOutline::Of(file.stem().native(), text).error) Refuse(file, *fault);
    }
    return text;
}

// What Collect found. The maps are ordered by name, so bundles are written and listed in the same
// order on each run.
struct App {
    std::map<std::string, BundleWriter> bundles;
    std::map<std::tuple<std::string, std::string, AssetType>, fs::path> files;  // by bundle and asset
    std::int64_t changedAt = 0;
};

App Collect(const fs::path& assets) {
    App app;
    auto& bundles = app.bundles;
    constexpr auto kFollow = fs::directory_options::follow_directory_symlink;
    for (fs::recursive_directory_iterator each(assets, kFollow), end; each != end; ++each) {
        const fs::path& path = each->path();
        if (path.filename().native().starts_with('.')) {  // a system's or an editor's
            // Without this the walk would still go down into a hidden folder.
            each.disable_recursion_pending();
            continue;
        }
        if (!each->is_regular_file()) continue;
        const auto place = Resource::PlaceOf(path.lexically_relative(assets).generic_string());
        if (!place) continue;
        const fs::path file = fs::canonical(path);  // a build's are links to those that people edit
        if (!CanBeFetched(place->bundle))
            Refuse(file, "no app can fetch a file of this name; call it by letters and digits, or take it away");
        // Made at the first asset of its name. Either that asset is added below or a Refuse ends
        // the run, so no bundle in the map is empty, and assets.front() further down is valid.
        BundleWriter& bundle = bundles[place->bundle];
        bundle.name = place->bundle;
        // On a second file for the same bundle, asset and type, emplace changes nothing and
        // `first` points to the earlier one, which the message names.
        const auto [first, isNew] = app.files.emplace(std::tuple(place->bundle, place->asset, place->type), file);
        if (!isNew)
            Refuse(file, fmt::format("the app knows it as \"{}\", like {}; rename one, or take it away", place->asset,
                                     Shown(first->second)));
        // Pictures and sounds are taken as plain bytes here; CheckShown decodes them later, and
        // only those of changed bundles.
        const bool isText = place->type != AssetType::Texture && place->type != AssetType::Audio;
        bundle.assets.push_back({place->asset, place->type, isText ? ReadChecked(file) : ReadFile(file)});
        // Its folder tells when a file beside it was removed.
        app.changedAt = std::max({app.changedAt, ChangedAt(path), ChangedAt(path.parent_path())});
    }
    // Panels are built from the shared blocks.
    if (bundles.contains("ui/blocks"))
        for (auto& [name, bundle] : bundles)
            if (name.starts_with("ui/") && name != "ui/blocks" && bundle.assets.front().type == AssetType::Layout)
                bundle.dependencies = {"ui/blocks"};
    return app;
}

// Pictures and sounds, as the app itself reads them.
void CheckShown(const BundleWriter& bundle, const App& app) {
    for (const BundleWriter::Asset& asset : bundle.assets) {
        try {
            if (asset.type == AssetType::Texture) engine::PictureFile::Read(asset.bytes);
            if (asset.type == AssetType::Audio) engine::SoundReader(asset.bytes);
            // For other types the index is null, so the loop below finds no pages.
            const core::Json index = asset.type == AssetType::Atlas ? core::Json::Parse(asset.bytes) : core::Json();
            for (const core::Json& page : index["pages"].Items())
                if (!std::ranges::count(bundle.assets, page.ToText(), &BundleWriter::Asset::name))
                    throw std::runtime_error(fmt::format("its page \"{}\" is missing", page.ToText()));
        } catch (const std::runtime_error& error) {
            Refuse(app.files.at({bundle.name, asset.name, asset.type}), error.what());
        }
    }
}

Resource::AssetDataRef EntryOf(const std::string& name, const std::string& bytes) {
    auto entry = std::make_shared<AssetData>(name, 0, name, "", static_cast<double>(bytes.size()));
    entry->state = AssetData::EState::VersionCompare;
    entry->md5 = core::Md5Text(bytes);
    return entry;
}

void WriteBundles(const fs::path& assets, const fs::path& content, const fs::path& keys) {
    const std::string listFile = content / kList;
    const std::string key = PrivateKey(keys, content);
    ResourceXmlData before, list;
    if (Files::Exists(listFile)) before.Read(listFile);

    const App app = Collect(assets);
    // An empty list would take every bundle from every device.
    if (app.bundles.empty()) throw std::runtime_error(assets.string() + " has no assets of the app");

    std::map<std::string, std::string> fresh;
    core::Json hashes = core::Json::Object();
    for (const auto& [name, bundle] : app.bundles) {
        const std::string bytes = bundle.Write(key);
        // A file that is not there reads as no value, which differs from any bytes, so its bundle
        // is fresh too.
        if (Files::Read(content / name) != bytes) fresh[name] = bytes;
        hashes.Set(name, BundleWriter::HashOf(bytes));
        const Resource::AssetDataRef entry = EntryOf(name, bytes);
        for (const std::string& each : bundle.dependencies)
            entry->dependencies += (entry->dependencies.empty() ? "" : ",") + each;
        list.AddAssetData(entry);
    }
    // Reading all takes a second, so what is out already is not read again.
    for (const auto& [name, bytes] : fresh) CheckShown(app.bundles.at(name), app);
    // Nothing is written until all fresh bundles have passed, so a bad picture in the last one
    // stops the run before the first is replaced.
    for (const auto& [name, bytes] : fresh) WriteIfChanged(content / name, bytes);
    const BundleWriter root{.name = "hashes", .assets = {{Resource::kHashesAsset, AssetType::Data, hashes.ToJson()}}};
    for (const char* platform : {"android", "ios", "win32"}) WriteIfChanged(content / platform, root.Write(key));
    // The map's bundle is not made here: it is listed as it lies in content, or left out when
    // there is none.
    const auto maze = Files::Read(content / kMazeBundle);
    if (maze) list.AddAssetData(EntryOf(kMazeBundle, *maze));
    // With the old version put in, the two texts differ only when something other than the version
    // does.
    list.version = before.version;
    const bool hasChanged = list.ToText() != before.ToText();
    if (hasChanged) {
        const std::int64_t changedAt = std::max(app.changedAt, ChangedAt(PrivateKeyFile(keys)));
        // The version has to rise even when file times go back: after version 1000, a newest time
        // of 900 gives 1001, and one of 1700 gives 1700.
        list.version = std::max(static_cast<int>(changedAt), before.version + 1);
    }
    // Written after the bundles it names and before the dropped ones are deleted below, so this
    // list does not point to a file that is yet to come.
    WriteIfChanged(listFile, list.ToSignedText(key));
    // What an app with these assets need not fetch.
    if (maze) WriteIfChanged(assets / "bundles" / kMazeBundle, *maze);
    WriteIfChanged(assets / kShipped, list.ToText());
    if (!hasChanged) return;
    // Counts new and altered bundles. A list that changed only because a bundle went gives 0 here;
    // the loop below reports that one.
    const auto changed = std::ranges::count_if(list.assetDataList(), [&](const Resource::AssetDataRef& each) {
        const Resource::AssetDataRef last = before.GetAssetDataByName(each->name);
        return !last || last->md5 != each->md5;
    });
    if (changed > 0) fmt::print("{} of {} bundles have changed\n", changed, list.assetDataList().size());
    for (const auto& each : before.assetDataList())
        if (!list.GetAssetDataByName(each->name)) {
            Files::Remove(Files::JoinPath(content.native(), each->name));
            fmt::print("\"{}\" is taken back: no file is left for it\n", each->name);
        }
}

}  // namespace

void PublishApp(const fs::path& assets, const fs::path& content, const fs::path& keys) {
    const core::FolderLock lock(content);
    // Worked out anew at each call, because WriteBundles changes content, and the stamp stored at
    // the end must be of the folder as it was left.
    const auto stamp = [&] { return StampOf(keys) + StampOf(content); };
    // Taken before packing, so an edit made meanwhile is not in the stored stamp and the next run
    // packs again.
    const std::string sources = StampOf(assets);
    if (Files::Read(content / ".stamp") == sources + stamp()) return;
    WriteBundles(assets, content, keys);
    WriteIfChanged(content / ".stamp", sources + stamp());
}

void ListMaze(const fs::path& base, const fs::path& content, const std::string& key) {
    const core::FolderLock lock(content);
    using Giver = ResourceXmlData::Giver;
    const auto maze = Files::Read(content / kMazeBundle), text = Files::Read(base / kList);
    // The test below takes the giver out of the list and leaves Nobody in it. A missing map, a
    // missing or unreadable list, or another giver leads to the other branch.
    ResourceXmlData list;
    // Only what the publisher has signed is signed again.
    if (maze && text && list.ReadByText(*text) && std::exchange(list.giver, Giver::Nobody) == Giver::Publisher) {
        // Taken before the map's entry is put in, so the version rises only when that entry alters
        // the list.
        const std::string before = list.ToText();
        list.AddAssetData(EntryOf(kMazeBundle, *maze));
        // With added books it keeps the version, or a device would not go back to the list without them.
        if (base == content && list.ToText() != before) list.AddVersion();
        WriteIfChanged(content / kList, list.ToSignedText(key));
    } else if (base != content) {
        // A list made earlier from `base` must not outlive it. When `base` is content itself, the
        // list there is left as it is.
        Files::Remove(content / kList);
    }
}

}  // namespace pack
