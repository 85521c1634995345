#pragma once

// Layouts are XML files that people edit: assets/layouts/popups/UIMessageBox.xml. An element is a scene object with its
// main component, its attributes are their properties, <Use template="btn-main"> places a shared block, and a named
// child fills the view's field of that name. docs/layouts.md is the manual.

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/SceneObject.h"

namespace engine {

// A read and checked layout. Reading it once resolves all names, so that every copy is a flat walk.
class LayoutFile : public std::enable_shared_from_this<LayoutFile> {
public:
    // Answers with the text of a shared block, or nothing.
    using Blocks = std::function<std::optional<std::string>(std::string_view name)>;

    // `name` stands in messages. Throws with the reason when the text is no XML or passes the limits (size, depth,
    // number of objects), and when the app could do nothing with a download for which it has a layout of its own;
    // anything less is a warning in the log, and the rest is shown. Without `blocks`, they are the app's own.
    static std::shared_ptr<const LayoutFile> Parse(std::string_view xml, std::string name, const Blocks& blocks = {});
    // With the blocks that came with the app, whatever was downloaded.
    static std::shared_ptr<const LayoutFile> ParseShipped(std::string_view xml, std::string name);
    ~LayoutFile();

    // Makes the objects under a parent, switched on or off. Fields of views are filled before any OnCreate.
    SceneObject& Make(SceneObject* parent, bool active = true) const;
    // A row, a cell: an element marked template="true", which is not made by itself. Null when there is none.
    SceneObject* MakeTemplate(std::string_view name, SceneObject* parent, bool active = true) const;
    bool HasTemplate(std::string_view name) const;

    // An attribute of the root element that belongs to the app: it begins with "panel." (panel.layer="Top").
    std::string Attribute(std::string_view name) const;
    int ObjectCount() const;
    const std::vector<std::string>& Pictures() const;  // their names; they are read when they are first shown
    const std::vector<std::string>& Warnings() const;  // for the check

private:
    friend class LayoutReader;
    struct Tree;
    explicit LayoutFile(std::unique_ptr<Tree> tree);
    SceneObject& Make(std::size_t first, SceneObject* parent, bool active) const;
    std::unique_ptr<Tree> tree;
};

// A template inside a layout and where its copies go: a view's field for the rows of a list.
struct Template {
    STRUCT_TYPE(Template)
    std::shared_ptr<const LayoutFile> file;
    std::string name;
    Ref<SceneObject> parent;

    // Null also when the list that the copy would stand in is gone.
    SceneObject* Make(bool active = true) const {
        return file && !parent.Lost() ? file->MakeTemplate(name, parent.Get(), active) : nullptr;
    }
    // Its component of that class; throws when the template has none.
    template <class T>
    T& Make(bool active = true) const {
        SceneObject* object = Make(active);
        T* found = object ? object->Get<T>() : nullptr;
        if (!found) throw std::runtime_error("the template \"" + name + "\" is missing, or has no such component");
        return *found;
    }

    // What shows such a kind of row, in a field that has one template for each. A published layout may lack the last
    // kinds: they look like the first.
    static const Template& Of(const std::vector<Template>& kinds, std::size_t kind) {
        return kinds.at(kind < kinds.size() ? kind : 0);
    }
};

}  // namespace engine
