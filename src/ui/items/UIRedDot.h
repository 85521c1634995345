#pragma once

// A badge that is shown while one of its keys is on.
//
//     <Use template="red-dot" keys="Mail | UserBag" right="-4" top="-2"/>

#include "app/EventManager.h"
#include "engine/scene/SceneObject.h"
#include "ui/items/RedKey.h"

class UIRedDot : public engine::Component {
    CLASS_TYPE(UIRedDot)

public:
    engine::Ref<engine::SceneObject> target;
    RedKey key = RedKey::None;
    std::vector<RedKey> list;
    bool active = false;

    void RefreshRedDot();
    void UpdeteRedDotKey(const std::vector<RedKey>& keys);
    void SetActive(bool on);

protected:
    void OnCreate() override;
    void OnStart() override { RefreshRedDot(); }

private:
    void OnChange(int, const EventArgs&) { RefreshRedDot(); }
};
