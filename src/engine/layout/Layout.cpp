/*
 * Turns layout text into a checked tree and builds scene objects from it as often as asked. The
 * tree is a flat array in which each node knows its parent and the end of its subtree, so a whole
 * layout and a single template are built by the same walk over a range. A first pass creates
 * objects with their components, values and pictures; a second fills references, row templates and
 * signal connections, which may point at objects further on. The root stays switched off until
 * both are done.
 */
#include "engine/layout/Layout.h"

#include "core/Any.h"
#include "core/Log.h"
#include "engine/anim/Animator.h"
#include "engine/io/Assets.h"
#include "engine/layout/LayoutReader.h"
#include "engine/layout/LayoutValues.h"
#include "engine/layout/ScriptConsole.h"
#include "engine/ui/Image.h"
#include "engine/ui/LayoutGroup.h"

namespace engine {

CLASS_MEMBERS(Template, void, name, parent)
CLASS_MEMBERS(ScriptConsole, Component)

LayoutFile::LayoutFile(std::unique_ptr<Tree> tree) : tree(std::move(tree)) {}
// Defined here because destroying the unique_ptr needs the complete Tree, which the header only
// declares.
LayoutFile::~LayoutFile() = default;

static std::string BlockPath(std::string_view block) { return "layouts/blocks/" + std::string(block) + ".xml"; }
static const LayoutFile::Blocks noBlocks,
    currentBlocks = [](std::string_view block) { return Assets::Get().Read(BlockPath(block)); },
    shippedBlocks = [](std::string_view block) { return Assets::Get().ReadShipped(BlockPath(block)); };

std::shared_ptr<const LayoutFile> LayoutFile::Parse(std::string_view xml, std::string name, const Blocks& blocks) {
    // Blocks given by the caller are the only source, and the second set is then an empty
    // function. Otherwise the reader gets the current blocks, downloads included, with the shipped
    // ones as the second set.
    LayoutReader reader(std::move(name), blocks ? blocks : currentBlocks, blocks ? noBlocks : shippedBlocks);
    // The private constructor rules out make_shared. A shared_ptr has to own the file, since Make
    // calls shared_from_this for row templates.
    return std::shared_ptr<const LayoutFile>(new LayoutFile(reader.Read(xml)));
}

std::shared_ptr<const LayoutFile> LayoutFile::ParseShipped(std::string_view xml, std::string name) {
    // The shipped blocks fill both places, so a downloaded block cannot get in.
    LayoutReader reader(std::move(name), shippedBlocks, shippedBlocks);
    return std::shared_ptr<const LayoutFile>(new LayoutFile(reader.Read(xml)));
}

std::string LayoutFile::Attribute(std::string_view name) const {
    for (auto& attribute : tree->attributes)
        if (attribute.first == name) return attribute.second;
    // A missing attribute and an empty one look the same to the caller.
    return {};
}
int LayoutFile::ObjectCount() const { return static_cast<int>(tree->nodes.size()); }
const std::vector<std::string>& LayoutFile::Pictures() const { return tree->pictures; }
const std::vector<std::string>& LayoutFile::Warnings() const { return tree->warnings; }

SceneObject& LayoutFile::Make(SceneObject* parent, bool active) const { return Make(0, parent, active); }

bool LayoutFile::HasTemplate(std::string_view name) const {
    for (const Tree::Node& node : tree->nodes)
        if (node.isTemplate && node.name == name) return true;
    return false;
}

// Searches the flat array, so templates nested at any depth are found; of two with the same name
// the first wins.
SceneObject* LayoutFile::MakeTemplate(std::string_view name, SceneObject* parent, bool active) const {
    for (std::size_t i = 0; i < tree->nodes.size(); ++i)
        if (tree->nodes[i].isTemplate && tree->nodes[i].name == name) return &Make(i, parent, active);
    return nullptr;
}

namespace {

// Stores the target, or its component of the wanted type, in a member of the component. A target
// without such a component leaves the member as it was.
void Refer(const core::Member& member, Component& component, std::size_t place, SceneObject& target,
           const core::Type& type) {
    core::Object* object = &target;
    if (&type != &SceneObject::StaticType()) object = target.Get(type);
    if (!object) return;
    const core::Type& declared = member.type();
    void* field = member.address ? member.address(&component) : nullptr;
    if (!field) {  // behind a setter
        // There is no field to write into, so the reference is put into a temporary value first,
        // and the setter runs only if that value accepted the object.
        core::Any value = core::Any::Make(declared);
        if (declared.Refer(value.Data(), object, object->GetType())) member.Set(&component, value.Data());
        return;
    }
    if (declared.kind == core::Kind::Array) {
        const std::size_t count = declared.Count(field);
        // The largest index means append. Any other is a fixed slot, for which the array grows if
        // needed: with one element and place 3 it is resized to 4, and slots 1 and 2 wait for
        // their own references.
        if (place == ~std::size_t{0}) place = count;
        if (place >= count) declared.Resize(field, place + 1);
        declared.element->Refer(declared.At(field, place), object, object->GetType());
    } else {
        declared.Refer(field, object, object->GetType());
    }
}

// What lies below it can still be made out.
void ShowPlaceholder(SceneObject& object) {
    Image& image = object.GetOrAdd<Image>();
    image.SetSprite(Assets::Get().Placeholder());
    image.SetAlpha(0.6f);
}

// A view's code counts on its fields. For one that a faulty layout leaves empty it gets an object that is never shown.
void ReferToStandIn(const core::Member& field, Component& view, std::size_t place, const core::Type& type, int depth) {
    constexpr int kDeepest = 3;  // views within views
    constexpr std::string_view kHolder = "stand-ins";
    SceneObject* holder = view.Owner().Child(kHolder);
    if (!holder) {
        holder = &SceneObject::Create(std::string(kHolder), &view.Owner());
        holder->SetActive(false);
    }
    SceneObject& object = SceneObject::Create(field.name, holder);
    // Fields declared as one of these two general types get a concrete component to point at.
    if (&type == &Graphic::StaticType()) object.Add<Image>();
    if (&type == &LayoutGroup::StaticType()) object.Add<ColumnGroup>();
    if (&type != &SceneObject::StaticType() && !object.Get(type) && type.Create()) {
        Component& made = object.Add(type);
        for (const core::Member* own : type.LayoutFields())
            if (const core::Type* target = SceneTarget(own->type()); target && depth < kDeepest)
                ReferToStandIn(*own, made, 0, *target, depth + 1);
    }
    Refer(field, view, place, object, type);
}

// Begins with the object itself and climbs through its parents, also beyond the root of the copy
// being made, since that root already hangs below the caller's parent.
Component* Around(const SceneObject* object, const core::Type& type) {
    for (; object; object = object->Parent())
        if (Component* const found = object->Get(type)) return found;
    return nullptr;
}

}  // namespace

SceneObject& LayoutFile::Make(std::size_t first, SceneObject* parent, bool active) const {
    const std::vector<Tree::Node>& nodes = tree->nodes;
    // Switched off until all of it is there, because what comes to life looks at its fields.
    SceneObject* root = nullptr;
    // One slot for each node of the range, shifted by `first`: for nodes 5 to 8 there are four,
    // and node 7 uses slot 2. Nodes outside the range and those of skipped templates give null.
    std::vector<SceneObject*> made(nodes[first].end - first, nullptr);
    const auto objectOf = [&](std::size_t node) {
        return node >= first && node < first + made.size() ? made[node - first] : nullptr;
    };

    for (std::size_t i = first; i < nodes[first].end;) {
        const Tree::Node& node = nodes[i];
        // A template inside the range is left out with all that lies below it, by jumping to its
        // end. The first node is exempt, because MakeTemplate starts at a template.
        if (i != first && node.isTemplate) {
            i = node.end;
            continue;
        }
        // Parents have to precede their children in the array, so that the parent's slot is filled
        // by now.
        SceneObject& object = SceneObject::Create(node.name, i == first ? parent : objectOf(node.parent));
        made[i - first] = &object;
        if (i == first) {
            root = &object;
            object.SetActive(false);
        } else if (!node.active) {
            object.SetActive(false);
        }
        RectTransform& place = object.Transform();
        place.SetAnchors(node.anchorMin, node.anchorMax);
        place.SetPivot(node.pivot);
        place.SetSizeDelta(node.sizeDelta);
        place.SetAnchoredPosition(node.position);
        if (node.scale != Vec2{1, 1}) place.SetLocalScale({node.scale.x, node.scale.y, 1});
        if (node.turn != 0) place.SetLocalEuler({0, 0, node.turn});
        const Assets::AskedFrom from(node.place);
        for (const Tree::Part& part : node.parts) {
            Component& component = object.Add(*part.type);
            for (const Tree::Value& value : part.values) value.member->Set(&component, value.value.Data());
            for (const Tree::Picture& picture : part.pictures) {
                // The tree keeps only the name, so a copy made after the assets were reloaded gets
                // the new picture.
                const SpriteRef sprite = Assets::Get().GetSprite(picture.name);
                picture.member->Set(&component, &sprite);
            }
        }
        // Comes after the parts, so it overrides the sprite that an Image of this node was given.
        if (node.placeholder) ShowPlaceholder(object);
        // The Animator has to be among the parts that were just added.
        if (!node.clips.empty())
            for (const auto& clip : node.clips) object.Get<Animator>()->AddClip(clip);
        ++i;
    }

    // Every object of the range exists now, so a reference may point forward as well as back.
    for (std::size_t i = first; i < nodes[first].end; ++i) {
        SceneObject* object = objectOf(i);
        if (!object) continue;
        for (const Tree::Part& part : nodes[i].parts) {
            if (part.references.empty() && part.rows.empty() && part.wires.empty()) continue;
            Component& component = *object->Get(*part.type);
            for (const Tree::Reference& reference : part.references) {
                // Null when the layout named no usable child, or when the child lies outside this
                // range or in a template that was left out.
                if (SceneObject* target = objectOf(reference.node))
                    Refer(*reference.member, component, reference.index, *target, *reference.type);
                else
                    ReferToStandIn(*reference.member, component, reference.index, *reference.type, 0);
            }
            for (const Tree::Rows& rows : part.rows) {
                const core::Type& type = rows.member->type();
                void* field = rows.member->address(&component);
                // A field with several kinds of rows takes them in the order of the tree, which is
                // the index that Template::Of is given later.
                if (type.kind == core::Kind::Array) {
                    const std::size_t place = type.Count(field);
                    type.Resize(field, place + 1);
                    field = type.At(field, place);
                }
                Template& row = *static_cast<Template*>(field);
                // The field shares ownership of the file, so rows can still be made after the
                // assets have let go of it.
                row.file = shared_from_this();
                row.name = nodes[rows.node].name;
                // Copies will go where the template itself stands in the layout.
                row.parent = objectOf(nodes[rows.node].parent);
            }
            for (const Tree::Wire& wire : part.wires) {
                // The view of a row may be the one that its list stands in.
                Component* const view = Around(object, *wire.viewType);
                // A signal with no such view around it is passed over silently; only a refused
                // connection is logged.
                if (view && !object->Connect({component, wire.signal, view, wire.method, wire.argument}))
                    core::Log::Warning("{}: {} cannot call a method", nodes[i].place, wire.signal->name);
            }
        }
    }
    // The root of a file also has to be marked active itself, while a template is shown whatever
    // its own mark says. With `active` false both stay off for the caller to switch on.
    if (active && (first != 0 || nodes[0].active)) root->SetActive(true);
    return *root;
}

}  // namespace engine
