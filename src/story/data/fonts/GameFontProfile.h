#pragma once

// The fonts that a reader can choose for stories, and how each is set at each place of the story's screens. They stand
// in assets/assetdata/GameFontProfile.json.

#include <memory>
#include <string>
#include <vector>

#include "core/Json.h"
#include "core/Type.h"

ENUM_TYPE(FontSettingPos, DefaultText = 0, MainDialogText = 1, MainDialogNameText = 2, MainNarrativeText = 3,
          MainOpitionText = 4, PhoneNarractiveText = 5, PhoneDialogText = 6, PhoneDialogCharacterNameText = 7,
          PhoneTelCharacterNameText = 8, PhoneDialogThinkSelfText = 9, PhoneDialogThinkTargetText = 10,
          PhoneSmsDialogText = 11, PhoneSmsCharacterNameText = 12, ExampleText = 13)

class FontSettingsData : public core::Object {
    CLASS_TYPE(FontSettingsData)

public:
    FontSettingPos fontSettingPos = FontSettingPos::DefaultText;
    float normalLineSpace = 0, narrowLineSpace = -10;  // design units, added to the height of a line
    bool isBold = false;
    float wordSpace = 0, characterSpace = 0;
    float fontSize = 0;  // 0: the label keeps its own
};
using FontSettingsRef = std::shared_ptr<FontSettingsData>;

class FontData : public core::Object {
    CLASS_TYPE(FontData)

public:
    explicit FontData(const core::Json& font = {});  // without a DefaultText record it gets one for every place

    std::string fontDisplayName;  // shown to the reader, and stored as their choice
    std::string fontAsset;        // the family, as engine::Label takes it
    std::vector<FontSettingsRef> listFontSettings;

    FontSettingsRef GetFontSettingByPos(FontSettingPos pos) const;  // else that of DefaultText, else null
    void Copy();                                                    // gives every record the spacings of the first
};
using FontDataRef = std::shared_ptr<FontData>;

class GameFontProfile : public core::Object {
    CLASS_TYPE(GameFontProfile)

public:
    explicit GameFontProfile(const core::Json& profile = {});
    static std::shared_ptr<GameFontProfile> instance();  // read on first use; never null
    static void Destroy();                               // the next use reads it again
    void Init() {}

    std::vector<FontDataRef> fontDataList;
    float fontSlowSpeed = 0.8f;  // factor of the slow typing speed

    // By its name or its family; an empty name gives the first.
    FontDataRef FindFont(const std::string& name) const;
    // The reader's choice: one that is found by its family takes that name for its own.
    FontDataRef GetDataByFontName(const std::string& fontDisplayName);
    FontDataRef GetDataByFontIndex(int index) const;                       // the first for an index outside the list
    int GetDataIndexByFontName(const std::string& fontDisplayName) const;  // 0 for an empty name; -1: there is none
    void CopyAll();
};
