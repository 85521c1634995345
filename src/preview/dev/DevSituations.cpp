/*
 * Registers the controller of the hot fix test panel and names the situations that open developer
 * views. Most are made straight from a layout by MakeDevLayout, while the debugger goes through
 * GMToolLogic and the hot fix test through the panel manager, by the id registered here.
 */
#include "preview/dev/DevLayout.h"
#include "preview/dev/GMToolLogic.h"
#include "preview/trials/HotFixTest.h"
#include "ui/Panels.h"
#include "ui/Situations.h"

namespace UI {

void AddDevPanels(PanelTable& table) { table.Add<CtrlHotFixMono>(EUIPanel::UIHotFixTestMono); }

namespace {

const Situations kDevSituations = {
    {"debugger", [] { GMToolLogic::Instance->OpenDebugerView(); }, Situation::DrivenOnly},
    {"script-console", [] { MakeDevLayout("Example1"); }, Situation::DrivenOnly},
    {"script-pad", [] { MakeDevLayout("Example2"); }, Situation::DrivenOnly},
    {"trials", [] { MakeDevLayout("Trials"); }, Situation::DrivenOnly},
    {"video-test", [] { MakeDevLayout("UIVideoTest"); }, Situation::DrivenOnly},
    {"hot-fix-test", [] { UIManager::instance->OpenPanel(EUIPanel::UIHotFixTestMono); }, Situation::DrivenOnly},
};

}  // namespace

}  // namespace UI
