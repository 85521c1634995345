#pragma once

// The one door to what stands outside the app: the device's own services, sign-in with social accounts, push messages,
// crash reports and analytics. The classes beside this one give it plain methods; nobody else calls it.
//
//     bridge.Call("device.shareText", core::Json::Object({{"text", text}}));
//     bridge.Ask("google.signIn", {}, {this, &UserSdk::OnAuthenticationFinished});
//
// A call is named by its service and what it does, and takes one JSON object. What failed answers {"error": reason},
// what the reader broke off {"cancelled": true}.

#include <memory>
#include <string_view>

#include "core/Delegate.h"
#include "core/Json.h"

class PlatformBridge {
public:
    using Answer = core::Delegate<void(const core::Json& answer)>;

    virtual ~PlatformBridge() = default;
    static PlatformBridge& Get();  // AnySdkManager owns it
    static std::unique_ptr<PlatformBridge> Make();

    // Answers at once; null when there is nothing to say.
    virtual core::Json Call(std::string_view call, const core::Json& with = {}) = 0;
    // Answers later, on the main thread.
    virtual void Ask(std::string_view call, const core::Json& with, Answer answer) = 0;

    // What comes unasked, on the main thread: {"token"}, and a message with "from", "link", "data" and "notification".
    core::Signal<const core::Json&> onPushToken{"PlatformBridge.onPushToken"};
    core::Signal<const core::Json&> onPushMessage{"PlatformBridge.onPushMessage"};
};
