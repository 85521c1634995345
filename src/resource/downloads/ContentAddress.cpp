/*
 * Builds addresses whose query names the wanted version, escaped so that its characters cannot be
 * read as part of the query.
 */
#include "resource/downloads/ContentAddress.h"

#include "app/time/TimerManager.h"
#include "net/transport/HttpClient.h"

namespace Resource {

std::string VersionedAddress(const std::string& address, const std::string& version) {
    return version.empty() ? address : address + "?r=" + HttpClient::Escape(version);
}

// The time serves as the version, so it differs from one clock value to the next.
std::string NewestAddress(const std::string& address) {
    return VersionedAddress(address, std::to_string(Timer::RealNowTime()));
}

}  // namespace Resource
