#pragma once

// One book's way from its folder to the content server. Its jobs may run side by side, and with those of other books.
//
//     Book book(folder, setup);
//     for (const Book::Job& job : book.Jobs()) job();
//     const core::Json record = book.Finish();

#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <set>

#include "Drawings.h"
#include "Proofreading.h"
#include "core/Json.h"
#include "resource/bundles/BundleFile.h"

namespace pack {

// The bundle of an atlas, as the app reads it.
Resource::BundleWriter AtlasBundle(const std::string& name, const std::vector<pictures::Sprite>& sprites);

class Book {
public:
    struct Setup {
        fs::path content;
        std::string key;
        Drawings drawings;
        std::string gameCommon;
    };
    using Job = std::function<void()>;

    Book(fs::path folder, const Setup& setup) : folder(std::move(folder)), setup(setup) {}

    std::vector<Job> Jobs();  // the long ones first
    // What the library's lists need, and the next run:
    //     "id"       missing when the book could not be read at all
    //     "files"    all that was published, by path; for what the app keeps until it is told otherwise, its digest
    //     "places"   the sources of its pictures for the map
    //     "faults"   what was left out, and why
    //     "mistakes" what was packed, and does not do what its writer wants
    //     "preview"  whether the art preview can open it
    core::Json Finish();

private:
    using Assets = std::vector<Resource::BundleWriter::Asset>;

    bool ReadRecord();
    void PlanStory();
    void CheckNumberOf(const std::vector<fs::path>& chapters);
    void PlanPictures();
    void PackDefinition();
    void PackAudio();
    void PackChapter(const fs::path& file);
    core::Json NeedsOf(const std::string& chapter) const;
    void PackBackground(const fs::path& file);
    void PackCharacter(const fs::path& art);
    void PackAtlas(const fs::path& sprites);
    void PackPicture(const fs::path& file, const std::vector<std::string>& kinds);

    // What cannot be packed becomes a fault of this file, and false; so does a file that is not the book's own.
    bool Try(const fs::path& file, const std::function<void()>& work);
    void Plan(const fs::path& file, std::function<void()> work);
    void Note(const fs::path& file, Proofreader::Mistakes found);
    // The files that `fits` takes. All others are faults, and so is a second one whose name differs only in its case.
    std::vector<fs::path> FilesIn(const fs::path& from, bool (*fits)(const fs::path&), const char* kind);

    enum class Renewed { No, Yes };
    void Put(const std::string& path, const std::string& bytes, Renewed renewed = Renewed::No);
    std::string PutBundle(const std::string& path, Assets assets);  // one that info.xml lists; returns its bytes
    void PutPreview(const std::string& path, const std::string& bytes) { Put("preview/" + id + "/" + path, bytes); }

    const fs::path folder;
    const Setup& setup;
    std::string id;
    core::Json record, definition;
    std::optional<Proofreader> proofreader;  // once there is a story
    std::vector<Job> jobs;

    std::mutex lock;  // of what follows
    std::map<std::string, std::string> files, hashes;
    std::set<std::string> places, faults;
    std::map<fs::path, Proofreader::Mistakes> mistakes;
};

}  // namespace pack
