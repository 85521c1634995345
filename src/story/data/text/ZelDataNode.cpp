/*
 * Keeps one line of a story script as a node that can be changed and turned back into text.
 * AddCodeByAllText parts the words from what stands in braces: JSON goes to jsondata and through
 * ParseJsonData, statements go to codeList and leave a number in message. On the way back
 * MessageWithCode puts the statements in place of the numbers, and Written adds what the line's
 * type asks for. A change that sets dirty makes text() build the line anew at the next call.
 */
#include "story/data/text/ZelDataNode.h"

#include <algorithm>

#include "core/Numbers.h"
#include "core/Utf.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/data/text/StoryLine.h"

namespace {

// Takes a signed index, so that -1 and the size of the list can be asked for: both give an empty
// T, which is null for a node or a statement.
template <class T>
T ItemOrNothing(const std::vector<T>& list, std::int64_t index) {
    return index >= 0 && index < std::ssize(list) ? list[index] : T();
}

void NeedObjectIn(core::Json& json, std::string_view name) {
    if (!json.Find(name)) json.Set(name, core::Json::Object());
}

}  // namespace

std::string ZelDataNode::GetCommandParam(int place) const { return ItemOrNothing(commandParams, place); }

core::Json ZelDataNode::GetJsonByIndex(int place) const {
    const auto members = jsondata.Members();
    return place >= 0 && place < std::ssize(members) ? members[place].value : jsondata[place];
}

// --- The tree

void ZelDataNode::AddChild(const ZelDataNodeRef& node) {
    if (!node) throw std::invalid_argument("there is no node to add");
    // Walks from this node up to the root, so that neither the node itself nor one above it can be
    // added: such a ring would keep this very walk from ending.
    for (const ZelDataNode* above = this; above; above = above->parent.Get())
        if (above == node.get()) throw std::invalid_argument("a node cannot stand below itself");
    node->parent = this;
    node->index = static_cast<int>(children.size());
    children.push_back(node);
}

ZelDataNodeRef ZelDataNode::GetNextNode() const {
    // Widened before the 1 is added, so that the sum cannot overflow an int. The last child gets
    // null.
    return parent ? ItemOrNothing(parent->children, std::int64_t{index} + 1) : nullptr;
}

ZelDataNodeRef ZelDataNode::GetFrontNode() const {
    return parent ? ItemOrNothing(parent->children, std::int64_t{index} - 1) : nullptr;
}

ZelDataNodeRef ZelDataNode::GetEndNode() const { return ItemOrNothing(children, std::ssize(children) - 1); }

std::string ZelDataNode::GetJumpKey() const {
    const ZelDataNodeRef next = GetNextNode();
    return next ? next->key : std::string();
}

// --- What stands in braces

void ZelDataNode::SetPreCode(const std::string& code) {
    // An empty text leaves an earlier precondition in force.
    if (!code.empty()) preCode = std::make_shared<SCode>(code);
}

void ZelDataNode::AddCode(const std::string& code) { codeList.push_back(std::make_shared<SCode>(code)); }

void ZelDataNode::AddCodeByAllText(const std::string& all) {
    dirty = true;
    std::string_view rest = all;
    for (std::size_t close; (close = rest.find('}', rest.find('{'))) != rest.npos; rest.remove_prefix(close + 1)) {
        const std::string_view before = rest.substr(0, rest.find('{'));
        const std::string_view block = rest.substr(before.size(), close + 1 - before.size());
        if (const std::optional<core::Json> json = StoryLine::AsJson(block)) {
            jsondata = *json;
            ParseJsonData();
            // A single UTF-16 unit ahead of JSON, such as one space, is dropped; from two on the
            // words are kept.
            if (core::Utf16Length(before) >= 2) message += before;
            continue;
        }
        message += before;
        std::string statements(block.substr(1, block.size() - 2));
        std::erase(statements, ' ');
        for (const std::string& each : StoryLine::Pieces(statements, ';')) {
            // The number is the size before AddCode, so it is the statement's index. With an empty
            // codeList, "Hi {a = 1; b = 2}!" gives the message "Hi {0}{1}!" and the statements
            // "a=1" and "b=2".
            message += '{' + std::to_string(codeList.size()) + '}';
            AddCode(each);
        }
    }
    message += rest;
}

void ZelDataNode::ParseJsonData() {
    if (jsondata["key"].IsText()) key = jsondata.GetText("key");
    isExec = jsondata.GetBool("isExec", isExec);
    if (const core::Json* const note = jsondata["ext"].Find("comment")) comment = note->ToText();

    const core::Json& includes = jsondata["includes"];
    if (includes.IsText()) ZelDataManager::data->AddLoadScriptFile(includes.ToText());
    for (const core::Json& each : includes.Items())
        if (each.TextView() != ChapterInfo::loadScriptCommon) ZelDataManager::data->AddLoadScriptFile(each.ToText());

    // Only the first of these counts.
    const core::Json& look = jsondata["char"];
    // The values come from the JSON, so false keeps them from being written into it again. With
    // both "left" and "face" there, the side is set and the face is passed over.
    if (look.Find("left")) return SetCharactorLeft(look.GetBool("left"), false);
    for (const char* part : {"body", "bodyExt", "face", "hair", "clothes"})
        if (look.Find(part)) return SetCharactor(part, look.GetText(part), false);
}

// --- Changes

void ZelDataNode::SetMessage(const std::string& words) {
    message = words;
    dirty = true;
}

void ZelDataNode::SetComment(const std::string& note, bool isJson) {
    comment = note;
    dirty = true;
    // A comment line is written from `comment` alone, so it needs nothing in its JSON.
    if (isJson && type != ZelType::Comment) jsondata.At("ext").Set("comment", note);
}

void ZelDataNode::SetCharactorName(const std::string& name) {
    if (name.empty()) return;
    if (!character) character = std::make_shared<ZelCharacter>();
    character->name = name;
    dirty = true;
}

void ZelDataNode::SetCharactor(const std::string& part, const std::string& value, bool isJson) {
    if (isJson) jsondata.At("char").Set(part, value);
    // The JSON spells this part "bodyExt", the character "bodyext". Without a character the value
    // reaches the JSON at most.
    if (character) character->SetPartValue(part == "bodyExt" ? "bodyext" : part, value);
    dirty = true;
}

void ZelDataNode::SetCharactorLeft(bool isLeft, bool isJson) {
    if (isJson) jsondata.At("char").Set("left", isLeft);
    if (character) character->left = isLeft ? ESide::Left : ESide::Right;
    dirty = true;
}

void ZelDataNode::SetBackGroundData(const std::string& name, float position) {
    if (!sceneData) sceneData = std::make_shared<ZelSceneData>();
    sceneData->backgroundName = name;
    sceneData->SetPosition(position);
}

void ZelDataNode::SetIsExec(bool takesPart) {
    isExec = takesPart;
    // The comment is handed over as a copy, because the call fills this same node and may
    // overwrite the field it reads from.
    if (type == ZelType::Comment) return ZelDataManager::ComplineLineToNode(*this, std::string(comment), line);
    if (type != ZelType::Command) return SetJsonIsExec();
    // Must come before the type changes and Clear empties the command: text() may still have to
    // write ">bg a b", which then stands as the comment.
    comment = text();
    type = ZelType::Comment;
    Clear();
}

void ZelDataNode::SetJsonIsExec() {
    jsondata.Set("isExec", isExec);
    dirty = true;
}

void ZelDataNode::SetJsonDataExt() { NeedObjectIn(jsondata, "ext"); }
void ZelDataNode::SetJsonDataCharacter() { NeedObjectIn(jsondata, "char"); }

void ZelDataNode::Clear() {
    sceneData = nullptr;
    character = nullptr;
    command.clear();
    commandParams.clear();
    dirty = true;
}

// --- The writer

const std::string& ZelDataNode::text() {
    // Whoever assigns a field directly has to set dirty or call UpdateText, or the old line is
    // returned.
    if (dirty) UpdateText();
    return m_Text;
}

void ZelDataNode::UpdateText() {
    m_Text = CombineText();
    dirty = false;
}

std::string ZelDataNode::CombineText() const { return Written("#", MessageWithCode()); }

std::string ZelDataNode::GetWriteText() {
    message = MessageWithCode();
    return Written("", message);
}

std::string ZelDataNode::MessageWithCode() const {
    std::string words;
    std::string_view rest = message;
    for (std::size_t close; (close = rest.find('}')) != rest.npos; rest.remove_prefix(close + 1)) {
        const std::size_t inside = rest.rfind('{', close) + 1;  // 0: the brace was never opened
        const std::string_view written = rest.substr(inside, close - inside);
        const int number = core::TryParseInteger<int>(written).value_or(-1);
        // The text has to be exactly the number's own form: "{0}" becomes "{a=1}", while "{01}"
        // and "{name}" are copied. What is no number gives -1, for which there is no statement; an
        // index past the list is copied too.
        const SCodeRef code = inside && written == std::to_string(number) ? ItemOrNothing(codeList, number) : nullptr;
        words.append(rest.substr(0, inside)).append(code ? code->code : written) += '}';
    }
    return words.append(rest);
}

std::string ZelDataNode::Written(const std::string& commentMark, const std::string& words) const {
    constexpr int deepest = 10'000;  // of what a script may have set
    std::string written(std::clamp(deep, 0, deepest), '\t');
    const std::string json = jsondata.IsNull() ? "" : jsondata.ToJson();

    if (type == ZelType::Comment) return written + commentMark + comment;
    if (type == ZelType::Command) {
        written += '>' + command;
        for (const std::string& each : commandParams) written += ' ' + each;
        return written;
    }
    // JSON takes precedence over the statements; without it they are joined to "{a=1;b=2;}".
    if (type == ZelType::Logic) {
        if (!json.empty()) return written + json;
        written += '{';
        for (const SCodeRef& each : codeList)
            if (each) written += each->code + ';';
        return written + '}';
    }
    const char* const quote = character && monologue ? "\"" : "";
    // With the name Mia, the face smile and a monologue, the message Hi becomes Mia@smile: "Hi",
    // and the JSON follows the closing quote. Without a name the face comes first, with no '@'.
    if (character) written += (character->Name().empty() ? "" : character->Name() + '@') + character->face + ": ";
    return written + quote + (type == ZelType::BrachOption ? "-" : "") + words + quote + json;
}

CLASS_MEMBERS(ZelDataNode, core::Object, CONSTRUCTOR(), type, line, key, deep, preCode, codeList, jsondata, isExec,
              instant, comment, message, character, monologue, GetText, command, commandParams, sceneData, effect,
              effectAct, stage, GetCommandParam, GetJsonStringByKey, GetJsonByKey, GetJsonByIndex, PROPERTY(delay),
              GetFont, parent, index, children, AddChild, GetNextNode, GetFrontNode, GetEndNode, IsDeepEnd, GetJumpKey,
              SetPreCode, SetCommand, ParseCommand, AddCodeByAllText, AddCode, ParseJsonData, SetMessage, SetComment,
              SetCharactorName, SetCharactor, SetCharactorLeft, SetBackGroundData, SetIsExec, SetJsonIsExec,
              SetJsonDataExt, SetJsonDataCharacter, Clear, dirty, PROPERTY(text), UpdateText, CombineText, GetWriteText,
              ToString, ToJson)
