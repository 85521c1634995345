/*
 * Registers the home screen's panels with their controllers and fills the function hooks in
 * Screens, which let other code reach the home controller without including it. The controller is
 * looked up at each call, not when the hook is set.
 */
#include "screens/library/discover/UIBookAll.h"
#include "screens/library/discover/UIBookCommingSoon.h"
#include "screens/library/discover/UIBookMore.h"
#include "screens/library/home/UIMain.h"
#include "screens/library/picks/UIRecommentContent.h"
#include "services/Screens.h"
#include "ui/Panels.h"

namespace UI {

namespace {

template <auto method>
auto OfHome() {
    auto* const home = UIManager::instance->GetController<CtrlMain>();
    // Without a home controller the result is an empty value of the method's own return type. For
    // void that is void(), so one template serves all the hooks.
    return home ? (home->*method)() : decltype((home->*method)())();
}

}  // namespace

void AddHomePanels(PanelTable& table) {
    table.Add<CtrlMain>(EUIPanel::UIMain);
    table.Add<CtrlBookMore>(EUIPanel::UIBookMore);
    table.Add<CtrlBookAll>(EUIPanel::UIBookAll);
    table.Add<CtrlRecommentContent>(EUIPanel::UIRecommentContent);
    table.Add<CtrlBookCommingSoon>(EUIPanel::UIBookCommingSoon);

    Screens::openAdvert = &OfHome<&CtrlMain::OpenBookAd>;
    Screens::shakeAdvert = &OfHome<&CtrlMain::ShakeBookAd>;
    Screens::hideAdvert = &OfHome<&CtrlMain::HideBookAd>;
    Screens::isOwnPageOpen = [] { return OfHome<&CtrlMain::GetCurrentIndex>() == UIMain::kMe; };
}

}  // namespace UI
