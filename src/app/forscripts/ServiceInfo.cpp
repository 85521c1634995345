#include "app/forscripts/ServiceInfo.h"

#include <algorithm>
#include <charconv>

#include "app/time/TimeUtils.h"
#include "core/Log.h"

void ServiceInfo::SetDefault() {
    ip = "127.0.0.1";
    port = 8086;
    debug = true;
    resourcePath = "http://127.0.0.1:8090/";
}

void ServiceInfo::SetAID(const std::string& text) {
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), aid);
    if (error != std::errc() || end != text.data() + text.size()) aid = 0;
}

std::string ServiceInfo::Language() { return !language.empty() ? language : aid == 0 ? "cn" : "en"; }

void ServiceInfo::OnFocusChange(bool value) {
    focus = value;
    core::Log::Info("OnFocusChange, value:{}", value ? "True" : "False");
}

// Without a sign, so that no numbers that a script gives are too large.
std::int64_t ServiceInfo::ClientTime2ServerTimeMs(std::int64_t time) {
    return time + static_cast<std::uint64_t>(timeOffset);
}
std::int64_t ServiceInfo::ServerTime2ClientTimeMs(std::int64_t time) {
    return time - static_cast<std::uint64_t>(timeOffset);
}

std::int64_t ServiceInfo::GetServerTimeMs() { return ClientTime2ServerTimeMs(Common::TimeUtils::GetClientTimeMs()); }

// The device counts from the year 1, and servers from 1970. Which of them the time is, it tells by itself: as the other
// one it would be thousands of years away.
core::Time ServiceInfo::CurrentServerDateTime() {
    constexpr std::int64_t kYear9999 = 253'370'764'800, kYear1To1970 = 62'135'596'800;
    const std::int64_t now = CurrentServerTimeSec();
    const std::int64_t since1970 = now < kYear1To1970 ? now : now - kYear1To1970;
    return core::Time(std::chrono::seconds(std::clamp<std::int64_t>(since1970 + timeZoneOffset, 0, kYear9999)));
}

std::string ServiceInfo::CurrentServerDataTimeStr() {
    return Common::TimeUtils::DateTime2DateTimeStr(CurrentServerDateTime());
}

CLASS_MEMBERS(ServiceInfo, core::Object, ip, resourcePath, link, token, displayName, port, aid, screenWidth,
              screenHeight, debug, SetDefault, SetAID, ACCESSOR(language, Language, SetLanguage),
              ACCESSOR(isFocus, IsFocus, OnFocusChange), OnFocusChange, timeOffset, netDelay, timeZoneOffset,
              ClientTime2ServerTimeMs, ServerTime2ClientTimeMs, GetServerTimeMs, PROPERTY(CurrentServerTimeSec),
              PROPERTY(CurrentServerDateTime), PROPERTY(CurrentServerDataTimeStr), OnGetServerTime, ParseStartupParams,
              SetTestParams)
