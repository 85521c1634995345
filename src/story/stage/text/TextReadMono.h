#pragma once

// Reading without the stage: the chapter as a list of lines, the newest at the foot. TextReadLogic says which nodes it
// gets. A tap goes on, and pulling the list down past its top asks for earlier lines.

#include <deque>
#include <map>
#include <string>

#include "engine/layout/Layout.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "story/player/TextReadLogic.h"
#include "ui/lists/VirtualRows.h"

class TextReadItemMono : public engine::Component {
    CLASS_TYPE(TextReadItemMono)

public:
    TextReadLogic::ETRItem itemPos = TextReadLogic::ETRItem::Midden;
    float useHeight = 0;  // that it takes in the list

    void Init() {}
    void Show() { Owner().SetActive(true); }
    void Hide() { Owner().SetActive(false); }
    void SetPositionY(float y) { Transform().SetAnchoredPosition({Transform().AnchoredPosition().x, y}); }
    float GetHeight() const { return useHeight; }

    // Each of "nameText", "headIcon" and "contentText" may be missing.
    void SetCharacter(const std::string& name);
    void SetCharacter(const std::string& name, const engine::SpriteRef& head);
    void SetText(const std::string& text);
};

class TextReadScrollRect : public VirtualRows {
    CLASS_TYPE(TextReadScrollRect)

public:
    bool draging() const { return Dragging(); }
    float PulledDown() const { return std::max(0.f, Overshoot().y); }  // beyond its top
    bool GlideToEnd(float share);                                      // of the way that is left; true once it is there
};

class TextReadMono : public engine::Component, public engine::PointerHandler {
    CLASS_TYPE(TextReadMono)
    CLASS_FIELDS((engine::Ref<TextReadScrollRect>, scrollView), (engine::Ref<engine::RectTransform>, content, frontTr),
                 (engine::Ref<engine::Label>, chapterTitle),
                 (engine::Ref<engine::Button>, frontBtn, returnBtn, backgroundBtn),
                 (engine::Template, leftItem, rightItem, middenItem))

public:
    using ETRItem = TextReadLogic::ETRItem;

    bool m_AudoResetPosition = false;  // it glides to its newest line
    float m_Smoothing = 4;
    float m_DragUpVal = 120;  // by which a pull goes past the top to ask for earlier lines

    void Init();  // empties the list
    void Show();
    void Hide() { Owner().SetActive(false); }

    // --- The list
    void AddItem(ZelJDNode& node, bool isAddup);  // isAddup: an earlier line, at the top
    engine::SceneObject* CreateItem(ETRItem kind);
    void SetBaseLinePosition() { scrollView->ShowEnd(); }
    void SetAudoResetPosition(bool glide) { m_AudoResetPosition = glide; }
    void ScrollValueChanged(engine::Vec2 position);

    // --- The bar at the top; unless it is to stay, it goes after five seconds
    void ShowTopPanel(bool durable);
    void HideTopPanel();
    void OnClickShowTop() { ShowTopPanel(false); }
    void OnClickRetHome();

    void OnClickBG();
    void PointerDown(engine::Pointer&) override { m_AddFrontNode = false; }
    void PointerClick(engine::Pointer&) override;

protected:
    void OnFrame(float dt) override;

private:
    struct Line {
        ETRItem kind;
        std::string speaker, text;
    };
    float Fill(engine::SceneObject& row, int index);

    std::deque<Line> lines;
    std::map<std::string, engine::SpriteRef> heads;  // so that one that is missing is asked for once
    bool m_AddFrontNode = false;                     // this touch has asked for earlier lines
    engine::RoutineId hidingTop = 0;
};
