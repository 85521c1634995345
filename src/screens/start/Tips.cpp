/*
 * Cuts the server's setting into tips at each '|' and hands them out at random.
 */
#include "screens/start/Tips.h"

#include "app/ConfigLogic.h"
#include "app/helpers/Extensions.h"
#include "engine/Engine.h"

std::vector<std::string> Tips::OfServer() {
    const auto setting = ConfigLogic::Instance->GetInformation(ConfigLogic::InformationKey::TIPS);
    std::vector<std::string> tips = Extensions::ToStringList(setting.value_or(""), '|');
    // Empty pieces go, so a missing setting gives an empty list, which callers must check before
    // Draw.
    std::erase(tips, "");
    return tips;
}

std::string Tips::Draw(std::vector<std::string>& tips) {
    const auto drawn = tips.begin() + engine::Engine::Get().random.Between(0, static_cast<int>(tips.size()));
    std::string tip = std::move(*drawn);
    tips.erase(drawn);
    return tip;
}
