#include "preview/dev/GMToolLogic.h"

#include "engine/Engine.h"
#include "preview/dev/DevLayout.h"
#include "preview/dev/UIDebuger.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/ZelGameScriptLogic.h"

void GMToolLogic::OpenDebugerView() {
    if (!view) {
        const std::vector<UIDebuger*> placed = engine::Engine::Get().scene.Root().GetAll<UIDebuger>(true);
        if (!placed.empty()) {
            view = placed.front();
        } else if (const engine::SceneObject* made = MakeDevLayout("UIDebuger")) {
            view = made->Get<UIDebuger>();
        }
    }
    KeepPast();
    if (view) view->SetActive(true);
}

void GMToolLogic::KeepPast() {
    if (!std::exchange(keepsPast, true)) ZelGameJLogic::onArrive.Add(this, &GMToolLogic::Note);
}

void GMToolLogic::Note(ZelJDNode& node) {
    const ZelJDNodeRef& first = ZelDataManager::data->jdataDict.begin()->second;
    if (std::exchange(firstNode, first) != first) past.clear();
    past[node.line] = {ZelGameScriptLogic::Values(), openBook.chapter.returning};
}

void GMToolLogic::GoBackTo(const ZelJDNode& node) {
    if (const auto later = past.upper_bound(node.line); later != past.begin()) {
        const std::map<std::string, std::string> now = ZelGameScriptLogic::Values();
        const auto& [line, then] = *std::prev(later);
        for (const auto& [name, value] : then.values)
            if (const auto known = now.find(name); known == now.end() || known->second != value)
                ZelGameScriptLogic::UpdateVarious(name, value);
        openBook.chapter.returning = line == node.line && then.hasCounted;
    }
    ZelGameJLogic::DebugRunActionByLine(node.line);
}

CLASS_MEMBERS(GMToolLogic, HotFix::ScriptBase, PROPERTY(Instance), view, Init, OpenDebugerView)
