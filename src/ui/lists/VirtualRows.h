#pragma once

// A vertical list of any length whose rows differ in height. Only the rows in view exist; each is filled and measured
// when it comes into view, so that thousands of them cost no more than a dozen.
//
//     <VirtualRows name="scroll" with="ClipMask" padding="24 48" gap="32"><Object name="content"/></VirtualRows>
//
//     scroll->kindOf = {this, &UIHistory::KindOf};                       // only when there are several templates
//     scroll->make = [this](int kind) { return templates[kind].Make(); };
//     scroll->fill = [this](SceneObject& row, int index) { return row.Get<Row>()->Show(lines[index]); };
//     scroll->Reload(lines.size());
//     scroll->ShowEnd();
//
// What is in view stays where it is, whatever is added or measured before or behind it, also under a finger.

#include <deque>
#include <map>
#include <vector>

#include "engine/ui/ScrollView.h"

class VirtualRows : public engine::ScrollView {
    CLASS_TYPE(VirtualRows)

public:
    engine::Edges padding;
    float gap = 0;

    // Rows of one kind take each other's place.
    core::Delegate<int(int index)> kindOf;
    // A new row; the list takes it over and gives it its width.
    core::Delegate<engine::SceneObject*(int kind)> make;
    // Shows an entry in a row that may have shown another before, and answers with the row's height.
    core::Delegate<float(engine::SceneObject& row, int index)> fill;

    // --- The entries
    int Count() const { return static_cast<int>(heights.size()); }
    void Reload(int count);   // all are new; shows the first
    void Append(int count);   // so many more at the end
    void Prepend(int count);  // so many more at the beginning; the others have higher indexes now
    void Refill();            // their texts or fonts changed
    void Update(int count);   // any may have changed, come or gone; the rows in view stay the same objects

    // --- The place
    void ShowFrom(int index);  // that row at the top, as far as the list reaches
    void ShowEnd();
    bool ShowsEnd() const;  // the last row is in view, as always that of a short list
    int FirstShown() const { return first; }
    int ShownCount() const { return static_cast<int>(shown.size()); }
    engine::SceneObject* RowOf(int index) const;  // null while it is not in view

protected:
    void OnCreate() override;
    void OnResize() override;
    void MoveContent(engine::Vec2 position) override;

private:
    struct Row {
        engine::Ref<engine::SceneObject> object;
        int kind;
    };
    // Distances downwards from the content's pivot, which never moves for the sake of the rows.
    struct Span {
        float top, bottom;
    };

    bool Ready();
    Span View() const;
    Span Extent() const;
    float Step(int index) const { return heights[static_cast<std::size_t>(index)] + gap; }
    Row Take(int index);
    void PutAway(const Row& row);
    void BeginAt(int index, float top);
    void Cover();
    void Place();
    void CoverWithinEnds();

    std::vector<float> heights;  // guessed until a row has been in view
    std::deque<Row> shown;
    std::map<int, std::vector<engine::Ref<engine::SceneObject>>> spare;  // by kind
    int first = 0;                                                       // the index of the first one shown
    float firstTop = 0, rowWidth = 0;
};
