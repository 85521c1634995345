/*
 * Keeps one button of a list chosen by making it unpressable and the others pressable. Both
 * setters look up a button, record mOldButton and hand over to Select. Taps reach OnClick, which
 * only notes the button in mNewButton and does not change the choice.
 */
#include "ui/forscripts/TapButton.h"

void TapButton::OnCreate() {
    for (const auto& button : ButtonList)
        if (button) button->onClick.Add(this, [this, button] { OnClick(&button->Owner()); });
}

// A null choice makes every button pressable and invokes nothing.
void TapButton::Select(engine::Button* chosen, bool invoke) {
    for (const auto& button : ButtonList)
        if (button) button->SetInteractable(button != chosen);
    if (chosen && invoke) chosen->onClick();
}

void TapButton::SetSelectMenuByStr(const std::string& name, bool invoke) {
    // Where names repeat, the last match is chosen.
    engine::Button* chosen = nullptr;
    for (const auto& button : ButtonList)
        if (button && button->Name() == name) chosen = button.Get();
    mOldButton = nullptr;
    Select(chosen, invoke);
}

void TapButton::SetSelectMenuByIndex(int index, bool invoke) {
    // An index outside the list chooses nothing: with three buttons, both -1 and 3 give null.
    const bool known = index >= 0 && static_cast<std::size_t>(index) < ButtonList.size();
    engine::Button* const chosen = known ? ButtonList[static_cast<std::size_t>(index)].Get() : nullptr;
    mOldButton = chosen;
    Select(chosen, invoke);
}

void TapButton::OnClick(engine::SceneObject* object) { mNewButton = object ? object->Get<engine::Button>() : nullptr; }

CLASS_MEMBERS(TapButton, engine::Component, mOldButton, mNewButton, onFinished, SetSelectMenuByStr,
              SetSelectMenuByIndex, OnClick, ShowSelectUI, HideSelectUI)
