/*
 * Connects a view with RenewableResource and sees to it that late answers do no harm. Get wraps
 * the caller's callback, and a delivery then runs through Take and Create before key is set and
 * the callback runs. Two guards work together: callbacks are tied to the current wish, and the
 * wrapped one compares current once more.
 */
#include "resource/renewable/RenewableBase.h"

#include "engine/io/Assets.h"
#include "resource/renewable/RenewableResource.h"

void RenewableBase::Want(const std::string& wanted) {
    // A new wish ends the callbacks of the old one. Asking for the same key again keeps them, so a
    // running fetch still answers its first caller.
    if (wanted != current) wish = std::make_unique<core::Handled>();
    current = wanted;
    // Otherwise Get would take the key for shown already and skip the fetch.
    key.clear();
}

void RenewableBase::Get(const std::string& wanted, const std::string& parameter, int order, Callback callBack) {
    if (wanted.empty()) return;
    if (wanted == key) return callBack();
    const engine::Ref<RenewableBase> self = this;
    const Callback shown = [self, wanted, callBack] {
        // An empty current means that Get was called without Want, and then there is nothing to
        // compare with.
        if (!self || (!self->current.empty() && self->current != wanted)) return;
        self->key = wanted;
        callBack();
    };
    // Views that share a fetch may each want another asset of it.
    const auto deliver = [self, parameter, shown](Delivery handle) {
        // The handle is a copy, so each view can put in its own name; the one that came along is
        // that of whoever started the fetch.
        handle.parameter = parameter;
        if (self) self->Take(handle, shown);
    };
    const auto fail = [self] {
        if (self) self->Fail();
    };
    RenewableResource::Get({.key = wanted,
                            .parameter = parameter,
                            .order = order,
                            .store = store,
                            .type = fileType(),
                            .isBundle = !parameter.empty(),
                            .view = Owner()},
                           {Wish(), deliver}, {Wish(), fail});
}

void RenewableBase::Take(const Delivery& handle, Callback shown) {
    Create(handle);
    shown();
}

bool RenewableBase::TryLoad(const std::string& path, engine::SpriteRef& source) {
    engine::Assets& assets = engine::Assets::Get();
    // Without such a picture source becomes null; it does not keep its old value.
    source = assets.HasSprite(path) ? assets.GetSprite(path) : nullptr;
    return source != nullptr;
}

CLASS_MEMBERS(RenewableBase, engine::Component, store, cache, key, current, Get, TryLoad, SetActive, PROPERTY(fileType),
              Create, Fail, ResetRenewable)
