#pragma once

// A number for each property of a material, for scripts that would rather keep numbers than names.

#include "core/Type.h"

class ShaderIDs : public core::Object {
    CLASS_TYPE(ShaderIDs)

public:
    static constexpr int _MainTex = 1, _Color = 2, _TintColor = 3, _FogColor = 4, _MaskTex = 5, _Area = 6, _Blur = 7;
};
