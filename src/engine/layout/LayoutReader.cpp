/*
 * Turns the XML of a layout into a tree that says which objects, components, values, signal calls
 * and references are to be made. Read keeps the order: ReadXml and Expand give the elements with
 * their blocks put in, Add lays them out as one flat list of nodes, SetAttribute applies the
 * attributes, and BindFields gives views the objects named after their fields. The lists nodes and
 * elements share their indices. Most doubts end in a warning and the thing is left out, while
 * Refuse throws when a shipped layout can take over.
 */
#include "engine/layout/LayoutReader.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>

#include "core/Log.h"
#include "engine/anim/Animator.h"
#include "engine/io/Assets.h"
#include "engine/layout/LayoutValues.h"
#include "engine/layout/ScriptConsole.h"
#include "engine/scene/MathText.h"
#include "engine/text/Font.h"
#include "engine/ui/Label.h"
#include "engine/ui/LayoutGroup.h"

namespace engine {

namespace {

// "Label" is engine.Label; views and other classes of the app go by their full name, or by their own when it is enough.
const core::Type* FindComponent(std::string_view name) {
    // Label is looked up as engine.Label, UI.Label and Label, in this order. A type that is found
    // but is no Component does not end the search.
    for (const char* space : {"engine.", "UI.", ""}) {
        const core::Type* type = core::Type::Find(std::string(space) + std::string(name));
        if (type && type->DerivesFrom(Component::StaticType())) return type;
    }
    return nullptr;
}

// What others derive from, and what every object has by itself, cannot be added to one.
bool CanBeAdded(const core::Type& type) {
    // Compares the types themselves and not their descent, so a class derived from Graphic or
    // LayoutGroup passes.
    return &type != &Component::StaticType() && &type != &RectTransform::StaticType() &&
           &type != &Graphic::StaticType() && &type != &LayoutGroup::StaticType();
}

std::vector<std::string_view> Words(std::string_view text) { return SplitAt(' ', text); }

// Needs at least one number, for values[0] is read. Sizes may not be negative, but edges and
// positions may; in "at" the sizes begin with the third number. SetPlace reads an inset of one,
// two or four numbers, so three are turned down.
bool IsPossiblePlace(std::string_view attribute, std::span<const float> values) {
    if (std::ranges::any_of(values, [](float value) { return std::abs(value) > kLargestMeasure; })) return false;
    const auto negative = [](float value) { return value < 0; };
    if (attribute == "width" || attribute == "height") return !negative(values[0]);
    if (attribute == "at") return values.size() < 3 || std::ranges::none_of(values.subspan(2), negative);
    if (attribute == "inset") return values.size() != 3;
    return values.size() <= 2;
}

// Views are classes of the app; a method of the engine's own components is not meant.
bool HasMethod(const core::Type& type, std::string_view method) {
    const bool view = !type.LayoutFields().empty() || !type.fullName.starts_with("engine.");
    return view && !type.Methods(method).empty();
}

// A method takes the value that is written behind its name, or the signal's own, or none.
bool CanTake(const core::Type& view, std::string_view method, const core::Type& signal, std::string_view argument) {
    // One fitting overload is enough. With "OnTab 2", an OnTab of one parameter fits if its type
    // can read 2, and an OnTab without parameters does not. With nothing written, a method of one
    // parameter needs a signal that carries a value. The value read here is only a trial;
    // SetSignal keeps the text.
    return std::ranges::any_of(view.Methods(method), [&](const core::Member* each) {
        if (each->parameters.size() != 1) return each->parameters.empty() && argument.empty();
        if (argument.empty()) return &signal != &core::TypeOf<core::Signal<>>();
        const core::Type& type = each->parameters[0].type();
        return type.FromText(core::Any::Make(type).Data(), argument);
    });
}

// The 2 of "tabs[2]".
std::optional<std::size_t> PlaceInList(std::string_view name, std::string_view list) {
    constexpr std::size_t kLongestList = 200;
    if (!name.starts_with(list) || !name.substr(list.size()).starts_with('[')) return {};
    const char* const end = name.data() + name.size();
    // Starts at the limit, which is no valid place, because from_chars leaves it alone when there
    // are no digits or too many. So "tabs[]" and "tabs[200]" both fall out below, as does
    // "tabs[2]x", where more than the bracket is left. The limit also bounds the list that
    // NodesFor grows to this place.
    std::size_t place = kLongestList;
    const auto read = std::from_chars(name.data() + list.size() + 1, end, place);
    if (place >= kLongestList || std::string_view(read.ptr, end) != "]") return {};
    return place;
}

bool IsRow(const core::Type& type) { return type.DerivesFrom(core::TypeOf<Template>()); }

}  // namespace

LayoutReader::LayoutReader(std::string name, const LayoutFile::Blocks& blocks, const LayoutFile::Blocks& shipped)
    : name(std::move(name)), blocks(blocks), shipped(shipped), tree(std::make_unique<Tree>()) {
    // The parameter of the same name has been moved from by now, hence this->name.
    tree->name = this->name;
}

// The place is kept beside the message, since RefuseDeadObjects compares only objects that a
// warning was about.
void LayoutReader::Warn(const LayoutElement& element, const std::string& text) {
    tree->warnings.push_back(element.place + ": " + text);
    unclear.insert(element.place);
    core::Log::Warning("{}", tree->warnings.back());
}

std::unique_ptr<LayoutFile::Tree> LayoutReader::Read(std::string_view xml) {
    // Must be set first: CameWithTheApp compares it with the shipped text, and Refuse can ask for
    // that as early as in Expand.
    source = xml;
    LayoutElement root = ReadXml(xml, name + ".xml");
    Expand(root, 0, 0);
    // These belong to the tree and not to the first object. They are taken out here because
    // SetAttribute would look for a component named "panel".
    std::erase_if(root.attributes, [&](auto& attribute) {
        if (!attribute.first.starts_with("panel.")) return false;
        tree->attributes.emplace_back(attribute.first.substr(6), attribute.second);
        return true;
    });
    // From here on root must keep its children where they are, for elements holds pointers into
    // it.
    Add(root, Tree::kNone, 0);
    const Tree::Node& first = tree->nodes[0];
    if (first.placeholder) Refuse(root, "the first element is unknown");
    // A view without fields may be a script's, which makes what it needs.
    if (root.children.empty() && (first.parts.empty() || std::ranges::any_of(first.parts, HasFields)))
        Refuse(root, "there is nothing in it");
    if (root.tag != "Object" && first.name != name && Assets::Get().BeginsAnother(name, root.tag))
        Refuse(root, "this is another layout");
    // Only now does every name have its object.
    for (std::size_t i = 0; i < tree->nodes.size(); ++i)
        for (auto& [attribute, text] : elements[i]->attributes) SetAttribute(*elements[i], i, attribute, text);
    // A loop of its own, after all attributes: an object or value given by attribute goes before
    // one found by name, and a dotted attribute may have added the very component that a field
    // asks for.
    for (std::size_t i = 0; i < tree->nodes.size(); ++i) BindFields(i);
    // Comes last because it counts wires and references, which are complete only now.
    RefuseDeadObjects();
    return std::move(tree);
}

// An element is followed at once by all that lies below it, so the nodes below index i are those
// from i + 1 up to, but without, end. A root with B and D in it, and C inside B, gives root 0, B
// 1, C 2, D 3 with the ends 4, 3, 3, 4. FindNode and NodesFor search by this.
void LayoutReader::Add(const LayoutElement& element, std::size_t parent, int depth) {
    if (depth > kMaxDepth) throw std::runtime_error(element.place + ": the elements are nested too deeply");
    const std::size_t index = tree->nodes.size();
    Tree::Node node;
    node.parent = parent;
    node.clips = element.clips;
    const std::string* own = element.Find("name");
    node.name = own ? *own : element.tag;
    node.place = element.place;
    const auto flag = [&](const char* attribute, bool& value) {
        const std::string* const text = element.Find(attribute);
        if (text && !core::TypeOf<bool>().FromText(&value, *text))
            Warn(element, std::string(attribute) + " is true or false, not \"" + *text + "\"");
    };
    flag("active", node.active);
    flag("isTemplate", node.isTemplate);  // how <Use> says it, whose `template` names the block
    // A broken Use still has the template attribute that names its block, which is not true or
    // false.
    if (!element.broken) flag("template", node.isTemplate);
    SetPlace(element, node);
    AddParts(element, node);
    tree->nodes.push_back(std::move(node));
    elements.push_back(&element);
    for (const LayoutElement& child : element.children) Add(child, index, depth + 1);
    // Goes by index, as the nodes may have moved while the children were added.
    tree->nodes[index].end = tree->nodes.size();
}

// The layout and all of its blocks, for any of them may say what an object has.
bool LayoutReader::CameWithTheApp() const {
    // Compares the texts themselves; where no layout shipped under this name, the answer is no. It
    // is worked out anew at each call, as blockFiles grows while Expand runs.
    return Assets::Get().ReadShipped("layouts/" + name + ".xml") == source &&
           std::ranges::all_of(
               blockFiles, [&](const auto& block) { return shipped && shipped(block.first) == blocks(block.first); });
}

bool LayoutReader::HasFields(const Tree::Part& part) { return !part.type->LayoutFields().empty(); }

// BlockFile asks this of a block's first element. Use counts as known because a block may consist
// of another block.
bool LayoutReader::IsElement(std::string_view tag) {
    const core::Type* const type = FindComponent(tag);
    return tag == "Object" || tag == "Use" || (type && CanBeAdded(*type));
}

// What would leave a reader before a dead screen, so that the layout that came with the app stands in. Where there is
// none, or this is it, all that can be made out is shown.
void LayoutReader::Refuse(const LayoutElement& element, const std::string& text) const {
    // Returns quietly when nothing else could be shown, so the code after a call must cope with
    // the bad element, as Expand does by marking it broken.
    if (shipped && Assets::Get().ReadShipped("layouts/" + name + ".xml") && !CameWithTheApp())
        throw std::runtime_error(element.place + ": " + text);
}

// What the app does not know may be for a newer one, or for a hot-fix. But it may also be a slip, and then an object
// that does less than when it shipped, as a button that calls nothing, may have been the only way on.
void LayoutReader::RefuseDeadObjects() const {
    // A reading without warnings ends here and does not parse the shipped layout.
    if (unclear.empty() || CameWithTheApp()) return;
    const std::optional<std::string> text = Assets::Get().ReadShipped("layouts/" + name + ".xml");
    if (!text) return;
    const auto before = LayoutFile::ParseShipped(*text, name);
    for (const LayoutElement* const each : elements) {
        const std::string* const object = each->Find("name");
        // Without a name an object cannot be found again in the shipped layout.
        if (!object || !(unclear.contains(each->place) || unclear.contains(each->Line()))) continue;
        // Sums over all objects of that name, as a block used twice brings its names twice. A
        // button that shipped with one wire and now misspells its method counts 0 against 1 and is
        // refused. An object that is new counts 0 in the shipped layout and passes.
        const auto countLinks = [object](const Tree& layout) {
            std::size_t links = 0;
            for (const Tree::Node& node : layout.nodes)
                for (const Tree::Part& part : node.parts)
                    if (node.name == *object) links += part.wires.size() + part.references.size();
            return links;
        };
        if (countLinks(*tree) < countLinks(*before->tree))
            Refuse(*each, "\"" + *object + "\" does less than when it shipped");
    }
}

// Null when an object of this layout cannot have it, which is reported.
const core::Type* LayoutReader::ComponentFor(const LayoutElement& element, std::string_view kind) {
    // The tag, "with" and dotted attributes all come through here before a component is added, so
    // the rule for ScriptConsole and what derives from it holds for each of these ways.
    const core::Type* const type = FindComponent(kind);
    const std::string named = "\"" + std::string(kind) + "\"";
    if (!type || !CanBeAdded(*type)) {
        Warn(element, "there is no component named " + named);
    } else if (type->DerivesFrom(ScriptConsole::StaticType()) && !CameWithTheApp()) {
        Warn(element, named + " runs what is typed into it, so only a layout that came with the app can place it");
    } else {
        return type;
    }
    return nullptr;
}

void LayoutReader::AddParts(const LayoutElement& element, Tree::Node& node) {
    // Also true when the component is there already, since only a kind that cannot be had is a
    // failure. A kind named by both the tag and "with" is put in once.
    auto add = [&](std::string_view kind) {
        const core::Type* const type = ComponentFor(element, kind);
        if (!type) return false;
        if (std::none_of(node.parts.begin(), node.parts.end(), [&](auto& p) { return p.type == type; }))
            node.parts.emplace_back().type = type;
        return true;
    };
    // The tag's component goes in ahead of those of "with", and SetAttribute gives an attribute
    // without a dot to the first that has it. A broken element skips add, as Expand has already
    // warned about it.
    node.placeholder = element.broken || (element.tag != "Object" && !add(element.tag));
    if (const std::string* more = element.Find("with"))
        for (const std::string_view kind : Words(*more)) add(kind);
    if (!node.clips.empty() || element.Find("clips")) add("Animator");
}

// --- Places

void LayoutReader::SetPlace(const LayoutElement& element, Tree::Node& node) {
    // Gives how many numbers were read, and 0 both for a missing attribute and for one just warned
    // about, so the callers need a single test.
    auto numbers = [&](const char* attribute, std::span<float> values) {
        const std::string* text = element.Find(attribute);
        if (!text) return 0;
        const int count = ReadNumbers(*text, values);
        const bool sound = count > 0 && IsPossiblePlace(attribute, values.first(count));
        if (!sound) Warn(element, std::string(attribute) + "=\"" + *text + "\" is no possible place or size");
        return sound ? count : 0;
    };
    auto number = [&](const char* attribute) -> std::optional<float> {
        float value;
        return numbers(attribute, {&value, 1}) ? std::optional(value) : std::nullopt;
    };

    // Distances from the near and the far edge, and the size; what is not given is free.
    struct Side {
        std::optional<float> near, far, size;
        float shift = 0;
    } across{number("left"), number("right"), number("width")}, down{number("top"), number("bottom"), number("height")};
    float four[4];
    // Overwrites what left, top, width and height gave. The numbers 10, 20, 30 mean 10 from the
    // left, 20 from the top, and 30 both wide and high; a fourth is the height. A single number
    // leaves top as it was.
    if (const int count = numbers("at", four)) {
        across.near = four[0];
        if (count > 1) down.near = four[1];
        if (count > 2) across.size = down.size = four[2];
        if (count > 3) down.size = four[3];
    }
    // The order is that of CSS: top, right, bottom, left. Of two numbers the first is for top and
    // bottom and the second for left and right, so 5 and 10 give 5 down and 10 across at both
    // edges. One number serves all four.
    if (const int count = numbers("inset", four)) {
        across.near = four[count == 4 ? 3 : count - 1];
        across.far = four[count == 1 ? 0 : 1];
        down.near = four[0];
        down.far = four[count == 4 ? 2 : 0];
    }
    if (const int count = numbers("center", four)) {
        across.shift = four[0];
        down.shift = count > 1 ? four[1] : 0;
    }
    // One number serves both axes, here and for scale.
    if (const int count = numbers("pivot", four)) node.pivot = {four[0], count > 1 ? four[1] : four[0]};
    if (const int count = numbers("scale", four)) node.scale = {four[0], count > 1 ? four[1] : four[0]};
    node.turn = number("turn").value_or(0);

    static constexpr float kUsual = 100;  // of an object that hangs on one edge and has no size
    // Works on one axis, from the near edge to the far one, with the pivot as a fraction of the
    // size. Both edges, or nothing at all, stretch the object with its parent; one edge makes it
    // hang there; a size alone puts it in the middle. Between two given edges the size is not
    // used.
    auto place = [](const Side& side, float pivot, float& min, float& max, float& position, float& delta) {
        const float size = side.size.value_or(kUsual);
        if ((side.near && side.far) || (!side.near && !side.far && !side.size)) {
            const float near = side.near.value_or(0), far = side.far.value_or(0);
            min = 0;
            max = 1;
            // Near 10, far 20 and pivot 0.5 give delta -30 and position -5. In a parent 200 wide
            // the object then reaches from 10 to 180, and its middle at 95 lies 5 before that of
            // the parent.
            delta = -near - far;
            position = near * (1 - pivot) - far * pivot;
        } else if (side.near || side.far) {
            min = max = side.near ? 0.f : 1.f;
            delta = size;
            // Measured from the edge it hangs on to the pivot: with size 100 and pivot 0.5, near
            // 10 gives 60 and far 10 gives -60.
            position = side.near ? *side.near + pivot * size : -*side.far - (1 - pivot) * size;
        } else {
            min = max = 0.5f;
            delta = size;
            // The shift moves the middle of the object, whatever its pivot. Size 100 with pivot 0
            // and no shift gives -50, so the object still sits in the middle.
            position = side.shift + (pivot - 0.5f) * size;
        }
    };
    place(across, node.pivot.x, node.anchorMin.x, node.anchorMax.x, node.position.x, node.sizeDelta.x);
    // Files count down, the scene counts up.
    float min, max, position;
    // So the pivot is turned over before, and the anchors and the position after. Top 10 with
    // height 40 and pivot 0.5 comes back as anchor 0 and position 30, which become anchor 1 and
    // position -30. The size stays as it is.
    place(down, 1 - node.pivot.y, min, max, position, node.sizeDelta.y);
    node.anchorMin.y = 1 - max;
    node.anchorMax.y = 1 - min;
    node.position.y = -position;
}

// --- Properties

void LayoutReader::SetAttribute(const LayoutElement& element, std::size_t index, const std::string& attribute,
                                const std::string& text) {
    static constexpr std::string_view kOfTheObject[] = {
        "name", "with",  "active", "template", "isTemplate", "bind",   "unbound", "at",    "inset", "center",
        "left", "right", "top",    "bottom",   "width",      "height", "pivot",   "scale", "turn"};
    Tree::Node& node = tree->nodes[index];
    // These are read elsewhere, most in Add, "bind" in NodesFor and "unbound" in BindField. A
    // component's own property named "width" can therefore be reached only with the component's
    // name before the dot.
    if (std::ranges::find(kOfTheObject, attribute) != std::end(kOfTheObject)) return;
    const Assets::AskedFrom place(element.place);
    if (attribute == "clips") {
        for (const std::string_view clip : Words(text))
            if (auto found = Assets::Get().GetClip(clip)) node.clips.push_back(std::move(found));
        return;
    }

    // "alpha" is the first component's that has it, "CanvasGroup.alpha" that one's, which is added when missing.
    std::string_view property = attribute;
    const core::Type* wanted = nullptr;
    if (const std::size_t dot = attribute.find('.'); dot != attribute.npos) {
        wanted = FindComponent(attribute.substr(0, dot));
        property.remove_prefix(dot + 1);
        const auto fits = [&](const Tree::Part& part) { return part.type->DerivesFrom(*wanted); };
        // The name may be that of a base class: Graphic cannot be added itself, but "Graphic."
        // reaches a part derived from it. ComponentFor, which may warn, is asked only when no part
        // fits.
        const bool there = wanted && std::ranges::any_of(node.parts, fits);
        if (!there) wanted = ComponentFor(element, attribute.substr(0, dot));
        if (!wanted) return;
        if (!there) node.parts.emplace_back().type = wanted;
    }
    for (Tree::Part& part : node.parts) {
        if (wanted && !part.type->DerivesFrom(*wanted)) continue;
        const core::Member* const member = part.type->Variable(property);
        // A property that is static or cannot be written is passed over, and the next part is
        // tried.
        if (member && member->CanWrite() && !member->isStatic) return SetMember(element, index, part, *member, text);
    }
    // A placeholder has had its warning, and attributes meant for its unknown component would each
    // add another.
    if (!node.placeholder) Warn(element, "<" + element.tag + "> has no property \"" + attribute + "\"");
}

void LayoutReader::SetMember(const LayoutElement& element, std::size_t index, Tree::Part& part,
                             const core::Member& member, const std::string& text) {
    const core::Type& type = member.type();
    // Signals and links to objects branch off before anything is read as a value. A list of
    // objects takes one path after another, and a path that leads nowhere is warned about and left
    // out while the others stay.
    if (type.kind == core::Kind::Event) return SetSignal(element, index, part, member, text);
    if (const core::Type* target = SceneTarget(type)) return SetReference(element, index, part, member, *target, text);
    if (const core::Type* target = type.kind == core::Kind::Array ? SceneTarget(*type.element) : nullptr) {
        for (const std::string_view path : SplitAt('|', text))
            SetReference(element, index, part, member, *target, path);
        return;
    }

    const std::string_view property = member.name;
    const bool ofLabel = part.type->DerivesFrom(Label::StaticType());
    if (ofLabel && property == "style" && !Fonts::HasStyle(text))
        return Warn(element, "there is no text style \"" + text + "\"");
    if (ofLabel && property == "family" && !Fonts::Has(text)) return Warn(element, "there is no font \"" + text + "\"");
    // Pictures that are named now and shown later, in a state or a row, are missed now, where the place is known.
    const bool named = property == "sprite" || property == "mask" || property.ends_with("Sprite");
    const bool held = &type == &core::TypeOf<SpriteRef>();
    // Both kinds are noted in the tree's pictures. A SpriteRef ends with the part's own pictures,
    // while a text that names a picture goes on and is stored as a value too.
    if (held || (named && type.kind == core::Kind::Text && !text.empty())) {
        if (!Assets::Get().HasSprite(text)) Assets::Get().GetSprite(text);
        tree->pictures.push_back(text);
    }
    if (held) return part.pictures.push_back({&member, text});

    core::Any value = core::Any::Make(type);
    if (!ReadLayoutValue(type, value.Data(), text))
        return Warn(element, std::string(property) + "=\"" + text + "\" is no possible " + std::string(type.name));
    // A style sets size, face and weight at once; what the element says about one of them holds, wherever it stands.
    part.values.insert(ofLabel && property == "style" ? part.values.begin() : part.values.end(),
                       {&member, std::move(value)});
}

// "OnTab 2"
void LayoutReader::SetSignal(const LayoutElement& element, std::size_t index, Tree::Part& part,
                             const core::Member& member, const std::string& text) {
    // Only the first space divides, so the argument may hold more of them. In "OnClose" there is
    // none: space becomes 7 and the argument is empty. The second min is needed there, as
    // substr(8) would throw.
    const std::size_t space = std::min(text.find(' '), text.size());
    const std::string method = text.substr(0, space), argument = text.substr(std::min(space + 1, text.size()));
    // The nearest view with a method of this name decides. If it cannot take the argument, views
    // further up are not tried.
    const core::Type* const type = ViewAround(index, method);
    if (!type) return Warn(element, std::string(member.name) + ": no view around it has a method \"" + method + "\"");
    if (!CanTake(*type, method, member.type(), argument))
        return Warn(element, std::string(member.name) + ": \"" + method + "\" cannot be called with " +
                                 (argument.empty() ? "no value" : "\"" + argument + "\""));
    part.wires.push_back({&member, type, method, argument});
}

void LayoutReader::SetReference(const LayoutElement& element, std::size_t index, Tree::Part& part,
                                const core::Member& member, const core::Type& type, std::string_view path) {
    const std::size_t target = FindNode(index, path);
    const std::string what = std::string(member.name) + ": ", named = "\"" + std::string(path) + "\"";
    if (target == Tree::kNone || !Offers(tree->nodes[target], type))
        return Warn(element, what + "there is no " + std::string(type.name) + " named " + named);
    // A button in a row's template may name a label of the same row, but not one beside the list.
    // Two objects outside of templates both give kNone and so agree.
    if (TemplateAround(target) != TemplateAround(index))
        return Warn(element, what + named + " is not made together with it, because of a template");
    part.references.push_back({&member, target, &type});
}

// A template counts as lying in itself, so its own object and what is below it give the same
// answer.
std::size_t LayoutReader::TemplateAround(std::size_t node) const {
    while (node != Tree::kNone && !tree->nodes[node].isTemplate) node = tree->nodes[node].parent;
    return node;
}

// These two belong to each object without standing among its parts, so they are there even on a
// placeholder.
bool LayoutReader::Offers(const Tree::Node& node, const core::Type& type) const {
    return &type == &SceneObject::StaticType() || &type == &RectTransform::StaticType() ||
           std::any_of(node.parts.begin(), node.parts.end(), [&](auto& p) { return p.type->DerivesFrom(type); });
}

// By path or name below the element, else the nearest in the file: a block that is used twice finds its own parts.
std::size_t LayoutReader::FindNode(std::size_t from, std::string_view path) const {
    const auto& nodes = tree->nodes;
    if (path == ".") return from;
    // Each round looks below one parent further up, so the match nearest to the element wins over
    // one elsewhere in the file.
    for (std::size_t top = from; top != Tree::kNone; top = nodes[top].parent) {
        std::size_t at = top;
        std::string_view rest = path;
        // An empty path leaves this loop at once and gives the element itself, as "." does.
        while (at != Tree::kNone && !rest.empty()) {
            const std::size_t slash = std::min(rest.find('/'), rest.size());
            const std::string_view step = rest.substr(0, slash);
            const bool first = rest.size() == path.size();
            std::size_t found = Tree::kNone;
            // The first step may lie at any depth, the later ones must be direct children.
            // "Row/Icon" finds a Row anywhere below and an Icon right inside it.
            for (std::size_t i = at + 1; i < nodes[at].end && found == Tree::kNone; ++i)
                if (nodes[i].name == step && (first || nodes[i].parent == at)) found = i;
            at = found;
            rest.remove_prefix(std::min(slash + 1, rest.size()));
        }
        if (at != Tree::kNone) return at;
    }
    // The rounds above look only below an object, so the first node has to be compared by itself.
    return nodes[0].name == path ? 0 : Tree::kNone;
}

// --- Views

// The class of the nearest view at or above that has this method.
const core::Type* LayoutReader::ViewAround(std::size_t node, std::string_view method) const {
    // Begins with the node itself, and the way up does not stop at templates.
    for (; node != Tree::kNone; node = tree->nodes[node].parent)
        for (const Tree::Part& part : tree->nodes[node].parts)
            if (HasMethod(*part.type, method)) return part.type;
    return nullptr;
}

void LayoutReader::BindFields(std::size_t index) {
    for (Tree::Part& part : tree->nodes[index].parts)
        for (const core::Member* field : part.type->LayoutFields()) {
            // A value or reference that an attribute has set for this field goes before an object
            // that bears its name.
            const auto given = [&](auto& each) { return each.member == field; };
            if (std::any_of(part.values.begin(), part.values.end(), given) ||
                std::any_of(part.references.begin(), part.references.end(), given))
                continue;
            BindField(index, part, *field, *elements[index]);
        }
}

// The objects below a view that bear the name of its field, by their places in the list; kNone where one is left out.
std::vector<std::size_t> LayoutReader::NodesFor(std::size_t view, std::string_view field, bool list, bool rows) const {
    // With rows set only templates count, without it only objects that are none. A single field
    // stops at the first hit, while a list goes through all that belongs to the view.
    const auto& nodes = tree->nodes;
    std::vector<std::size_t> found;
    std::size_t parentOfList = Tree::kNone;
    for (std::size_t i = view + 1; i < nodes[view].end && (list || found.empty());) {
        const std::string* alias = elements[i]->Find("bind");
        const std::string_view name = alias ? *alias : nodes[i].name;
        // Only remembered here: its children are taken at the end, if no object with a place of
        // its own, such as "tabs[0]", was found.
        if (name == field && list && !rows) {
            parentOfList = i;
        } else if (name == field && nodes[i].isTemplate == rows) {
            found.push_back(i);
        } else if (const std::optional<std::size_t> place = PlaceInList(name, field);
                   place && list && nodes[i].isTemplate == rows) {
            // The order in the file does not matter: "tabs[2]" and then "tabs[0]" give three
            // entries with kNone in the middle.
            if (*place >= found.size()) found.resize(*place + 1, Tree::kNone);
            found[*place] = i;
        }
        // What lies inside a template, or inside another view, belongs to that one.
        i = nodes[i].isTemplate || std::ranges::any_of(nodes[i].parts, HasFields) ? nodes[i].end : i + 1;
    }
    // A list can also be all that stands in the object of its name.
    if (found.empty() && parentOfList != Tree::kNone)
        for (std::size_t i = parentOfList + 1; i < nodes[parentOfList].end; i = nodes[i].end)
            if (!nodes[i].isTemplate) found.push_back(i);
    return found;
}

void LayoutReader::BindField(std::size_t index, Tree::Part& part, const core::Member& field,
                             const LayoutElement& element) {
    const bool list = field.type().kind == core::Kind::Array;
    const core::Type& single = list ? *field.type().element : field.type();
    const bool rows = IsRow(single);
    const core::Type* const target = SceneTarget(single);
    if (!rows && !target) return;  // a plain value keeps its default when the layout gives none

    std::vector<std::size_t> found = NodesFor(index, field.name, list, rows);
    const std::string* const unbound = element.Find("unbound");
    // The names are compared without a place, so one word in "unbound" frees a whole list.
    const bool needed = !unbound || std::ranges::count(Words(*unbound), field.name) == 0;
    // With one empty entry the loop below runs once, and the missing object gets reported.
    if (found.empty()) found.push_back(Tree::kNone);
    for (std::size_t place = 0; place < found.size(); ++place) {
        std::size_t node = found[place];
        const std::string name = field.name + (found.size() > 1 ? "[" + std::to_string(place) + "]" : "");
        // A placeholder counts as missing, even if "with" gave it the component that is asked for.
        const bool isThere = node != Tree::kNone && !tree->nodes[node].placeholder;
        // If Refuse returns, the same gap goes on to the warnings below.
        if (needed && !(isThere && (!target || Offers(tree->nodes[node], *target))))
            Refuse(node == Tree::kNone ? element : *elements[node],
                   std::string(part.type->name) + " cannot do without \"" + name + '"');
        if (node == Tree::kNone) {
            if (!needed) continue;
            Warn(element, std::string(part.type->name) + " has a field \"" + name +
                              "\", but nothing here has that name. If this is published, readers keep the layout that "
                              "shipped. To take it away, put it into <Object active=\"false\">");
        } else if (target && !Offers(tree->nodes[node], *target)) {
            // What is wrong with a placeholder has been reported already, so it is only dropped.
            if (!tree->nodes[node].placeholder)
                Warn(*elements[node], "\"" + name + "\" must be a " + std::string(target->name));
            node = Tree::kNone;
        }
        // Also noted when node is kNone. The place goes along, so with "tabs[1]" missing the next
        // entry still carries 2.
        if (target)
            part.references.push_back({&field, node, target, place});
        else if (node != Tree::kNone)
            part.rows.push_back({&field, node});
    }
}

}  // namespace engine
