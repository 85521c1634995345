#pragma once

// What the system says of the network.

#include "core/Type.h"

class ManifestSdk : public core::Object {
    CLASS_TYPE(ManifestSdk)

public:
    static inline ManifestSdk* instance = nullptr;

    void Init();
    bool CheckNetSystemUsable() const;
    void CheckNetworkPermission() const;

private:
    bool isReady = false;
};
