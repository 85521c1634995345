#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/layout/LayoutTree.h"

namespace engine {

// Turns the text of a layout into its tree: puts shared blocks in, resolves every name and reports what does not fit.
class LayoutReader {
public:
    LayoutReader(std::string name, const LayoutFile::Blocks& blocks);
    std::unique_ptr<LayoutFile::Tree> Read(std::string_view xml);

private:
    using Tree = LayoutFile::Tree;
    struct Scope;

    // --- From XML to elements (LayoutBlocks.cpp)
    LayoutElement ReadXml(std::string_view xml, const std::string& file, int depth);
    LayoutElement Block(const LayoutElement& use, int depth);
    void Expand(LayoutElement& element, int depth);

    // --- From elements to nodes
    void Add(const LayoutElement& element, std::size_t parent);
    void AddParts(const LayoutElement& element, Tree::Node& node);
    void SetAttribute(const LayoutElement& element, std::size_t node, const std::string& name, const std::string& text);
    void SetMember(const LayoutElement& element, std::size_t node, Tree::Part& part, const core::Member& member,
                   const std::string& text);
    void SetPlace(const LayoutElement& element, Tree::Node& node);
    void BindFields(std::size_t node);
    void BindField(std::size_t node, Tree::Part& part, const core::Member& field, const LayoutElement& element);
    std::size_t FindNode(std::size_t from, std::string_view path) const;
    std::size_t ViewAround(std::size_t node, std::string_view method) const;
    bool Offers(const Tree::Node& node, const core::Type& type) const;

    void Warn(const LayoutElement& element, const std::string& text);

    const std::string name;
    const LayoutFile::Blocks& blocks;
    std::unique_ptr<Tree> tree;
    std::vector<const LayoutElement*> elements;  // of each node
    std::size_t elementCount = 0;
};

}  // namespace engine
