#include "services/mail/MailLogic.h"

#include "net/NetProtocolManager.h"

void MailLogic::Register() {
    NetProtocolManager::Add(ENetProtocolId::MailList, {this, [](NetProtocol&) {}});
}
void MailLogic::Reload() { NetProtocolManager::Send(ENetProtocolId::MailList, {}, true); }

CLASS_MEMBERS(MailLogic, HotFix::ScriptBase, PROPERTY(Instance), Reload, Register)
