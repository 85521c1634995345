#pragma once

// Finds the templates of effects: in a bundle of the book when one is open, else in the app. Of all that stories ask
// for (StoryCommand.h), only the weather has such templates.

#include <map>
#include <memory>
#include <string>

#include "resource/bundles/AssetBundleExt.h"

namespace engine {
class LayoutFile;
}

class EffectABExt : public Resource::AssetBundleExt {
    CLASS_TYPE(EffectABExt)

public:
    using Layout = std::shared_ptr<const engine::LayoutFile>;
    using LayoutAction = core::Delegate<void(Layout layout)>;
    using AssetBundleExt::AssetBundleExt;

    std::string GetKey(const std::string& resName) override;
    // With an action, that gets it and the result is null. Null, too, when there is no such effect.
    Layout GetEffectByName(const std::string& resName, LayoutAction action = {});
};

class ZelGameEffectLogic : public core::Object {
    CLASS_TYPE(ZelGameEffectLogic)

public:
    static inline ZelGameEffectLogic* instance = nullptr;
    ~ZelGameEffectLogic() override { Exit(); }

    static void Init() {}
    static void LoadInit() {}
    static void PreLoadABFile() {}
    static void RunPre() {}
    static void Reset(bool inGame) {}
    static void Exit();
    static void UnLoadABFile();

    static inline const std::string weather = "weather";
    static inline std::map<std::string, std::shared_ptr<EffectABExt>> effectABDict;
    static EffectABExt::Layout GetWeatherByName(const std::string& name, EffectABExt::LayoutAction action = {});
    static EffectABExt::Layout GetEffectByKey(const std::string& abName, const std::string& resName,
                                              EffectABExt::LayoutAction action = {});
};
