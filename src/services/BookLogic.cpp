/*
 * Sends four requests for books one after another when Enter is called, whatever its flag says,
 * and registers the class's members.
 */
#include "services/BookLogic.h"

#include "net/NetProtocolManager.h"

void BookLogic::Enter(bool) {
    using enum ENetProtocolId;
    for (const ENetProtocolId id : {BookCategories, BookToday, BookAll, BookShelf})
        NetProtocolManager::Send(id, {}, true);
}

CLASS_MEMBERS(BookLogic, HotFix::ScriptBase, PROPERTY(Instance), Init, requesting, Enter, NetworkConnectionFailure)
