#include "net/NetProtocolManager.h"

CLASS_MEMBERS(NetProtocol, core::Object, mId, userId, code, msg)
CLASS_MEMBERS(NetProtocolManager, HotFix::ScriptBase, PROPERTY(instance), Breathe)
