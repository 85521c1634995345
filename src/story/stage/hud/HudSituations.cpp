// The panels around the stage. Within a book they lie over it.

#include "app/time/CoroutineManager.h"
#include "engine/Engine.h"
#include "story/data/state/ZelCharacter.h"
#include "story/player/BookPlotLookBackLogic.h"
#include "story/stage/choices/OviBranchOptionWidget.h"
#include "story/stage/choices/UISelectModel.h"
#include "story/stage/hud/UIFrameFront.h"
#include "story/stage/hud/UISetInGame.h"
#include "ui/Situations.h"
#include "ui/UIManager.h"

namespace hud_situations {
namespace {

using Panel = UI::EUIPanel;

// Looks again in each following frame until a view of this type is in the scene, then hands the
// first one to the function. Each try is queued for the next frame and does not wait in place, so
// the panel can be made in between. Only a plain function or a lambda without captures fits the
// parameter.
template <class View>
void WhenShown(void (*then)(View&)) {
    CoroutineManager::NextFrameExec([then] {
        const auto views = engine::Engine::Get().scene.Root().GetAll<View>();
        views.empty() ? WhenShown(then) : then(*views.front());
    });
}

// The view type has to be named at the call, since it cannot be deduced from a lambda.
template <class View>
void Open(Panel panel, void (*then)(View&)) {
    UI::UIManager::instance->OpenPanel(panel);
    WhenShown(then);
}

// Fills the look-back list with the given number of entries, going through the ten samples again
// and again, and then opens its panel. The list belongs to the shared logic object, so what it
// held before is lost. A count of 0 leaves it empty.
void History(std::size_t count) {
    using enum LookBackType;
    const struct {
        LookBackType kind;
        const char *name, *text;
        bool isPay = false;
    } kEntries[] = {
        {Narrative, "", "No boat has gone across in nineteen years. You can be fined for asking."},
        {Branch, "Bram", "I’m leaving, miss. With you or without you"},
        {BrachOptionText, "", "Jump aboard before he says no", true},
        {CharactorDialog, "Bram", "Nineteen years. People have jumped off this boat. Nobody has ever jumped on."},
        {CharactorDialog, "Mira", "I can get off again."},
        {CharactorDialog, "Bram", "I don’t take money. Give me something you’d miss."},
        {BrachOptionImage, "", "Teo’s lucky coin"},
        {CharactorDialog, "Bram", "Two heads. Your brother cheats."},
        {BrachOptionText, "", "“Only at dishes.”"},
        {Narrative, "", "He rows. You wait. He rows."}};
    auto& history = BookPlotLookBackLogic::Instance->booklookBackDataList;
    history.clear();
    for (std::size_t i = 0; i < count; ++i) {
        // Entry 10 starts over with the first sample and gets " 10" at its end; entry 2999 is the
        // tenth sample with " 2999".
        const auto& each = kEntries[i % std::size(kEntries)];
        // The reference is to the entry itself and not to its pointer in the list, so it stays
        // good while the list grows.
        BookLookBackData& entry = *history.emplace_back(std::make_shared<BookLookBackData>());
        entry.lookBackType = each.kind;
        entry.name = each.name;
        entry.msg = each.text;
        entry.isPay = each.isPay;
        // Mira is the reader's own character here; lines of other names, or of none, count as not
        // her own.
        entry.isSelf = entry.name == "Mira";
        // No two lines of a long chapter are alike.
        if (i >= std::size(kEntries)) entry.msg += " " + std::to_string(i);
    }
    UI::UIManager::instance->OpenPanel(Panel::UIHistoryBack);
}

// Offers two looks for the same part, alike in price and description. The sentence is repeated
// with a space between, so 8 gives a description eight sentences long, and a cost of 0 is the case
// without a price.
void Outfit(int cost, int sentences = 1) {
    const auto command = std::make_shared<SelectModelCmdData>();
    command->part = "clothes";
    for (const char* name : {"festival_dress", "teal_coat"}) {
        SelectModelData& look = *command->list.emplace_back(std::make_shared<SelectModelData>());
        look.character = std::make_shared<ZelCharacter>();
        look.val = name;
        look.cost = cost;
        for (int i = 0; i < sentences; ++i)
            look.description +=
                (i > 0 ? " " : "") + std::string("Lantern silk. You sewed it for a customer who never came.");
    }
    UI::UIManager::instance->Open<UI::CtrlSelectModel>(
        [&](UI::CtrlSelectModel& chooser) { chooser.selectModelCmd = command; });
}

// Each name stands for a state of the panels that its function brings about. Those that need
// something set in the view go through Open, which waits for it; the others only open a panel or
// prepare its data.
const UI::Situations kHudSituations = {
    {"reading-bar",
     [] {
         // These values are written to the view alone. The next UpdateUI, as after CoinChanged,
         // puts back the real title and count, and the next UpdateHint decides about the hint by
         // its own flags.
         Open<UIFrameFront>(Panel::UIFrameFront, [](UIFrameFront& bar) {
             bar.txt_title->SetText("Lantern Quarter");
             bar.ShowDiamondCount(24);
             bar.ShowDiamond();
             bar.setTipsObj->SetActive(true);
         });
     }},
    {"reading-settings", [] { UI::UIManager::instance->OpenPanel(Panel::UISetInGame); }},
    {"reading-settings-text",
     [] { Open<UISetInGame>(Panel::UISetInGame, [](UISetInGame& view) { view.fontToggle->SetOn(true); }); }},
    {"reading-settings-keep", [] { UI::UIManager::instance->OpenPanel(Panel::UIChangeFont); }},
    // Rows take their height from their texts, and their pictures from an open book.
    {"history", [] { History(10); }, UI::Situation::DrivenOnly},
    {"history-empty", [] { History(0); }},
    {"history-long", [] { History(3000); }, UI::Situation::DrivenOnly},
    {"outfit", [] { Outfit(0); }},
    {"outfit-priced", [] { Outfit(12); }},
    {"outfit-long", [] { Outfit(0, 8); }, UI::Situation::DrivenOnly},
    // The advert that pays for the first option of the open choice, to its end.
    {"video-watched",
     [] {
         // Only the first option that is active gets the call; with none, nothing happens.
         for (const auto& option : engine::Engine::Get().scene.Root().GetAll<OviBranchOptionWidget>())
             if (option->Owner().Active()) return option->VideoPlayOver();
     },
     UI::Situation::DrivenOnly},
};

}  // namespace
}  // namespace hud_situations
