#pragma once

// Folders of the platform, tests of texts, checksums of files.

#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>

#include "core/Clock.h"
#include "core/Type.h"

namespace Common {

class CommonFunc : public core::Object {
    CLASS_TYPE(CommonFunc)

public:
    // --- Paths
    static std::string GetAssetsPath(std::string absolutePath);  // from "Assets" on
    static std::string GetStreamingAssets(const std::string& path);
    static std::string GeDataPathHeader();
    static std::string GetWWWDataPathHeader();
    static std::string GetDataPath();
    static std::string GetPersistentPath();
    static std::string TrimPath(const std::string& origName);  // behind the last '/'

    // --- Folders and files
    // Makes a path of folders below `outpath` and returns it. Throws when it would lead out of there.
    static std::string CheckAndCreateFolder(std::string path, const std::string& outpath);
    static std::uint64_t GetDirectorySize(const std::string& dirPath);  // with all folders in it
    // In lower-case hexadecimal digits; empty when the file is not there or cannot be read.
    static std::string ComputeMD5(const std::string& fileName);
    static std::string ComputeSha1(const std::string& fileName);
    static std::string ComputeSHA1(const std::string& fileName) { return ComputeSha1(fileName); }
    static std::string ComputeCRC32(const std::string& fileName);

    // --- Texts
    static bool IsSpecialChar(std::string_view text);  // has something besides ASCII letters, digits and Chinese
    static bool IsUpper(std::string_view name);        // has no lower-case ASCII letter
    static bool IsLower(std::string_view name);
    static std::string GetMD5WithString(std::string_view text);

    static core::Time GetDateTime(std::int64_t stamp);  // the first of January of the year 1, whatever the stamp

    // Keeps the order of equals. comparison(a, b) is above 0 when a belongs behind b.
    template <class List, class Comparison>
    static void InsertionSort(List& list, Comparison comparison) {
        std::stable_sort(list.begin(), list.end(), [&](const auto& a, const auto& b) { return comparison(b, a) > 0; });
    }
};

class Extensions : public core::Object {
    CLASS_TYPE(Extensions)

public:
    static bool IsUpper(const std::string& name) { return CommonFunc::IsUpper(name); }
    static bool IsLower(const std::string& name) { return CommonFunc::IsLower(name); }
};

}  // namespace Common
