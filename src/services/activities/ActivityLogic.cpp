#include "services/activities/ActivityLogic.h"

#include "net/NetProtocolManager.h"

void ActivityLogic::Init() {
    NetProtocolManager::Add(ENetProtocolId::ActivitySignIn, {this, [](NetProtocol&) {}});
}
void ActivityLogic::RequestActivitySignIn() { NetProtocolManager::Send(ENetProtocolId::ActivitySignIn, {}, true); }

CLASS_MEMBERS(ActivityLogic, HotFix::ScriptBase, PROPERTY(Instance), Init, mode, First, RequestActivitySignIn)
