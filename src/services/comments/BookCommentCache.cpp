/*
 * Keeps the reader's likes of the current day in memory and in a file for that reader. Reload
 * decides what is still valid: another reader or another day empties the list, and otherwise the
 * file fills it. Later changes go through AddOrReplace and Remove, which write the whole list
 * again, so Reload has to run first or the stored likes are overwritten.
 */
#include "services/comments/BookCommentCache.h"

#include <algorithm>
#include <chrono>

#include "app/helpers/StoredFields.h"
#include "core/Files.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "net/account/UserLogic.h"
#include "services/ReaderFile.h"

namespace {

using core::Json;

// The offset is added before rounding down, so the day changes at local midnight. Counts from 1:
// the first of February is 31 days after New Year and gives 32.
int LocalDayOfYear() {
    using namespace std::chrono;
    const core::Clock& clock = engine::Engine::Get().clock;
    const sys_days today = floor<days>(clock.Now() + clock.LocalOffset());
    return static_cast<int>((today - sys_days(year_month_day(today).year() / January / 1)).count()) + 1;
}

// The server knows the likes too, so neither is worth waiting for the disk nor more than a line in the log.
void WriteLikes(const std::string& text) {
    const std::string file = BookCommentCache::UserCommentCache();
    try {
        if (!file.empty()) core::Files::Write(file, text, core::Files::Access::Normal, core::Files::Flush::Later);
    } catch (const std::exception& error) {
        core::Log::Warning("The liked comments could not be kept: {}", error.what());
    }
}

// Compares ID and deputyID, not pointers, so a copy of a comment finds the one that was liked.
auto PlaceOfLiked(std::vector<CommentRef>& list, const Comment& comment) {
    return std::ranges::find_if(list,
                                [&](const CommentRef& each) { return each && each->Is(comment.ID, comment.deputyID); });
}

}  // namespace

void CommentCache::AddOrReplace(const CommentRef& comment) {
    if (comment && PlaceOfLiked(list, *comment) == list.end()) list.insert(list.begin(), comment);
}

bool CommentCache::Remove(const CommentRef& comment) {
    const auto place = comment ? PlaceOfLiked(list, *comment) : list.end();
    if (place == list.end()) return false;
    list.erase(place);
    return true;
}

std::string BookCommentCache::UserCommentCache() { return ReaderFile("comment/user_", ".txt"); }

void BookCommentCache::Reload() {
    const std::string& id = UserLogic::instance->userData->userId();
    // Stores the new id and compares the old one in a single step, so that one reader's likes
    // never mix with the next one's.
    if (std::exchange(reader, id) != id) cache->Clear();

    core::Settings& settings = engine::Engine::Get().settings;
    if (const int today = LocalDayOfYear(); settings.GetInt(KEY) != today) {
        cache->Clear();
        // An empty text is what the reading below takes for no likes.
        WriteLikes("");
        return settings.SetInt(KEY, today);
    }

    const std::string file = UserCommentCache();
    try {
        const std::string text = file.empty() ? "" : core::Files::Read(file).value_or("");
        if (text.empty()) return;
        // Parsed before the list is cleared, so a text that is no JSON leaves the list as it was.
        const Json stored = Json::Parse(text);
        cache->Clear();
        for (const Json& each : stored["list"].Items())
            if (each.IsObject()) RestoreFields(*cache->list.emplace_back(std::make_shared<Comment>()), each);
    } catch (const std::exception& error) {
        core::Log::Warning("The liked comments in {} are damaged, and are left out: {}", file, error.what());
    }
}

void BookCommentCache::AddOrReplace(const CommentRef& comment) {
    cache->AddOrReplace(comment);
    Save();
}

void BookCommentCache::Remove(const CommentRef& comment) {
    // Nothing is written when the comment was not in the list.
    if (cache->Remove(comment)) Save();
}

void BookCommentCache::Save() const {
    Json list = Json::Array();
    for (const CommentRef& each : cache->list)
        if (each) list.Add(StoredFields(*each));
    WriteLikes(Json::Object({{"list", list}}).ToJson());
}

CLASS_MEMBERS(CommentCache, core::Object, CONSTRUCTOR(), list, AddOrReplace, Remove, Clear)
CLASS_MEMBERS(BookCommentCache, core::Object, CONSTRUCTOR(), KEY, cache, Reload, PROPERTY(List), AddOrReplace, Remove,
              PROPERTY(UserCommentCache), Save)
