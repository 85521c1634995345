/*
 * Collects named screen states from static Situations objects into one list and hands them to the
 * driver, together with the functions by which it finds a shown panel and tells whether a
 * component still moves. AddSituations reads the list once, so a Situations object that is
 * constructed after it does not reach the driver.
 */
#include "ui/Situations.h"

#include <vector>

#include "engine/platform/Driver.h"
#include "engine/ui/Label.h"
#include "ui/UIManager.h"
#include "ui/effects/SimpleAnimation.h"
#include "ui/effects/UIFadeIn.h"
#include "ui/items/ItemLabel.h"

namespace UI {

namespace {

// A static inside a function is made at its first use, so the list is there for a Situations
// object in another file, whichever file is initialised first.
std::vector<Situation>& ListedSituations() {
    static std::vector<Situation> listed;
    return listed;
}

}  // namespace

Situations::Situations(std::initializer_list<Situation> more) {
    ListedSituations().insert(ListedSituations().end(), more);
}

// The span points into the vector: adding more situations may move the storage and leave an older
// span dangling.
std::span<const Situation> Situations::All() { return ListedSituations(); }

void LengthenTexts() {
    // Those of the panels, or else those of the screen below them.
    std::vector<engine::Label*> labels;
    for (const UIBase* view : UIManager::instance->UI2DRoot()->Owner().GetAll<UIBase>())
        for (engine::Label* label : view->Owner().GetAll<engine::Label>()) labels.push_back(label);
    if (labels.empty()) labels = UIManager::instance->UI2DRoot()->Owner().GetAll<engine::Label>();
    for (engine::Label* label : labels) {
        const std::string& text = label->PlainText();
        const bool amount = text == "x" || text.find_first_of("0123456789") != text.npos;
        const bool measured =
            label->Name() == "txt_notice" || label->Owner().Parent()->Path().ends_with("UIMessageBox/Content");
        const bool cutAnyway = label->Owner().GetInParents<ItemLabel>();
        if (text.empty() || amount || measured || cutAnyway) continue;
        // Rounded up, so that a single letter still grows: 10 bytes give 4. Two characters of
        // three bytes give 2, which the loop moves on to 3, the end of the first character.
        std::size_t third = (text.size() + 2) / 3;
        while (third < text.size() && (text[third] & 0xC0) == 0x80) ++third;  // whole characters
        // The addition is measured on the plain text but goes behind Text(). A second run
        // lengthens the already longer text again.
        label->SetText(label->Text() + " " + text.substr(0, third));
    }
}

void AddSituations() {
    using engine::Driver;
    Driver::findPanel = [](std::string_view panel) -> engine::SceneObject* {
        UICtrlBase* const controller =
            UIManager::instance ? UIManager::instance->GetController(std::string(panel)) : nullptr;
        UIBase* const view = controller && controller->IsShow() ? controller->GetBaseUI() : nullptr;
        return view ? &view->Owner() : nullptr;
    };
    Driver::moves = [](const engine::Component& component) {
        const auto* const mover = core::As<const SimpleAnimation>(&component);
        const auto* const fade = core::As<const UIFadeIn>(&component);
        return (mover && mover->play) || (fade && fade->play);
    };
    for (const Situation& each : Situations::All()) Driver::AddSituation(each.name, each.show);
    Driver::AddSituation("longer", LengthenTexts);
    Driver::AddSituation("no-panels", [] {
        UIManager::instance->CloseAllPanel();
        UIManager::instance->RemovePanel(EUIPanel::UIMessageBox);
    });
}

}  // namespace UI
