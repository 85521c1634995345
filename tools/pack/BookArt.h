#pragma once

// What a book's story shows and plays: its backgrounds, figures, atlases and sounds. What cannot be packed or is
// missing stays as it was published while it is wanted.

#include <map>
#include <string>
#include <vector>

#include "BookFiles.h"
#include "BookFolder.h"
#include "BookScripts.h"
#include "Drawings.h"
#include "Wanted.h"

namespace pack {

// The bundle of an atlas, as the app reads it.
Resource::BundleWriter AtlasBundle(const std::string& name, const std::vector<pictures::Sprite>& sprites);

class BookArt {
public:
    BookArt(BookFolder& folder, BookFiles& files, const Drawings& drawings, const BookScripts& scripts,
            const Wanted& wanted);
    const std::vector<std::string>& Backgrounds() const { return backgrounds; }
    // For a chapter whose writer has not listed what its lines need: all that it mentions comes before its first line.
    core::Json NeedsOf(const core::Json& text) const;
    void Plan(const std::string& music);  // to pack all; `music` is the sound that the cover plays

    // Pictures for the map, which several books may have: a digest of each, by path and book.
    using Places = std::map<std::string, std::map<std::string, std::string>>;
    void AddPlaces(Places& all) const;
    void PutPlaces(const Places& others);  // and forgets those that are another book's

private:
    std::vector<std::string> NamesOf(const char* from, const std::string& kind, Resource::AssetType type) const;
    void PackBackground(const fs::path& file);
    BookFiles::Assets DrawLayers(const fs::path& art);
    std::map<std::string, BookFiles::Assets> BundlesOf(const std::string& path, const core::Json& figure,
                                                       BookFiles::Assets layers) const;
    void PackCharacter(const fs::path& art);
    void TellGone(const fs::path& file, const std::string& name) const;
    void TellGonePeople() const;
    void PackAtlas(const fs::path& from);
    void PackAudio(const std::string& music);

    BookFolder& folder;
    BookFiles& files;
    const Drawings& drawings;
    const BookScripts& scripts;
    const Wanted& wanted;
    // The names of all that there is, also of what stays though the folder lacks it.
    const std::vector<std::string> backgrounds, figures, atlases;
    std::map<std::string, std::string> places;  // the PNG of each, by path
};

}  // namespace pack
