/*
 * Loads a legal text by its key and spreads it over as many labels as it needs. Open sets the
 * title and starts the loading; once the text is there, Refresh cuts it into pieces and gives each
 * its label. The named situations at the top open the panel for either text, removing an earlier
 * one first.
 */
#include "screens/user/legal/UIUserAgreementAndPrivacyPolicy.h"

#include "app/audio/AudioHelper.h"
#include "app/audio/AudioManager.h"
#include "core/Utf.h"
#include "resource/ResourceManager.h"
#include "screens/user/OpenAnew.h"
#include "ui/Situations.h"
#include "ui/UIManager.h"

namespace {

// Of so many characters each; then every cut moves on to the end of its line, if the next piece has it.
std::vector<std::string> LegalPieces(std::string_view text, int characters) {
    std::vector<std::string> pieces;
    // Cuts between whole characters, never inside one, and takes at least one each time, or a
    // limit of zero would loop forever.
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t from = at;
        for (int i = 0; i < std::max(1, characters) && at < text.size(); ++i) core::NextCharacter(text, at);
        pieces.emplace_back(text.substr(from, at - from));
    }
    // With a limit of 4, "abcdef\ngh" is first "abcd", "ef\ng" and "h". The first piece then takes
    // "ef", which gives "abcdef", "\ng" and "h": the break itself stays with the later piece.
    for (std::size_t i = 0; i + 1 < pieces.size(); ++i) {
        const std::size_t rest = pieces[i + 1].find('\n');
        if (pieces[i].ends_with('\n') || rest == std::string::npos) continue;
        pieces[i].append(pieces[i + 1], 0, rest);
        pieces[i + 1].erase(0, rest);
    }
    return pieces;
}

void ShowLegalText(const char* title, const char* key) {
    UI::UIManager::instance->RemovePanel(UI::EUIPanel::UIUserAgreementAndPrivacyPolicy);
    UI::UIManager::instance->OpenPanel_UserAgreementAndPrivacyPolicy(title, key);
}

const UI::Situations kLegalSituations = {
    {"privacy-policy", [] { ShowLegalText("Privacy Policy", "privacypolicy"); }},
    {"user-agreement", [] { ShowLegalText("User Agreement", "useragreement"); }},
    {"agree", [] { UI::OpenAnew(UI::EUIPanel::UIUserServerAgreePanel); }},
};

}  // namespace

void UIUserAgreementAndPrivacyPolicy::OnCreate() {
    UIBase::OnCreate();
    btn_close->onClick.Add({this, &UIUserAgreementAndPrivacyPolicy::OnClickClose});
}

void UIUserAgreementAndPrivacyPolicy::Open(const std::string& title, const std::string& bundle,
                                           const std::string& key) {
    txt_title->SetText(title);
    const auto arrived = [view = engine::Ref<UIUserAgreementAndPrivacyPolicy>(this),
                          opening = ++openings](const Resource::TextRef& asset) {
        // The text may arrive after the panel is gone or was opened for another. If opening 1 is
        // answered after opening 2 began, the numbers differ and its text is dropped.
        if (view && view->openings == opening && asset) view->Refresh(asset->text);
    };
    if (!key.empty()) Resource::ResourceManager::LoadTextRes(bundle, key, true, arrived);
    // Back to the top, as the last text may have been scrolled.
    content->SetAnchoredPosition({0, 0});
    SetActive(true);
}

void UIUserAgreementAndPrivacyPolicy::Refresh(const std::string& text) {
    std::vector<std::string> pieces = LegalPieces(text, MaxCount);
    // Filled up with empty pieces for labels that are there already: after a text of three pieces,
    // one of a single piece blanks the other two.
    pieces.resize(std::max(pieces.size(), introduce.size()));
    for (std::size_t i = 0; i < pieces.size(); ++i) pap_introduce.At(introduce, i).SetText(std::move(pieces[i]));
}

void UIUserAgreementAndPrivacyPolicy::OnClickClose() {
    AudioManager::PlaySound(AudioHelper::GetSound(Sound::Cancel));
    UI::UIManager::instance->RemovePanel(UI::EUIPanel::UIUserAgreementAndPrivacyPolicy);
}

CLASS_MEMBERS(UIUserAgreementAndPrivacyPolicy, UIBase, MaxCount, introduce, Open, Refresh)
