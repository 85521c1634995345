// Reads XML and puts shared blocks in their places.

#include <algorithm>
#include <pugixml.hpp>
#include <stdexcept>

#include "engine/anim/ClipFile.h"
#include "engine/layout/LayoutReader.h"

namespace engine {

namespace {

// A layout may come from outside.
constexpr std::size_t kMaxBytes = 1 << 20, kMaxElements = 5000, kMaxText = 1 << 16;
constexpr int kMaxDepth = 64, kMaxBlocksInBlocks = 12;

int LineOf(std::string_view text, std::ptrdiff_t offset) {
    const std::size_t end = std::min(text.size(), static_cast<std::size_t>(std::max<std::ptrdiff_t>(offset, 0)));
    return 1 + static_cast<int>(std::count(text.begin(), text.begin() + static_cast<std::ptrdiff_t>(end), '\n'));
}

// "{text}" stands for the block's parameter of that name; "{{" is a brace.
std::string FillIn(const std::string& text, const std::vector<std::pair<std::string, std::string>>& parameters) {
    std::string filled;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const std::size_t end = text[i] == '{' ? text.find('}', i) : text.npos;
        if (text[i] == '{' && text.compare(i, 2, "{{") == 0) {
            filled += '{';
            ++i;
            continue;
        }
        if (end != text.npos) {
            const std::string_view name = std::string_view(text).substr(i + 1, end - i - 1);
            const auto found =
                std::find_if(parameters.begin(), parameters.end(), [&](auto& p) { return p.first == name; });
            if (found != parameters.end()) {
                filled += found->second;
                i = end;
                continue;
            }
        }
        filled += text[i];
        if (filled.size() > kMaxText) throw std::runtime_error("a text of the block grows too long");
    }
    return filled;
}

void FillIn(LayoutElement& element, const std::vector<std::pair<std::string, std::string>>& parameters) {
    for (auto& [name, value] : element.attributes) value = FillIn(value, parameters);
    // An attribute that a parameter left empty was not asked for.
    std::erase_if(element.attributes, [](auto& a) { return a.second.empty() && a.first != "text"; });
    for (LayoutElement& child : element.children) FillIn(child, parameters);
}

// Puts what stands inside <Use> where the block has its <Slot/>, or at its end.
bool FillSlot(LayoutElement& element, std::vector<LayoutElement>& content) {
    for (std::size_t i = 0; i < element.children.size(); ++i) {
        if (element.children[i].tag == "Slot") {
            element.children.erase(element.children.begin() + static_cast<std::ptrdiff_t>(i));
            element.children.insert(element.children.begin() + static_cast<std::ptrdiff_t>(i),
                                    std::make_move_iterator(content.begin()), std::make_move_iterator(content.end()));
            content.clear();
            return true;
        }
        if (FillSlot(element.children[i], content)) return true;
    }
    return false;
}

}  // namespace

const std::string* LayoutElement::Find(std::string_view name) const {
    for (auto& attribute : attributes)
        if (attribute.first == name) return &attribute.second;
    return nullptr;
}

void LayoutElement::Set(const std::string& name, const std::string& value) {
    for (auto& attribute : attributes) {
        if (attribute.first != name) continue;
        attribute.second = value;
        return;
    }
    attributes.emplace_back(name, value);
}

LayoutElement LayoutReader::ReadXml(std::string_view xml, const std::string& file, int depth) {
    if (xml.size() > kMaxBytes) throw std::runtime_error(file + ": the file is larger than a layout may be");
    pugi::xml_document document;
    const pugi::xml_parse_result result = document.load_buffer(xml.data(), xml.size());
    if (!result)
        throw std::runtime_error(file + ":" + std::to_string(LineOf(xml, result.offset)) + ": " + result.description());

    struct Copier {
        LayoutReader& reader;
        std::string_view xml;
        const std::string& file;

        LayoutElement Copy(const pugi::xml_node& from, int depth) {
            LayoutElement element;
            element.tag = from.name();
            element.place = file + ":" + std::to_string(LineOf(xml, from.offset_debug()));
            if (depth > kMaxDepth) throw std::runtime_error(element.place + ": the elements are nested too deeply");
            if (++reader.elementCount > kMaxElements)
                throw std::runtime_error(element.place + ": the layout has more than " + std::to_string(kMaxElements) +
                                         " objects");
            for (const pugi::xml_attribute& attribute : from.attributes())
                element.attributes.emplace_back(attribute.name(), attribute.value());
            for (const pugi::xml_node& child : from.children()) {
                if (child.type() != pugi::node_element) {
                    reader.Warn(element, "text between elements has no meaning here");
                } else if (std::string_view(child.name()) == "Clip") {
                    try {
                        element.clips.push_back(ReadClip(child));
                    } catch (const std::exception& error) {
                        reader.Warn(element, error.what());
                    }
                } else {
                    element.children.push_back(Copy(child, depth + 1));
                }
            }
            return element;
        }
    };
    const pugi::xml_node root = document.document_element();
    if (!root) throw std::runtime_error(file + ": there is no element in it");
    return Copier{*this, xml, file}.Copy(root, depth);
}

// <Block text="Read on" look="main">        parameters and what they are when nobody gives them
//     <Image sprite="btn-{look}" …/>        the block itself
// </Block>
LayoutElement LayoutReader::Block(const LayoutElement& use, int depth) {
    const std::string* block = use.Find("template");
    if (!block) throw std::runtime_error("<Use> needs a template=\"…\"");
    if (depth > kMaxBlocksInBlocks) throw std::runtime_error("the block " + *block + " contains itself");
    const std::optional<std::string> text = blocks(*block);
    if (!text) throw std::runtime_error("there is no block named \"" + *block + "\"");
    LayoutElement read = ReadXml(*text, "blocks/" + *block + ".xml", depth);
    if (read.tag != "Block" || read.children.size() != 1)
        throw std::runtime_error("blocks/" + *block + ".xml must be a <Block> with one element in it");

    std::vector<std::pair<std::string, std::string>> parameters = std::move(read.attributes);
    LayoutElement made = std::move(read.children.front());
    std::vector<std::pair<std::string, std::string>> others;
    for (auto& [name, value] : use.attributes) {
        const auto known = std::find_if(parameters.begin(), parameters.end(), [&](auto& p) { return p.first == name; });
        if (known != parameters.end())
            known->second = value;
        else if (name != "template")
            others.emplace_back(name, value);
    }
    FillIn(made, parameters);
    // Whatever is no parameter is a property of the block's own object.
    for (auto& [name, value] : others) made.Set(name, value);
    std::vector<LayoutElement> content = use.children;
    if (!content.empty() && !FillSlot(made, content))
        made.children.insert(made.children.end(), std::make_move_iterator(content.begin()),
                             std::make_move_iterator(content.end()));
    std::vector<LayoutElement> nothing;
    while (FillSlot(made, nothing)) {
    }
    made.clips.insert(made.clips.end(), use.clips.begin(), use.clips.end());
    made.place = use.place;
    return made;
}

void LayoutReader::Expand(LayoutElement& element, int depth) {
    for (int blocksInBlocks = depth; element.tag == "Use"; ++blocksInBlocks) {
        try {
            element = Block(element, blocksInBlocks);
        } catch (const std::exception& error) {
            Warn(element, error.what());
            element.tag = "Image";  // seen as a placeholder
            element.attributes = {{"sprite", "missing-block"}};
            return;
        }
        depth = blocksInBlocks + 1;
    }
    for (LayoutElement& child : element.children) Expand(child, depth);
}

}  // namespace engine
