#pragma once

// A server's profile and its clock, for scripts that talk to a service of their own. The app's servers are in Config.

#include <cstdint>
#include <string>

#include "core/Clock.h"
#include "core/Type.h"

class ServiceInfo : public core::Object {
    CLASS_TYPE(ServiceInfo)

public:
    // --- The profile
    static inline std::string ip, resourcePath, link, token, displayName;
    static inline int port = 0, aid = 0, screenWidth = 1000, screenHeight = 600;
    static inline bool debug = false;
    static void SetDefault();                     // a server on this machine
    static void SetAID(const std::string& text);  // 0 when it is no number
    static std::string Language();                // the one that was set, else the area's
    static void SetLanguage(const std::string& code) { language = code; }
    static bool IsFocus() { return focus; }
    static void OnFocusChange(bool value);

    // --- The server's clock, in milliseconds since the year 1
    static inline std::int64_t timeOffset = 0, netDelay = 0;
    static inline int timeZoneOffset = 0;  // seconds
    static std::int64_t ClientTime2ServerTimeMs(std::int64_t time);
    static std::int64_t ServerTime2ClientTimeMs(std::int64_t time);
    static std::int64_t GetServerTimeMs();
    static std::int64_t CurrentServerTimeSec() { return GetServerTimeMs() / 1000; }
    static core::Time CurrentServerDateTime();
    static std::string CurrentServerDataTimeStr();

    static void OnGetServerTime() {}
    static void ParseStartupParams() {}
    static void SetTestParams() {}

private:
    static inline std::string language;
    static inline bool focus = true;
};
