/*
 * Stores script data as encrypted records or as plain JSON text. The encrypted calls meet in
 * Ciphered, which looks up key and start vector anew each time, so a script that brings its own
 * must set them before it touches a file and use the same ones for reading as for writing. A
 * record is one JSON object per file, and a change to one entry rewrites the file.
 */
#include "app/forscripts/SaveReadData.h"

#include <stdexcept>

#include "app/Config.h"
#include "app/helpers/CommonFunc.h"
#include "core/Aes.h"
#include "core/Digest.h"
#include "core/Files.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/io/Assets.h"

namespace {

// The script's own bytes win as soon as there are any: an own key of 31 bytes throws and does not
// fall back to the config. Text that is no Base64 becomes an empty value and fails the same length
// test.
std::string SaveSecret(const FileCrypt::Bytes& own, const std::string& setting, std::size_t length) {
    const std::string value = !own.empty() ? std::string(own.begin(), own.end())
                                           : core::FromBase64(Config::Value(setting).ToText()).value_or("");
    if (value.size() == length) return value;
    throw std::runtime_error("Save files cannot be encrypted or read: set " + setting + " in config.json to " +
                             std::to_string(length) + " bytes in Base64.");
}

// One path for both directions, and for bytes as well as text: the cipher is passed in, and Data
// and Result only need iterators.
template <class Result, class Data>
Result Ciphered(decltype(&core::Aes::Encrypt) cipher, const Data& data) {
    std::string bytes(data.begin(), data.end());
    if (FileCrypt::IsFileCrypt) {
        const std::string key = SaveSecret(FileCrypt::cryptKey, "saveFile.key", 32);
        bytes = cipher(bytes, key, SaveSecret(FileCrypt::cryptIV, "saveFile.iv", 16));
    }
    return {bytes.begin(), bytes.end()};
}

// A missing or empty file counts as an empty record, so a first write needs no preparation. Other
// content than an object, such as a list, throws before WriteSaveData has written, and the file
// stays as it was.
core::Json SavedRecord(const std::string& path) {
    const SaveReadData::Text text = SaveReadData::ReadFileEncrypt(path);
    const core::Json record = text ? core::Json::Parse(*text) : core::Json::Object();
    if (!record.IsObject()) throw std::runtime_error(path + " holds no record");
    return record;
}

std::string PlainJsonFile(const std::string& name) {
    return core::Files::JoinPath(Common::CommonFunc::GetPersistentPath() + "/JsonData", name + ".json");
}

}  // namespace

FileCrypt::Bytes FileCrypt::EncryptBytes(const Bytes& plain) { return Ciphered<Bytes>(core::Aes::Encrypt, plain); }
FileCrypt::Bytes FileCrypt::DecryptBytes(const Bytes& cipher) { return Ciphered<Bytes>(core::Aes::Decrypt, cipher); }

std::string SaveReadData::saveDataPath() { return Common::CommonFunc::GetPersistentPath() + "/DataSave"; }

void SaveReadData::WriteSaveData(const std::string& key, const std::string& value, const std::string& file) {
    const std::string path = core::Files::JoinPath(saveDataPath(), file);
    WriteFileEncrypt(path, SavedRecord(path).Set(key, value).ToJson());
}

SaveReadData::Text SaveReadData::ReadSaveData(const std::string& key, const Text& value, const std::string& file) {
    const core::Json record = SavedRecord(core::Files::JoinPath(saveDataPath(), file));
    // `value` is the fallback for a null entry.
    return record[key].IsNull() ? value : Text(record[key].ToText());
}

void SaveReadData::WriteFileEncrypt(const Text& path, const Text& content) {
    // Empty content is not written, so the file keeps what it had.
    if (!path || path->empty() || !content || content->empty()) return;
    core::Files::Write(*path, Ciphered<std::string>(core::Aes::Encrypt, *content), core::Files::Access::Private);
}

SaveReadData::Text SaveReadData::ReadFileEncrypt(const Text& path) {
    const Text bytes = path && !path->empty() ? core::Files::Read(*path) : std::nullopt;
    // Returns before a key is asked for, so a file that is not there yet can be read without one.
    if (!bytes || bytes->empty()) return std::nullopt;
    return Ciphered<std::string>(core::Aes::Decrypt, *bytes);
}

void SaveReadData::SaveJsonToFile(const std::string& fileName, const Text& jsonData) {
    // Null content leaves just a line break in the file.
    core::Files::Write(PlainJsonFile(fileName), jsonData.value_or("") + "\n");
}

SaveReadData::Text SaveReadData::ReadJsonFromFile(const std::string& fileName) {
    return core::Files::Read(PlainJsonFile(fileName));
}

SaveReadData::Text SaveReadData::ReadStreamingAssetsJson(const std::string& jsonName) {
    // The name needs its extension here, while ReadResourcesAssetsJson adds .json itself.
    const std::string path = core::Files::JoinPath(engine::Engine::Get().Setup().assetFolder, jsonName);
    const Text text = core::Files::Read(path);
    if (!text) core::Log::Error("读取的文件不存在！{}", path);
    return text;
}

SaveReadData::Text SaveReadData::ReadResourcesAssetsJson(const std::string& jsonName) {
    const Text text = engine::Assets::Get().Read("JsonData/" + jsonName + ".json");
    return text && !text->empty() ? text : std::nullopt;
}

CLASS_MEMBERS(FileCrypt, core::Object, IsFileCrypt, cryptKey, cryptIV, EncryptBytes, DecryptBytes,
              NAMED(CryptKey, &FileCrypt::cryptKey), NAMED(CryptIV, &FileCrypt::cryptIV))
CLASS_MEMBERS(SaveReadData, core::Object, PROPERTY(saveDataPath), WriteSaveData, ReadSaveData, WriteFileEncrypt,
              ReadFileEncrypt, SaveJsonToFile, ReadJsonFromFile, ReadStreamingAssetsJson, ReadResourcesAssetsJson)
