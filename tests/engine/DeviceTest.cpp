/*
 * Hands Device::OpenUrl several strings and notes which reach the hook. One does: its scheme is in
 * capitals, so case does not matter.
 */
#include <gmock/gmock.h>

#include "engine/platform/Window.h"

namespace engine {

TEST(Device, OpensOnlyAddressesOfTheWeb) {
    std::vector<std::string> opened;
    Device::openUrlHook = [&](const std::string& url) { opened.push_back(url); };
    for (const char* url :
         {"file:///etc/passwd", "javascript:1", "--help", " http://a", "http://a\nb", "", "HTTPS://a/?b"})
        Device::OpenUrl(url);
    // The hook refers to the local list and must not outlive it.
    Device::openUrlHook = nullptr;
    EXPECT_THAT(opened, testing::ElementsAre("HTTPS://a/?b"));
}

}  // namespace engine
