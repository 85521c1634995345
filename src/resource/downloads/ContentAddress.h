#pragma once

// Files on the content server change in their places, and a cache on the way gives out what it has for some minutes.
// So whoever fetches one says behind its address which version is wanted, and caches keep each by itself.

#include <string>

namespace Resource {

// "http://host/text/const?r=4f2a"; the address as it is when the version is not known.
std::string VersionedAddress(const std::string& address, const std::string& version);
// Of a list, which tells the versions of others: as it is now.
std::string NewestAddress(const std::string& address);

}  // namespace Resource
