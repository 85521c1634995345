#pragma once

// How long a text may be before the parsers of story text warn that it might not fit its frame: in characters, without
// what stands in braces. They stand in assets/assetdata/IstCompilerSettings.json.

#include <memory>

#include "core/Json.h"
#include "core/Type.h"

class IstCompilerSettings : public core::Object {
    CLASS_TYPE(IstCompilerSettings)

public:
    explicit IstCompilerSettings(const core::Json& limits = {});  // one that is missing has the value below
    static std::shared_ptr<IstCompilerSettings> instance();       // read on first use; never null
    static void Destroy();                                        // the next use reads it again

    int branchOptionCharacterLimit = 70;
    int narrativeCharacterLimit = 120, dialogCharacterLimit = 120, monologueCharacterLimit = 120;
};
