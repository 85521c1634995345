#include "services/books/RecommendBookLogic.h"

#include "net/NetProtocolManager.h"

void RecommendBookLogic::Init() {
    NetProtocolManager::Add(ENetProtocolId::GetRecommedBookData, {this, [](NetProtocol&) {}});
}
void RecommendBookLogic::SendGetRecommendBookData() {
    NetProtocolManager::Send(ENetProtocolId::GetRecommedBookData, {}, true);
}

CLASS_MEMBERS(RecommendBookLogic, HotFix::ScriptBase, PROPERTY(instance), Init, SendGetRecommendBookData, Breathe)
