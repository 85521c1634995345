#pragma once

// One step of a story: a line, a choice, one of its options, a command, a piece of logic or a comment.
//
//     {"k": "8", "li": 48, "t": "cd", "ne": "9", "cd": {"m": "Who is there?", "c": {"n": "mira", "f": "calm"}}}
//
// Making a node reads only its key, line and type, so that a chapter opens in one quick pass. The getters read what
// they need on first use; the fields under "After ParseJson" are empty until that has run.

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/Json.h"
#include "core/Type.h"
#include "story/data/StoryNode.h"
#include "story/data/chapter/SCode.h"
#include "story/data/chapter/ZelCommand.h"
#include "story/data/state/ZelCharacter.h"
#include "story/data/state/ZelStage.h"

class ZelJDNode : public core::Object, public std::enable_shared_from_this<ZelJDNode> {
    CLASS_TYPE(ZelJDNode)

public:
    explicit ZelJDNode(core::Json object);  // throws when it has no key

    std::string key;
    int line = 0;
    ZelType m_Type = ZelType::Null;
    ZelType type() const { return m_Type; }
    std::string parentKey;  // of an option: the choice that offered it, set by the runner
    core::Json m_JsonData;

    // --- After ParseJson
    void ParseJson();  // only the first call does anything
    std::vector<SCodeRef> codeList;
    std::string comment;
    ZelCharacterRef m_Character;  // who speaks; null: nobody
    const ZelCharacterRef& character() const { return m_Character; }
    bool monologue = false;  // a thought
    bool instant = false;    // the runner goes on without waiting for it
    const std::string& GetText();

    // --- The way on. "end" ends the chapter; empty: there is none.
    const std::string& nextKey();
    const std::string& elseNextKey();  // to be tried in place of this node when its precondition fails
    const SCodeRef& preCode();         // null: no precondition

    // --- A line
    std::string delay() const { return GetJsonStringByKey("delay"); }
    std::string font() const { return GetJsonStringByKey("font"); }
    int deep();  // of its indentation in the writer's text

    // --- A choice
    const std::vector<std::string>& branchOptions();  // their keys
    std::string branchCountTime() const;
    int branchDefaultIndex() const;  // -1: none. Throws when it is no integer
    std::string branchType() const { return m_JsonData["b"].GetText("type"); }
    bool isImageBranch() const { return branchType() == "selectImage"; }

    // --- An option
    std::string payDiamond() const;  // a number, or the name of a story variable
    bool isPayDiamond() const;
    std::string imagePath() const;

    // --- A command
    const ZelCommandRef& cmd();   // never null; an empty command when it cannot be read
    std::string command() const;  // its name; empty until it was read
    // Reads it anew, into a new command and a new stage. False when it cannot be read.
    bool ParseJsonCmd();
    ZelCommandRef m_Command;

    // --- The stage. Only "stage.phone" and "stage.main" bring one; asking any other node for `stage` gives it a main
    // stage, which `ownStage` still does not count.
    const ZelStageRef& stage();
    ZelStageRef ownStage() const { return hasOwnStage ? m_Stage : nullptr; }
    ZelStageRef m_Stage;

    // --- The object as it was written
    std::string GetJsonStringByKey(std::string_view name) const { return m_JsonData.GetText(name); }
    core::Json GetJsonByKey(std::string_view name) const { return m_JsonData[name]; }
    core::Json GetJsonByIndex(int index) const { return m_JsonData[index]; }
    void Clear() { m_JsonData = {}; }
    // These nodes have no text form.
    std::string ToString() const { return {}; }
    std::string CombineText() const { return {}; }

    void ParseType();
    void ParseJsonBranch();

private:
    void TakeText(const core::Json& block);
    void TakeSpeaker(const core::Json& speaker);
    void TakeMonologue(const core::Json& block);
    std::string OfBlock(std::string_view block, std::string_view name) const;

    std::optional<std::string> m_NextKey, m_ElseNextKey, m_Text;
    std::shared_ptr<std::vector<std::string>> m_BranchOptions;
    SCodeRef m_PreSCode;
    int m_Deep = -1;
    bool m_IsParsePreSCdoe = false, m_IsParseJson = false, hasOwnStage = false;
};
using ZelJDNodeRef = std::shared_ptr<ZelJDNode>;
