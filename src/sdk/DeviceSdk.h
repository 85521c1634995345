#pragma once

// What only the device itself knows, the system's share sheet and the app's page in the store.

#include <string>

#include "hotfix/ScriptBase.h"

class DeviceSdk : public HotFix::ScriptBase {
    CLASS_TYPE(DeviceSdk)

public:
    static inline DeviceSdk* instance = nullptr;

    void Init();

    // A unique id of this device, never empty. It logs the reader in: see SystemLogic::deviceId.
    std::string GetDeviceIdNew();
    std::string GetDeviceId();
    std::string GetDeviceModel() const;
    std::string Get_OnlyID_By_KeyChain() { return GetDeviceIdNew(); }

    // Whether signing in with an Apple account is offered.
    bool GetIsAllowLogin() const { return false; }

    // The app's page in the store, or this address; without a store app in the browser. False when neither could be
    // opened. isEvaluate: where a review is written, on iOS.
    bool OpenAppStrore(std::string downLoadUrl, bool isEvaluate);
    bool GetGooglePlayStore(const std::string& downUrl);  // false when there is no store app
    void ShareText(const std::string& text) const;
    void TestCrash() const {}

private:
    bool isReady = false;
};
