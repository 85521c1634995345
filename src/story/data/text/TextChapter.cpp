// The chapter as lines of text: the parser, and the tree of its nodes.

#include <map>
#include <set>

#include "core/Log.h"
#include "core/Utf.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/data/text/IstCompilerSettings.h"
#include "story/data/text/StoryLine.h"
#include "story/data/text/ZelDataNode.h"
#include "story/player/GameLogic.h"

namespace {

void WarnWhenLonger(const ZelDataNode& node, int limit) {
    if (StoryLine::ActualLength(node.message) > limit)
        core::Log::Warning(
            "行号: {}  选项文字超过了可配置长度，可能会显示不全 (this option may be too long to be shown whole)",
            node.line);
}

// A line of four statements or more counts as narration.
bool HasOnlyCode(std::string_view message) {
    // Expects a message that AddCodeByAllText has already worked on; the numbers in braces are the
    // places it leaves for the codes.
    message = core::Trim(message);
    return message.empty() || message == "{0}" || message == "{0}{1}" || message == "{0}{1}{2}";
}

// The sibling of the node, or else of the nearest one above it that has such a sibling.
ZelDataNodeRef Climbing(const ZelDataNode& node, ZelDataNodeRef (ZelDataNode::*sibling)() const) {
    // Both directions share this walk; the member pointer chooses between GetNextNode and
    // GetFrontNode.
    std::set<const ZelDataNode*> passed;  // a script may have tied parents into a ring
    for (const ZelDataNode* each = &node; each && passed.insert(each).second; each = each->parent.Get())
        if (ZelDataNodeRef found = (each->*sibling)()) return found;
    return nullptr;
}

}  // namespace

// --- Lines

void ZelDataManager::CompileLines(const std::vector<std::string>& lines) {
    Reset();
    // Only a first value: each node that is read replaces it with its own line. Of five lines with
    // an empty last one, 3 remains; when no line can be read, it stays 5.
    data->maxLine = static_cast<int>(lines.size());
    for (int line = 0; line < std::ssize(lines); ++line) {
        ZelDataNodeRef node;
        try {
            // An exception, such as one for a missing command parameter, leaves the node null. It
            // costs this line alone, and the loop goes on with the next.
            node = CompileLineToZelData(lines[line], line);
        } catch (const std::exception& error) {
            core::Log::Info("Line {}: {}", line, error.what());
        }
        if (!node) {
            core::Log::Error("解析数据错误书名:[{}] 章节: {}   行号: {}   内容:[{}  ] (this line cannot be read)",
                             GameLogic::currentBookId, GameLogic::m_CurrentChapter.GetChapterCombineId(), line,
                             lines[line]);
            continue;
        }
        data->AddZelDataNode(node);
        data->maxLine = node->line;
    }
}

ZelDataNodeRef ZelDataManager::CompileLineToZelData(const std::string& text, int line) {
    if (core::Trim(text).empty()) {
        core::Log::Warning("ZelDataManager ParseData 解析数据发现有空行: {} (this line is empty)", line);
        return nullptr;
    }
    const auto node = std::make_shared<ZelDataNode>();
    ComplineLineToNode(*node, text, line);
    return node;
}

// The kind follows from the first mark, looked for in a fixed order: '#' right behind the
// indentation, '>' after the leading code is off, and '-' only in the message that
// AddCodeByAllText leaves. So "{trust}?>" still begins a command, while '#' behind a code makes no
// comment.
void ZelDataManager::ComplineLineToNode(ZelDataNode& node, const std::string& text, int line) {
    std::string rest;
    node.deep = GetDeep(text, rest);
    node.line = line;
    node.key = std::to_string(line);
    node.dirty = node.isExec = true;
    // These records are made before any command is read, because ReadBackground writes to
    // sceneData without checking it.
    node.effect = std::make_shared<ZelEffect>();
    node.effectAct = std::make_shared<ZelEffect>();
    node.sceneData = std::make_shared<ZelSceneData>();
    if (rest.starts_with('#')) {
        node.type = ZelType::Comment;
        node.comment = rest;
        node.isExec = false;
        return;
    }

    // The node comes from the caller and may hold an earlier text, so its message and codes are
    // emptied before new ones are added.
    node.instant = false;
    node.message.clear();
    node.codeList.clear();
    node.SetPreCode(GetFirstCode(rest, rest));
    if (rest.starts_with('>')) {
        node.type = ZelType::Command;
        node.SetCommand(std::string(core::Trim(rest.substr(1))));
        // Reading a command can fill the message, as ReadBackgroundAction does through
        // AddCodeByAllText, so it is emptied once more.
        node.message.clear();
        return;
    }

    node.AddCodeByAllText(rest);
    // Must come before the test for narration, which would accept an empty message because it has
    // no colon.
    if (HasOnlyCode(node.message)) {
        node.type = ZelType::Logic;
        node.instant = true;
        node.message.clear();
    } else if (node.message.starts_with('-')) {
        node.type = ZelType::BrachOption;
        node.message = std::string(core::Trim(node.message.substr(1)));
        WarnWhenLonger(node, IstCompilerSettings::instance()->branchOptionCharacterLimit);
    } else if (IsNarrative(node.message)) {
        node.type = ZelType::Narrative;
    } else {
        node.type = ZelType::CharactorDialog;
        DialogNodeSet(node.message, node);
    }
}

void ZelDataManager::DialogNodeSet(const std::string& text, ZelDataNode& node) {
    const StoryLine::Dialog dialog =
        StoryLine::ReadDialog(text.substr(text.starts_with('=')), frontCharacterName, frontCharacterFace);
    node.SetMessage(dialog.spoken);
    node.monologue = dialog.monologue;
    node.SetCharactorName(dialog.speaker);
    // Without a face, as after a bare name, the node's face is not touched.
    if (dialog.face) node.SetCharactor("face", *dialog.face, false);
    const auto limits = IstCompilerSettings::instance();
    // Comes after SetMessage, since the node's message is what gets measured: the speaker and the
    // quotation marks do not count.
    WarnWhenLonger(node, node.monologue ? limits->monologueCharacterLimit : limits->dialogCharacterLimit);
}

int ZelDataManager::GetDeep(const std::string& text, std::string& outstring) {
    std::string_view rest = text;
    const int depth = StoryLine::TakeIndentation(rest);
    outstring = std::string(rest);
    return depth;
}

std::string ZelDataManager::GetFirstCode(const std::string& trimmed, std::string& surplusstr) {
    return StoryLine::FirstCode(trimmed, surplusstr);
}
bool ZelDataManager::IsNarrative(const std::string& text) { return StoryLine::IsNarrative(text); }
int ZelDataManager::FindFirstDialogIndex(const std::string& text) { return StoryLine::FirstDialogIndex(text); }
int ZelDataManager::GetActualTextLength(const std::string& text) { return StoryLine::ActualLength(text); }

// --- The tree

void ZelDataManager::SortNode() {
    const ZelDataNodeRef root = data->textRoot = std::make_shared<ZelDataNode>();
    root->key = "Root";
    // One less than the least indentation, so that lines of depth 0 find the root above them.
    root->deep = -1;
    for (const auto& [key, node] : data->tdataDict) {
        if (!node) continue;
        node->parent = nullptr;
        node->children.clear();
    }

    // The last node seen at each depth. The wide key keeps the subtraction of 1 below from
    // overflowing.
    std::map<std::int64_t, ZelDataNode*> lastOfDepth{{root->deep, root.get()}};
    for (const auto& [key, node] : data->tdataDict) {
        if (!node || node->type == ZelType::Comment) continue;
        // An option stands as deep as its question.
        const bool isOption = node->type == ZelType::BrachOption;
        // A depth not seen yet gives null here, which ends in the error below: a line of depth 2
        // directly after the first line of depth 0 has no parent.
        ZelDataNode* above = lastOfDepth[std::int64_t{node->deep} - (isOption ? 0 : 1)];
        // From the second option on, the last node of this depth is the option before it, whose
        // parent is the question. With question Q and options A and B, all of depth 0, A finds Q
        // itself, and B finds A and goes on to Q.
        if (isOption && above && above->type == ZelType::BrachOption) above = above->parent.Get();
        if (above) {
            above->AddChild(node);
            if (isOption) above->type = ZelType::Branch;
        } else {
            core::Log::Error("解析排序列的深度不对: {} (no line above can hold it)", node->line);
        }
        // Done even for a node that found no parent, so deeper lines after it can still hang on
        // it.
        lastOfDepth[node->deep] = node.get();
    }
}

ZelDataNodeRef ZelDataManager::GetTNodeByKey(const std::string& key) {
    return data->tdataDict.contains(key) ? data->tdataDict[key] : nullptr;
}

ZelDataNodeRef ZelDataManager::GetTNodeByLine(int line) {
    for (const auto& [key, node] : data->tdataDict)
        if (node && node->line == line) return node;
    return nullptr;
}

// The node's own children are not visited: for the last child of a parent, the answer is what
// follows that parent.
ZelDataNodeRef ZelDataManager::GetTNextNode(const ZelDataNode& node) {
    return Climbing(node, &ZelDataNode::GetNextNode);
}

ZelDataNodeRef ZelDataManager::GetTFrontNode(const ZelDataNode& node) {
    return Climbing(node, &ZelDataNode::GetFrontNode);
}

ZelDataNodeRef ZelDataManager::GetTFrontNodeByType(const ZelDataNode& node, ZelType type) {
    std::set<ZelDataNodeRef> passed;
    // Goes back step by step from the node in front, so the node itself is not tested first. The
    // set ends the walk if it comes round to a node again.
    for (ZelDataNodeRef each = GetTFrontNode(node); each && passed.insert(each).second; each = GetTFrontNode(*each))
        if (each->type == type) return each;
    return nullptr;
}
