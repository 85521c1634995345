#pragma once

// One book's way from its folder to the content server. Its jobs may run side by side, and with those of other books.
// Whatever is wrong with the folder, and whatever happens meanwhile, becomes a fault of this book, and no exception.
//
// What cannot be packed stays as it was published, and so does what is missing as long as a text that readers may be in
// names it. A chapter's text comes out with all that it needs. New files wait aside until all of them are there.
//
//     Book book(folder, setup);
//     for (const Book::Job& job : book.Jobs()) job();
//     const core::Json record = book.Publish(others, room);

#include <fmt/core.h>

#include <atomic>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <set>

#include "Chapters.h"
#include "Drawings.h"
#include "Proofreading.h"
#include "core/Json.h"
#include "core/Utf.h"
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
        std::map<std::string, core::Json> editions;  // the record of each last one, by id
        std::set<std::string> ids;                   // of all books; known before the first one is packed
    };
    using Job = std::function<void()>;
    // Pictures that several books may have, for the map: a digest of each, by path and book.
    using Places = std::map<std::string, std::map<std::string, std::string>>;

    Book(fs::path folder, const Setup& setup);
    std::string Name() const;                                 // its folder, as messages have it
    bool IsBook() const { return isBook || !last.IsNull(); }  // any other folder on a shelf is nobody's mistake
    const std::string& Id() const { return id; }              // empty when the book cannot tell it
    bool IsNamedById() const { return core::ToLower(folder.filename().native()) == id; }
    bool IsKnown() const { return last["packed"].GetText("folder") == Name(); }  // to readers, by this id
    const core::Json& Last() const { return last; }  // the record of its last edition; null when there was none
    bool IsOut() const { return isSound; }           // what the folder says is what is published
    void Refuse(const std::string& reason);          // nothing of it is published
    bool HasChanged();                               // since its last edition
    std::vector<Job> Jobs();                         // the long ones first
    void AddPlaces(Places& places) const;
    // All its files, and then their record, below .editions/: what book.json says (Edition.h), each chapter with its
    // "texts", and for the next run "packed":
    //     "folder"   of the book
    //     "stamp"    as it was; empty when something was left out
    //     "files"    all that is published, by path; for what the app keeps until it is told otherwise, its digest
    //     "gone"     the chapters that are withdrawn
    //     "mistakes" what was packed, and does not do what its writer wants
    // Its texts may take `room` bytes in the library. Returns the record that counts now; null when the book is not in
    // the library.
    core::Json Publish(const Places& others, std::size_t room);
    const std::set<std::string>& Faults() const { return faults; }  // what was left out, and why

private:
    using Assets = std::vector<Resource::BundleWriter::Asset>;

    void LookForRecord();  // when there is no book.json
    void PlanStory();
    bool ReadDefinition();  // false when there is no info.json that can be read
    void ReadScripts();
    void FindArt();
    void FindChapters();
    void ChooseTexts();
    std::string CopiedFrom(const Chapter& chapter, const core::Json& text) const;
    std::string LackOf(const Chapter& chapter) const;
    std::string WaitsFor(const Chapter& chapter, const std::string& missed) const;
    void PlanPictures();
    void PackDefinition();
    void PackAudio();
    void PackChapter(Chapter& chapter, const Draft& draft);
    core::Json NeedsOf(const core::Json& chapter) const;
    void PackBackground(const fs::path& file);
    void PackCharacter(const fs::path& art);
    void PackAtlas(const fs::path& sprites);
    void PackPicture(const fs::path& file, const std::vector<std::string>& kinds);

    using Names = std::set<std::string>;                            // in lower case
    const Names& NamedNow();                                        // all that the book's files mention
    const Names& Named();                                           // and the texts that were published earlier
    bool IsWanted(const fs::path& from, const std::string& name);   // that is there, if damaged, or named now
    Resource::BundleRef LastBundle(const std::string& path) const;  // null when there is none
    // Adds what the last edition's bundle has beside these, if it `isWanted`.
    void AddMissing(const std::string& path, Assets& assets, const std::function<bool(const std::string&)>& isWanted);
    bool Keep(const std::string& path);  // as it was published; false when it was not
    bool Stays(const fs::path& path);    // though it was not packed now
    void PublishPlaces(const Places& others);
    void PublishTexts();
    void PublishRest();
    core::Json Record() const;
    std::set<std::string> Rivals() const;  // other books that could take names away from this one's pictures
    const core::Json& LastFiles() const { return last["packed"]["files"]; }
    std::string PathOf(std::string_view bundle) const {
        return fmt::format("{}/bookdata/{}/{}", kBookFolder, id, bundle);
    }

    // Every work on the book is done in here. What fails becomes a fault of this file, and false; so does a file that
    // is not the book's own.
    bool Try(const fs::path& file, const std::function<void()>& work);
    void Plan(const fs::path& file, std::function<void()> work);
    void Note(const fs::path& file, Proofreader::Mistakes found);
    // The files that `fits` takes. All others are faults, and so is a second one that differs only in case or ending.
    std::vector<fs::path> FilesIn(const fs::path& from, bool (*fits)(const fs::path&), const char* kind);

    enum class Renewed { No, Yes };
    void Put(const std::string& path, const std::string& bytes, Renewed renewed = Renewed::No);
    std::string PutBundle(const std::string& path, Assets assets);  // one that info.xml lists; returns its bytes
    void List(const std::string& path, const std::string& bundle);
    void PutPreview(const std::string& path, const std::string& bytes) { Put("preview/" + id + "/" + path, bytes); }

    const fs::path folder;
    std::string stamp;  // taken first: what changes meanwhile is packed by the next run
    const Setup& setup;
    std::string id;
    core::Json bookJson, edition, definition, last;
    Resource::BundleRef lastBook;  // the bundle of the last edition's scripts and people; null when there is none
    bool hasPeople = true;         // info.json can be read, or never was
    Assets scripts;
    std::map<std::int64_t, core::Json> known;  // the record of each chapter that readers have had, by its id
    Drafts drafts;                             // each file is read once
    Chapters chapters;
    std::map<std::string, std::vector<std::string>> art;  // by kind: what the folder has, and what stays without it
    bool isBook = true;
    std::atomic<bool> isSound = false;       // it can be published, and in the end: it was
    std::optional<Proofreader> proofreader;  // once there is a story
    std::vector<Job> jobs;

    std::mutex lock;  // of what follows
    std::map<std::string, std::string> files, hashes;
    std::vector<std::string> waiting;           // those of the files that are new
    std::map<std::string, std::string> places;  // the PNG of each, by path
    std::set<std::string> faults;
    std::map<fs::path, Proofreader::Mistakes> mistakes;

    std::once_flag filesAreRead, textsAreRead;
    Names namedNow, named;
};

}  // namespace pack
