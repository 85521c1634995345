/*
 * Builds the names under which a book's bundles are keyed and stored. Keys and paths of a
 * DownLoadType come from one helper and differ only in the divider, so both are in lower case and
 * follow the same exceptions. The ZelPackageResType methods stand apart: they look up a folder, or
 * join a kind and a name unchanged.
 */
#include "story/data/download/ZelBookEnumConst.h"

#include "core/Utf.h"

namespace {

// Kinds without a folder of their own go by the name alone.
std::string KindAndName(DownLoadType type, char divider, const std::string& name) {
    // The enum spells this kind differently from its folder: profab with "Door" gives
    // "prefab_door".
    const std::string_view kind = type == DownLoadType::profab ? ZelBookEnumConst::prefab : core::EnumName(type);
    if (kind.empty() || type == DownLoadType::audio || type == DownLoadType::scriptableobject)
        return core::ToLower(name);
    return std::string(kind) + divider + core::ToLower(name);
}

}  // namespace

std::string ZelBookEnumConst::GetKeyByTypeName(DownLoadType type, const std::string& name) {
    return KindAndName(type, '_', name);
}

// All audio shares one file, whatever the name, while its key still tells the names apart.
std::string ZelBookEnumConst::GetDownloadUrl(DownLoadType type, const std::string& name) {
    return type == DownLoadType::audio ? audio : KindAndName(type, '/', name);
}

std::string ZelBookEnumConst::GetResTypePath(ZelPackageResType type) {
    using enum ZelPackageResType;
    static constexpr std::pair<ZelPackageResType, const char*> folders[] = {
        {Atlas, atlas},   {Audio, audio}, {BackGround, background}, {Character, character},
        {Effect, effect}, {UI, ui},       {Script, script},         {Profab, prefab},
    };
    // Null, Book, Chapters, CharacterExt and All are not in the table and end in the empty string.
    for (const auto& [kind, folder] : folders)
        if (kind == type) return folder;
    return {};
}

std::string ZelBookEnumConst::GetKey(ZelPackageResType type, const std::string& name) {
    return std::string(core::EnumName(type)) + '_' + name;
}

CLASS_MEMBERS(ZelBookEnumConst, core::Object, atlas, effect, ui, audio, background, chapters, character, characterext,
              script, book, prefab, GetKeyByTypeName, GetDownloadUrl, GetResTypePath, GetKey)
