/*
 * Duplicates a subtree in passes that must keep their order. First each object and component gets
 * its counterpart, and both are entered in one map; only then are members copied, because a value
 * may refer to something that stands later in the tree. References in the values are looked up in
 * that map, so they lead into the copy, while those that lead out of the subtree stay. Wires are
 * connected last, and the top stays switched off until then.
 */
#include <typeinfo>
#include <unordered_map>

#include "core/Any.h"
#include "core/Log.h"
#include "engine/scene/SceneObject.h"

namespace engine {

namespace {

// Objects and components of a subtree, and their copies.
class Copies {
public:
    void Add(const core::Object& original, core::Object& copy) { known[&original] = &copy; }
    // What lies outside the subtree stands for itself.
    template <class T>
    T* Of(T* original) const {
        // Null is never entered, so a null reference comes back as null.
        const auto found = known.find(original);
        // The cast holds because Copy pairs an original only with an object of the same class.
        return found == known.end() ? original : static_cast<T*>(found->second);
    }

    // Every reference in a value, also in its lists and records.
    void Redirect(const core::Type& type, void* value) const {
        if (type.kind == core::Kind::Reference && type.element->kind == core::Kind::Class) {
            auto* const target = static_cast<core::Object*>(type.Target(value));
            // Written only when the target has a copy, so references that lead outside are left
            // untouched.
            if (core::Object* const copy = Of(target); copy != target) type.Refer(value, copy, copy->GetType());
        } else if (type.kind == core::Kind::Array && type.ops.at) {
            for (std::size_t i = 0; i < type.Count(value); ++i) Redirect(*type.element, type.At(value, i));
        } else if (type.kind == core::Kind::Struct) {
            for (const core::Member* member : Variables(type)) {
                if (member->address) Redirect(member->type(), member->address(value));
            }
        }
    }

    // Those that a copy takes over: layout fields, then the members of the bases, then its own.
    static std::vector<const core::Member*> Variables(const core::Type& type) {
        std::vector<const core::Member*> all;
        for (const core::Type* each = &type; each; each = each->base) {
            auto place = all.begin();
            // Each base goes in front of what is there, in its own order: with c, d in the class
            // and a, b in its base, the list becomes a, b, c, d.
            for (const core::Member& member : each->members) place = all.insert(place, &member) + 1;
        }
        all.insert(all.begin(), type.LayoutFields().begin(), type.LayoutFields().end());
        // Drops what cannot be carried over by value: statics, members that cannot be both read
        // and written, delegates, and types that offer no way to copy them.
        std::erase_if(all, [](const core::Member* member) {
            if (member->isStatic || !member->CanRead() || !member->CanWrite()) return true;
            const core::Type& held = member->type();
            return held.kind == core::Kind::Delegate || !(held.ops.bytes || held.ops.copy);
        });
        return all;
    }

private:
    std::unordered_map<const core::Object*, core::Object*> known;
};

void CopyMembers(Component& from, Component& to, const Copies& copies) {
    core::Object *const source = &from, *const target = &to;
    for (const core::Member* member : Copies::Variables(from.GetType())) {
        const core::Type& type = member->type();
        core::Any scratch;
        // A value of its own, so that redirecting its references does not change the original's
        // member.
        core::Any value = core::Any::Copy(type, member->Read(source, scratch));
        copies.Redirect(type, value.Data());
        // An equal value is not set again, which spares the copy whatever its setter would set
        // off.
        if (!type.Equals(value.Data(), member->Read(target, scratch))) member->Set(target, value.Data());
    }
}

void CopyPlace(const RectTransform& from, RectTransform& to) {
    to.SetAnchors(from.AnchorMin(), from.AnchorMax());
    to.SetPivot(from.Pivot());
    to.SetSizeDelta(from.SizeDelta());
    // Only z is taken from the local position; x and y go in as 0, and the anchored position is
    // set after it.
    to.SetLocalPosition({0, 0, from.LocalPosition().z});
    to.SetAnchoredPosition(from.AnchoredPosition());
    to.SetLocalEuler(from.LocalEuler());
    to.SetLocalScale(from.LocalScale());
}

}  // namespace

SceneObject& SceneObject::Copy(SceneObject* newParent, bool switchedOn) const {
    // Listed before anything is made, because the copy may come to stand inside its original.
    const std::vector<RectTransform*> places = GetAll<RectTransform>(true);

    // Parents come before their children in the list, so the copy of a parent is already known
    // when a child is made under it.
    Copies copies;
    std::vector<std::pair<Component*, Component*>> parts;
    SceneObject& top = Create(name, newParent);
    top.SetActive(false);  // until all of it is there
    for (const RectTransform* place : places) {
        const SceneObject& original = place->Owner();
        SceneObject& copy = &original == this ? top : Create(original.name, copies.Of(original.parent));
        if (!original.activeSelf) copy.SetActive(false);
        CopyPlace(*place, copy.Transform());
        copies.Add(original, copy);
        copies.Add(*place, copy.Transform());
        for (const auto& part : original.components) {
            // Create has already given the copy its transform, and CopyPlace has filled it.
            if (part.get() == place) continue;
            const Component& from = *part;
            std::unique_ptr<core::Object> made = from.GetType().Create();
            const core::Object* const plain = made.get();
            // Null or an object of another class means that the type cannot reproduce this
            // component; a mere base object in its place would be wrong.
            if (!plain || typeid(*plain) != typeid(from)) {
                core::Log::Warning("The copy of {} lacks a component whose class is not registered", original.Path());
                continue;
            }
            auto* const to = static_cast<Component*>(made.release());
            copy.Attach(std::unique_ptr<Component>(to));
            copies.Add(from, *to);
            parts.emplace_back(part.get(), to);
        }
    }

    // All parts exist by now. Each one hears of its original before any member is copied, so the
    // copied members are set on top of what OnCopied did.
    for (const auto& [from, to] : parts) to->OnCopied(*from);
    for (const auto& [from, to] : parts) CopyMembers(*from, *to, copies);
    for (const RectTransform* place : places) {
        SceneObject& original = place->Owner();
        // Taken by value, since both ends are exchanged. A view outside the subtree stays the
        // receiver, so it then hears the original and the copy.
        for (Wire wire : original.wires) {
            wire.sender = copies.Of(wire.sender.Get());
            wire.view = copies.Of(wire.view.Get());
            copies.Of(&original)->Connect(std::move(wire));
        }
    }
    top.SetActive(switchedOn);
    return top;
}

}  // namespace engine
