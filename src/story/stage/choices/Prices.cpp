/*
 * Tells whether a choice was already taken, shows its price or its owned mark, and announces a
 * lack or a spending of diamonds.
 */
#include "story/stage/choices/Prices.h"

#include "app/Config.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/player/ZelGameJLogic.h"
#include "ui/UIManager.h"

// No record and an empty record both count as not taken.
bool WasTaken(const std::string& rowKey, const std::string& keyName) {
    return !GameLogic::GetBranchSelect(rowKey, keyName).value_or("").empty();
}

void ShowPrice(engine::Label& amount, engine::Image& ownedMark, int price, bool owned) {
    amount.SetText(std::to_string(price));
    amount.Owner().SetActive(!owned);
    // The amount must have a parent; a "gem" beside it is optional.
    if (engine::SceneObject* gem = amount.Owner().Parent()->Child("gem")) gem->SetActive(!owned);
    ownedMark.Owner().SetActive(owned);
}

void TellDiamondsLack(const std::string& key) {
    UI::UIManager::instance->OpenPanel_MessageBox(Config::showDiamond ? key : key + "_Closed", "", {}, {}, 0);
}

void TellDiamondsSpent(int price, const core::Any& what) {
    const int line = ZelGameJLogic::currentNode ? ZelGameJLogic::currentNode->line : 0;
    EventManager::SendEvent(EEvent::ConsumeDiamond, {ZelGameJLogic::isFreeByActivity ? 0 : price, line, what});
}
