#pragma once

// The books that lie on this device, each in a folder of its own: how large they are, and how they are deleted.

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/Type.h"

class ZelBook : public core::Object {
    CLASS_TYPE(ZelBook)

public:
    explicit ZelBook(std::string name);  // throws when it is no name of a folder

    const std::string name;  // the book's id
    std::string cachePath;
    void Init();             // makes the folder when it is missing
    float fileSize() const;  // bytes; measured when it is first asked for after Init

    void RemoveCacheFolder();
    void RemoveChapter();  // every chapter file that has the book's name in its own

private:
    mutable std::optional<float> measured;
};
using ZelBookRef = std::shared_ptr<ZelBook>;

class ZelBookManager : public core::Object {
    CLASS_TYPE(ZelBookManager)

public:
    static ZelBookManager* instance();
    static void Init();

    static constexpr const char* bookDataPath = "bookdata";
    static inline std::string bookPathFolder, bookPreViewPathFolder;  // empty before Init, and when nothing is kept
    static inline std::map<std::string, ZelBookRef> bookInfoDict;

    static std::vector<std::string> GetBookCacheList();  // the ids of all that have a folder
    static ZelBookRef AddBook(const std::string& name) { return GetBook(name, true); }
    static ZelBookRef GetBook(const std::string& name, bool isAdd);
    // Deletes a book's files and keeps its record. True in every case; the log tells of a failure.
    static bool RemoveCacheRes(const std::string& name);
    static void CalcFileSize() {}
};
