#pragma once

// Opens the developer's story debugger: one panel, made when it is first asked for.

#include <map>
#include <string>

#include "engine/scene/SceneObject.h"
#include "hotfix/ScriptBase.h"

class UIDebuger;
class ZelJDNode;

class GMToolLogic : public HotFix::ScriptBase {
    CLASS_TYPE(GMToolLogic)

public:
    static inline GMToolLogic* Instance = nullptr;

    engine::Ref<UIDebuger> view;

    void Init() {}
    void OpenDebugerView();

    // From now on it is known what the variables were at each line, which costs a copy of them.
    void KeepPast();
    // Shows this line or choice again, with the values that held there, or at the last one before it that was shown.
    void GoBackTo(const ZelJDNode& node);

private:
    void Note(ZelJDNode& node);

    struct Moment {
        std::map<std::string, std::string> values;
        bool hasCounted;  // the line's own statements are in them: the reader had come back to it
    };

    bool keepsPast = false;
    std::shared_ptr<ZelJDNode> firstNode;  // of the chapter whose past this is
    std::map<int, Moment> past;            // by line
};
