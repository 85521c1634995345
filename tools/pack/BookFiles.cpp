/*
 * Gathers the files of a book's next edition and holds back what differs from the content folder
 * until ComeOut moves it into place. Put, PutBundle and PutAgain enter each file in one map, from
 * which PutList makes the list of bundles and Record the table that a later edition finds as
 * LastFiles. The lock guards the map and the waiting paths while files are put; PutList, Record
 * and ComeOut go through them without it, so all putting must have ended by then.
 */
#include "BookFiles.h"

#include <fmt/core.h>

#include <algorithm>
#include <set>
#include <stdexcept>

#include "core/Files.h"
#include "resource/renewable/RenewalDigest.h"

namespace pack {

using core::Files;
using core::Json;
using Resource::BundleFile;
using Resource::BundleWriter;

std::string BookFiles::PathOf(const std::string& bundle) const {
    return fmt::format("{}/bookdata/{}/{}", kBookFolder, id, bundle);
}

// The record decides: a bundle that lies in the content folder but is not in the last edition's
// record counts as none.
Resource::BundleRef BookFiles::LastBundle(const std::string& bundle) const {
    const std::string file = PathOf(bundle);
    if (!LastFiles().Find(file)) return nullptr;
    try {
        return BundleFile::Open(content / file);
    } catch (const std::exception&) {  // it is damaged, or was signed with another key
        return nullptr;
    }
}

std::string BookFiles::ReadLast(const Resource::BundleRef& last, const std::string& name, Resource::AssetType type) {
    const BundleFile::Entry* const asset = last ? last->Find(name, type) : nullptr;
    try {
        return asset ? last->Read(*asset) : "";
    } catch (const std::runtime_error&) {
        return "";
    }
}

Json BookFiles::ParseLast(const Resource::BundleRef& last, const std::string& name, Resource::AssetType type) {
    const std::string text = ReadLast(last, name, type);
    return text.empty() ? Json() : Json::Parse(text);
}

void BookFiles::Put(const std::string& path, const std::string& bytes, Renewed renewed) {
    const std::int64_t most = path.starts_with("audio/") ? kLargestRenewedSound : kLargestRenewed;
    if (renewed == Renewed::Yes && std::ssize(bytes) > most)
        throw std::runtime_error(
            fmt::format("for the library it may have {} MB, and it has {}", most >> 20, bytes.size() >> 20));
    // A file that is not there yet reads as no value, which differs even from empty bytes, so an
    // empty new file is written too.
    const bool isNew = Files::Read(content / path) != bytes;
    try {
        if (isNew) Files::Write(content / kWaiting / path, bytes, Files::Access::Normal, Files::Flush::Later);
    } catch (const std::runtime_error&) {  // as on a full disk
        // Noted before the error goes on, since a caller may catch it and carry on with other
        // files.
        areWhole = false;
        throw;
    }
    const std::string digest = renewed == Renewed::Yes ? RenewalDigest(bytes) : "";
    const std::lock_guard guard(lock);
    files[path] = {digest, ""};
    if (isNew) waiting.push_back(path);
}

std::string BookFiles::PutBundle(const std::string& bundle, Assets assets) {
    const std::string name = "bookdata/" + id + "/" + bundle, path = PathOf(bundle);
    const std::string bytes = BundleWriter{.name = name, .assets = std::move(assets)}.Write(key);
    Put(path, bytes);
    // Put takes the same lock and enters the file with an empty hash, so the hash can only be set
    // after it has returned.
    const std::lock_guard guard(lock);
    files[path].hash = BundleWriter::HashOf(bytes);
    return bytes;
}

void BookFiles::AddFromLast(const std::string& bundle, Assets& assets,
                            const std::function<bool(const std::string&)>& isWanted) const {
    const Resource::BundleRef before = LastBundle(bundle);
    if (!before) return;
    std::uint64_t size = 0;
    std::set<std::string> there;
    for (const BundleWriter::Asset& each : assets) size += each.bytes.size(), there.insert(each.name);
    for (const BundleFile::Entry& each : before->Entries()) {
        // What is already in `assets` wins over an old asset of the same name, whatever its type.
        // One that is too large is passed over without ending the search: with 10 MB left, an
        // asset of 12 MB is skipped and a later one of 3 MB still gets in.
        if (there.contains(each.name) || !isWanted(each.name) || size + each.size > kLargestBundle) continue;
        size += each.size;
        assets.push_back({each.name, each.type, before->Read(each)});
    }
}

bool BookFiles::PutAgain(const std::string& path) {
    const Json* const digest = LastFiles().Find(path);
    if (!digest || !Files::Exists(content / path) || fs::is_empty(content / path))
        return false;  // as after a power cut
    // The file stays where it is and does not join the waiting ones. Its digest comes from the
    // last record, but a bundle's hash is not kept there and is worked out from the bytes again.
    const std::string hash = IsBundle(path) ? BundleWriter::HashOf(ReadFile(content / path)) : "";
    const std::lock_guard guard(lock);
    files[path] = {digest->ToText(), hash};
    return true;
}

void BookFiles::PutList() {
    std::string elements;
    for (const auto& [path, file] : files) {
        if (!IsBundle(path)) continue;
        // "background/pier" becomes the element "background_pier". The map is sorted by path, so
        // the same bundles give the same text, and Put then finds nothing new.
        std::string element = path.substr(PathOf("").size());
        std::ranges::replace(element, '/', '_');
        elements += fmt::format("  <{} hc=\"{}\"/>\n", element, file.hash);
    }
    if (!elements.empty()) Put(list, "<Root version=\"1\">\n" + elements + "</Root>\n");
}

Json BookFiles::Record() const {
    Json record = Json::Object();
    // Files that are not renewed have an empty digest but are entered all the same, for LastBundle
    // and PutAgain go by whether the path is there.
    for (const auto& [path, file] : files) record.Set(path, file.digest);
    return record;
}

void BookFiles::ComeOut(const Json& record) {
    if (record != last) {
        waiting.push_back(kEditions + "/" + id + ".json");
        Files::Write(content / kWaiting / waiting.back(), record.ToJson());
    }
    // All folders are made before the first move, so that a failure here leaves the published
    // files as they were.
    for (const std::string& each : waiting) Files::MakeFolders((content / each).parent_path());
    // Nothing needs room any more.
    for (const std::string& each : waiting)
        if (const fs::path file = content / kWaiting / each; Files::Exists(file)) Files::Move(file, content / each);
}

}  // namespace pack
