#pragma once

// What the open book brings in bundles of its own: its definition, its scripts, its atlases and templates, and the
// hashes of all its bundles. Backgrounds, figures, sounds and effects belong to the player's modules.

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "resource/ResourceManager.h"
#include "story/data/book/BookInfoObject.h"

// A bundle with one atlas, which is named like the bundle.
class AtlasABExt : public Resource::AssetBundleExt {
    CLASS_TYPE(AtlasABExt)

public:
    using AssetBundleExt::AssetBundleExt;
    std::string GetKey(const std::string& resName) override;
    // When the book has no such atlas, from the app's own of that name. Null when the picture is missing.
    engine::SpriteRef LoadSprite(const std::string& resName);

    Resource::AtlasRef m_Current;
    std::map<std::string, engine::SpriteRef> spriteDict;
};

class PrefabABExt : public Resource::AssetBundleExt {
    CLASS_TYPE(PrefabABExt)

public:
    using AssetBundleExt::AssetBundleExt;
    std::string GetKey(const std::string& resName) override;
};

class ZelResourceManager : public core::Object {
    CLASS_TYPE(ZelResourceManager)

public:
    static ZelResourceManager* instance();

    // --- The life of a book, in this order
    static void Init();
    static void LoadInit();
    static void LoadChapterResAndParse();  // for developers who bring the chapter's text themselves
    static void LoadBookABFile();
    static void LoadBookInfo();   // later; ends in the event Res_BookLoaded
    static void PreLoadABFile();  // opens the atlases and templates that the chapter has asked for
    static void Reset(bool inGame) {}
    static void Exit();

    // --- The definition; null and empty until it is loaded
    static inline std::shared_ptr<BookInfoObject> bookInfoObject;
    static const std::vector<CharacterDefRef>& characters();
    static const std::vector<std::shared_ptr<SceneDef>>& scenes();
    static CharacterDefRef GetCharacterDef(const std::string& name);
    static std::string GetArtPath(const std::string& characterName);  // empty: unknown, or without a figure
    // The bundle that holds the layer `path` ("Part_Hair_tied") of the art `characterName`; empty: none is named.
    static std::string GetCharacterExtNameByPartValue(const std::string& characterName, const std::string& path);

    // --- Scripts. They may do all that a hot-fix may, so they come only from a bundle that the publisher signed for
    // this very book. Null when there is none.
    static Resource::TextRef GetScriptFile(const std::string& key);

    // --- Pictures; null when there is none
    static engine::SpriteRef GetHeadIconSprite(const std::string& resName);
    static engine::SpriteRef GetSelectImageSprite(const std::string& resName);
    static engine::SpriteRef GetDynamicHeadSprite(const std::string& resName);
    static engine::SpriteRef GetPhoneNewsSprite(const std::string& resName);
    static engine::SpriteRef GetSignSprite(const std::string& resName, int atlas);  // 1: a picture; else an icon
    static engine::SpriteRef GetUISpriteByColor(const std::string& resName);
    static engine::SpriteRef GetMazeSprite(const std::string& resName);
    static engine::SpriteRef GetAtlasSpriteByResName(const std::string& abName, const std::string& resName);
    static engine::SpriteRef LoadCommonAtlasSprite(const std::string& key, const std::string& name);  // the app's own

    static constexpr const char *headIconName = "headicon", *imageSelectName = "imageselect",
                                *dynamicHeadName = "dynamichead", *phoneNewsName = "phonenews",
                                *ATLASUISIGNICON = "uisigniconatlas", *ATLASUISIGNPICTURE = "uisignpictureatlas",
                                *ATLASMAZE = "maze", *UIColorName = "uicolor", *UIProfileName = "uistyle";

    // --- Templates
    template <class T>
    static T GetScriptableObjectByResName(const std::string& abName, const std::string& resName) {
        return Templates(abName).LoadAsset<T>(resName);
    }

    // --- The book's info.xml: <Root version="1"><background_park hc="32 digits"/> … </Root>
    using Hashes = std::map<std::string, std::string>;
    static inline Hashes hash128Dict;
    // Lets the session go on; false, and it does not, when the bytes are no such document.
    static bool SetBookCompareFile(std::string_view bytes);
    static bool Parse(std::string_view document);
    static std::optional<Hashes> ReadList(std::string_view document);  // nothing when it is none
    // Whether a bundle that the book was opened with has been replaced or dropped since. What is open stays as it is.
    static bool IsOfOldEdition();
    static std::optional<std::string> GetHash128String(const std::string& name);
    static std::string GetHash128(const std::string& name);  // in lower case; all zeros when it is not listed

    // --- Its bundles
    static inline Resource::BundleExtRef bookAb;
    static inline std::map<std::string, std::shared_ptr<AtlasABExt>> atlasABDict;
    static inline std::map<std::string, std::shared_ptr<PrefabABExt>> prefabABDict;
    static void LoadAtlasABFile();
    static void LoadPrefabABFile();
    static void UnLoadBookABFile();
    static void FileReplaced(const std::string& path);  // the next use of an atlas takes the new one

private:
    static inline Hashes openedWith;
    static inline bool hasReplaced = false;  // a file of which something is open
    static engine::SpriteRef BookOrCommonSprite(const std::string& atlas, const std::string& resName);
    static PrefabABExt& Templates(const std::string& abName);
    static core::Any AnyOfTemplates(const std::string& abName, const std::string& resName);
};
