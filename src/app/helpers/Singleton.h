#pragma once

// Helpers that exist once, made when they are first asked for.
//
//     class PingManager : public Singleton<PingManager> { ... };     PingManager::Instance()->Breathe();
//     class ShareSdk : public SceneSingleton<ShareSdk> { ... };      a component, on an object of its own

#include <map>
#include <vector>

#include "engine/Engine.h"

// Ends all of them with the app, so that the next start, in a test, finds none.
class Singletons {
public:
    static void OnEnd(void (*drop)()) { drops.push_back(drop); }
    static void End() {
        for (std::vector<void (*)()> ending = std::move(drops); void (*each)() : ending) each();
        drops.clear();
    }

private:
    static inline std::vector<void (*)()> drops;
};

template <class T>
class Singleton : public core::Object {
public:
    static T* Instance() {
        if (!_instance) {
            _instance = new T;
            Singletons::OnEnd([] { delete std::exchange(_instance, nullptr); });
        }
        return _instance;
    }

private:
    static inline T* _instance = nullptr;
};

template <class T>
class SceneSingleton : public engine::Component {
public:
    static T* Instance() {
        if (_instance) return _instance.Get();
        engine::SceneObject& root = engine::Engine::Get().scene.Root();
        const std::vector<T*> found = root.GetAll<T>();
        _instance = found.empty() ? engine::SceneObject::Create(std::string(T::StaticType().name)).template Add<T>()
                                  : *found.front();
        return _instance.Get();
    }

private:
    static inline engine::Ref<T> _instance;
};

// A map of maps.
template <class K1, class K2, class V>
class MultiKeyDictionary : public std::map<K1, std::map<K2, V>> {
public:
    bool ContainsKey(const K1& key1, const K2& key2) const {
        const auto inner = this->find(key1);
        return inner != this->end() && inner->second.contains(key2);
    }
};
