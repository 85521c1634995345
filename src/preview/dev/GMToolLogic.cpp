/*
 * Shows the one debugger view: the one already held if there is one, else one placed in the scene,
 * else a new one from its layout. When none of these yields a view, nothing opens.
 */
#include "preview/dev/GMToolLogic.h"

#include "engine/Engine.h"
#include "preview/dev/DevLayout.h"
#include "preview/dev/UIDebuger.h"

void GMToolLogic::OpenDebugerView() {
    if (!view) {
        const std::vector<UIDebuger*> placed = engine::Engine::Get().scene.Root().GetAll<UIDebuger>(true);
        if (!placed.empty()) {
            view = placed.front();
        } else if (const engine::SceneObject* made = MakeDevLayout("UIDebuger")) {
            view = made->Get<UIDebuger>();
        }
    }
    if (view) view->SetActive(true);
}

CLASS_MEMBERS(GMToolLogic, HotFix::ScriptBase, PROPERTY(Instance), view, Init, OpenDebugerView)
