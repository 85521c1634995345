/*
 * Asks the reader for an entry and hands it to the story. Show empties the field and displays the
 * result of Offer as its placeholder. OnClickOk, which submitting the field also calls, takes the
 * typed text or the offer and either turns it down with a message or passes it to Store. The
 * subclasses decide where an entry goes, and for a variable also what is offered. Their Init
 * belongs before Show, which reads the limit and the offer.
 */
#include "story/stage/props/InputPopUps.h"

#include "app/EventManager.h"
#include "app/audio/AudioManager.h"
#include "app/texts/BlockedTextLogic.h"
#include "core/Utf.h"
#include "story/player/GameLogic.h"
#include "story/player/ZelGameScriptLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "ui/UIManager.h"

void InputPopUp::OnStart() {
    _input_field->onSubmit.Add({this, [this](const std::string&) { OnClickOk(); }});
}

void InputPopUp::Show(Callback completion) {
    Open(std::move(completion));
    _input_field->limit = maxLength;
    _input_field->SetValue({});
    _placeholder->SetLiteral(Offer());
}

void InputPopUp::OnClickOk() {
    if (!IsOpen() || GameLogic::IsCovered()) return;  // the enter key reaches it below a panel, too
    AudioManager::PlayButton1();
    const std::string typed = _input_field->Value();  // which the field keeps to the limit
    const std::string entry = typed.empty() ? Offer() : Cleaned(typed);
    // A refused entry leaves the pop-up open. Typed text can also end up empty through cleaning,
    // for example if the font has none of its characters.
    if (entry.empty() || BlockedTextLogic::LosesLetters(typed))
        return UI::UIManager::instance->MessageBox(typed.empty() ? "Message_NoInput" : "Message_ReInput", {}, {}, 0);
    _input_field->StopEditing();
    // Stored before Finish, so that what follows the pop-up finds the new value.
    Store(engine::AsLiteral(entry));
    Finish();
}

std::string InputPopUp::Cleaned(const std::string& typed) const {
    const std::string family = _input_field->text->Family();
    std::string drawable;
    // NextCharacter moves the position on itself, so the loop has no step of its own.
    for (std::size_t at = 0; at < typed.size();)
        if (const char32_t character = core::NextCharacter(typed, at); engine::Fonts::Has(family, character))
            core::AppendUtf8(drawable, character);
    const BlockedTextLogic& filter = *BlockedTextLogic::Instance;
    // Phones put a blank behind each word.
    return filter.DetectionOfBlockedText(std::string(core::Trim(filter.DetectionOfInput(drawable))));
}

// --- A name

void InputChNameUI::Init(const std::string& name, const std::string& systemName) {
    Init();
    bindingName = name;
    useSystemName = systemName == "name";
}

void InputChNameUI::Store(const std::string& entry) {
    ZelGameCharacterLogic::SetBindingName(bindingName, entry, useSystemName);
    // Sent after the name is set, so that listeners read the new one.
    EventManager::SendEvent(EEvent::CTRL_InputRoleNameCompleted);  // for who has spoken already
}

// --- A variable

void InputVarUI::Init(const InputVar& input) {
    Init();
    bindingName = input.name;
    defaultText = input.defaultStr;
    maxLength = input.length > 0 ? input.length : kUsualLength;  // else no entry would let the reader out
    _input_field->kind = static_cast<engine::InputKind>(input.eContentType);
    title->SetText(input.title);
}

std::string InputVarUI::Offer() const {
    // Looked up at each call, so the offer follows the variable if the story gives no default.
    return defaultText.empty() ? ZelGameScriptLogic::GetVariousValue(bindingName) : defaultText;
}

void InputVarUI::Store(const std::string& entry) { ZelGameScriptLogic::UpdateDefaultVarious(bindingName, entry); }

CLASS_MEMBERS(InputPopUp, StoryPopUp, maxLength, bindingName, Show, OnClickOk)
CLASS_MEMBERS(InputChNameUI, InputPopUp, useSystemName, OVERLOAD(Init, void(const std::string&, const std::string&)))
CLASS_MEMBERS(InputVarUI, InputPopUp, OVERLOAD(Init, void(const InputVar&)))
