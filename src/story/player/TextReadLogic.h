#pragma once

// Reading without the stage: the runner walks the chapter as always, and its lines join a list.

#include <memory>

#include "core/Type.h"

class TextReadMono;
class ZelJDNode;

class TextReadLogic : public core::Object {
    CLASS_TYPE(TextReadLogic)

public:
    CLASS_ENUM(ETRItem, Left = 0, Right = 1, Midden = 2)  // another speaker, the protagonist, narration

    static inline TextReadLogic* instance = nullptr;
    static inline core::Ref<TextReadMono> m_TrMono;
    static inline std::shared_ptr<ZelJDNode> jFrontNode;  // the earliest one that the list has
    static inline std::string frontRole;                  // who the reader was there

    static void Init() { jFrontNode = nullptr; }
    static void Start();
    static void SetFrontNode(const std::shared_ptr<ZelJDNode>& node);
    // Puts earlier lines at the top of the list; the first time, the reader's own line too.
    static void SyncTextItem(bool first);

    static void TextRead(ZelJDNode& node, bool& isAddKey);
    static void ExecCommand(ZelJDNode& node);
    static bool GetCompleted() { return true; }
    static void FastForward() {}
};
