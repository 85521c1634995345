#pragma once

// Small records in encrypted files, and plain JSON files, for scripts. A name that would lead out of its folder throws,
// and so does a file that cannot be decrypted: nothing is repaired or replaced.

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "core/Type.h"

// AES-256 with the key and the start vector that assets/config.json has, in Base64, as saveFile.key and saveFile.iv.
// None ships; without them every call throws.
class FileCrypt : public core::Object {
    CLASS_TYPE(FileCrypt)

public:
    using Bytes = std::vector<std::uint8_t>;
    static inline bool IsFileCrypt = true;  // while off, both directions give what they get
    // When set, they go before those of the build.
    static inline Bytes cryptKey, cryptIV;

    static Bytes EncryptBytes(const Bytes& plain);
    static Bytes DecryptBytes(const Bytes& cipher);
};

class SaveReadData : public core::Object {
    CLASS_TYPE(SaveReadData)

public:
    using Text = std::optional<std::string>;
    static std::string saveDataPath();

    // --- Encrypted; an empty file counts as missing
    static void WriteSaveData(const std::string& key, const std::string& value, const std::string& file);
    static Text ReadSaveData(const std::string& key, const Text& value, const std::string& file);
    static void WriteFileEncrypt(const Text& path, const Text& content);
    static Text ReadFileEncrypt(const Text& path);

    // --- Plain: JsonData/NAME.json of the data folder; a file that ships; one of those in its JsonData/
    static void SaveJsonToFile(const std::string& fileName, const Text& jsonData);
    static Text ReadJsonFromFile(const std::string& fileName);
    static Text ReadStreamingAssetsJson(const std::string& jsonName);
    static Text ReadResourcesAssetsJson(const std::string& jsonName);
};
