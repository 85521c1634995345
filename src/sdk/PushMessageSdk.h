#pragma once

// Push messages: keeps the device's registration token, and logs what arrives.

#include <string>

#include "core/Json.h"
#include "hotfix/ScriptBase.h"

class PushMessageSdk : public HotFix::ScriptBase {
    CLASS_TYPE(PushMessageSdk)

public:
    static inline PushMessageSdk* instance = nullptr;
    static constexpr const char* tokenKey = "pushToken";  // of the settings

    static constexpr int kUnavailable = 7;
    int dependencyStatus = kUnavailable;  // 0: available
    bool isInit = false;
    std::string topic = "TestTopic", msgToken, senderId;

    void Init();
    void CheckDependencies();
    void InitializeService();
    void OnTokenReceived(const core::Json& token);
    void OnMessageReceived(const core::Json& message);
    void ToggleTokenOnInit();
    void PushNoticeToServer();          // only logs the message that it would send
    static std::string GetTimeStamp();  // seconds since 1970
    // Logs how it ended; true when it was done.
    static bool LogTaskCompletion(const core::Json& answer, const std::string& operation);

private:
    void OnDependencies(const core::Json& answer);
};
