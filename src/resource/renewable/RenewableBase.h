#pragma once

// Base of the components that show what RenewableResource fetches. Each shows what it was asked for last, however late
// something older arrives.

#include <functional>
#include <memory>
#include <string>

#include "core/Delegate.h"
#include "engine/render/Sprite.h"
#include "engine/scene/SceneObject.h"
#include "resource/renewable/RenewableRequest.h"

class RenewableBase : public engine::Component {
    CLASS_TYPE(RenewableBase)

public:
    using Callback = core::Delegate<void()>;
    using Delivery = RenewableDownloadHandler;

    StorageClass store = StorageClass::Write;
    RPKey cache = RPKey::None;
    std::string key;      // what is shown
    std::string current;  // what was asked for last

    // `callBack` runs whenever something of this key was shown.
    void Get(const std::string& key, const std::string& parameter, int order, Callback callBack);
    // A picture that shipped with the app.
    static bool TryLoad(const std::string& path, engine::SpriteRef& source);
    void SetActive(bool active) { Owner().SetActive(active); }

    virtual DownloadFileType fileType() const = 0;
    virtual void Create(const Delivery& handle) = 0;
    virtual void Fail() {}
    virtual void ResetRenewable() { key.clear(); }

protected:
    // From now on it waits for this key, and no longer for another.
    void Want(const std::string& key);
    // Ends when another key is wanted, and with it all callbacks that it owns.
    core::Handled* Wish() const { return wish.get(); }
    // Create, for a view that takes its time: `shown` runs when it is done, and never when it fails.
    virtual void Take(const Delivery& handle, Callback shown);

private:
    std::unique_ptr<core::Handled> wish = std::make_unique<core::Handled>();
};
