/*
 * Collects figures about the device and the running app and, while isShow is set, writes them into
 * the labels of an overlay every frame. A click only flips isShow; the next OnLateFrame makes or
 * destroys the overlay to match.
 */
#include "preview/dev/DeviceInfo.h"

#include <fmt/core.h>

#include "app/SystemLogic.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "preview/dev/DevLayout.h"

std::vector<std::string> DeviceInfo::Lines() {
    SystemLogic& system = *SystemLogic::instance;
    const std::string memory = "SystemMemorySize:" + system.SystemMemorySize();
    return {
        fmt::format("Fps:{:.1f}", system.fps()),
        fmt::format("Ping:{:.0f}ms", system.pingValue()),
        "currentDeviceModel:" + system.currentDeviceModel(),
        fmt::format("gcMemory:{:.1f}", system.gcMemory()),
        memory,
        "deviceId:" + system.deviceMark(),  // the id itself logs the reader in
        memory,
        "appVersion:" + system.appVersion(),
    };
}

void DeviceInfo::OnStart() {
    if (auto* const button = Get<engine::Button>()) button->onClick.Add(this, &DeviceInfo::OnClickShowMore);
}

void DeviceInfo::OnLateFrame(float) {
    if (!isShow) return OnDisable();
    if (!overlay) overlay = MakeDevLayout("DeviceOverlay");
    // isShow is true here, so this flips it back off: a missing layout is not asked for again
    // until the next click.
    if (!overlay) return OnClickShowMore();
    const std::vector<engine::Label*> labels = overlay->GetAll<engine::Label>();
    const std::vector<std::string> lines = Lines();
    // Lines and labels are paired by their order. With six labels the last two of the eight lines
    // are left out; surplus labels keep their text.
    for (std::size_t i = 0; i < std::min(labels.size(), lines.size()); ++i) labels[i]->SetText(lines[i]);
}

void DeviceInfo::OnDisable() {
    if (overlay) overlay->Destroy();
}

CLASS_MEMBERS(DeviceInfo, engine::Component, isShow, OnClickShowMore)
