/*
 * Sizes and places the children of an object in rows, columns or grids. A changed setting marks
 * the group and the unbroken chain of groups around it, and Settle passes over a group that is not
 * dirty. RebuildNow works from the outer group inwards; Place takes off the padding and calls the
 * Arrange of that kind of group, which collects the items, measures them and puts them in place.
 * The same Arrange with measureOnly tells what size the group would like, so asking and placing
 * follow one reckoning.
 */
#include "engine/ui/LayoutGroup.h"

#include <algorithm>

#include "engine/scene/SceneState.h"

namespace engine {

CLASS_MEMBERS(LayoutItem, Component, ignore, minWidth, minHeight, width, height, growX, growY)
CLASS_MEMBERS(LayoutGroup, Component, RebuildNow, controlWidth, controlHeight, ACCESSOR(padding, Padding, SetPadding),
              ACCESSOR(gap, Gap, SetGap), ACCESSOR(alignX, AlignX, SetAlignX), ACCESSOR(alignY, AlignY, SetAlignY),
              ACCESSOR(fitWidth, FitWidth, SetFitWidth), ACCESSOR(fitHeight, FitHeight, SetFitHeight))
CLASS_MEMBERS(RowGroup, LayoutGroup, wrap)
CLASS_MEMBERS(ColumnGroup, LayoutGroup)
CLASS_MEMBERS(GridGroup, LayoutGroup, cell, columns)

// --- Settings

template <class T>
void LayoutGroup::Change(T& field, const T& value) {
    if (field == value) return;
    field = value;
    MarkDirty(Owner());
}
void LayoutGroup::SetPadding(Edges value) { Change(padding, value); }
void LayoutGroup::SetGap(Vec2 value) { Change(gap, value); }
void LayoutGroup::SetAlignX(GroupAlign value) { Change(alignX, value); }
void LayoutGroup::SetAlignY(GroupAlign value) { Change(alignY, value); }
void LayoutGroup::SetFitWidth(bool value) { Change(fitWidth, value); }
void LayoutGroup::SetFitHeight(bool value) { Change(fitHeight, value); }

void LayoutGroup::OnEnable() { MarkDirty(Owner()); }
void LayoutGroup::OnDisable() {
    if (const SceneObject* parent = Owner().Parent()) MarkDirty(*parent);
}

// A group inside a group may change what the outer one measures, so all around it are marked.
void LayoutGroup::MarkDirty(const SceneObject& object) {
    const SceneObject* at = &object;
    // An object without a group starts at its parent; from there the walk ends at the first object
    // that has none. A label in a column in a row marks the column, then the row.
    if (!at->Has().layout) at = at->Parent();
    for (; at && at->Has().layout; at = at->Parent()) SceneState::Get().MarkGroup(*at->Has().layout);
}

// --- Measuring

namespace {
bool Counts(const LayoutGroup* group) { return group && group->Enabled(); }
}  // namespace

float LayoutGroup::WishedWidth(const SceneObject& object) {
    const SceneObject::Roles& has = object.Has();
    // Negative means no wish, and the caller then keeps the present size. A width set on the item
    // goes before its group, and the group before the other components. The minimum comes last; a
    // minimum of 0 already turns no wish into a wish for 0.
    float wish = -1;
    if (has.item && has.item->width >= 0) {
        wish = has.item->width;
    } else if (Counts(has.layout)) {
        wish = has.layout->PreferredWidth();
    } else {
        for (auto& each : object.Components()) wish = std::max(wish, each->PreferredWidth());
    }
    return has.item ? std::max(wish, has.item->minWidth) : wish;
}

float LayoutGroup::WishedHeight(const SceneObject& object, float width) {
    const SceneObject::Roles& has = object.Has();
    float wish = -1;
    if (has.item && has.item->height >= 0) {
        wish = has.item->height;
    } else if (Counts(has.layout)) {
        wish = has.layout->PreferredHeight(width);
    } else {
        for (auto& each : object.Components()) wish = std::max(wish, each->PreferredHeight(width));
    }
    return has.item ? std::max(wish, has.item->minHeight) : wish;
}

float LayoutGroup::PreferredWidth() { return Arrange({kUnlimited, kUnlimited}, true).x + padding.left + padding.right; }
float LayoutGroup::PreferredHeight(float width) {
    // Arrange knows nothing of the padding: with 10 on each side, a width of 200 leaves the
    // children 180, and the padding is added again to the result.
    return Arrange({width - padding.left - padding.right, kUnlimited}, true).y + padding.top + padding.bottom;
}

std::vector<LayoutGroup::Item> LayoutGroup::Items(Vec2 room) const {
    std::vector<Item> items;
    items.reserve(Owner().Children().size());
    for (auto& child : Owner().Children()) {
        const SceneObject::Roles& has = child->Has();
        if (!child->ActiveSelf() || (has.item && has.item->ignore)) continue;
        Item item{&child->Transform(), -1, 0, 0, 0, 0};
        if (has.item) {
            item.growX = has.item->growX;
            item.growY = has.item->growY;
            item.minWidth = std::max(0.f, has.item->minWidth);
        }
        const bool fits = Counts(has.layout) && has.layout->fitWidth;
        if (controlWidth || fits || item.growX > 0) item.width = WishedWidth(*child);
        if (item.width < 0) item.width = item.place->Width();
        // A text that would be wider than the room is wrapped into it.
        if (controlWidth && !fits) item.width = std::max(item.minWidth, std::min(item.width, room.x));
        items.push_back(item);
    }
    return items;
}

// Call it only once the item's width is final, since a wrapped text gets higher as it gets
// narrower.
void LayoutGroup::Measure(Item& item) const {
    const SceneObject& child = item.place->Owner();
    const bool fits = Counts(child.Has().layout) && child.Has().layout->fitHeight;
    item.height = controlHeight || fits ? WishedHeight(child, item.width) : -1;
    if (item.height < 0) item.height = item.place->Height();
}

// --- Placing

void LayoutGroup::Put(const Item& item, float x, float y) const {
    RectTransform& place = *item.place;
    const Vec2 pivot = place.Pivot();
    // Both anchors go to the parent's top left corner, so y is negated, and the position is that
    // of the pivot. With padding 10, x 0, width 100 and a pivot in the middle, x becomes 10 + 0 +
    // 50 = 60.
    place.SetAnchors({0, 1}, {0, 1});
    place.SetSizeDelta({item.width, item.height});
    place.SetAnchoredPosition(
        {padding.left + x + item.width * pivot.x, -(padding.top + y + item.height * (1 - pivot.y))});
}

void LayoutGroup::Place() {
    dirty = true;  // what it changes itself is no reason to do it again
    RectTransform& own = Transform();
    const Vec2 border{padding.left + padding.right, padding.top + padding.bottom};
    Vec2 room = own.Size() - border;
    // A side that fits its content has no end while arranging, so nothing grows or is aligned
    // along it; Grow then sets it to what was taken.
    if (fitWidth) room.x = kUnlimited;
    if (fitHeight) room.y = kUnlimited;
    const Vec2 took = Arrange(room, false) + border;
    own.Grow({fitWidth ? took.x : own.Width(), fitHeight ? took.y : own.Height()});
    dirty = false;
}

void LayoutGroup::Settle() {
    if (dirty) RebuildNow();
}

void LayoutGroup::RebuildNow() {
    // Outer groups go first because they set the sizes in which inner ones arrange. The walk also
    // passes through children without a group, but leaves out inactive ones with all beneath them.
    // Place clears dirty on each group it reaches, so a later Settle has nothing to do there.
    Place();
    auto inside = [](auto& self, const SceneObject& object) -> void {
        for (auto& child : object.Children()) {
            if (!child->ActiveSelf()) continue;
            if (Counts(child->Has().layout)) child->Has().layout->Place();
            self(self, *child);
        }
    };
    inside(inside, Owner());
}

namespace {
// Where something begins that is smaller than its room; at the start where the room has no end or is too small.
float Begin(GroupAlign align, float room, float size, bool limited) {
    if (!limited || align == GroupAlign::Start) return 0;
    // In a room of 200, a size of 120 begins at 40 when centred and at 80 at the end.
    return std::max(0.f, room - size) * (align == GroupAlign::Center ? 0.5f : 1.f);
}
}  // namespace

Vec2 RowGroup::Arrange(Vec2 room, bool measureOnly) {
    std::vector<Item> items = Items(room);
    const bool limitedX = room.x < kUnlimited, limitedY = room.y < kUnlimited;
    Vec2 took;
    for (std::size_t begin = 0, end; begin < items.size(); begin = end) {
        // One line, and who grows in it.
        float width = 0, grow = 0;
        for (end = begin; end < items.size(); ++end) {
            const float more = items[end].width + (end > begin ? gap.x : 0);
            // The first item of a line is taken even if it is too wide, or the outer loop would
            // not advance. With room 100, gap 10 and three items of 40, the line reaches 40, then
            // 90; 140 is too much, so the third opens a new line.
            if (wrap && end > begin && width + more > room.x + 0.01f) break;
            width += more;
            grow += items[end].growX;
        }
        // Room 300, gap 10 and two items of 50 leave 190 free; shares of 1 and 3 make them 97.5
        // and 192.5. When free is negative, growing items shrink instead, down to their minimum,
        // so the width is summed anew.
        if (limitedX && grow > 0) {
            const float free = room.x - width;
            width = gap.x * static_cast<float>(end - begin - 1);
            for (std::size_t i = begin; i < end; ++i) {
                Item& item = items[i];
                if (item.growX > 0) item.width = std::max(item.minWidth, item.width + free * item.growX / grow);
                width += item.width;
            }
        }
        float height = 0;
        for (std::size_t i = begin; i < end; ++i) {
            Measure(items[i]);
            height = std::max(height, items[i].height);
        }
        // A single line takes the full height of the room, so alignY and growY work across all of
        // it; wrapped lines keep their own height.
        if (limitedY && !wrap) height = std::max(height, room.y);

        if (took.y > 0) took.y += gap.y;
        float x = Begin(alignX, room.x, width, limitedX);
        for (std::size_t i = begin; i < end && !measureOnly; ++i) {
            Item& item = items[i];
            if (item.growY > 0) item.height = height;
            Put(item, x, took.y + Begin(alignY, height, item.height, true));
            x += item.width + gap.x;
        }
        took = {std::max(took.x, width), took.y + height};
    }
    return took;
}

Vec2 ColumnGroup::Arrange(Vec2 room, bool measureOnly) {
    std::vector<Item> items = Items(room);
    const bool limitedX = room.x < kUnlimited, limitedY = room.y < kUnlimited;
    float widest = 0, height = 0, grow = 0;
    for (const Item& item : items) widest = std::max(widest, item.width);
    const float across = limitedX ? room.x : widest;
    for (Item& item : items) {
        // Across the column growX is only a yes or no, and its amount does not matter. The width
        // is set before Measure, which needs it.
        if (item.growX > 0) item.width = std::max(across, item.minWidth);
        Measure(item);
        height += item.height + (&item != items.data() ? gap.y : 0);
        grow += item.growY;
    }
    if (limitedY && grow > 0) {
        const float free = room.y - height;
        for (Item& item : items) {
            // With 60 free, shares of 1 and 2 add 20 and 40.
            if (item.growY > 0) item.height = std::max(0.f, item.height + free * item.growY / grow);
        }
        height = std::max(height, room.y);
    }
    if (measureOnly) return {widest, height};

    float y = Begin(alignY, room.y, height, limitedY);
    for (const Item& item : items) {
        Put(item, Begin(alignX, across, item.width, true), y);
        y += item.height + gap.y;
    }
    return {widest, height};
}

Vec2 GridGroup::Arrange(Vec2 room, bool measureOnly) {
    std::vector<Item> items = Items(room);
    if (items.empty()) return {};
    const int count = static_cast<int>(items.size());
    int across = columns;
    // Three cells of 100 with gaps of 10 need 320: (320 + 10) / 110 gives 3, and the 0.01 keeps
    // rounding from making it 2.
    if (across <= 0) across = static_cast<int>((room.x + gap.x + 0.01f) / std::max(1.f, cell.x + gap.x));
    across = std::clamp(across, 1, count);
    // Rounds up, so a last row that is not full counts too: 7 items, 3 across, make 3 rows.
    const int down = (count + across - 1) / across;
    const Vec2 took{across * (cell.x + gap.x) - gap.x, down * (cell.y + gap.y) - gap.y};
    if (measureOnly) return took;

    const float left = Begin(alignX, room.x, took.x, room.x < kUnlimited);
    const float top = Begin(alignY, room.y, took.y, room.y < kUnlimited);
    for (int i = 0; i < count; ++i) {
        items[i].width = cell.x;
        items[i].height = cell.y;
        Put(items[i], left + (i % across) * (cell.x + gap.x), top + (i / across) * (cell.y + gap.y));
    }
    return took;
}

}  // namespace engine
