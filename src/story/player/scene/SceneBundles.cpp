// The pictures of places: their bundles, loading ahead, and how many stay in memory.

#include "app/helpers/Extensions.h"
#include "core/Log.h"
#include "story/data/ZelConfig.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/data/download/ZelBookEnumConst.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/scene/ABSceneExt.h"
#include "story/player/scene/ZelGameSceneLogic.h"

namespace {

// AddCacheListName keeps to this limit: a fourth name pushes out the one that was asked for
// longest ago.
constexpr std::size_t kPlacesInMemory = 3;  // of 17 MB each

// The next picture that the story sets on its way from the reader's node; empty when none comes soon.
std::string NextPlace() {
    constexpr int kNodesAhead = 12;
    // The search begins at the running node, else at the one found by currentKey, else at the
    // chapter's first. That node is looked at too, so the loop sees up to 13 nodes.
    ZelJDNodeRef node = ZelGameJLogic::currentNode;
    if (!node) node = ZelDataManager::GetJNodeByKey(GameLogic::currentKey);
    if (!node) node = ZelDataManager::data->startJNode;
    for (int i = 0; node && i <= kNodesAhead; ++i, node = ZelDataManager::GetJNodeByKey(node->nextKey())) {
        const core::Json command = node->GetJsonByKey("cmd");
        if (command.GetText("m") != "background" || command.GetText("a") != "set") continue;
        const std::string name = command["p"].GetText("n");
        // A colour has nothing to load, and a command without a name changes the place that stands
        // there, so the walk goes on past both.
        if (!name.empty() && !ZelConfig::IsColor(name)) return name;
    }
    return {};
}

}  // namespace

bool ZelGameSceneLogic::IsColorBG(const std::string& name) { return ZelConfig::IsColor(name); }

// True for a colour as well, though that gets no entry in bgABExtDict, so a lookup afterwards may
// still give null. A bundle that cannot be opened is not entered, and the next call tries it
// again; Run depends on this for files that come late.
bool ZelGameSceneLogic::CheckAndCreateABExt(const std::string& name) {
    if (name.empty()) return false;
    if (IsColorBG(name) || Extensions::GetValue(bgABExtDict, name)) return true;
    const auto bundle = std::make_shared<ABSceneExt>(name);
    if (!GameLogic::useLocalData && !bundle->OpenNow()) return false;
    bundle->loaded = true;
    bgABExtDict[name] = bundle;
    return true;
}

bool ZelGameSceneLogic::HasPlace(const std::string& name) {
    // One that could not be fetched is there for who returns.
    if (!CheckAndCreateABExt(name))
        return ZelResourceManager::GetHash128String(ZelBookEnumConst::GetKeyByTypeName(DownLoadType::background, name))
            .has_value();
    const auto bundle = Extensions::GetValue(bgABExtDict, name);
    // A colour has no bundle, and one that is not open cannot be searched; both count as there. An
    // open bundle has to contain the name.
    return !bundle || !bundle->ab || bundle->ab->Find(name);
}

core::Any ZelGameSceneLogic::GetBackGroundByName(const std::string& name, bool& isPrefab) {
    isPrefab = false;
    if (name.empty() || IsColorBG(name)) return {};
    // Whoever asks for a place that is missing reports it.
    if (!CheckAndCreateABExt(name)) {
        core::Log::Info("检测到没有背景资源: {}", name);
        return {};
    }
    const auto bundle = bgABExtDict[name];
    bundle->LoadScene(name);
    isPrefab = bundle->isPrefab();
    core::Log::Info("{}{}", bundle->cache() ? "加载成功了背景图: " : "没有该背景图: ", name);
    // What did not load stays off the list, or it would push a picture out of memory for nothing.
    if (bundle->cache()) AddCacheListName(name);
    return bundle->cache();
}

// A view keeps the picture that it shows, whatever is given back here.
void ZelGameSceneLogic::AddCacheListName(const std::string& name) {
    // Taking the name out before adding it at the end keeps the list in order of last use. With A,
    // B, C in memory, asking for A gives B, C, A, and a new D then drops B.
    std::erase(cacheBGNameList, name);
    cacheBGNameList.push_back(name);
    while (cacheBGNameList.size() > kPlacesInMemory) {
        // This has to be a copy, since the erase below destroys the string in the list.
        const std::string oldest = cacheBGNameList.front();
        cacheBGNameList.erase(cacheBGNameList.begin());
        core::Log::Info("释放掉了开始的缓存背景: {}", oldest);
        // The bundle stays in bgABExtDict, so a later request for this name finds it registered
        // and loads the picture again.
        if (const auto bundle = Extensions::GetValue(bgABExtDict, oldest)) bundle->RemoveRes(oldest);
    }
}

// Creates no bundle itself: CheckAndCreateABExt must have succeeded for the name before, or this
// ends in failedAction.
void ZelGameSceneLogic::ProLoadScene(const std::string& curLoadName, Action action, Action failedAction) {
    const auto bundle = Extensions::GetValue(bgABExtDict, curLoadName);
    if (!bundle) {
        core::Log::Warning("加载失败..{}", curLoadName);
        return failedAction();
    }
    bundle->SyncLoadABRes(
        curLoadName,
        [curLoadName, action](const core::Any&) {
            AddCacheListName(curLoadName);
            action();
        },
        [curLoadName, failedAction, before = exits] {
            // Exit raises exits, so a failure that comes after it is dropped: with before at 4 and
            // exits now at 5, failedAction does not run.
            if (exits != before) return;
            if (GameLogic::forceErrorPause) core::Log::Warning("加载场景[{}失败!!", curLoadName);
            failedAction();
        });
}

// The action runs after success and failure alike, because the callers wait for the attempt to be
// over and not for a picture.
void ZelGameSceneLogic::PreLoadSceneMemRes(const std::string& name, Action action) {
    if (IsColorBG(name) || !CheckAndCreateABExt(name)) return action();
    ProLoadScene(name, action, action);
}

void ZelGameSceneLogic::LoadCurrentSceneRes(Action action) {
    std::vector<std::string> names;
    for (const auto& [view, entry] : sceneDataMonoDict)
        if (entry && entry->data && !entry->data->backgroundName.empty()) names.push_back(entry->data->backgroundName);
    // The name may be empty here, and PreLoadSceneMemRes then runs the action at once, so the wait
    // below still ends.
    if (names.empty()) names.push_back(NextPlace());
    // The copies of this delegate share one count, which is complete before the first load starts.
    // With two views it goes from 2 to 1 to 0, and action runs once at 0, even if the first
    // picture is ready immediately.
    const Action loaded = [action, waits = std::make_shared<std::size_t>(names.size())] {
        if (--*waits == 0) action();
    };
    for (const std::string& each : names) PreLoadSceneMemRes(each, loaded);
}

void ZelGameSceneLogic::ExecPreLoadNextScene() {
    const std::string name = NextPlace();
    if (name.empty()) return core::Log::Info("暂时没有需要加载的资源");
    if (!CheckAndCreateABExt(name)) return core::Log::Info("检测到没有背景资源，需要强制下载");
    ProLoadScene(name, {}, {});
}
