#include "services/items/ItemLogic.h"

#include "net/NetProtocolManager.h"

void ItemLogic::Init() {
    NetProtocolManager::Add(ENetProtocolId::UserItemData, {this, [](NetProtocol&) {}});
}
void ItemLogic::SendGetUserItemsData() { NetProtocolManager::Send(ENetProtocolId::UserItemData, {}, true); }

CLASS_MEMBERS(ItemLogic, HotFix::ScriptBase, PROPERTY(instance), Init, SendGetUserItemsData)
