/*
 * Sends text to the share sheet through DeviceSdk, whose instance must exist first. NativeShare
 * itself returns no outcome: that comes in separately through the success or cancel method, which
 * logs it and passes the text on to the matching delegate.
 */
#include "sdk/ShareSdk.h"

#include "core/Log.h"
#include "hotfix/ForScripts.h"
#include "sdk/DeviceSdk.h"

void ShareSdk::NativeShare(const std::string& text) {
    core::Log::Info("NativeShare");
    DeviceSdk::instance->ShareText(text);
}
void ShareSdk::OnNativeShareSuccess(const std::string& result) {
    core::Log::Info("success: {}", result);
    onShareSuccess(result);
}
void ShareSdk::OnNativeShareCancel(const std::string& result) {
    core::Log::Info("cancel: {}", result);
    onShareCancel(result);
}

// The platform shares the text alone.
static void ShareWithPicture(ShareSdk& sdk, const std::string& text, const core::Any&) { sdk.NativeShare(text); }

CLASS_MEMBERS(ShareSdk, engine::Component, onShareSuccess, onShareCancel, NativeShare, OnNativeShareSuccess,
              OnNativeShareCancel, PROPERTY(Instance), EXTENSION(NativeShare, &ShareWithPicture))
