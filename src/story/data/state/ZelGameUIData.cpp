/*
 * Stores texts under string keys for the story's screens. An upload sends only the changed value,
 * wrapped in an object under ZelUIKey::Key.
 */
#include "story/data/state/ZelGameUIData.h"

#include "app/helpers/Extensions.h"
#include "story/data/ZelConfig.h"
#include "story/player/GameLogic.h"

void ZelGameUIData::AddOrReplace(const std::string& key, const std::string& value, bool upload) {
    m_information[key] = value;
    if (upload)
        GameLogic::SendUpdateVariousJson(key, GameLogic::EVariourType::UIEffect,
                                         core::Json::Object({{ZelUIKey::Key, value}}));
}

bool ZelGameUIData::TryParse(const std::string& key, std::string& value) const {
    // Existence is asked separately because a stored text may itself be empty; the result then is
    // true with an empty value.
    const bool known = Exists(key);
    value = Extensions::GetValue(m_information, key);
    return known;
}

CLASS_MEMBERS(ZelGameUIData, core::Object, CONSTRUCTOR(), m_information, AddOrReplace, Remove, Clear, Exists, TryParse)
CLASS_MEMBERS(DynamicMsgData, void, CONSTRUCTOR(), imgName, name, time, msg)
CLASS_MEMBERS(PhoneNewsData, void, CONSTRUCTOR(), top, topTitle, msgTitle, msg, imagePath)
