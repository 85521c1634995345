/*
 * Forwards the start to PushMessageSdk, whose instance must exist by then, and reads the token
 * which that class saved in the settings.
 */
#include "sdk/PushNoticeSdk.h"

#include "engine/Engine.h"
#include "sdk/PushMessageSdk.h"

void PushNoticeSdk::Init() {
    if (!ScriptCall("Init")) PushMessageSdk::instance->Init();
}

std::string PushNoticeSdk::GetPushNoticeToken() const {
    return engine::Engine::Get().settings.GetText(PushMessageSdk::tokenKey);
}

CLASS_MEMBERS(PushNoticeSdk, HotFix::ScriptBase, PROPERTY(instance), Init, GetPushNoticeToken)
