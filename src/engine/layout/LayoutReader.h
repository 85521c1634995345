/*
 * Declares the steps that lead from the text of one layout to its tree. ReadXml gives an element
 * tree, Expand changes such a tree in place, and the second group of methods fills nodes from
 * elements that it takes as const. Both stages share the fields at the end, so a reader belongs to
 * the one layout it was named for. Nodes are mostly passed by index, elements by reference.
 */
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "engine/layout/LayoutTree.h"

namespace engine {

// Turns the text of a layout into its tree: puts shared blocks in, resolves every name and reports what does not fit.
class LayoutReader {
public:
    // The second ones stand in for blocks that cannot be read.
    LayoutReader(std::string name, const LayoutFile::Blocks& blocks, const LayoutFile::Blocks& shipped);
    std::unique_ptr<LayoutFile::Tree> Read(std::string_view xml);

private:
    static constexpr int kMaxDepth = 64;
    using Tree = LayoutFile::Tree;
    using Parameters = std::vector<std::pair<std::string, std::string>>;

    // --- From XML to elements (LayoutBlocks.cpp)
    LayoutElement ReadXml(std::string_view xml, const std::string& file);
    // The file is handed out as const, while Block returns an element by value: FillIn writes the
    // parameters of one use into the element it is given, so each use needs a copy of its own.
    const LayoutElement& BlockFile(const std::string& block);
    std::optional<std::string> StandInFor(const std::string& block) const;
    LayoutElement ReadBlock(std::string_view xml, const std::string& block);
    LayoutElement Block(LayoutElement& use);
    void FillIn(LayoutElement& element, const Parameters& parameters, const std::string& usedAt);
    void Expand(LayoutElement& element, int depth, int blocksAround);
    void Count(const LayoutElement& element);

    // --- From elements to nodes
    void Add(const LayoutElement& element, std::size_t parent, int depth);
    void AddParts(const LayoutElement& element, Tree::Node& node);
    static bool IsElement(std::string_view tag);
    static bool HasFields(const Tree::Part& part);
    const core::Type* ComponentFor(const LayoutElement& element, std::string_view kind);
    bool CameWithTheApp() const;
    void Refuse(const LayoutElement& element, const std::string& text) const;
    void RefuseDeadObjects() const;
    // The node comes as an index because the nodes lie in a vector. Adding one may move the
    // others, and a Node& or Part& kept across that would dangle.
    void SetAttribute(const LayoutElement& element, std::size_t node, const std::string& name, const std::string& text);
    void SetMember(const LayoutElement& element, std::size_t node, Tree::Part& part, const core::Member& member,
                   const std::string& text);
    void SetSignal(const LayoutElement& element, std::size_t node, Tree::Part& part, const core::Member& member,
                   const std::string& text);
    void SetReference(const LayoutElement& element, std::size_t node, Tree::Part& part, const core::Member& member,
                      const core::Type& type, std::string_view path);
    void SetPlace(const LayoutElement& element, Tree::Node& node);
    void BindFields(std::size_t node);
    void BindField(std::size_t node, Tree::Part& part, const core::Member& field, const LayoutElement& element);
    std::vector<std::size_t> NodesFor(std::size_t view, std::string_view field, bool list, bool rows) const;
    std::size_t FindNode(std::size_t from, std::string_view path) const;
    const core::Type* ViewAround(std::size_t node, std::string_view method) const;
    std::size_t TemplateAround(std::size_t node) const;
    bool Offers(const Tree::Node& node, const core::Type& type) const;

    void Warn(const LayoutElement& element, const std::string& text);

    const std::string name;
    // A view, so the text must stay alive for as long as this is read.
    std::string_view source;
    // References: the maps given to the constructor must outlive the reader.
    const LayoutFile::Blocks &blocks, &shipped;
    std::unique_ptr<Tree> tree;
    // These point into element trees whose children lie in vectors. Adding children to a vector
    // after one of its elements was noted here may leave the pointer dangling.
    std::vector<const LayoutElement*> elements;  // of each node
    std::set<std::string> unclear;               // places with a warning
    // A map leaves its entries where they are when others are added, so the reference from
    // BlockFile stays valid while further blocks are read.
    std::map<std::string, LayoutElement> blockFiles;
    std::size_t elementCount = 0, textBytes = 0;
};

}  // namespace engine
