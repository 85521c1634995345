#pragma once

// The books of the preview, and the one that is chosen. Choosing loads nothing; LoadBook does.

#include <string>
#include <vector>

#include "app/EventManager.h"

class ViewGameLogic : public core::Object {
    CLASS_TYPE(ViewGameLogic)

public:
    static inline std::string m_DefaultBookId;  // as it was stored at the start
    static inline std::vector<std::string> bookList;

    static void Init();
    static void SetCurrentBook(const std::string& bookId);
    static void LoadBook();        // ends in Res_BookLoaded
    static void LoadBookABInfo();  // its definition, which is fetched when it is not on the device

    static void DownLoadBookListComplate(int event, const EventArgs& args);
    static void DownLoadBookInfoComplate(int event, const EventArgs& args) { LoadBookABInfo(); }
    static void LoadBookInfoComplate(int event, const EventArgs& args);
};
