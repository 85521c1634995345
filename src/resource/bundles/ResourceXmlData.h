#pragma once

// The version manifest: which bundles make up one version of the content. The content server has the current one,
// wwwResourceS.xml; the app keeps its own, local.xml, which tells what lies on this device.
//
//     <Root version="5"><_0 n="text/const" k="text/const" s="20480" st="1" m="9e10…" dep="" /></Root>
//     <!--publisher's signature: Zm9v…-->
//
// The signature is of all that stands before it. Content servers from before it came give none, and apps from before it
// came read past it.

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/Type.h"
#include "script/host/Bytes.h"

namespace Resource {

// How far a download has come.
class DownloadProc : public core::Object {
    CLASS_TYPE(DownloadProc)

public:
    float proc = 0;         // 0 to 1
    float currentSize = 0;  // bytes
};

// One bundle of a manifest.
class AssetData : public DownloadProc {
    CLASS_TYPE(AssetData)

public:
    // What an update does with it: nothing; fetches it when it is new or has changed; fetches it at every new version.
    CLASS_ENUM(EState, Ignore = 0, VersionCompare = 1, Force = 2)

    AssetData() = default;
    AssetData(std::string key, int version, std::string name, std::string path, double size)
        : key(std::move(key)), name(std::move(name)), version(version), size(size), path(std::move(path)) {}

    std::string dependencies;  // names, divided by commas
    int index = 0;             // as it was read
    std::string key;
    int type = 0;
    std::string name;  // of the file below the data folders
    int version = 0;
    double size = 0;
    EState state = EState::Ignore;
    std::string md5;
    std::string path;     // where it is saved, if not under its name
    std::string stuffix;  // not empty: it lies beside the version folders, not in one

    const std::string& SavePath() const { return path.empty() ? name : path; }
    std::vector<std::string> DependsOn() const;  // the pieces between the commas as they are
    std::shared_ptr<AssetData> Copy() const;
};
using AssetDataRef = std::shared_ptr<AssetData>;

class ResourceXmlData : public core::Object {
    CLASS_TYPE(ResourceXmlData)

public:
    int version = 0;
    std::string path;  // the file it belongs to
    // Who answers for it. Whoever stands in the line can write a list that nobody answers for, with any version.
    enum class Giver { Nobody, App, Publisher } giver = Giver::Nobody;

    // Without a version it is another document: everything stays as it was, which Read reports as false and ReadByText
    // does not. An entry without a size is left out.
    // One of this device tells by itself who gave it.
    bool Read(const std::string& file);
    bool ReadByText(std::string_view text);  // as the content server has it; false when it is no XML
    bool ReadByByte(const Quelba::Bytes& bytes) { return ReadByText(bytes); }

    std::string ToText() const;
    std::string ToSignedText(std::string_view privateKey) const;
    void Write(const std::string& file) const;
    void Save() const { Write(path); }

    const std::vector<AssetDataRef>& assetDataList() const { return entries; }
    AssetDataRef GetAssetDataByName(std::string_view name) const;  // null when there is none
    AssetDataRef GetAssetDataByKey(std::string_view key) const;
    bool RemoveAssetDataByName(std::string_view name);
    bool RemoveAssetDataByKey(std::string_view key);
    // All of them at once; returns how many there were.
    std::size_t RemoveIf(const std::function<bool(const AssetData& entry)>& isGone);
    // One of a name that is there already only gives it its key, digest, size and version.
    void AddAssetData(const AssetDataRef& entry);
    void AddVersion() { ++version; }
    void Clear() {}  // scripts may call it before they write: the entries stay

    // With entries of its own.
    std::shared_ptr<ResourceXmlData> Copy() const;

private:
    using Index = std::map<std::string, AssetDataRef, std::less<>>;
    enum class Found { NoXml, NoVersion, Manifest };
    // `failure` begins its line in the log, and tells whose text it was: "EM" a file's, "OOO:" the server's.
    Found Parse(std::string_view text, const char* failure);
    void DropEntries();
    void Append(const AssetDataRef& entry);
    bool Remove(const AssetDataRef& entry);
    void Reindex(Index& index, std::string AssetData::*field, const std::string& value);

    std::vector<AssetDataRef> entries;
    Index byName, byKey;  // the first of each
};
using ManifestRef = std::shared_ptr<ResourceXmlData>;

}  // namespace Resource
