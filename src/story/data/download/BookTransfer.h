#pragma once

// The steps that all downloads of a book share. Each ends at once when the routine that waits for it is stopped.

#include <string>

#include "engine/scene/Routine.h"
#include "net/transport/HttpClient.h"
#include "resource/downloads/PartialFile.h"

struct BookTransfer {
    static constexpr int kNotFound = 404;
    static constexpr int kTooLong = 413;    // as a server says of what it is sent
    static constexpr int kNoStatus = 1000;  // in place of a status, where the fault is not the server's answer
    static constexpr std::int64_t kLargestList = 1 << 20;  // of info.xml: some 70 bytes for each file

    // When something else comes in place of a file: it will hardly be another one soon.
    static constexpr int kAttempts = 3;
    static constexpr engine::Seconds kPause{5};

    // "bookdata/ID/background/park": below the books' address on the server, and below the folder of downloads.
    static std::string PathOf(const std::string& contentPath);
    static std::string AddressOf(const std::string& contentPath);
    static std::string Escaped(std::string_view path);  // for an address; its slashes stay

    static engine::Routine Request(HttpRequest request, HttpResponse& response);
    // Ends when the device has room for so many bytes more. To fetch them before that costs data, and for nothing. What
    // the disk `wasRefused` waits in any case: a quota shows only when something is written.
    static engine::Routine Room(std::string file, std::int64_t bytes, bool wasRefused = false);
    static bool AwaitsRoom() { return roomless > 0; }
    static std::string ErrorOf(const HttpResponse& response);  // empty after a success

    // A bundle on its way. All of it is fixed when the transfer begins: by its end another book may be open.
    struct Bundle {
        std::string file;
        std::string key, hash;  // what is recorded, and under which name
        Resource::PartialFile Part() const { return Resource::PartialFile(file); }
    };
    // Checks what has arrived on a worker, and either puts it in the bundle's place or deletes it.
    static engine::Routine Install(Bundle bundle, bool& installed);
    static void Record(const Bundle& bundle);  // once its file is in place
    // What does not come as announced is broken when the book's list does come, and the story goes on without it, or
    // with the copy of an earlier edition. A network's login page stands in place of everything, and is waited out.
    static engine::Routine AskForList(bool& comes);

private:
    static inline int roomless = 0;  // downloads that wait for room
};
