#pragma once

// A file on its way onto the device. It arrives in a folder that all of them share, and takes its place when it is
// whole; until then nothing is made there, also no folder. A transfer that broke off can go on, also after a restart of
// the app.
//
//     const PartialFile part(file);
//     request.resumeAt = part.Begin(etag);
//     request.file = part.Path();
//     ... if (isWhole) part.TakePlace();
//     part.Remove();    // what is left of it

#include <cstdint>
#include <string>

namespace Resource {

class PartialFile {
public:
    explicit PartialFile(std::string file);  // where it is going to lie, in the folder of downloads

    const std::string& Path() const { return path; }  // what has arrived
    // How many bytes have arrived of the content with this name. A part of any other is thrown away, and so is one
    // whose content has no name. May throw.
    std::int64_t Begin(const std::string& content) const;
    bool CanGoOn() const;
    std::int64_t Arrived() const;  // bytes
    void TakePlace() const;        // throws when it cannot
    void Remove() const;
    static void RemoveBelow(const std::string& folder);  // all that were to lie there; throws when one stays

    // At the start of the app: throws away what nobody can go on with.
    static void TidyUp();

private:
    std::string file, path;
};

}  // namespace Resource
