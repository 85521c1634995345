/*
 * Lists the nodes of the loaded chapter as rows, marks the line being played, and jumps through
 * the story by step, line number or search. The nodes are copied from jdataDict in its order; rows
 * and scrolling count by places in that copy, while jumps hand a line number to
 * ZelGameJLogic::DebugRunActionByLine. OnFrame follows currentNode and redraws only when
 * currentLine differs from preLine, which Refresh brings level again.
 */
#include "preview/dev/UIDebuger.h"

#include <fmt/core.h>

#include <algorithm>

#include "core/Numbers.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/player/ZelGameJLogic.h"

void ItemLine::Refresh(int ownLine, const std::string& line, int current) {
    constexpr engine::Color kPlayed{1, 0.921569f, 0.015686f, 1}, kOdd{0.5f, 0.5f, 0.5f, 1}, kEven{1, 1, 1, 1};
    key = ownLine;
    txt_key->SetText(std::to_string(key));
    txt_line->SetLiteral(line);
    background->SetColor(key == current ? kPlayed : key % 2 ? kOdd : kEven);
    SetActive(true);
}

void ItemLine::OnClick() {
    if (key >= 0) ZelGameJLogic::DebugRunActionByLine(key);
}

// Nodes of a chapter file have no text form of their own.
std::string UIDebuger::TextOf(ZelJDNode& node) {
    if (std::string own = node.CombineText(); !own.empty()) return own;
    // Reached only when CombineText gives nothing; the node is parsed before its type and contents
    // are read below.
    node.ParseJson();
    switch (node.type()) {
        case ZelType::Narrative:
            return "Narration: " + node.GetText();
        case ZelType::CharactorDialog:
            return fmt::format("{}: {}", node.character() ? node.character()->Name() : "", node.GetText());
        case ZelType::Branch:
            return "Choice: " + node.GetText();
        case ZelType::BrachOption:
            return "Option: " + node.GetText();
        case ZelType::Comment:
            return "# " + node.comment;
        case ZelType::Command: {
            std::string text = node.cmd()->cmd();
            // A parameter without a value still adds its space.
            for (int i = 0; i < node.cmd()->Count(); ++i) text += " " + node.cmd()->GetParamByIndex(i).value_or("");
            return text;
        }
        // Functions show their name and parameters; other statements put their sign after the
        // name. A statement "gold" with sign "+=" and parameter 5 reads "Logic: gold += 5;".
        default: {
            std::string text = "Logic:";
            for (const SCodeRef& statement : node.codeList) {
                text += " " + statement->name + (statement->isFunc ? "" : " " + statement->sign);
                for (const core::Json& each : statement->param) text += " " + each.ToText();
                text += ";";
            }
            return text;
        }
    }
}

void UIDebuger::OnCreate() {
    ScriptComponentBase::OnCreate();
    // The full size is taken before a slider can change it, since Resize works out shares of these
    // two numbers.
    uiwidth = content->Width();
    uiheight = content->Height();

    // Every row made is also kept in items, where Refresh finds the ones to recolour.
    scroll->make = [this](int) { return &items.emplace_back(row.Make<ItemLine>())->Owner(); };
    // The index is a place in nodes, not a line number. The height is read after the text is set,
    // so that it can fit the new text.
    scroll->fill = [this](engine::SceneObject& object, int index) {
        ZelJDNode& node = *nodes[static_cast<std::size_t>(index)];
        object.Get<ItemLine>()->Refresh(node.line, TextOf(node), currentLine);
        return object.Transform().Height();
    };

    // Text that is not a whole number counts as 0.
    input_index->onChange.Add(
        this, [this](const std::string& text) { specify = core::TryParseInteger<int>(text).value_or(0); });
    input_search->onChange.Add(this, [this](const std::string& text) { search = text; });
    slider_resizeWidth->onChange.Add(this, [this](float share) { Resize(engine::Axis::Horizontal, share); });
    slider_resizeHeight->onChange.Add(this, [this](float share) { Resize(engine::Axis::Vertical, share); });
    btn_widget->onClick.Add(this, [this] { view_widget->SetActive(staus = !staus); });
    btn_front->onClick.Add(this, &UIDebuger::StepBack);
    btn_next->onClick.Add(this, &UIDebuger::StepForward);
    btn_jump->onClick.Add(this, [this] { ZelGameJLogic::DebugRunActionByLine(specify); });
    btn_search->onClick.Add(this, &UIDebuger::SearchForward);
    btn_close->onClick.Add(this, [this] { SetActive(false); });
}

void UIDebuger::OnEnable() {
    ScriptComponentBase::OnEnable();
    // Has to come before FixedPosition, which looks for the current line in the nodes that Refresh
    // takes over.
    Refresh();
    FixedPosition();
}

void UIDebuger::OnStart() {
    ScriptComponentBase::OnStart();
    FixedPosition();
}

void UIDebuger::OnFrame(float) {
    // Without a current node the last known line stays marked.
    if (ZelGameJLogic::currentNode) currentLine = ZelGameJLogic::currentNode->line;
    if (currentLine == preLine) return;
    Refresh();
    // With row 10 shown first and 8 rows shown, places 1 to 6 (rows 11 to 16) leave the list where
    // it is; place 0 or 7 scrolls it. A list being dragged is left alone.
    const int place = CurrentIndex() - scroll->FirstShown();  // the first and the last row may be cut
    if (!scroll->Dragging() && (place < 1 || place >= scroll->ShownCount() - 1)) FixedPosition();
}

void UIDebuger::Refresh() {
    // Leaves preLine as it is, so OnFrame can try again once a chapter is there.
    if (ZelDataManager::data->jdataDict.empty()) return;
    if (ZelGameJLogic::currentNode) currentLine = ZelGameJLogic::currentNode->line;
    if (TakeChapter()) {
        scroll->Reload(static_cast<int>(nodes.size()));
    } else {
        // Within the same chapter only two lines change colour, the one left and the one reached:
        // from 12 to 13, just those rows are redrawn, with the text they already hold.
        for (const engine::Ref<ItemLine>& item : items)
            if (item->Owner().Active() && (item->key == preLine || item->key == currentLine))
                item->Refresh(item->key, item->txt_line->Text(), currentLine);
    }
    txt_line->SetText(std::to_string(currentLine));
    // Set last, because the loop above still needs the old line.
    preLine = currentLine;
}

// Copies the chapter's nodes if they changed, and tells whether it did. The same count and the
// same first node pass for the same chapter. The table must not be empty, which Refresh checks
// first; equal sizes then mean that nodes has a front as well.
bool UIDebuger::TakeChapter() {
    const auto& table = ZelDataManager::data->jdataDict;
    if (table.size() == nodes.size() && table.begin()->second == nodes.front()) return false;
    nodes.clear();
    for (const auto& [key, node] : table) nodes.push_back(node);
    return true;
}

// A writer's lines need not follow each other without gaps, so places in the list count by nodes.
int UIDebuger::CurrentIndex() const {
    // Gives the first node when several share the line, and -1 when none has it.
    const auto found = std::ranges::find(nodes, currentLine, &ZelJDNode::line);
    return found == nodes.end() ? -1 : static_cast<int>(found - nodes.begin());
}

void UIDebuger::FixedPosition() {
    constexpr int kRowsBefore = 3;
    // Keeps three rows in view above the current one: index 10 shows from 7, index 2 from 0.
    if (const int index = CurrentIndex(); index >= 0 && ZelGameJLogic::currentNode)
        scroll->ShowFrom(std::max(index - kRowsBefore, 0));
}

void UIDebuger::StepBack() {
    // Walks back to the nearest narration, dialog or choice on another line, passing over
    // commands, options and logic. At the start, or when the current line is not in the list,
    // nothing happens.
    for (int index = CurrentIndex() - 1; index >= 0; --index) {
        const ZelJDNode& node = *nodes[index];
        const ZelType type = node.type();
        const bool isShown = type == ZelType::Narrative || type == ZelType::CharactorDialog || type == ZelType::Branch;
        if (isShown && node.line != currentLine) return ZelGameJLogic::DebugRunActionByLine(node.line);
    }
}

void UIDebuger::StepForward() {
    int index = CurrentIndex();
    if (index < 0) return;
    while (index < std::ssize(nodes) && nodes[index]->line == currentLine) ++index;
    if (index < std::ssize(nodes)) ZelGameJLogic::DebugRunActionByLine(nodes[index]->line);
}

void UIDebuger::SearchForward() {
    // An empty text would be found in every node and act like a plain step forward.
    if (search.empty()) return;
    // Looks only beyond the current line and does not wrap round. It searches the text as the rows
    // show it, so "Choice" also finds the label put before a branch; upper and lower case count as
    // different.
    const auto found = std::ranges::find_if(nodes, [this](const ZelJDNodeRef& node) {
        return node->line > currentLine && TextOf(*node).find(search) != std::string::npos;
    });
    if (found != nodes.end()) ZelGameJLogic::DebugRunActionByLine((*found)->line);
}

// Shares below 0.3 are raised to it, so the panel cannot shrink away: 0.1 of a full width of 600
// gives 180. The raised share is what width or height keeps.
void UIDebuger::Resize(engine::Axis axis, float share) {
    const bool across = axis == engine::Axis::Horizontal;
    (across ? width : height) = share = std::max(share, 0.3f);
    content->SetSize(axis, share * (across ? uiwidth : uiheight));
}

CLASS_MEMBERS(ItemLine, engine::Component, key, Refresh, SetActive, OnClick)
CLASS_MEMBERS(UIDebuger, HotFix::ScriptComponentBase, uiwidth, uiheight, width, height, staus, items, search, specify,
              currentLine, preLine, SetActive, Refresh, FixedPosition)
