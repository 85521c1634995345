#pragma once

// A book's files on the content server: those of its last edition, and those that are put into the next one. What is
// new waits aside until all of it is there, and comes out then, with the record last. Any thread may put some.
//
// Most of them are bundles that the book's info.xml lists, and are called here as there: "background/pier".

#include <atomic>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "Publishing.h"
#include "core/Json.h"
#include "resource/bundles/ArrivingBundle.h"
#include "resource/bundles/BundleFile.h"

namespace pack {

class BookFiles {
public:
    using Assets = std::vector<Resource::BundleWriter::Asset>;
    static constexpr std::uint64_t kLargestBundle = Resource::ArrivingBundle::kLargest - (1 << 20);  // and its names

    // `last` is the record of the last edition; null when there was none.
    BookFiles(fs::path content, std::string key, std::string id, core::Json last)
        : content(std::move(content)), key(std::move(key)), id(std::move(id)), last(std::move(last)) {}

    // --- The last edition
    const core::Json& LastFiles() const { return last["packed"]["files"]; }  // as Record
    Resource::BundleRef LastBundle(const std::string& bundle) const;         // null when there is none
    // What an asset of it says; empty or null when there is none, or it is damaged, as after a power cut.
    static std::string ReadLast(const Resource::BundleRef& last, const std::string& name, Resource::AssetType type);
    static core::Json ParseLast(const Resource::BundleRef& last, const std::string& name, Resource::AssetType type);

    // --- The next one
    enum class Renewed { No, Yes };  // the app keeps such a file until it is told otherwise
    void Put(const std::string& path, const std::string& bytes, Renewed renewed = Renewed::No);
    void PutPreview(const std::string& path, const std::string& bytes) { Put("preview/" + id + "/" + path, bytes); }
    std::string PutBundle(const std::string& bundle, Assets assets);  // returns its bytes
    bool PutAgain(const std::string& path);  // as the last edition has it; false when it has none
    bool PutBundleAgain(const std::string& bundle) { return PutAgain(PathOf(bundle)); }
    // Adds what the last edition's bundle has beside these, if it `isWanted`.
    void AddFromLast(const std::string& bundle, Assets& assets,
                     const std::function<bool(const std::string&)>& isWanted) const;
    bool IsPut(const std::string& path) const { return files.contains(path); }

    void PutList();                             // info.xml, once all else is there
    core::Json Record() const;                  // all of them by path, with the digest of what is renewed
    bool AreWhole() const { return areWhole; }  // half an edition is none
    void ComeOut(const core::Json& record);     // with the record of the edition

    std::string PathOf(const std::string& bundle) const;
    bool IsBundle(const std::string& path) const { return path.starts_with(PathOf("")); }
    const fs::path content;
    const std::string key, id;
    const std::string list = PathOf("info.xml"), music = "audio/cover/" + id;  // the last one is that of the cover

private:
    const core::Json last;
    std::atomic<bool> areWhole = true;  // each could be written

    struct File {
        std::string digest, hash;  // of what is renewed, and of a bundle
    };
    std::mutex lock;  // of what follows
    std::map<std::string, File> files;
    std::vector<std::string> waiting;  // those that are new
};

}  // namespace pack
