/*
 * Makes the fixed property numbers known to scripts by name.
 */
#include "app/forscripts/ShaderIDs.h"

CLASS_MEMBERS(ShaderIDs, core::Object, _MainTex, _Color, _TintColor, _FogColor, _MaskTex, _Area, _Blur)
