/*
 * Lets the reader edit a profile: name and bio go to ProfileLogic, the school into this device's
 * settings, and head and region are changed in panels opened from here. Name and bio share one
 * path, described by an Entry: typing runs through Filter, leaving the field through Save, and
 * Fill puts the profile's text back. The string behind filled links them: it holds what the field
 * last took from the profile, and is emptied when a text is sent. Events keep the shown head,
 * region and texts up to date.
 */
#include "screens/user/profile/UIUC_Edit.h"

#include <fmt/core.h>

#include "app/texts/BlockedTextLogic.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "engine/Engine.h"
#include "net/account/LoginLogic.h"
#include "net/account/PlayerLogic.h"
#include "net/account/UserLogic.h"
#include "ui/UIManager.h"

using UI::EUIPanel;
using UI::UIManager;

namespace {
// The user's id is part of the key, so accounts that share a device keep separate schools: id 42
// gives "school_42".
std::string SchoolSetting() { return "school_" + UserLogic::instance->userData->userId(); }

// Counts UTF-16 units, so a character beyond U+FFFF adds two: two plain letters and one such
// character show as 4/25 when the limit is 25.
void ShowLength(engine::Label& counter, const std::string& text, int limit) {
    counter.SetText(fmt::format("{}/{}", core::Utf16Length(text), limit));
}
}  // namespace

void UIUC_Edit::OnCreate() {
    UIBase::OnCreate();
    brn_back->onClick.Add(this, &UIUC_Edit::OnClick_Back);
    btn_head->onClick.Add(this, &UIUC_Edit::OnClick_Head);
    btn_region->onClick.Add(this, &UIUC_Edit::OnClick_Region);
    btn_logOut->onClick.Add(this, &UIUC_Edit::OnClick_LogOut);

    input_name->limit = Number_Name;
    input_name->onChange.Add(this, &UIUC_Edit::OnValueChanged_Name);
    input_name->onEndEdit.Add(this, &UIUC_Edit::OnChangeEnd_Name);
    input_bio->limit = Number_Bio;
    input_bio->onChange.Add(this, &UIUC_Edit::OnValueChanged_Bio);
    input_bio->onEndEdit.Add(this, &UIUC_Edit::OnChangeEnd_Bio);
    input_school->limit = Number_School;
    input_school->onEndEdit.Add(this, [](const std::string& school) {
        engine::Engine::Get().settings.SetText(SchoolSetting(), std::string(core::Trim(school)));
    });
    for (const auto& field : {input_name, input_bio, input_school}) field->counter = nullptr;  // this view counts

    EventManager::AddStaticHandler({this, &UIUC_Edit::RefreshUserHeader}, {EEvent::RefreshUserHeader});
    EventManager::AddStaticHandler({this, &UIUC_Edit::RefreshUserPos}, {EEvent::RefreshUserPositon});
    EventManager::AddStaticHandler({this, &UIUC_Edit::RefreshTexts}, {EEvent::RefreshUserInfo});
}

// Overwrites whatever stands in the fields, even a text not yet saved. RefreshTexts is the gentler
// way, for news that comes while the reader works.
void UIUC_Edit::Refresh() {
    RefreshUserHeader(0, {});
    txt_region->SetLiteral(PlayerLogic::playerData->position());
    Fill(NameEntry());
    Fill(BioEntry());
    input_school->SetValueSilently(engine::Engine::Get().settings.GetText(SchoolSetting()));
    OnValueChanged_School(input_school->Value());
}

void UIUC_Edit::RefreshUserHeader(int, const EventArgs&) {
    if (const auto& head = PlayerLogic::instance->headSprite) img_head->SetSprite(head);
}

void UIUC_Edit::RefreshUserPos(int, const EventArgs& args) {
    if (!args.empty()) txt_region->SetLiteral(args[0].ToText());
}

void UIUC_Edit::RefreshTexts(int, const EventArgs&) {
    for (const Entry& entry : {NameEntry(), BioEntry()}) {
        // What was refused stays, to be changed or sent again.
        const bool isRefused =
            entry.filled.empty() && entry.field.Value() != ProfileLogic::instance->Expected(entry.kind);
        // Say "Ann" was sent, which emptied filled. While Expected still gives "Bob" the field
        // keeps "Ann"; once it gives "Ann" too, Fill runs and sets filled again.
        if (!entry.field.Focused() && !isRefused) Fill(entry);
    }
}

// --- Typing

void UIUC_Edit::Fill(const Entry& entry) {
    entry.field.SetValueSilently(ProfileLogic::instance->Expected(entry.kind));
    // Read back from the field, which may have shortened the text. Compared with the full 30
    // letters of a name, the 25 in the field would look like an edit to Save and be sent.
    entry.filled = entry.field.Value();
    ShowLength(entry.counter, entry.filled, entry.limit);
}

void UIUC_Edit::Filter(const Entry& entry, const std::string& value) {
    // Letters that cannot stay are there until the reader has finished, and is asked for others.
    const bool isWrong = BlockedTextLogic::LosesLetters(value);
    const std::string filtered = isWrong ? value : BlockedTextLogic::Instance->DetectionOfInput(value);
    if (entry.field.Value() != filtered) entry.field.SetValueSilently(filtered);
    ShowLength(entry.counter, filtered, entry.limit);
}

void UIUC_Edit::Save(const Entry& entry, const std::string& value) {
    const std::string text(core::Trim(value));
    // A blank text counts as no change, so the old one returns. Spaces at the ends do not count
    // either: "Ann " equals "Ann" and sends nothing.
    if (text.empty() || text == core::Trim(entry.filled)) return Fill(entry);
    if (BlockedTextLogic::LosesLetters(text)) return UIManager::instance->MessageBox("Message_ReInput", {}, {}, 0);
    if (BlockedTextLogic::Instance->HaveBlockedText(text)) {
        UIManager::instance->OpenPanel_Notice("Notice_ProhibitedWords", UI::NoticeType::Fade);
        return Fill(entry);
    }
    // Marks the text as sent before the request goes out, so that RefreshTexts can tell a refused
    // text from an old one. With filled empty, leaving the field again also sends the same text
    // once more.
    entry.filled.clear();
    entry.field.SetValueSilently(text);
    ShowLength(entry.counter, text, entry.limit);
    ProfileLogic::instance->Request(entry.kind, text);
}

void UIUC_Edit::OnValueChanged_School(const std::string& value) {
    ShowLength(*txt_number_school, value, Number_School);
}

// --- Taps

void UIUC_Edit::OnClick_Head() {
    core::Log::Info("Open MobelPhone Photo!");
    UIManager::instance->OpenPanel(EUIPanel::UIChoiceHead);
}

void UIUC_Edit::OnClick_Region() { UIManager::instance->OpenPanel(EUIPanel::UIViewEditPos); }

void UIUC_Edit::OnClick_Back() {
    EventManager::SendEvent(EEvent::UI_Remove, {"UIViewEditPos"});
    EventManager::SendEvent(EEvent::UI_Remove, {"UIChoiceHead"});
    UIManager::instance->ClosePanel(EUIPanel::UIViewEdit);
}

void UIUC_Edit::OnClick_LogOut() {
    UIManager::instance->ClosePanel(EUIPanel::UIViewEdit);
    LoginLogic::instance->SignOutAndLoginWithDevice();
}

void CtrlViewEdit::ShowAfterUpdate() {
    if (view) view->Refresh();
}

CLASS_MEMBERS(UIUC_Edit, UIBase, Number_Name, Number_School, Number_Bio, Refresh, RefreshUserHeader, RefreshUserPos,
              OnValueChanged_Name, OnChangeEnd_Name, OnValueChanged_Bio, OnChangeEnd_Bio, OnValueChanged_School,
              OnClick_Back, OnClick_Head, OnClick_Region, OnClick_LogOut)
CLASS_MEMBERS(CtrlViewEdit, UI::UICtrlBase, view)
