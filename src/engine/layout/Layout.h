#pragma once

// Layouts are XML files that people edit: assets/layouts/UIMessageBox.xml. An element is a scene object with its main
// component, its attributes are their properties, <Use template="button"> places a shared block, and a named child fills
// the view's field of that name. docs/layouts.md is the manual.

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/SceneObject.h"

namespace engine {

// A read and checked layout. Reading it once resolves all names, so that every copy is a flat walk.
class LayoutFile {
public:
    // `name` stands in messages. Throws with file, line and reason when the text is no XML or passes the limits (depth,
    // number of objects, size); anything less is a warning in the log, and the rest is shown.
    static std::shared_ptr<const LayoutFile> Parse(std::string_view xml, std::string name);
    ~LayoutFile();

    // Makes the objects under a parent, switched off or on. Fields of views are filled before any OnCreate.
    SceneObject& Make(SceneObject* parent, bool active = true) const;
    // A row, a cell: an element marked template="true" that is not made by itself. Null when there is none.
    SceneObject* MakeTemplate(std::string_view name, SceneObject* parent, bool active = true) const;

    // An attribute of the root element that belongs to the app, not to a component (layer, show …).
    std::string Attribute(std::string_view name) const;
    int ObjectCount() const;
    const std::vector<std::string>& Warnings() const;  // for the check

private:
    struct Tree;
    std::unique_ptr<Tree> tree;
};

// A template inside a layout and where its copies go: a view's field for the rows of a list.
struct Template {
    std::shared_ptr<const LayoutFile> file;
    std::string name;
    Ref<SceneObject> parent;
    SceneObject* Make(bool active = true) const { return file ? file->MakeTemplate(name, parent.Get(), active) : nullptr; }
};

}  // namespace engine
