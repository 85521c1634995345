/*
 * Hands out effect templates through one EffectABExt per bundle name, made at the first request
 * and kept in effectABDict until Exit. A request passes from GetEffectByKey to GetEffectByName,
 * which picks the source and answers by its result or by the action.
 */
#include "story/player/scene/ZelGameEffectLogic.h"

#include "core/Log.h"
#include "engine/layout/Layout.h"
#include "resource/ResourceManager.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/ForWriters.h"
#include "story/player/GameLogic.h"

std::string EffectABExt::GetKey(const std::string& resName) {
    // Book "12", bundle "weather" and effect "rain" give "12_effect_weather_rain", so the same
    // effect in two books has two keys.
    return GameLogic::currentBookId + "_effect_" + name + "_" + resName;
}

EffectABExt::Layout EffectABExt::GetEffectByName(const std::string& resName, LayoutAction action) {
    if (GameLogic::useLocalData) return nullptr;
    if (!action) {
        Layout layout = ab ? LoadAsset<Layout>(resName) : Resource::ResourceManager::LoadEffectRes(name, resName);
        if (!layout)
            core::Log::Error("请检查缓存Atlas资源与路径是否正确!!{}", ForWriters("there is no such weather or effect"));
        return layout;
    }
    // Success and failure come back through the one action, a failure as null.
    if (ab)
        SyncLoadABResT<Layout>(resName, action, [action] { action(nullptr); });
    else
        Resource::ResourceManager::LoadEffectRes(name, resName, true, action);
    return nullptr;
}

void ZelGameEffectLogic::Exit() {
    // The dictionary is emptied first, so nothing reached from Release finds a bundle that is
    // being given up.
    for (const auto& [name, bundle] : std::exchange(effectABDict, {}))
        if (bundle) bundle->Release();
}

void ZelGameEffectLogic::UnLoadABFile() {
    // Unlike in Exit, the entries stay and can be asked again.
    for (const auto& [name, bundle] : effectABDict)
        if (bundle) bundle->ReleaseAb();
}

EffectABExt::Layout ZelGameEffectLogic::GetWeatherByName(const std::string& name, EffectABExt::LayoutAction action) {
    return GetEffectByKey(weather, name, std::move(action));
}

EffectABExt::Layout ZelGameEffectLogic::GetEffectByKey(const std::string& abName, const std::string& resName,
                                                       EffectABExt::LayoutAction action) {
    std::shared_ptr<EffectABExt>& bundle = effectABDict[abName];
    if (!bundle)
        bundle = std::make_shared<EffectABExt>(abName, ZelGameDownLogic::GetSavePath(DownLoadType::effect, abName));
    // The copied pointer keeps the bundle alive during the call, even if Exit empties the
    // dictionary meanwhile.
    return std::shared_ptr(bundle)->GetEffectByName(resName, std::move(action));
}

CLASS_MEMBERS(EffectABExt, Resource::AssetBundleExt, GetEffectByName)
CLASS_MEMBERS(ZelGameEffectLogic, core::Object, PROPERTY(instance), Init, LoadInit, PreLoadABFile, RunPre, Reset, Exit,
              UnLoadABFile, weather, effectABDict, GetWeatherByName, GetEffectByKey)
