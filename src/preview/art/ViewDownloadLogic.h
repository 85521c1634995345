#pragma once

// Copies files below preview/ of the content server to the same folder of the device. A download that fails is
// forgotten: the button that asked for it asks again.

#include <functional>
#include <string>

#include "core/Type.h"

class ViewDownloadLogic : public core::Object {
    CLASS_TYPE(ViewDownloadLogic)

public:
    static void Init() {}
    static bool CheckDownloadAllBookInfo();  // the list of books; ends in PreView_DownloadBookListComplate
    static bool DownloadBookInfo();          // the chosen book's definition; ends in PreView_DownloadBookInfoComplate

    // Paths count from preview/. Names in them come from the server, so one that would lead elsewhere throws.
    static std::string Local(const std::string& path);
    static std::string Address(const std::string& path);
    static std::string OfBook(const std::string& path);  // below the chosen book's folder
    static void Fetch(const std::string& path, const std::string& file, std::function<void()> stored);

    static constexpr const char* kBookList = "bookinfo.txt";
};
