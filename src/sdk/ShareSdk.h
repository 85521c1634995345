#pragma once

// The system's share sheet. Its outcome comes to the object "Sdk", on which this component stands.

#include <string>

#include "app/helpers/Singleton.h"
#include "core/Delegate.h"

class ShareSdk : public SceneSingleton<ShareSdk> {
    CLASS_TYPE(ShareSdk)

public:
    core::Delegate<void(const std::string&result)> onShareSuccess, onShareCancel;

    void NativeShare(const std::string& text);
    void OnNativeShareSuccess(const std::string& result);
    void OnNativeShareCancel(const std::string& result);
};
