#pragma once

// The badges that tell of something new: services switch them, UIRedDot shows them.

#include <map>
#include <string>
#include <vector>

#include "hotfix/ScriptBase.h"
#include "ui/items/RedKey.h"

class NetProtocol;

struct Reddot {
    STRUCT_TYPE(Reddot)
    bool active = false;
};

class RedDotLogic : public HotFix::ScriptBase {
    CLASS_TYPE(RedDotLogic)

public:
    static inline RedDotLogic* Instance = nullptr;
    std::map<RedKey, Reddot> reddots;

    void Init() { Register(); }
    void Register();

    bool Get(const std::vector<RedKey>& keys) const;  // any of them is on
    void SetActive(RedKey key, bool value);           // tells the badges, also when nothing changes
    void Today(RedKey key);                           // switches it on, once a day

    void RequestReddot();
    void RequestReddotInteract();
    void OnReceive_Reddot(NetProtocol& protocol);
    void OnReceive_ReddotInteract(NetProtocol& protocol);
    void DisplayOfNotification(const std::string& message);
};
