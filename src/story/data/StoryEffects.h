#pragma once

// What a story can lay over a place. The stage and the packer read these tables: a new weather is a value of
// EffectId, a line in kWeathers, and its layout.

#include <string_view>

#include "core/Type.h"
#include "story/data/state/ZelSceneData.h"

ENUM_TYPE(EffectId, CameraFadeIn = 100, CameraFadeOut = 101, ReadyGo = 3000, WinLose = 3001, WeatherSunlight = 4001,
          WeatherNightSky = 4002, WeatherRain = 4003, WeatherSnow = 4004, WeatherLightning = 4005,
          WeatherWhiteCloud = 4006, AddGoldMove = 20000)

struct StoryWeather {
    std::string_view name;  // in chapters
    EffectId id;
    const char* path;  // of its layout, see EffectManager::GetTemplate
};

inline constexpr StoryWeather kWeathers[] = {
    {"rain", EffectId::WeatherRain, "effect/prefab/Weather/rain"},
    {"snow", EffectId::WeatherSnow, "effect/prefab/Weather/snow"},
    {"sunlight", EffectId::WeatherSunlight, "effect/prefab/Weather/sunlight"},
    {"nightSky", EffectId::WeatherNightSky, "effect/prefab/Weather/night sky"},
    {"whiteCloud", EffectId::WeatherWhiteCloud, "effect/prefab/Weather/White Cloud"},
    {"lightning", EffectId::WeatherLightning, "effect/prefab/Weather/lightning"},
};
inline constexpr std::string_view kNoWeather = "null";  // as the empty name

// Those that "effect.set" knows; the others are acts, or of the text form alone.
inline constexpr EEfect kLooks[] = {EEfect::Normal, EEfect::Happy, EEfect::Sad, EEfect::Ago, EEfect::Black};
