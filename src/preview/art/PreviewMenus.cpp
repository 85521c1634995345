/*
 * Builds the lists of names from reusable rows and the part menus from copies of one template. A
 * list gets its names from Entries of its subclass, and a click goes through Select to the logic
 * that keeps the choice. A menu changes nothing itself: it sends its part as an event,
 * ViewCharacterLogic steps to another variant, and the texts are then updated through GamePreView.
 */
#include "preview/art/PreviewMenus.h"

#include <algorithm>

#include "core/Log.h"
#include "preview/art/ViewCharacterLogic.h"
#include "preview/art/ViewGameLogic.h"
#include "preview/art/ViewSceneLogic.h"

void NameListPanel::RefreshList() {
    constexpr float kRowStep = 96, kRim = 24;
    constexpr std::size_t kMostRows = 9;  // in view
    const std::vector<std::string> names = Entries();
    // Rows are kept and hidden, not destroyed. After a list of 12 names, one of 5 shows rows 0 to
    // 4 again and leaves the others hidden.
    for (const auto& each : content->Children()) each->SetActive(false);
    for (std::size_t i = 0; i < names.size(); ++i) {
        engine::SceneObject& shown =
            i < content->Children().size() ? *content->Children()[i] : row.Make<engine::Button>().Owner();
        shown.name = std::to_string(i);
        shown.Get<engine::Image>()->SetColor(engine::Color::Hex(i % 2 ? 0xA87B4A : 0x6FA84A));
        shown.Child("Text")->Get<engine::Label>()->SetLiteral(names[i]);
        shown.SetActive(true);
        core::Signal<>& click = shown.Get<engine::Button>()->onClick;
        // A reused row still has the handler of its former name; without this a click would choose
        // both.
        click.ClearCode();
        // The name is copied into the handler, because `names` is gone by the time of a click.
        click.Add(this, [this, name = names[i]] {
            core::Log::Info(name);
            Select(name);
            Owner().SetActive(false);
        });
    }
    // Grows with the rows up to nine: 3 names give 96 * 3 + 24 = 312, and 9 or more give 888. The
    // rest is reached by scrolling.
    Transform().SetSize(engine::Axis::Vertical,
                        kRowStep * static_cast<float>(std::min(names.size(), kMostRows)) + kRim);
}

std::vector<std::string> BookNameListPanel::Entries() const { return ViewGameLogic::bookList; }
void BookNameListPanel::Select(const std::string& name) { ViewGameLogic::SetCurrentBook(name); }

// These are the paths of the characters. SetCurrentCharName searches by path and then stores the
// name that goes with it.
std::vector<std::string> CharacterNameListPanel::Entries() const { return ViewCharacterLogic::characterNameList(); }
void CharacterNameListPanel::Select(const std::string& name) { ViewCharacterLogic::SetCurrentCharName(name); }

std::vector<std::string> SceneNameListPanel::Entries() const { return ViewSceneLogic::sceneNameList(); }
void SceneNameListPanel::Select(const std::string& name) { ViewSceneLogic::SetCurrentSceneName(name); }

void CharacterPreViewSelectMenu::UpdateUI() {
    titleText->SetText(part);
    // When the character is not found, the former content stays.
    if (const ZelCharacterRef look = ZelGameCharacterLogic::GetZelCharacter(ViewCharacterLogic::currentCharName()))
        contentText->SetLiteral(part == "body" ? look->body() : look->GetPartValue(part));
}

// "Front" is the step back and "Next" the step forward.
void CharacterPreViewSelectMenu::OnClickLeft() { EventManager::SendEvent(EEvent::PreView_FrontChar, {part}); }
void CharacterPreViewSelectMenu::OnClickRight() { EventManager::SendEvent(EEvent::PreView_NextChar, {part}); }

void CharacterPreViewSelectMenuPanel::OnStart() {
    // Under this name CreateMenu finds the template itself when asked for the body, and uses it
    // instead of making a copy.
    templateMenu->Owner().name = "body";
    for (const char* part : ViewCharacterLogic::kParts) CreateMenu(part);
}

void CharacterPreViewSelectMenuPanel::CreateMenu(const std::string& part) {
    engine::SceneObject* object = Owner().Child(part);
    if (!object) object = &templateMenu->Owner().Copy(&Owner());
    object->name = part;
    const engine::Ref<CharacterPreViewSelectMenu> menu = object->Get<CharacterPreViewSelectMenu>();
    // Set before the update, which reads the value by it. A child that already has the part's name
    // is reused, so asking twice gives one menu.
    menu->part = part;
    menu->UpdateUI();
}

void CharacterPreViewSelectMenuPanel::UpdateUI() {
    for (CharacterPreViewSelectMenu* menu : Owner().GetAll<CharacterPreViewSelectMenu>()) menu->UpdateUI();
}

CLASS_MEMBERS(NameListPanel, engine::Component, RefreshList)
CLASS_MEMBERS(BookNameListPanel, NameListPanel)
CLASS_MEMBERS(CharacterNameListPanel, NameListPanel)
CLASS_MEMBERS(SceneNameListPanel, NameListPanel)
CLASS_MEMBERS(CharacterPreViewSelectMenu, engine::Component, part, UpdateUI, OnClickLeft, OnClickRight)
CLASS_MEMBERS(CharacterPreViewSelectMenuPanel, engine::Component, CreateMenu, UpdateUI)
