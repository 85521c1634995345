/*
 * Keeps the list of bundles as XML and in memory. Parse fills it for both Read, from a file, and
 * ReadByText, from text that may bear a signature; ToText writes it back, and ToSignedText adds
 * the seal that IsSigned looks for. The entries stand in one vector, in order, with two indexes by
 * name and by key that share the same objects. Each index leads to the first entry with its value,
 * so changes to the list or to a key go through Append, Reindex or DropEntries.
 */
#include "resource/bundles/ResourceXmlData.h"

#include <fmt/core.h>

#include <algorithm>
#include <pugixml.hpp>

#include "core/Digest.h"
#include "core/Disk.h"
#include "core/Ed25519.h"
#include "core/Files.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "resource/bundles/PublisherKey.h"

namespace Resource {

namespace {

constexpr double kLargestSize = 1e15;

// Devices wrote sizes in their own language, with a comma for the point.
std::optional<double> ReadSize(std::string text) {
    // So "12,5" is read as 12.5.
    std::ranges::replace(text, ',', '.');
    const std::optional<double> size = core::TryParseDouble(text);
    // A value that is not a number fails the first comparison and is refused as well.
    return size && *size >= 0 && *size < kLargestSize ? size : std::nullopt;
}

// At most two decimals, no 0 before the point, and nothing at all for 0.
std::string SizeText(double size) {
    // The point is always there, so only decimals lose their zeros: 100 goes from "100.00" to
    // "100." to "100", 0.25 becomes ".25", and 0 goes from "0.00" to "0" to nothing.
    std::string text = fmt::format("{:.2f}", size);
    text.erase(text.find_last_not_of('0') + 1);
    if (text.ends_with('.')) text.pop_back();
    return text.starts_with('0') ? text.substr(1) : text;
}

// Gives null when the size or the state cannot be read, and Parse leaves such an entry out. Absent
// attributes read as empty text, and an absent state as 0.
AssetDataRef ReadEntry(const pugi::xml_node& element) {
    const auto text = [&](const char* name) { return std::string(element.attribute(name).value()); };
    const std::optional<double> size = ReadSize(text("s"));
    const std::string state = text("st");
    const std::optional<int> stateNumber = state.empty() ? 0 : core::TryParseInteger<int>(state);
    if (!size || !stateNumber) return nullptr;
    auto entry = std::make_shared<AssetData>(text("k"), 0, text("n"), text("p"), *size);
    // ToText names the elements "_0", "_1" and so on, so "_12" gives 12; without a number behind
    // the first character it is 0.
    entry->index = core::TryParseInteger<int>(std::string_view(element.name()).substr(1)).value_or(0);
    entry->state = static_cast<AssetData::EState>(*stateNumber);
    entry->md5 = text("m");
    entry->stuffix = text("f");
    entry->dependencies = text("dep");
    return entry;
}

// In the device's own list.
constexpr const char* kGiver = "givenBy";
// Used for reading and writing alike. Nobody is not among them: it is written as no attribute, and
// any other value is read as Nobody.
constexpr std::pair<ResourceXmlData::Giver, const char*> kGivers[] = {{ResourceXmlData::Giver::App, "app"},
                                                                      {ResourceXmlData::Giver::Publisher, "publisher"}};

// An XML comment, so the parser passes over it. Lists that are already signed carry these very
// characters, so changing them would leave those unrecognised.
constexpr std::string_view kSeal = "<!--publisher's signature: ", kSealEnd = "-->\n";

bool IsSigned(std::string_view text) {
    const std::size_t at = text.rfind(kSeal);
    // The seal must be the very end of the text; anything added behind it makes the list unsigned.
    if (at == text.npos || !text.ends_with(kSealEnd)) return false;
    const std::string_view signature = text.substr(at + kSeal.size());
    // The opening ends with a space and the closing begins with a dash, so the two cannot overlap
    // and the length cannot go below 0.
    const auto bytes = core::FromBase64(signature.substr(0, signature.size() - kSealEnd.size()));
    return bytes && PublisherKey::Fits(*bytes, text.substr(0, at));
}

}  // namespace

bool ResourceXmlData::Read(const std::string& file) {
    try {
        const std::optional<std::string> text = core::Files::Read(file);
        if (!text) return false;
        const Found found = Parse(*text, "EM");
        // XML without a version still sets the path, though the answer is false.
        if (found != Found::NoXml) path = file;
        return found == Found::Manifest;
    } catch (const std::exception& error) {
        core::Log::Warning("{}", error.what());
        return false;
    }
}

bool ResourceXmlData::ReadByText(std::string_view text) {
    const Found found = Parse(text, "OOO:");
    // After Parse, which took the giver from an attribute that anyone can write; for text handed
    // in, only the signature counts.
    if (found == Found::Manifest) giver = IsSigned(text) ? Giver::Publisher : Giver::Nobody;
    // Unlike Read, this is also true for XML without a version, of which nothing was taken over.
    return found != Found::NoXml;
}

// Both failures return before anything is changed, so the list keeps its former contents. The
// second argument only begins the line in the log.
ResourceXmlData::Found ResourceXmlData::Parse(std::string_view text, const char* failure) {
    pugi::xml_document document;
    if (const auto result = document.load_buffer(text.data(), text.size()); !result) {
        core::Log::Warning("{} The list of bundles cannot be read: {} at byte {}", failure, result.description(),
                           result.offset);
        return Found::NoXml;
    }
    const pugi::xml_node root = document.document_element();
    const std::optional<int> found = core::TryParseInteger<int>(root.attribute("version").value());
    if (!found) {
        core::Log::Warning("The list of bundles has no version");
        return Found::NoVersion;
    }
    version = *found;
    giver = Giver::Nobody;
    for (const auto& [each, name] : kGivers)
        if (root.attribute(kGiver).value() == std::string_view(name)) giver = each;
    DropEntries();
    for (const pugi::xml_node& each : root.children())
        if (each.type() == pugi::node_element)
            if (const AssetDataRef entry = ReadEntry(each)) Append(entry);
    return Found::Manifest;
}

std::string ResourceXmlData::ToText() const {
    pugi::xml_document document;
    pugi::xml_node root = document.append_child("Root");
    root.append_attribute("version") = version;
    for (const auto& [each, name] : kGivers)
        if (giver == each) root.append_attribute(kGiver) = name;
    int index = 0;
    for (const AssetDataRef& each : entries) {
        // Numbered afresh by position, whatever index the entries have: the third one is "_2".
        pugi::xml_node element = root.append_child(fmt::format("_{}", index++).c_str());
        const auto set = [&](const char* name, const std::string& value) {
            element.append_attribute(name) = value.c_str();
        };
        set("n", each->name);
        set("k", each->key);
        set("s", SizeText(each->size));
        set("st", std::to_string(static_cast<int>(each->state)));
        set("m", each->md5);
        set("dep", each->dependencies);
        // These two are left out when empty, while the attributes above are always there.
        if (!each->path.empty()) set("p", each->path);
        if (!each->stuffix.empty()) set("f", each->stuffix);
    }
    struct Text : pugi::xml_writer {
        std::string text;
        // The writer may be called several times for one document, so each piece is appended.
        void write(const void* data, std::size_t size) override { text.append(static_cast<const char*>(data), size); }
    } writer;
    document.save(writer, " ");
    return std::move(writer.text);
}

std::string ResourceXmlData::ToSignedText(std::string_view privateKey) const {
    // Signs exactly the bytes that stand before the seal, which IsSigned cuts out again; even a
    // changed space would break it.
    const std::string text = ToText();
    return fmt::format("{}{}{}{}", text, kSeal, core::ToBase64(core::Ed25519::Sign(text, privateKey)), kSealEnd);
}

// Written without a seal; the giver is kept as the attribute that Parse reads back.
void ResourceXmlData::Write(const std::string& file) const { core::Disk::WriteFetched(file, ToText()); }

// The three belong together: an index left filled would still give entries that the list no longer
// has.
void ResourceXmlData::DropEntries() {
    entries.clear();
    byName.clear();
    byKey.clear();
}

void ResourceXmlData::Append(const AssetDataRef& entry) {
    entries.push_back(entry);
    // An emplace leaves a value that is there already, so of two entries with one name the first
    // is found, though both are in the list.
    byName.emplace(entry->name, entry);
    byKey.emplace(entry->key, entry);
}

namespace {
AssetDataRef FindIn(const auto& index, std::string_view key) {
    const auto found = index.find(key);
    return found == index.end() ? nullptr : found->second;
}
}  // namespace

AssetDataRef ResourceXmlData::GetAssetDataByName(std::string_view name) const { return FindIn(byName, name); }
AssetDataRef ResourceXmlData::GetAssetDataByKey(std::string_view key) const { return FindIn(byKey, key); }
bool ResourceXmlData::RemoveAssetDataByName(std::string_view name) { return Remove(GetAssetDataByName(name)); }
bool ResourceXmlData::RemoveAssetDataByKey(std::string_view key) { return Remove(GetAssetDataByKey(key)); }

// The callers hand over a reference of their own, so the entry is still alive for its name and key
// after it has left the list.
bool ResourceXmlData::Remove(const AssetDataRef& entry) {
    if (!entry) return false;
    // Compares pointers, so another entry of the same name stays, and Reindex lets it be found
    // from now on.
    std::erase(entries, entry);
    Reindex(byName, &AssetData::name, entry->name);
    Reindex(byKey, &AssetData::key, entry->key);
    return true;
}

std::size_t ResourceXmlData::RemoveIf(const std::function<bool(const AssetData& entry)>& isGone) {
    // Taken out first, because DropEntries would clear them. The rest is put back in its old
    // order, so isGone must not look into this list meanwhile.
    const std::vector<AssetDataRef> before = std::exchange(entries, {});
    DropEntries();
    for (const AssetDataRef& each : before)
        if (!isGone(*each)) Append(each);
    return before.size() - entries.size();
}

// Makes the index lead to the first entry that still has the value, or forgets the value when
// there is none. It searches the whole list, so the entries must be changed before it is called.
void ResourceXmlData::Reindex(Index& index, std::string AssetData::*field, const std::string& value) {
    const auto first = std::ranges::find(entries, value, field);
    if (first == entries.end())
        index.erase(value);
    else
        index[value] = *first;
}

void ResourceXmlData::AddAssetData(const AssetDataRef& entry) {
    if (!entry) return;
    const AssetDataRef known = GetAssetDataByName(entry->name);
    if (!known) return Append(entry);
    // The known entry is changed in place, so whoever holds it sees the new values, and its state
    // and path stay as they are.
    known->md5 = entry->md5;
    known->size = entry->size;
    known->version = entry->version;
    if (known->key == entry->key) return;
    // The new key is in the entry before the search begins. When "a" becomes "b", this call drops
    // "a" or gives it to another entry that has it, and the next one sets "b".
    Reindex(byKey, &AssetData::key, std::exchange(known->key, entry->key));
    Reindex(byKey, &AssetData::key, known->key);
}

std::vector<std::string> AssetData::DependsOn() const {
    std::vector<std::string> names;
    // Without this an empty text would give one empty name.
    if (dependencies.empty()) return names;
    std::string_view left = dependencies;
    for (std::size_t comma; (comma = left.find(',')) != left.npos; left.remove_prefix(comma + 1))
        names.emplace_back(left.substr(0, comma));
    // What is behind the last comma: "a,b" gives "a" in the loop and "b" here.
    names.emplace_back(left);
    return names;
}

// The constructor takes five of the values and the rest are set one by one, so a new field must be
// added here too. proc and currentSize of the base are not carried over.
AssetDataRef AssetData::Copy() const {
    auto copy = std::make_shared<AssetData>(key, version, name, path, size);
    copy->index = index;
    copy->state = state;
    copy->md5 = md5;
    copy->stuffix = stuffix;
    copy->dependencies = dependencies;
    return copy;
}

ManifestRef ResourceXmlData::Copy() const {
    auto copy = std::make_shared<ResourceXmlData>();
    copy->version = version;
    copy->path = path;
    copy->giver = giver;
    // Copies the entries themselves, so changes to one list do not show in the other, and Append
    // builds indexes that lead to the copies.
    for (const AssetDataRef& each : entries) copy->Append(each->Copy());
    return copy;
}

CLASS_MEMBERS(DownloadProc, core::Object, proc, currentSize)
CLASS_MEMBERS(AssetData, DownloadProc, dependencies, index, key, type, name, version, size, state, md5, path, stuffix,
              CONSTRUCTOR(std::string, int, std::string, std::string, double))
CLASS_MEMBERS(ResourceXmlData, core::Object, version, path, PROPERTY(assetDataList), Read, Write, Save,
              GetAssetDataByName, GetAssetDataByKey, ReadByText, ReadByByte,
              NAMED(GetRootDocument, &ResourceXmlData::ToText), Clear, AddVersion, RemoveAssetDataByName,
              RemoveAssetDataByKey, AddAssetData)

}  // namespace Resource
