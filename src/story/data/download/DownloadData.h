#pragma once

// One bundle of a book, and the names that tie it together. The background "Park" has
//     the key background_park       in the book's info.xml, and with "hash128_" before it in the device's settings
//     the path background/park      below the book's folder, on the content server and on the device

#include <functional>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/Json.h"
#include "core/Type.h"

class DownloadData : public core::Object {
    CLASS_TYPE(DownloadData)

public:
    // Chapter files name the kinds so, "profab" too.
    CLASS_ENUM(DownLoadType, background = 0, character = 1, effect = 2, atlas = 3, ui = 4, audio = 5,
               scriptableobject = 6, profab = 7)
    CLASS_ENUM(DownState, Null = 0, StartDown = 1, Downing = 2, DownCompleted = 3, SaveSuccess = 4)

    DownloadData() = default;
    DownloadData(DownLoadType type, const std::string& name);  // a character by the path of its art
    // {"t": KIND, "n": NAME}, a character by its name. False at an unknown kind, and at a character without art.
    bool ParseJson(const core::Json& item);
    void Init() {}

    DownLoadType type = DownLoadType::background;
    std::string name;
    std::string ext;  // of a character: the bundle, which is its main one or one with some of its hair and clothes
    void SetExt(const std::string& bundle) { ext = bundle; }
    const std::string& BundleName() const { return type == DownLoadType::character && !ext.empty() ? ext : name; }

    std::string GetKey() const;
    std::string downloadUrl() const;  // the path

    // --- The look-ahead's
    DownState state = DownState::Null;
    std::function<void()> action;  // once its file is in place
    int order = 0;
};
using DownloadDataRef = std::shared_ptr<DownloadData>;
using DownLoadType = DownloadData::DownLoadType;

class DownloadDataExt : public core::Object {
    CLASS_TYPE(DownloadDataExt)

public:
    // Whether the device lacks it, or has another version than the book's info.xml names. A screen of the book that is
    // not named there is never needed, and its file is deleted.
    static bool IsNeedDown(const DownloadData& item);
};

// Each key once.
class DownloadDataList : public core::Object {
    CLASS_TYPE(DownloadDataList)

public:
    std::vector<DownloadDataRef> downloadDataList;
    void AddDownloadData(const DownloadDataRef& item);
    DownloadDataRef IsNeedDown() const;  // the first that is needed, or null

private:
    std::unordered_map<std::string, std::size_t> places;  // in the list, by key
};
