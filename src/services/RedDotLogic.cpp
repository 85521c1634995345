#include "services/RedDotLogic.h"

#include "net/NetProtocolManager.h"

void RedDotLogic::Init() {
    NetProtocolManager::Add(ENetProtocolId::Reddot, {this, [](NetProtocol&) {}});
}
void RedDotLogic::RequestReddot() { NetProtocolManager::Send(ENetProtocolId::Reddot, {}, true); }

CLASS_MEMBERS(RedDotLogic, HotFix::ScriptBase, PROPERTY(Instance), Init, RequestReddot)
