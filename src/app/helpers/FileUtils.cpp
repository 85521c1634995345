#include "app/helpers/FileUtils.h"

#include <fmt/core.h>

#include <filesystem>

#include "core/Digest.h"
#include "core/Files.h"
#include "core/Log.h"

using core::Files;

std::string FileUtils::Read(const std::string& path) { return Files::Read(path).value_or(""); }
void FileUtils::Write(const std::string& path, const std::string& value) { Files::Write(path, value); }

void FileUtils::DeleteFolder(const std::string& path, bool recursive) {
    try {
        if (!std::filesystem::is_directory(path)) return;
        if (recursive)
            Files::Remove(path);
        else
            std::filesystem::remove(path);
    } catch (const std::exception& error) {
        core::Log::Error("File Error :{}", error.what());
    }
}

float FileUtils::FolderSize(const std::string& path) {
    float size = 0;
    for (const Files::Entry& each : Files::List(path))
        if (!each.isFolder) size += static_cast<float>(each.size);
    return size;
}

std::string FileUtils::SizeFormat(float length) {
    constexpr float kUnit = 1024;
    if (length > kUnit * kUnit * kUnit) return fmt::format("{:.2f}GB", length / kUnit / kUnit / kUnit);
    if (length > kUnit * kUnit) return fmt::format("{:.2f}MB", length / kUnit / kUnit);
    if (length > kUnit) return fmt::format("{:.2f}KB", length / kUnit);
    return fmt::format("{}B", length);
}

std::string FileUtils::FileMD5(const std::string& path) {
    std::string digits;
    try {
        const std::optional<std::string> data = Files::Read(path);
        if (!data) return {};
        core::Digest digest(core::Digest::Kind::Md5);
        digest.Add(*data);
        for (const char byte : digest.Finish()) digits += fmt::format("{:x}", static_cast<unsigned char>(byte));
    } catch (const std::exception& error) {
        core::Log::Error("{}", error.what());
    }
    return digits;
}

CLASS_MEMBERS(FileUtils, core::Object, Read, Write, DeleteFolder, FolderSize, SizeFormat, FileMD5)
