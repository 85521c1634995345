#pragma once

// The place of the preview: fetches its picture when it is first chosen, and shows it.

#include <string>
#include <vector>

#include "app/EventManager.h"
#include "preview/art/PreviewNodes.h"

class ViewSceneLogic : public core::Object {
    CLASS_TYPE(ViewSceneLogic)

public:
    static inline engine::Ref<SceneNode> sceneNode;
    static inline float pos = 0.5f;  // at which a new picture is shown: 0 is its left edge, 1 its right
    static inline std::string m_CurrentSceneName;
    static const std::string& currentSceneName() { return m_CurrentSceneName; }
    static std::vector<std::string> sceneNameList();

    static void Init();
    static void LoadDefault();
    static void SetCurrentSceneName(const std::string& sceneName);
    static void SetSceneNode(SceneNode* cn);
    static void FrontOrNextScene(int event, const EventArgs& args);
    static void FrontOrNextScene(const std::string& name, bool isNext);  // from that place on through the list

    static void ReLoad();
    static void ReDownload() { CheckDownloadSceneTex(true); }
    static bool CheckDownloadSceneTex(bool isForceDownload);  // true while the picture is not on the device
    static void RefreshScene(const std::string& n);           // unless another one was chosen meanwhile
};
