#include "net/NetManager.h"

CLASS_MEMBERS(NetManager, HotFix::ScriptBase, PROPERTY(instance), isForeceRetry, retryWithoutTip, Init, NetIsOpen,
              TryConnect, SendStaticLoadMain)
