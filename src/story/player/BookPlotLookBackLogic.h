#pragma once

// What the reader has seen of this chapter, for the history screen. A line joins it when it is left.

#include <memory>
#include <string>
#include <vector>

#include "hotfix/ScriptBase.h"

class ZelJDNode;

ENUM_TYPE(LookBackType, Null = 0, Narrative = 1, CharactorDialog = 2, Branch = 3, BrachOptionText = 4,
          BrachOptionImage = 5)

class BookLookBackData : public core::Object {
    CLASS_TYPE(BookLookBackData)

public:
    LookBackType lookBackType = LookBackType::Null;
    std::string name;  // of the speaker, as shown
    std::string nameColor, msgColor;
    std::string msg, imagePath;
    bool isPay = false;
    bool isSelf = false;  // the reader's own character speaks
};

class BookPlotLookBackLogic : public HotFix::ScriptBase {
    CLASS_TYPE(BookPlotLookBackLogic)

public:
    static inline BookPlotLookBackLogic* Instance = nullptr;

    std::vector<std::shared_ptr<BookLookBackData>> booklookBackDataList;

    void Enter() { booklookBackDataList.clear(); }
    void Exit() { booklookBackDataList.clear(); }
    void SaveBookNode(ZelJDNode& node);
};
