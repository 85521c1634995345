/*
 * Registers the controllers of the stage panels in the caller's table under their EUIPanel keys;
 * most go through AddToStory, while UIHistoryBack is added to the table directly.
 */
#include "story/stage/choices/UISelectModel.h"
#include "story/stage/hud/UIClick.h"
#include "story/stage/hud/UIFrameFront.h"
#include "story/stage/hud/UIHistoryBack.h"
#include "story/stage/props/phone/UIPhoneSocial.h"
#include "ui/Panels.h"

void UI::AddStagePanels(PanelTable& table) {
    AddToStory<CtrlFrameFront>(table, EUIPanel::UIFrameFront);
    AddToStory<CtrlClick>(table, EUIPanel::UIClick);
    AddToStory<CtrlSelectModel>(table, EUIPanel::UISelectModel);
    table.Add<CtrlHistoryBack>(EUIPanel::UIHistoryBack);
    AddToStory<CtrlPhoneSocial>(table, EUIPanel::UIPhoneSocial);
}
