#pragma once

// Rewarded videos. This app has no service for them, so none is ever ready and no action runs. One that comes later
// runs `overAction` once, on the main thread, and only when the video was watched to its end.

#include <string>

#include "core/Delegate.h"
#include "hotfix/ScriptBase.h"

ENUM_TYPE(AdPositon, Activity = 0, Option = 1)

class Adsdk : public HotFix::ScriptBase {
    CLASS_TYPE(Adsdk)

public:
    static inline Adsdk* instance = nullptr;

    bool autoPlay = false, activityIsLoading = false, optionIsLoading = false;
    core::Delegate<void()> loadOverAction;
    AdPositon currentPos = AdPositon::Activity;

    void Init() { ScriptCall("Init"); }
    bool activityIsOpen() const { return false; }
    bool optionIsOpen() const { return false; }
    bool IsADOpen(AdPositon position) const;
    bool IsReady(AdPositon position) const { return false; }
    void LoadVideo(AdPositon position, bool isAuto) {}
    void ShowVideo(core::Delegate<void()> overAction, AdPositon position) {}
    void Cleanad(AdPositon position) {}

    // --- Answers of the service
    void VideoLoadOver(AdPositon position, bool success, const std::string& code, const std::string& message) {}
    void PlayOver() {}
    void VideoClose() {}
};
