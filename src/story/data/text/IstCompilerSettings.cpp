/*
 * Keeps one shared set of length limits, which instance() builds from its data asset when there is
 * none and Destroy drops.
 */
#include "story/data/text/IstCompilerSettings.h"

#include "story/data/DataAssetFile.h"

namespace {
std::shared_ptr<IstCompilerSettings> loadedLimits;
}  // namespace

IstCompilerSettings::IstCompilerSettings(const core::Json& limits) {
    // The member's own initial value is already in place when this body runs, so it can serve as
    // the fallback.
    branchOptionCharacterLimit = limits.GetInt("branchOptionCharacterLimit", branchOptionCharacterLimit);
    narrativeCharacterLimit = limits.GetInt("narrativeCharacterLimit", narrativeCharacterLimit);
    dialogCharacterLimit = limits.GetInt("dialogCharacterLimit", dialogCharacterLimit);
    monologueCharacterLimit = limits.GetInt("monologueCharacterLimit", monologueCharacterLimit);
}

std::shared_ptr<IstCompilerSettings> IstCompilerSettings::instance() {
    if (!loadedLimits)
        loadedLimits = std::make_shared<IstCompilerSettings>(ReadDataAsset("IstCompilerSettings", &Destroy));
    return loadedLimits;
}

// Whoever still holds a pointer from instance() keeps the old limits alive and unchanged.
void IstCompilerSettings::Destroy() { loadedLimits = nullptr; }

CLASS_MEMBERS(IstCompilerSettings, core::Object, CONSTRUCTOR(), PROPERTY(instance), Destroy, branchOptionCharacterLimit,
              narrativeCharacterLimit, dialogCharacterLimit, monologueCharacterLimit)
