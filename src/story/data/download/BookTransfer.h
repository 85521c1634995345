#pragma once

// How all files of a book come onto the device. Each routine ends at once when the one that waits for it is stopped.

#include <functional>
#include <string>
#include <vector>

#include "engine/scene/Routine.h"
#include "net/transport/HttpClient.h"
#include "resource/downloads/DownloadManager.h"
#include "story/data/download/DownloadData.h"

struct BookTransfer {
    // "bookdata/ID/background/park": below the books' address on the server, and below the folder of downloads.
    static std::string PathOf(const std::string& contentPath);
    static std::string AddressOf(const std::string& contentPath);
    static std::string Escaped(std::string_view path);  // for an address; its slashes stay

    // All of it is fixed when the transfer begins: by its end another book may be open.
    struct File {
        std::string place, url;
        std::string key, hash{};  // of a bundle: what is recorded, and under which name
        bool isNeeded = false;    // nothing goes on without it
        bool isAhead = false;     // nobody waits for it yet
        std::function<void(Resource::DownloadItem& item)> prepare{};  // its download
        std::function<void(const HttpResponse& answer)> onFailure{};  // of each attempt
        Resource::DownloadItemRef item{};
        void AddTo(Resource::DownloadManager& queue);
        bool HasCome() const;  // and notes it
        bool HasFailed() const { return item->complate && !item->successed; }
    };

    // After how many seconds what came no further is asked for again, and for how many the story waits for it. Where
    // the device has room, nothing else of a book's downloads decides that.
    static double PauseAfter(const HttpResponse& answer, int failures, bool isAhead = false);
    static double PatienceWith(const File& file);

    // Tries until each file has come, or the book's list has come for so long without it that the story goes on without
    // it, or with the copy of an earlier edition. A dead line, a login page in place of everything, and missing room
    // are waited out.
    static engine::Routine Fetch(std::vector<File> files);
    static engine::Routine AskForList(HttpResponse& list);
    static std::string ErrorOf(const HttpResponse& response);  // empty after a success

    // Ends when the device has room for so many bytes more than it refused; at the earliest after a while, because a
    // quota shows only when something is written.
    static engine::Routine Room(std::string file, std::int64_t bytes);
    static bool AwaitsRoom() { return roomless > 0; }

private:
    static engine::Routine AwaitList(bool isAhead, bool& atOnce);
    static bool IsGivenUp(const File& file, double waited);
    static inline int roomless = 0;  // downloads that wait for room
};
