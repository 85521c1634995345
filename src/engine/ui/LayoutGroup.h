#pragma once

// Places the active children of an object by their sizes. Rebuilt in the layout step of a frame when something in it
// changed; RebuildNow does it at once, also while inactive.

#include "engine/scene/SceneObject.h"

namespace engine {

ENUM_TYPE(GroupAlign, Start = 0, Center = 1, End = 2)

// What a child asks of the group it stands in; negative: no wish. After a change at run time: LayoutGroup::MarkDirty.
class LayoutItem : public Component {
    CLASS_TYPE(LayoutItem)

public:
    bool ignore = false;  // not placed by the group
    float minWidth = -1, minHeight = -1;
    float width = -1, height = -1;
    float growX = 0, growY = 0;  // share of the free room, and of what is lacking

protected:
    float PreferredWidth() override { return width; }
    float PreferredHeight(float) override { return height; }
};

class LayoutGroup : public Component {
    CLASS_TYPE(LayoutGroup)

public:
    Edges Padding() const { return padding; }
    void SetPadding(Edges value);
    Vec2 Gap() const { return gap; }
    void SetGap(Vec2 value);
    GroupAlign AlignX() const { return alignX; }
    GroupAlign AlignY() const { return alignY; }
    void SetAlignX(GroupAlign value);
    void SetAlignY(GroupAlign value);
    // Takes the size of its content on that axis.
    bool FitWidth() const { return fitWidth; }
    bool FitHeight() const { return fitHeight; }
    void SetFitWidth(bool value);
    void SetFitHeight(bool value);
    // Whether children are given the size that they ask for (a label's height follows its text), or keep their own.
    bool controlWidth = false, controlHeight = true;

    // This group and those inside it.
    void RebuildNow();
    void Settle();  // the same, when something changed since the last layout step
    // Something in this subtree changed its size, so the groups around it place their children again.
    static void MarkDirty(const SceneObject& object);

    // What an object would like to measure: its LayoutItem's wish, else its content's; negative when it has none.
    static float WishedWidth(const SceneObject& object);
    static float WishedHeight(const SceneObject& object, float width);

protected:
    void OnEnable() override;
    void OnDisable() override;
    // Places the children in a room of this size, without padding, and returns the size that they took. A room may be
    // unlimited (kUnlimited) on an axis that fits its content.
    virtual Vec2 Arrange(Vec2 room, bool measureOnly) = 0;
    float PreferredWidth() override;
    float PreferredHeight(float width) override;

    static constexpr float kUnlimited = 1e9f;
    struct Item {
        RectTransform* place;
        float width, height, growX, growY, minWidth;
    };
    std::vector<Item> Items(Vec2 room) const;            // active children that are not ignored, as wide as they wish
    void Measure(Item& item) const;                      // the height for its width
    void Put(const Item& item, float x, float y) const;  // from the left top of the content

    Edges padding;
    Vec2 gap;
    GroupAlign alignX = GroupAlign::Start, alignY = GroupAlign::Start;
    bool fitWidth = false, fitHeight = false;

private:
    friend struct SceneState;
    void Place();
    template <class T>
    void Change(T& field, const T& value);
    bool dirty = false;
};

class RowGroup : public LayoutGroup {
    CLASS_TYPE(RowGroup)
public:
    bool wrap = false;  // goes on below when a row is full (chips)
protected:
    Vec2 Arrange(Vec2 room, bool measureOnly) override;
};

class ColumnGroup : public LayoutGroup {
    CLASS_TYPE(ColumnGroup)
protected:
    Vec2 Arrange(Vec2 room, bool measureOnly) override;
};

class GridGroup : public LayoutGroup {
    CLASS_TYPE(GridGroup)
public:
    Vec2 cell{100, 100};
    int columns = 0;  // 0: as many as fit
protected:
    Vec2 Arrange(Vec2 room, bool measureOnly) override;
};

}  // namespace engine
