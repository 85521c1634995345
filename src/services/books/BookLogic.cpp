#include "services/books/BookLogic.h"

#include "net/NetProtocolManager.h"

namespace {
using enum ENetProtocolId;
constexpr ENetProtocolId kLibrary[] = {BookCategories, BookToday, BookAll, BookShelf};
}  // namespace

void BookLogic::Init() {
    for (const ENetProtocolId id : kLibrary) NetProtocolManager::Add(id, {this, [](NetProtocol&) {}});
}

void BookLogic::Enter(bool) {
    for (const ENetProtocolId id : kLibrary) NetProtocolManager::Send(id, {}, true);
}

CLASS_MEMBERS(BookLogic, HotFix::ScriptBase, PROPERTY(Instance), Init, requesting, Enter, NetworkConnectionFailure)
