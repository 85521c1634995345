#pragma once

// Pictures and sounds that were fetched and decoded, shared by all who show them. Whoever shows one keeps it alive,
// also after it has left the pool.

#include <map>
#include <string>
#include <vector>

#include "app/helpers/Singleton.h"
#include "resource/renewable/RenewableRequest.h"

struct RPValue {
    STRUCT_TYPE(RPValue)

    std::string name;
    std::string secret;  // of its delivery; empty when it came from a file or shipped with the app
    bool recent = false;
    core::Any source;
};

// One part of the pool.
class RPCache {
    STRUCT_TYPE(RPCache)

public:
    // However many pictures a part may hold: beyond these bytes, those go that nobody shows and that were not asked for
    // the longest.
    static constexpr std::size_t kSpareBytes = 16 << 20;
    int capacity = -1;  // it holds one more than this; 0 or less: any number

    void Push(const std::string& key, const std::string& secret, bool recent, const core::Any& value);
    core::Any Pop(const std::string& key);  // it stays in the pool
    // With an empty `secret`, of any delivery.
    bool Exist(const std::string& key, const std::string& secret) const;
    bool Recent(const std::string& key) const;
    void Release(const std::vector<std::string>& ignore);

private:
    const RPValue* Find(const std::string& key) const;
    void DropSpare();

    std::vector<RPValue> m_cache;  // what was asked for last is the last
};

class RenewablePool : public Singleton<RenewablePool> {
    CLASS_TYPE(RenewablePool)

public:
    static void Push(RPKey cache, const std::string& key, const std::string& secret, bool recent,
                     const core::Any& value);
    static core::Any Pop(RPKey cache, const std::string& key) { return Part(cache).Pop(key); }
    template <class T>
    static T Pop(RPKey cache, const std::string& key) {
        return Pop(cache, key).Get<T>();
    }
    static bool Exist(RPKey cache, const std::string& key, const std::string& secret = {});
    static bool Recent(RPKey cache, const std::string& key) { return Part(cache).Recent(key); }
    static int Capacity(RPKey cache);

    static void Release() { Instance()->m_cache.clear(); }
    // All of one part but the keys to ignore; and, unless `single`, all other parts.
    static void Release(RPKey cache, const std::vector<std::string>& ignore, bool single);

private:
    static RPCache& Part(RPKey cache);
    std::map<RPKey, RPCache> m_cache;
};
