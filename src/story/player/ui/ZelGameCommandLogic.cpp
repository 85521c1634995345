/*
 * Turns the parameters of a dressing command into a list of choices, each with its price and a
 * complete look. GetDataListJson checks the keys, then for each candidate lets SelectModelData
 * read value and price before LookWith builds the character from them. An empty list is the sign
 * that there is nothing to choose.
 */
#include "story/player/ui/ZelGameCommandLogic.h"

#include <algorithm>

#include "core/Log.h"
#include "core/Numbers.h"
#include "core/Utf.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/state/ZelCharacter.h"
#include "story/player/ForWriters.h"
#include "story/player/ZelGameScriptLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"

namespace {

// What the character wears now, then what the candidate brings along, then the chosen part; the rest as defined.
ZelCharacterRef LookWith(const std::string& name, const SelectModelData& choice, const core::Json& candidate) {
    // Each step overrides the one before, so the chosen part must be set after both copies; the
    // defaults come last.
    auto look = std::make_shared<ZelCharacter>();
    look->name = name;
    if (const ZelCharacterRef current = ZelGameCharacterLogic::GetZelCharacter(name, true)) look->CopyNotNull(*current);
    ZelCharacter besides;
    // These three keys describe the choice itself and are read by SelectModelData::ParseJson.
    besides.ParseJson(candidate, {"n", "cost", "describe"});
    look->CopyNotNull(besides);
    look->SetPartValue(choice.part, choice.val);
    ZelGameCharacterLogic::SetCharacterDefault(*look);
    // A look still without a face takes the one from the character's definition, or "N" when there
    // is none.
    if (look->face.empty()) {
        const CharacterDefRef definition = ZelResourceManager::GetCharacterDef(name);
        look->face = definition && !definition->characterFace.empty() ? definition->characterFace : "N";
    }
    return look;
}

}  // namespace

void SelectModelData::ParseJson(const core::Json& jd) {
    if (jd.Find("n")) val = jd.GetText("n");
    if (jd.Find("describe")) description = jd.GetText("describe");
    // Without a price, cost and effect keep their defaults of 0.
    if (!jd.Find("cost")) return;
    const std::string price = jd.GetText("cost");  // a number, or a variable that holds one
    const std::optional<int> number = core::TryParseInteger<int>(price);
    // "25" costs 25. "diamondCH" is no number, so its variable's value is parsed instead, and a
    // value that is no number either gives 0.
    cost = number ? *number : core::TryParseInteger<int>(ZelGameScriptLogic::GetVariousValue(price)).value_or(0);
    effect = price == "diamondCH" ? 1 : price == "diamondCL" ? 2 : 0;
}

bool SelectModelCmdData::isHavePay() const {
    return std::ranges::any_of(list, [](const auto& each) { return each && each->cost > 0; });
}

ZelGameCommandLogic& ZelGameCommandLogic::instance() {
    static ZelGameCommandLogic only;
    return only;
}

void ZelGameCommandLogic::GetDataListJson(const core::Json& cmd, SelectModelCmdData& smcd) {
    // Cleared before the check, so that a reused object cannot keep old choices when a key is
    // missing.
    smcd.list.clear();
    for (const char* key : {"n", "style", "dressSelectPart", "dressSelectValue"})
        if (!cmd.Find(key))
            return core::Log::Error("配置角色选人错误!{}",
                                    ForWriters("\"character.dress.select\" lacks its \"" + std::string(key) + "\""));
    smcd.character = cmd.GetText("n");
    smcd.style = cmd.GetText("style");
    smcd.part = cmd.GetText("dressSelectPart");
    for (const core::Json& candidate : cmd["dressSelectValue"].Items()) {
        auto choice = std::make_shared<SelectModelData>();
        choice->part = core::ToLower(smcd.part);
        choice->ParseJson(candidate);
        // Needs the part and the value, so it must follow the two lines above.
        choice->character = LookWith(smcd.character, *choice, candidate);
        smcd.list.push_back(std::move(choice));
    }
}

CLASS_MEMBERS(SelectModelData, core::Object, part, val, character, cost, effect, description, ParseJson)
CLASS_MEMBERS(SelectModelCmdData, core::Object, character, style, part, list, PROPERTY(isHavePay))
CLASS_MEMBERS(ZelGameCommandLogic, core::Object, PROPERTY(instance), Init, GetDataListJson)
