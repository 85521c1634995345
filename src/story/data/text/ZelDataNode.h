#pragma once

// One line of a chapter that is written as text (docs/story-text.md). ZelDataManager::CompileLines makes these nodes;
// they can be changed and written back. The player reads only chapters in JSON, whose nodes are ZelJDNode.

#include <memory>
#include <string>
#include <vector>

#include "story/data/chapter/ZelJDNode.h"

class ZelDataNode;
using ZelDataNodeRef = std::shared_ptr<ZelDataNode>;

class ZelDataNode : public core::Object {
    CLASS_TYPE(ZelDataNode)

public:
    // --- Every line
    ZelType type = ZelType::Null;
    int line = 0;     // from 0
    std::string key;  // the line's number, unless its JSON names another
    int deep = 0;
    SCodeRef preCode;  // null: no precondition
    std::vector<SCodeRef> codeList;
    core::Json jsondata;   // the JSON in the line, or what a command's parameters came to
    bool isExec = false;   // it takes part in the story
    bool instant = false;  // the story goes on without waiting for it
    std::string comment;

    // --- What is told or said
    std::string message;        // with "{0}", "{1}" … where the statements of codeList stood
    ZelCharacterRef character;  // who speaks, or whom a command is about; null: nobody
    bool monologue = false;
    const std::string& GetText() const { return message; }

    // --- A command, and what its parameters say
    std::string command;
    std::vector<std::string> commandParams;
    ZelSceneDataRef sceneData;
    ZelEffectRef effect, effectAct;
    ZelStageRef stage;
    std::string GetCommandParam(int index) const;  // empty when there is none

    // --- In its JSON; empty or null when it is not there
    std::string GetJsonStringByKey(std::string_view name) const { return jsondata.GetText(name); }
    core::Json GetJsonByKey(std::string_view name) const { return jsondata[name]; }
    core::Json GetJsonByIndex(int index) const;
    std::string delay() const { return GetJsonStringByKey("delay"); }
    std::string GetFont() const { return GetJsonStringByKey("font"); }

    // --- Its place in the tree that ZelDataManager::SortNode builds. What is not there is null or empty.
    core::Ref<ZelDataNode> parent;
    int index = 0;
    std::vector<ZelDataNodeRef> children;
    void AddChild(const ZelDataNodeRef& node);
    ZelDataNodeRef GetNextNode() const;  // of the same parent
    ZelDataNodeRef GetFrontNode() const;
    ZelDataNodeRef GetEndNode() const;  // its last child
    bool IsDeepEnd() const { return !GetNextNode(); }
    std::string GetJumpKey() const;  // of the next node

    // --- The parser's steps. A command that lacks a parameter, or has a wrong one, throws.
    void SetPreCode(const std::string& code);
    void SetCommand(const std::string& text);  // without its '>'
    void ParseCommand();
    void AddCodeByAllText(const std::string& text);
    void AddCode(const std::string& code);
    void ParseJsonData();

    // --- Changes. With `isJson` they also go into the line's JSON, and so are written back.
    void SetMessage(const std::string& text);
    void SetComment(const std::string& text, bool isJson);
    void SetCharactorName(const std::string& name);
    void SetCharactor(const std::string& part, const std::string& value, bool isJson);
    void SetCharactorLeft(bool isLeft, bool isJson);
    void SetBackGroundData(const std::string& name, float position);
    // A command becomes a comment, and a comment is read again as a line. Every other line notes it in its JSON.
    void SetIsExec(bool isExec);
    void SetJsonIsExec();
    void SetJsonDataExt();
    void SetJsonDataCharacter();
    void Clear();  // forgets the command, the character and the scene

    // --- As a line again. Its precondition is lost, and so are the parameters of a command that went into its JSON.
    bool dirty = false;  // it has changed since `text` was made
    const std::string& text();
    void UpdateText();
    std::string CombineText() const;
    // The same, but a comment gets no second '#', and `message` keeps its statements in place of their numbers.
    std::string GetWriteText();

    std::string ToString() const { return "Key: " + key + "   Message:" + message; }
    core::Json ToJson() const { return {}; }

private:
    std::string MessageWithCode() const;
    std::string Written(const std::string& commentMark, const std::string& words) const;
    std::string m_Text;
};
