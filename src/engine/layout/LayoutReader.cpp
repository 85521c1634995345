#include "engine/layout/LayoutReader.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

#include "core/Log.h"
#include "engine/anim/Animator.h"
#include "engine/io/Assets.h"
#include "engine/scene/MathText.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/LayoutGroup.h"

namespace engine {

namespace {

constexpr float kLargest = 1e5f;

// "Label" is engine.Label; views and other classes of the app go by their full name, or by their own when it is enough.
const core::Type* FindComponent(std::string_view name) {
    for (const char* space : {"engine.", "UI.", ""}) {
        const core::Type* type = core::Type::Find(std::string(space) + std::string(name));
        if (type && type->DerivesFrom(Component::StaticType())) return type;
    }
    return nullptr;
}

// What others derive from, and what every object has by itself, cannot be added to one.
bool CanBeAdded(const core::Type& type) {
    return &type != &Component::StaticType() && &type != &RectTransform::StaticType() &&
           &type != &Graphic::StaticType() && &type != &LayoutGroup::StaticType();
}

std::vector<std::string_view> Words(std::string_view text) {
    std::vector<std::string_view> words;
    while (!text.empty()) {
        const std::size_t space = std::min(text.find(' '), text.size());
        if (space > 0) words.push_back(text.substr(0, space));
        text.remove_prefix(std::min(space + 1, text.size()));
    }
    return words;
}

bool IsRow(const core::Type& type) { return type.DerivesFrom(core::TypeOf<Template>()); }

}  // namespace

LayoutReader::LayoutReader(std::string name, const LayoutFile::Blocks& blocks)
    : name(std::move(name)), blocks(blocks), tree(std::make_unique<Tree>()) {
    tree->name = this->name;
}

void LayoutReader::Warn(const LayoutElement& element, const std::string& text) {
    tree->warnings.push_back(element.place + ": " + text);
    core::Log::Warning("{}", tree->warnings.back());
}

std::unique_ptr<LayoutFile::Tree> LayoutReader::Read(std::string_view xml) {
    LayoutElement root = ReadXml(xml, name + ".xml", 0);
    Expand(root, 0);
    std::erase_if(root.attributes, [&](auto& attribute) {
        if (!attribute.first.starts_with("panel.")) return false;
        tree->attributes.emplace_back(attribute.first.substr(6), attribute.second);
        return true;
    });
    Add(root, Tree::kNone);
    // Only now does every name have its object.
    for (std::size_t i = 0; i < tree->nodes.size(); ++i)
        for (auto& [attribute, text] : elements[i]->attributes) SetAttribute(*elements[i], i, attribute, text);
    for (std::size_t i = 0; i < tree->nodes.size(); ++i) BindFields(i);
    return std::move(tree);
}

void LayoutReader::Add(const LayoutElement& element, std::size_t parent) {
    const std::size_t index = tree->nodes.size();
    Tree::Node node;
    node.parent = parent;
    node.clips = element.clips;
    const std::string* own = element.Find("name");
    node.name = own ? *own : element.tag;
    node.place = element.place;
    SetPlace(element, node);
    AddParts(element, node);
    tree->nodes.push_back(std::move(node));
    elements.push_back(&element);
    for (const LayoutElement& child : element.children) Add(child, index);
    tree->nodes[index].end = tree->nodes.size();
}

void LayoutReader::AddParts(const LayoutElement& element, Tree::Node& node) {
    auto add = [&](std::string_view kind) {
        const core::Type* type = FindComponent(kind);
        if (!type || !CanBeAdded(*type)) {
            Warn(element, "there is no component named \"" + std::string(kind) + "\"");
        } else if (std::none_of(node.parts.begin(), node.parts.end(), [&](auto& p) { return p.type == type; })) {
            node.parts.push_back({type, {}, {}, {}, {}});
        }
    };
    if (element.tag != "Object") add(element.tag);
    if (const std::string* more = element.Find("with"))
        for (const std::string_view kind : Words(*more)) add(kind);
    if (!node.clips.empty() || element.Find("clips")) add("Animator");
}

// --- Places

void LayoutReader::SetPlace(const LayoutElement& element, Tree::Node& node) {
    auto numbers = [&](const char* attribute, std::span<float> values) {
        const std::string* text = element.Find(attribute);
        if (!text) return 0;
        const int count = ReadNumbers(*text, values);
        const bool sound = count > 0 && std::all_of(values.begin(), values.begin() + count,
                                                    [](float value) { return std::abs(value) <= kLargest; });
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
    if (const int count = numbers("at", four)) {
        across.near = four[0];
        if (count > 1) down.near = four[1];
        if (count > 2) across.size = down.size = four[2];
        if (count > 3) down.size = four[3];
    }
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
    if (const int count = numbers("pivot", four)) node.pivot = {four[0], count > 1 ? four[1] : four[0]};
    if (const int count = numbers("scale", four)) node.scale = {four[0], count > 1 ? four[1] : four[0]};
    node.turn = number("turn").value_or(0);

    static constexpr float kUsual = 100;  // of an object that hangs on one edge and has no size
    auto place = [](const Side& side, float pivot, float& min, float& max, float& position, float& delta) {
        const float size = side.size.value_or(kUsual);
        if ((side.near && side.far) || (!side.near && !side.far && !side.size)) {
            const float near = side.near.value_or(0), far = side.far.value_or(0);
            min = 0;
            max = 1;
            delta = -near - far;
            position = near * (1 - pivot) - far * pivot;
        } else if (side.near || side.far) {
            min = max = side.near ? 0.f : 1.f;
            delta = size;
            position = side.near ? *side.near + pivot * size : -*side.far - (1 - pivot) * size;
        } else {
            min = max = 0.5f;
            delta = size;
            position = side.shift + (pivot - 0.5f) * size;
        }
    };
    place(across, node.pivot.x, node.anchorMin.x, node.anchorMax.x, node.position.x, node.sizeDelta.x);
    // Files count down, the scene counts up.
    float min, max, position;
    place(down, 1 - node.pivot.y, min, max, position, node.sizeDelta.y);
    node.anchorMin.y = 1 - max;
    node.anchorMax.y = 1 - min;
    node.position.y = -position;
}

// --- Properties

void LayoutReader::SetAttribute(const LayoutElement& element, std::size_t index, const std::string& attribute,
                                const std::string& text) {
    static constexpr std::string_view kPlaces[] = {"name",  "with", "at",     "inset",  "center", "left",
                                                   "right", "top",  "bottom", "width",  "height", "pivot",
                                                   "scale", "turn", "bind",   "unbound"};
    Tree::Node& node = tree->nodes[index];
    if (std::find(std::begin(kPlaces), std::end(kPlaces), attribute) != std::end(kPlaces)) return;
    if (attribute == "active" || attribute == "template") {
        bool on = false;
        if (!core::TypeOf<bool>().FromText(&on, text))
            return Warn(element, attribute + " is true or false, not \"" + text + "\"");
        (attribute == "active" ? node.active : node.isTemplate) = on;
        return;
    }
    if (attribute == "clips") {
        const Assets::AskedFrom place(element.place);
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
        if (!wanted) return Warn(element, "there is no component named \"" + attribute.substr(0, dot) + "\"");
        if (std::none_of(node.parts.begin(), node.parts.end(), [&](auto& p) { return p.type->DerivesFrom(*wanted); }))
            node.parts.push_back({wanted, {}, {}, {}, {}});
    }
    for (Tree::Part& part : node.parts) {
        if (wanted && !part.type->DerivesFrom(*wanted)) continue;
        const core::Member* const member = part.type->Variable(property);
        if (member && member->CanWrite()) return SetMember(element, index, part, *member, text);
    }
    Warn(element, "<" + element.tag + "> has no property \"" + attribute + "\"");
}

void LayoutReader::SetMember(const LayoutElement& element, std::size_t index, Tree::Part& part,
                             const core::Member& member, const std::string& text) {
    const core::Type& type = member.type();
    if (type.name.starts_with("Signal")) {
        const std::size_t space = std::min(text.find(' '), text.size());
        const std::string method = text.substr(0, space);
        const std::size_t view = ViewAround(index, method);
        if (view == Tree::kNone)
            return Warn(element, std::string(member.name) + ": there is no view around it that could have a method");
        const auto& parts = tree->nodes[view].parts;
        if (std::none_of(parts.begin(), parts.end(), [&](auto& p) { return !p.type->Methods(method).empty(); }))
            return Warn(element, std::string(member.name) + ": the view has no method \"" + method + "\"");
        part.wires.push_back({&member, view, method, text.substr(std::min(space + 1, text.size()))});
        return;
    }
    if (type.kind == core::Kind::Reference && type.element &&
        (type.element == &SceneObject::StaticType() || type.element->DerivesFrom(Component::StaticType()))) {
        const std::size_t target = FindNode(index, text);
        if (target == Tree::kNone || !Offers(tree->nodes[target], *type.element))
            return Warn(element, std::string(member.name) + ": there is no " + std::string(type.element->name) +
                                     " named \"" + text + "\"");
        part.references.push_back({&member, target, type.element});
        return;
    }
    core::Any value = core::Any::Make(type);
    if (&type == &core::TypeOf<SpriteRef>()) {
        *static_cast<SpriteRef*>(value.Data()) = Assets::Get().GetSprite(text);
    } else if (!type.FromText(value.Data(), text) ||
               (&type == &core::TypeOf<float>() && !std::isfinite(*static_cast<float*>(value.Data())))) {
        return Warn(element,
                    std::string(member.name) + "=\"" + text + "\" cannot be read as " + std::string(type.name));
    }
    part.values.push_back({&member, std::move(value)});
}

bool LayoutReader::Offers(const Tree::Node& node, const core::Type& type) const {
    return &type == &SceneObject::StaticType() || &type == &RectTransform::StaticType() ||
           std::any_of(node.parts.begin(), node.parts.end(), [&](auto& p) { return p.type->DerivesFrom(type); });
}

// By path or name below the element, else anywhere in the file.
std::size_t LayoutReader::FindNode(std::size_t from, std::string_view path) const {
    const auto& nodes = tree->nodes;
    if (path == ".") return from;
    for (const std::size_t top : {from, std::size_t{0}}) {
        std::size_t at = top;
        std::string_view rest = path;
        while (at != Tree::kNone && !rest.empty()) {
            const std::size_t slash = std::min(rest.find('/'), rest.size());
            const std::string_view step = rest.substr(0, slash);
            const bool first = rest.size() == path.size();
            std::size_t found = Tree::kNone;
            for (std::size_t i = at + 1; i < nodes[at].end && found == Tree::kNone; ++i)
                if (nodes[i].name == step && (first || nodes[i].parent == at)) found = i;
            at = found;
            rest.remove_prefix(std::min(slash + 1, rest.size()));
        }
        if (at != Tree::kNone) return at;
    }
    return nodes[0].name == path ? 0 : Tree::kNone;
}

// --- Views

// The nearest object at or above with a class of the app that has fields to fill, or the method that is looked for.
std::size_t LayoutReader::ViewAround(std::size_t node, std::string_view method) const {
    for (; node != Tree::kNone; node = tree->nodes[node].parent)
        for (const Tree::Part& part : tree->nodes[node].parts)
            if (!part.type->LayoutFields().empty() ||
                (!part.type->fullName.starts_with("engine.") && !part.type->Methods(method).empty()))
                return node;
    return Tree::kNone;
}

void LayoutReader::BindFields(std::size_t index) {
    for (Tree::Part& part : tree->nodes[index].parts)
        for (const core::Member* field : part.type->LayoutFields()) {
            const auto given = [&](auto& each) { return each.member == field; };
            if (std::any_of(part.values.begin(), part.values.end(), given) ||
                std::any_of(part.references.begin(), part.references.end(), given))
                continue;
            BindField(index, part, *field, *elements[index]);
        }
}

void LayoutReader::BindField(std::size_t index, Tree::Part& part, const core::Member& field,
                             const LayoutElement& element) {
    const core::Type& type = field.type();
    const bool list = type.kind == core::Kind::Array;
    const core::Type& single = list ? *type.element : type;
    const bool rows = IsRow(single);
    if (!rows &&
        (single.kind != core::Kind::Reference || !single.element ||
         !(single.element == &SceneObject::StaticType() || single.element->DerivesFrom(Component::StaticType()))))
        return;  // a plain value keeps its default when the layout gives none

    const std::string_view wanted = field.name;
    auto& nodes = tree->nodes;
    std::size_t bound = 0;
    auto bind = [&](std::size_t node, std::size_t place) {
        if (rows) {
            part.rows.push_back({&field, node});
        } else {
            if (!Offers(nodes[node], *single.element))
                return Warn(*elements[node],
                            "\"" + std::string(wanted) + "\" must be a " + std::string(single.element->name));
            part.references.push_back({&field, node, single.element, place});
        }
        ++bound;
    };
    std::size_t parentOfList = Tree::kNone;
    for (std::size_t i = index + 1; i < nodes[index].end && (list || !bound);) {
        const std::string* alias = elements[i]->Find("bind");
        const std::string_view name = alias ? std::string_view(*alias) : std::string_view(nodes[i].name);
        if (name == wanted && list && !rows) {
            parentOfList = i;
        } else if (name == wanted && nodes[i].isTemplate == rows) {
            bind(i, Tree::kNone);
        } else if (list && name.starts_with(wanted) && name.substr(wanted.size()).starts_with('[')) {
            std::size_t place = 0;
            for (const char c : name.substr(wanted.size() + 1))
                if (c >= '0' && c <= '9')
                    place = std::min<std::size_t>(place * 10 + static_cast<std::size_t>(c - '0'), 999);
            bind(i, place);
        }
        // What lies inside a template, or inside another view, belongs to that one.
        const bool other = nodes[i].isTemplate || std::any_of(nodes[i].parts.begin(), nodes[i].parts.end(),
                                                              [](auto& p) { return !p.type->LayoutFields().empty(); });
        i = other ? nodes[i].end : i + 1;
    }
    // A list can also be all that stands in the object of its name.
    if (!bound && parentOfList != Tree::kNone)
        for (std::size_t i = parentOfList + 1; i < nodes[parentOfList].end; i = nodes[i].end)
            if (!nodes[i].isTemplate) bind(i, bound);
    if (bound) return;
    const std::string* known = element.Find("unbound");
    const std::vector<std::string_view> words = Words(known ? *known : std::string_view());
    if (std::find(words.begin(), words.end(), wanted) == words.end())
        Warn(element,
             std::string(part.type->name) + " has a field \"" + field.name + "\", but nothing here has that name");
}

}  // namespace engine
