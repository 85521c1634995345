#pragma once

// Files for the app's own data; see core/Files.h for more. A file that is there and cannot be read or written throws.

#include <string>

#include "core/Type.h"

class FileUtils : public core::Object {
    CLASS_TYPE(FileUtils)

public:
    static std::string Read(const std::string& path);                      // empty when there is no such file
    static void Write(const std::string& path, const std::string& value);  // a crash leaves the old or the new text
    static void DeleteFolder(const std::string& path, bool recursive);     // what fails is logged
    static float FolderSize(const std::string& path);                      // without its folders
    static std::string SizeFormat(float length);                           // 512B, 1.50KB, 2.00MB
    // In hexadecimal, each byte without a leading zero, as older lists of files have it.
    static std::string FileMD5(const std::string& path);
};
