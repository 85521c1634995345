#pragma once

// A layout between its text and its objects.

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "core/Any.h"
#include "engine/layout/Layout.h"

namespace engine {

struct Clip;

// An element as it was written, with shared blocks put in their places.
struct LayoutElement {
    std::string tag;
    std::vector<std::pair<std::string, std::string>> attributes;
    std::vector<LayoutElement> children;
    std::vector<std::shared_ptr<const Clip>> clips;
    std::string place;    // "UIMail.xml:12", or "UIMail.xml:12 (blocks/tab.xml:4)"
    bool broken = false;  // it was reported, and a placeholder stands in its place

    std::string Line() const { return place.substr(0, place.find(" (")); }  // also of what a block has put there
    const std::string* Find(std::string_view name) const;
    void Set(const std::string& name, const std::string& value);
};

struct LayoutFile::Tree {
    static constexpr std::size_t kNone = ~std::size_t{0};

    // What a layout sets on a component, with all names resolved.
    struct Value {
        const core::Member* member;
        core::Any value;
    };
    struct Picture {  // for a field that holds one; read when the object is made, so that workers can decode it before
        const core::Member* member;
        std::string name;
    };
    struct Reference {  // to another object of the layout, or to its component of the type
        const core::Member* member;
        std::size_t node;  // kNone: the layout lacks it, and an unseen one stands in
        const core::Type* type;
        std::size_t index = kNone;  // place in a list
    };
    struct Rows {  // a field of type Template
        const core::Member* member;
        std::size_t node;
    };
    struct Wire {  // a signal that calls a method of the view around it
        const core::Member* signal;
        const core::Type* viewType;
        std::string method, argument;
    };
    struct Part {
        const core::Type* type;
        std::vector<Value> values;
        std::vector<Picture> pictures;
        std::vector<Reference> references;
        std::vector<Rows> rows;
        std::vector<Wire> wires;
    };
    // In the order of the file; a node's subtree ends before `end`.
    struct Node {
        std::string name, place;
        std::size_t parent = kNone, end = 0;
        bool active = true, isTemplate = false, placeholder = false;
        Vec2 anchorMin, anchorMax, pivot{0.5f, 0.5f}, position, sizeDelta, scale{1, 1};
        float turn = 0;
        std::vector<Part> parts;
        std::vector<std::shared_ptr<const Clip>> clips;
    };

    std::string name;
    std::vector<std::pair<std::string, std::string>> attributes;  // of the panel
    std::vector<Node> nodes;
    std::vector<std::string> pictures, warnings;
};

}  // namespace engine
