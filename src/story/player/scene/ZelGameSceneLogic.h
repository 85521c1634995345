#pragma once

// Decides which place is shown, and remembers it. There are two background views: "BGMain" behind the main stage, and
// "BGTel" in a video call. Commands act on the current one. Each view has a stored state, which goes to the server with
// every change and is all that is needed to show the view again as it was.

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/Any.h"
#include "core/Delegate.h"
#include "core/OrderedMap.h"
#include "story/data/state/ZelSceneData.h"

namespace engine {
class Image;
}
class ABSceneExt;
class BackGroundCamera;
class BackGroundCamera2;
class BackGroundMono;
class ZelCommand;
class ZelJDNode;

ENUM_TYPE(ESwing, Left = 0, Midden = 1, Right = 2)  // where the speaker stands; scripts know the middle by this name

class SceneDataAndMono : public core::Object {
    CLASS_TYPE(SceneDataAndMono)

public:
    core::Ref<BackGroundMono> mono;  // null for a state that was restored before its view was there
    ZelSceneDataRef data;            // null until the first command
};

class ZelGameSceneLogic : public core::Object {
    CLASS_TYPE(ZelGameSceneLogic)

public:
    using Action = core::Delegate<void()>;
    static inline ZelGameSceneLogic* instance = nullptr;
    ~ZelGameSceneLogic() override;

    // --- For the session and the runner
    static void Init() { curSwing = ESwing::Midden; }
    static void LoadInit() {}
    static void RunPre();
    static void UpdateCurrentScene();     // shows every stored state at once
    static void BeginNextChapter();       // in the dark, until it sets a place or goes on in the one that it finds
    static void Run(ZelJDNode& curNode);  // while a line is read, the next place is decoded
    static void ExeCommand(ZelJDNode& curNode);
    static bool completed();  // there is a view, and nothing moves in it that the story waits for
    static void Reset(bool inGame) {}
    static void Exit();

    // --- Views
    static inline core::Ref<BackGroundCamera> backGroundCamera;
    static inline core::Ref<BackGroundCamera2> backGroundCamera2;
    static inline core::Ref<BackGroundMono> currentBG;
    static inline core::OrderedMap<std::string, std::shared_ptr<SceneDataAndMono>> sceneDataMonoDict;

    static void SetCurrentBG(const std::string& name, bool init = false);
    static void AddBackground(const std::string& name, BackGroundMono* bgMono);
    static void RemoveBackground(const std::string& name) { sceneDataMonoDict.erase(name); }
    static BackGroundMono* GetSceneMonoByName(const std::string& name);
    static ZelSceneDataRef GetSceneDataByName(const std::string& name);
    static void SetCurrentSceneData(const ZelSceneDataRef& state);  // the stored one takes what is set in it
    static void SetBackGroundRawImage(engine::Image* rimage);       // "BGTel" is drawn into it; null ends that
    static void CloseCamera();

    // --- The place gives way a little to whoever speaks
    static constexpr float c_SwingX = -60, c_Swing2X = -120;
    static inline ESwing curSwing = ESwing::Midden;
    static void Swing(ESwing es);

    // --- Saving and restoring
    static void UpdateServerScene(const std::string& sceneName);
    static void UpdateServerSceneEffectAct(const core::Json& jsonData);
    static void ParseServerScene(const std::string& name, const core::Json& jd);

    // --- Pictures. The last few stay in memory.
    static inline std::map<std::string, std::shared_ptr<ABSceneExt>> bgABExtDict;
    static inline std::vector<std::string> cacheBGNameList;  // the loaded ones, oldest first

    static bool IsColorBG(const std::string& name);
    static bool CheckAndCreateABExt(const std::string& name);  // false when it is not on the device
    // At once: a picture or a template, as ABSceneExt holds them. Empty when there is none.
    static core::Any GetBackGroundByName(const std::string& name, bool& isPrefab);
    static void AddCacheListName(const std::string& name);
    // Decoded by a worker. The first two go on with `action` also when the picture is missing.
    static void LoadCurrentSceneRes(Action action);  // those of the stored states, else the story's next
    static void PreLoadSceneMemRes(const std::string& name, Action action);
    static void ExecPreLoadNextScene();  // with nobody waiting
    static void ProLoadScene(const std::string& curLoadName, Action action, Action failedAction);

private:
    static SceneDataAndMono& EntryOf(const std::string& name);  // made when missing
    static std::string CurrentViewName();
    static ZelSceneData& CurrentState();
    static void Show(BackGroundMono& view, const ZelSceneData& state, bool first);

    static bool HasPlace(const std::string& name);  // a colour, or a picture that the book has
    static void SetBackground(const ZelCommand& command);
    static void ActOnBackground(const ZelCommand& command);
    static void SetLook(const ZelCommand& command);
    static void SetWeather(const ZelCommand& command);
    static void StartAct(const ZelCommand& command, EEfect kind);

    static inline int exits = 0;
};
