#include "story/stage/choices/UISelectModel.h"
#include "story/stage/hud/UIClick.h"
#include "story/stage/hud/UIFrameFront.h"
#include "story/stage/hud/UIHistoryBack.h"
#include "story/stage/props/phone/UIPhoneSocial.h"
#include "ui/Panels.h"

void UI::AddStagePanels(PanelTable& table) {
    table.Add<CtrlFrameFront>(EUIPanel::UIFrameFront);
    table.Add<CtrlClick>(EUIPanel::UIClick);
    table.Add<CtrlSelectModel>(EUIPanel::UISelectModel);
    table.Add<CtrlHistoryBack>(EUIPanel::UIHistoryBack);
    table.Add<CtrlPhoneSocial>(EUIPanel::UIPhoneSocial);
}
