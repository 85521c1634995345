#pragma once

// One bundle: named assets in one file, written by tools/pack and signed by the publisher.
//
//     const BundleRef bundle = BundleFile::Open(path);                 // reads the header and the directory only
//     if (const BundleFile::Entry* entry = bundle->Find("language")) std::string text = bundle->Read(*entry);
//
// The file, numbers little-endian, texts as length (u16) and bytes:
//     "VRLB", format (u32), length of the file (u64), length of the directory (u32), SHA-256 of the directory,
//     name, number of dependencies (u16), their names, signature of all bytes before it (64)
//     directory: number of assets (u32), each: name, type (u8), codec (u8), place in the file, packed length, length
//     (u64 each), SHA-256 of the packed bytes; sorted by name and type
//     the packed bytes of the assets, one behind the other; those that are the same for several stand there once
// So the signature holds for every byte, one asset is checked without the rest, and the same assets give the same file.
//
// Only what the publisher has signed (PublisherKey.h) can be opened at all. What stands before the signature is read
// first, and nothing is done with it until that fits.
//
// An open bundle never changes, and any thread may read it. Its file must be replaced, never written over.

#include <cstdint>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace Resource {

enum class AssetType : std::uint8_t {
    Layout = 1,
    Text = 2,
    Atlas = 3,    // an index of pictures, which lie in the textures beside it
    Texture = 4,  // a PNG, JPEG or WebP file
    Audio = 5,    // an OGG, WAV or MP3 file
    Material = 6,
    Font = 7,
    Effect = 8,
    Clip = 9,
    Data = 10,  // JSON
};

// The asset of the bundle that is named like the platform: the Hash of every other bundle by its name, as JSON.
inline constexpr const char* kHashesAsset = "assetbundlemanifest";

// This is no whole bundle of the publisher's: the file, and not the device, is to blame.
struct BundleError : std::runtime_error {
    using std::runtime_error::runtime_error;
};
// Somebody else has signed it.
struct ForeignBundle : BundleError {
    using BundleError::BundleError;
};

class BundleFile;
using BundleRef = std::shared_ptr<const BundleFile>;

class BundleFile {
public:
    struct Entry {
        std::string name;
        AssetType type;
        enum class Codec : std::uint8_t { Plain = 0, Gzip = 1 } codec;
        std::uint64_t place, packed, size;
        std::string digest;
    };

    // Both throw BundleError with the reason when this is no whole bundle, or not the publisher's.
    static BundleRef Open(const std::string& path);
    static BundleRef FromBytes(std::string bytes);
    ~BundleFile();
    BundleFile(const BundleFile&) = delete;
    BundleFile& operator=(const BundleFile&) = delete;

    const std::string& Name() const { return name; }
    const std::vector<std::string>& Dependencies() const { return dependencies; }
    const std::vector<Entry>& Entries() const { return entries; }
    // 32 hexadecimal digits that change with any asset.
    std::string Hash() const;

    const Entry* Find(std::string_view asset) const;  // the first of that name, or null
    const Entry* Find(std::string_view asset, AssetType type) const;
    // Throws when the bytes are not those that were packed.
    std::string Read(const Entry& entry) const;
    // Looks at every asset; throws like Read.
    void CheckAll() const;
    // Whether it was signed for this place, "…/files/text/const" for "text/const", or is on its way there: another one
    // of the publisher's does not stand in for it.
    bool BelongsAt(std::string_view path) const;

    // Whether the file's length is the one that it claims: all there is to fear from a transfer that broke off.
    static bool HasWholeLength(const std::string& path);
    // Whether it is a file that begins as bundles do, whole or not.
    static bool BeginsAsOne(const std::string& path);

private:
    BundleFile() = default;
    void Parse();

    std::string held;        // of FromBytes
    void* mapped = nullptr;  // of Open
    std::string_view bytes;  // the whole file
    std::string name, directoryDigest;
    std::vector<std::string> dependencies;
    std::vector<Entry> entries;
};

// Makes a bundle; the packer and tests do.
struct BundleWriter {
    std::string name;
    std::vector<std::string> dependencies{};
    struct Asset {
        std::string name;
        AssetType type;
        std::string bytes;
    };
    std::vector<Asset> assets{};

    // The same input gives the same bytes.
    std::string Write(std::string_view privateKey) const;
    // What BundleFile::Hash will say of them.
    static std::string HashOf(std::string_view written);
};

}  // namespace Resource
