#include "services/SingleRequest.h"

#include "net/NetManager.h"
#include "net/NetProtocolManager.h"

SingleRequest::SingleRequest() {
    EventManager::AddStaticHandler({this, &SingleRequest::OnConnection}, {EEvent::Net_Connect_Ret});
}

bool SingleRequest::Send(ENetProtocolId id, const core::Json& body) {
    if (Waiting()) return false;
    const bool open = NetManager::NetIsOpen();
    SetWaiting(open);
    NetProtocolManager::Send(id, body, true);
    return open;
}

bool SingleRequest::Waiting() const { return since && engine::Engine::Get().time.app - *since < kPatience; }

void SingleRequest::SetWaiting(bool waiting) {
    since = waiting ? std::optional(engine::Engine::Get().time.app) : std::nullopt;
}
