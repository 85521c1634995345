// Reads XML and puts shared blocks in their places.

#include <algorithm>
#include <pugixml.hpp>
#include <stdexcept>
#include <utility>

#include "core/Log.h"
#include "engine/anim/ClipFile.h"
#include "engine/layout/LayoutReader.h"

namespace engine {

namespace {

// A layout may come from outside. The counts hold with all blocks put in.
constexpr std::size_t kMaxBytes = 1 << 20, kMaxElements = 5000, kMaxFilledBytes = 4 << 20;
// Expand starts at 0 and refuses a Use met with 13 blocks around it, so at most 13 can stand
// inside each other. Without this bound a block that uses itself would run on until another limit
// throws TooLarge, which costs the whole layout and not just this Use.
constexpr int kMaxBlocksInBlocks = 12;

// Ends the reading of the whole layout, not only of the block in which it was found.
struct TooLarge : std::runtime_error {
    using runtime_error::runtime_error;
};

// Tells the lines of places that come in the order of the text.
class LineCounter {
public:
    explicit LineCounter(std::string_view text) : text(text) {}
    // Counts only the newlines between the last place and this one, so a whole file costs a single
    // pass. An offset before the last one, or a negative one, is clamped to counted and gives the
    // last line again. In a text of three lines with one letter each, offset 2 gives "2" and then
    // offset 4 gives "3".
    std::string At(std::ptrdiff_t offset) {
        const std::size_t end = std::clamp<std::ptrdiff_t>(offset, counted, std::ssize(text));
        line += std::count(text.begin() + counted, text.begin() + end, '\n');
        counted = end;
        return std::to_string(line);
    }

private:
    std::string_view text;
    // The line in which the offset counted lies is line, so the two must move together.
    std::size_t counted = 0, line = 1;
};

// Puts what stands inside <Use> where the block has its <Slot/>, or at its end.
bool FillSlot(LayoutElement& element, std::vector<LayoutElement>& content) {
    // Depth first in the order of the text, so the first Slot is the one that gets filled.
    for (std::size_t i = 0; i < element.children.size(); ++i) {
        if (element.children[i].tag == "Slot") {
            // The content takes over the index of the Slot: A, Slot, B with X and Y inside the Use
            // become A, X, Y, B. With no content the Slot just goes.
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

// The pointer leads into attributes, so it must not be used after one is added or removed.
const std::string* LayoutElement::Find(std::string_view name) const {
    for (auto& attribute : attributes)
        if (attribute.first == name) return &attribute.second;
    return nullptr;
}

// Overwrites in place, so a name stays single and Find sees the new value. Block relies on this to
// let what the Use says win over the block's own element.
void LayoutElement::Set(const std::string& name, const std::string& value) {
    for (auto& attribute : attributes) {
        if (attribute.first != name) continue;
        attribute.second = value;
        return;
    }
    attributes.emplace_back(name, value);
}

// Called for each element of a file in ReadXml and again for each copy in FillIn. A block file of
// 11 elements, its Block included, that is used three times adds 11 + 3 * 10 = 41, since BlockFile
// reads it once.
void LayoutReader::Count(const LayoutElement& element) {
    if (++elementCount > kMaxElements)
        throw TooLarge(element.place + ": the layout has more than " + std::to_string(kMaxElements) + " objects");
}

// Copies everything out of the document, for its nodes and names die with it. A file that is too
// large is no TooLarge here, so for a block BlockFile can still turn to the shipped text.
LayoutElement LayoutReader::ReadXml(std::string_view xml, const std::string& file) {
    if (xml.size() > kMaxBytes) throw std::runtime_error(file + ": the file is larger than a layout may be");
    LineCounter lines(xml);
    pugi::xml_document document;
    const pugi::xml_parse_result result = document.load_buffer(xml.data(), xml.size());
    if (!result) throw std::runtime_error(file + ":" + lines.At(result.offset) + ": " + result.description());

    struct Copier {
        LayoutReader& reader;
        LineCounter& lines;
        const std::string& file;

        // Goes through the nodes in the order of the text, which LineCounter needs. The place is
        // set before the depth is tested and before Count, since both put it into their messages.
        LayoutElement Copy(const pugi::xml_node& from, int depth) {
            LayoutElement element;
            element.tag = from.name();
            element.place = file + ":" + lines.At(from.offset_debug());
            if (depth > kMaxDepth) throw std::runtime_error(element.place + ": the elements are nested too deeply");
            reader.Count(element);
            for (const pugi::xml_attribute& attribute : from.attributes())
                element.attributes.emplace_back(attribute.name(), attribute.value());
            for (const pugi::xml_node& child : from.children()) {
                // By default pugixml drops comments and blank text, so what comes here is real
                // text or CDATA.
                if (child.type() != pugi::node_element) {
                    reader.Warn(element, "text between elements has no meaning here");
                } else if (std::string_view(child.name()) == "Clip") {
                    // A clip that cannot be read costs that clip alone, not the element.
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
    return Copier{*this, lines, file}.Copy(root, 0);
}

// "{text}" stands for the block's parameter of that name; "{{" is a brace.
void LayoutReader::FillIn(LayoutElement& element, const Parameters& parameters, const std::string& usedAt) {
    // With main.xml:7 as usedAt, an element of blocks/Button.xml:3 gets the place "main.xml:7
    // (blocks/Button.xml:3)".
    element.place = usedAt + " (" + element.place + ")";
    Count(element);
    // The sum runs on over all the blocks of the layout, and it is tested before the bytes are
    // appended.
    const auto spend = [&](std::size_t bytes) {
        textBytes += bytes;
        if (textBytes > kMaxFilledBytes) throw TooLarge(element.place + ": the texts of the blocks grow too long");
    };
    for (auto& [name, value] : element.attributes) {
        // Only the written text is searched for braces. What a parameter brings in is not, so a
        // brace in a given value stays a brace.
        const std::string written = std::exchange(value, {});
        spend(name.size());
        for (std::string_view rest = written; !rest.empty();) {
            // Plain text up to the next brace goes over in one piece. The 1 makes a brace at the
            // front a piece of its own, as an empty piece would keep the loop from ending. With
            // look as "main", "btn-{look}" gives "btn-" and then "main"; an unknown "{foo}" stays
            // as written.
            std::string_view piece = rest.substr(0, std::max<std::size_t>(rest.find('{'), 1));
            std::size_t taken = rest.starts_with("{{") ? 2 : piece.size();
            for (const auto& [parameter, given] : parameters) {
                if (rest.front() != '{' || !rest.substr(1).starts_with(parameter + '}')) continue;
                piece = given;
                taken = parameter.size() + 2;
            }
            spend(piece.size() + parameters.size());
            value += piece;
            rest.remove_prefix(taken);
        }
    }
    // An attribute that a parameter left empty was not asked for.
    std::erase_if(element.attributes, [](auto& a) { return a.second.empty() && a.first != "text"; });
    for (LayoutElement& child : element.children) FillIn(child, parameters, usedAt);
}

// The text of the block that came with the app, where another one is in use.
std::optional<std::string> LayoutReader::StandInFor(const std::string& block) const {
    const std::optional<std::string> own = shipped ? shipped(block) : std::nullopt;
    // Equal texts would fail in the same way, so there is nothing to stand in.
    return own == blocks(block) ? std::nullopt : own;
}

// <Block text="Read on" look="main">        parameters and what they are when nobody gives them
//     <Image sprite="btn-{look}" …/>        the block itself
// </Block>
const LayoutElement& LayoutReader::BlockFile(const std::string& block) {
    if (const auto known = blockFiles.find(block); known != blockFiles.end()) return known->second;
    const std::optional<std::string> text = blocks(block);
    if (!text) throw std::runtime_error("there is no block named \"" + block + "\"");
    const auto read = [&] {
        try {
            LayoutElement made = ReadBlock(*text, block);
            // ReadBlock has made sure of exactly one child.
            const LayoutElement& first = made.children.front();
            // An unknown first element is given back all the same when no other text shipped;
            // AddParts then makes it a placeholder. Otherwise the throw below leads to the shipped
            // text.
            if (IsElement(first.tag) || !StandInFor(block)) return made;
            throw std::runtime_error(first.place + ": there is no component named \"" + first.tag + '"');
        } catch (const TooLarge&) {
            throw;
        } catch (const std::exception& error) {
            const std::optional<std::string> own = StandInFor(block);
            if (!own) throw;
            core::Log::Error("The downloaded block cannot be used: {}", error.what());
            return ReadBlock(*own, block);
        }
    };
    return blockFiles.emplace(block, read()).first->second;
}

LayoutElement LayoutReader::ReadBlock(std::string_view xml, const std::string& block) {
    LayoutElement read = ReadXml(xml, "blocks/" + block + ".xml");
    if (read.tag != "Block" || read.children.size() != 1)
        throw std::runtime_error("blocks/" + block + ".xml must be a <Block> with one element in it");
    return read;
}

// Takes the children of `use`.
LayoutElement LayoutReader::Block(LayoutElement& use) {
    const std::string* block = use.Find("template");
    if (!block) throw std::runtime_error("<Use> needs a template=\"…\"");
    const LayoutElement& file = BlockFile(*block);

    // The block's own attributes are the defaults. For the Button above, a Use with look "red" and
    // width "80" changes look, keeps text as "Read on", and puts width among others.
    Parameters parameters = file.attributes, others;
    for (auto& [name, value] : use.attributes) {
        const auto known = std::ranges::find(parameters, name, &Parameters::value_type::first);
        if (known != parameters.end())
            known->second = value;
        else if (name != "template")
            others.emplace_back(name, value);
    }
    // A copy, for the kept block serves the next Use too. It is filled in before the content goes
    // in, so braces in the children of the Use are not taken for this block's parameters.
    LayoutElement made = file.children.front();
    FillIn(made, parameters, use.Line());
    // Whatever is no parameter is a property of the block's own object.
    for (auto& [name, value] : others) made.Set(name, value);
    // Comes after BlockFile and FillIn, so a Use whose block cannot be had still holds its
    // children when Expand marks it broken.
    if (!FillSlot(made, use.children))
        made.children.insert(made.children.end(), std::make_move_iterator(use.children.begin()),
                             std::make_move_iterator(use.children.end()));
    made.clips.insert(made.clips.end(), use.clips.begin(), use.clips.end());
    made.place = use.place;
    return made;
}

void LayoutReader::Expand(LayoutElement& element, int depth, int blocksAround) {
    if (depth > kMaxDepth) throw TooLarge(element.place + ": the elements are nested too deeply");
    // What stands inside <Use> is no part of that block, so it may use the same one again.
    for (LayoutElement& child : element.children) Expand(child, depth + 1, blocksAround);
    // Content is walked twice, before it goes into the block and again as part of it. A Use that
    // failed the first time must not be tried and reported once more.
    if (element.tag != "Use" || element.broken) return;
    try {
        if (blocksAround > kMaxBlocksInBlocks) throw std::runtime_error("the block contains itself");
        element = Block(element);
    } catch (const TooLarge&) {
        throw;
    } catch (const std::exception& error) {
        // Expand calls itself only outside this try, so what Refuse throws is not caught by a Use
        // further out and ends the reading. If it returns, the layout goes on with a broken
        // element.
        Refuse(element, error.what());
        Warn(element, error.what());
        element.broken = true;
        return;
    }
    // The block's element may be a Use itself or hold some, so the same element is gone through
    // again with one more block around it.
    Expand(element, depth, blocksAround + 1);
}

}  // namespace engine
