/*
 * Keeps decoded pictures and sounds in parts, each a list ordered by when an entry was last asked
 * for. Push puts an entry at the end, Pop moves one there, and so what is dropped first stands at
 * the front. Two limits apply as something is pushed: the number of entries and the bytes of
 * pictures that nobody else holds. RenewablePool finds the part for a key of RPKey, makes it when
 * needed and passes the call on.
 */
#include "resource/renewable/RenewablePool.h"

#include <algorithm>

#include "core/Log.h"
#include "engine/render/Sprite.h"

namespace {

// Of a picture that only the pool holds; else 0.
std::size_t SpareBytesOf(const RPValue& value) {
    const engine::SpriteRef* const sprite = value.source.As<engine::SpriteRef>();
    // A count of one means the pool's own reference. A picture on show has more, and dropping it
    // here would free no memory.
    if (!sprite || sprite->use_count() != 1 || !(*sprite)->texture) return 0;
    const engine::Texture& texture = *(*sprite)->texture;
    // Widened before multiplying. A picture of 1024 by 1024 with 4 bytes a pixel makes 4 MiB.
    return static_cast<std::size_t>(texture.width) * texture.height * texture.BytesPerPixel();
}

}  // namespace

// The pointer holds until the list next changes, as entries move on Push, Pop and Release.
const RPValue* RPCache::Find(const std::string& key) const {
    const auto found = std::ranges::find(m_cache, key, &RPValue::name);
    return found == m_cache.end() ? nullptr : &*found;
}

void RPCache::Push(const std::string& key, const std::string& secret, bool recent, const core::Any& value) {
    if (key.empty()) return;
    // Copied before anything is erased, since the arguments may refer to an entry of this very
    // list.
    RPValue entry{key, secret, recent, value};
    // A replacement does not make the list longer, so the count is checked for new names alone.
    // With capacity 3, a list of 3 grows to 4; at 4 the front goes first and it stays at 4.
    if (std::erase_if(m_cache, [&](const RPValue& each) { return each.name == entry.name; }) > 0)
        core::Log::Info("Replace Source : [{}]", entry.name);
    else if (capacity > 0 && std::ssize(m_cache) > capacity)
        m_cache.erase(m_cache.begin());
    // Before the new entry goes in, so that it cannot be dropped at once, however large it is.
    DropSpare();
    m_cache.push_back(std::move(entry));
}

void RPCache::DropSpare() {
    std::size_t spare = 0;
    for (const RPValue& each : m_cache) spare += SpareBytesOf(each);
    // From the front, so the longest unasked goes first, and no further than needed: with five
    // spare pictures of 4 MiB, 20 MiB exceed the 16, one goes and the loop ends.
    for (auto each = m_cache.begin(); spare > kSpareBytes && each != m_cache.end();) {
        const std::size_t bytes = SpareBytesOf(*each);
        spare -= bytes;
        each = bytes > 0 ? m_cache.erase(each) : each + 1;
    }
}

core::Any RPCache::Pop(const std::string& key) {
    const auto found = std::ranges::find(m_cache, key, &RPValue::name);
    if (found == m_cache.end()) return {};
    // Moves the entry to the end and keeps the order of the rest: a, b, c becomes b, c, a when a
    // is asked for.
    std::rotate(found, found + 1, m_cache.end());
    return m_cache.back().source;
}

bool RPCache::Exist(const std::string& key, const std::string& secret) const {
    const RPValue* const value = Find(key);
    return value && (secret.empty() || value->secret == secret);
}

bool RPCache::Recent(const std::string& key) const {
    const RPValue* const value = Find(key);
    return value && value->recent;
}

void RPCache::Release(const std::vector<std::string>& ignore) {
    // The names in ignore are those that stay.
    std::erase_if(m_cache, [&](const RPValue& each) { return std::ranges::count(ignore, each.name) == 0; });
}

RPCache& RenewablePool::Part(RPKey cache) {
    const auto [part, made] = Instance()->m_cache.try_emplace(cache);
    // The limit is set when a part is made; a part that Release removed gets it again on its next
    // use.
    if (made) part->second.capacity = Capacity(cache);
    return part->second;
}

void RenewablePool::Push(RPKey cache, const std::string& key, const std::string& secret, bool recent,
                         const core::Any& value) {
    Part(cache).Push(key, secret, recent, value);
}

bool RenewablePool::Exist(RPKey cache, const std::string& key, const std::string& secret) {
    return Part(cache).Exist(key, secret);
}

int RenewablePool::Capacity(RPKey cache) {
    // With 3 these parts hold up to four entries; -1 turns the count off and leaves the limit on
    // spare bytes.
    return cache == RPKey::ImageCover || cache == RPKey::ImageComment || cache == RPKey::AudioCover ? 3 : -1;
}

void RenewablePool::Release(RPKey cache, const std::vector<std::string>& ignore, bool single) {
    Part(cache).Release(ignore);
    // The other parts go as a whole, without regard to ignore.
    if (!single) std::erase_if(Instance()->m_cache, [&](const auto& part) { return part.first != cache; });
}

using PopAny = core::Any (*)(RPKey, const std::string&);
// Pop is also a template, so the cast names the plain one for scripts.
CLASS_MEMBERS(RPValue, void, name, secret, recent, source)
CLASS_MEMBERS(RPCache, void, capacity, Push, Pop, Exist, Recent, Release)
CLASS_MEMBERS(RenewablePool, core::Object, PROPERTY(Instance), Push,
              NAMED(Pop, static_cast<PopAny>(&RenewablePool::Pop)), Exist, Recent, Capacity, OVERLOAD(Release, void()),
              OVERLOAD(Release, void(RPKey, const std::vector<std::string>&, bool)))
