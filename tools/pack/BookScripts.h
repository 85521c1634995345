#pragma once

// What the chapters of a book run on: info.json, with its people, and the scripts, all in one bundle. Who has begun a
// chapter may finish its text after it has been rewritten, so the scripts of then lie there, too, for as long as they
// differ.

#include <optional>

#include "BookFiles.h"
#include "BookFolder.h"
#include "BookTexts.h"
#include "Proofreading.h"
#include "Wanted.h"

namespace pack {

class BookScripts {
public:
    BookScripts(BookFolder& folder, BookFiles& files, const core::Json& edition, const std::string& gameCommon);
    // What a chapter's new text needs and the folder does not give; empty: nothing. `last` is the one that readers
    // have.
    std::string LackOf(const core::Json& text, const core::Json& last) const;
    void Put(const BookTexts& texts, const Wanted& wanted, const std::vector<std::string>& backgrounds);

    core::Json info = core::Json::Object();  // what info.json says, or has said last
    bool lacksInfo = false;                  // that cannot be read, or is missing and was there
    std::optional<Proofreader> proofreader;  // knows that and the scripts

private:
    bool TakeLastInfo();  // false when the last edition had nobody
    bool IsRead(const std::string& script) const;
    void TellMissing(const Chapters& chapters, const BookFiles::Assets& published);
    BookFiles::Assets ScriptsOfThen(const BookTexts& texts, const BookFiles::Assets& published) const;

    BookFolder& folder;
    BookFiles& files;
    const core::Json& edition;
    const Resource::BundleRef lastBundle;  // null when there is none
    BookFiles::Assets scripts;             // of the folder, as far as they can be read
};

}  // namespace pack
