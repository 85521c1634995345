/*
 * Keeps the chosen background, has its picture fetched when it is missing, and puts it on the
 * scene node. SetCurrentSceneName only stores a choice and sends PreView_SelectScene; drawing
 * starts with ReLoad. That asks CheckDownloadSceneTex, and RefreshScene runs either at once or
 * from the callback of the download.
 */
#include "preview/art/ViewSceneLogic.h"

#include <algorithm>

#include "core/Files.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "engine/Engine.h"
#include "preview/art/GamePreView.h"
#include "preview/art/NameLists.h"
#include "preview/art/ViewDownloadLogic.h"
#include "story/data/book/ZelResourceManager.h"

namespace {

constexpr const char* kSceneSetting = "CurrentSceneName";

bool BookHasScene(const std::string& name) {
    const std::vector<std::string> names = ViewSceneLogic::sceneNameList();
    return std::ranges::find(names, name) != names.end();
}

// The server knows it by its name as it is, the device in lower case.
std::string ScenePath(const std::string& name) { return ViewDownloadLogic::OfBook("background/" + name + ".jpg"); }
// Only the scene's name is put in lower case, not the book's folder: "Park" is fetched as
// background/Park.jpg and stored as background/park.jpg.
std::string SceneFile(const std::string& name) { return ViewDownloadLogic::Local(ScenePath(core::ToLower(name))); }

}  // namespace

void ViewSceneLogic::Init() {
    // FrontOrNextScene has two overloads, so the cast is needed to pick the one that handles
    // events.
    const auto step = static_cast<void (*)(int, const EventArgs&)>(&FrontOrNextScene);
    EventManager::AddStaticHandler(step, {EEvent::PreView_FrontScene, EEvent::PreView_NextScene});
    m_CurrentSceneName = engine::Engine::Get().settings.GetText(kSceneSetting);
    LoadDefault();
}

std::vector<std::string> ViewSceneLogic::sceneNameList() {
    return DistinctNames(ZelResourceManager::scenes(), &SceneDef::name);
}

void ViewSceneLogic::LoadDefault() {
    // A name that is already held, such as the stored one, is reloaded; the first of the list is
    // taken only when there is none.
    if (!m_CurrentSceneName.empty()) return ReLoad();
    if (const std::vector<std::string> names = sceneNameList(); !names.empty()) SetCurrentSceneName(names.front());
}

void ViewSceneLogic::SetCurrentSceneName(const std::string& sceneName) {
    // A name the book lacks changes neither the setting nor the current choice, and sends no
    // event.
    if (!BookHasScene(sceneName)) return;
    engine::Engine::Get().settings.SetText(kSceneSetting, m_CurrentSceneName = sceneName);
    EventManager::SendEvent(EEvent::PreView_SelectScene);
}

void ViewSceneLogic::SetSceneNode(SceneNode* cn) {
    sceneNode = cn;
    ReLoad();
}

void ViewSceneLogic::FrontOrNextScene(int event, const EventArgs&) {
    FrontOrNextScene(m_CurrentSceneName, event != static_cast<int>(EEvent::PreView_FrontScene));
}

void ViewSceneLogic::FrontOrNextScene(const std::string& name, bool isNext) {
    // When NameBeside yields nothing, the current choice stays.
    if (const auto beside = NameBeside(sceneNameList(), name, isNext)) SetCurrentSceneName(*beside);
}

void ViewSceneLogic::ReLoad() {
    if (!CheckDownloadSceneTex(false)) RefreshScene(m_CurrentSceneName);
}

bool ViewSceneLogic::CheckDownloadSceneTex(bool isForceDownload) {
    // The callback may run after another scene was chosen, so it carries its own copy of the name
    // for RefreshScene to compare.
    const std::string name = m_CurrentSceneName;
    // Nothing can be fetched for a name outside the book; true keeps ReLoad from trying to draw
    // it.
    if (!BookHasScene(name)) return true;
    if (!isForceDownload && core::Files::Exists(SceneFile(name))) return false;
    ViewDownloadLogic::Fetch(ScenePath(name), SceneFile(name), [name] { RefreshScene(name); });
    return true;
}

void ViewSceneLogic::RefreshScene(const std::string& n) {
    // If A is chosen and then B while A is still loading, A's file is stored but not shown.
    if (n != m_CurrentSceneName) return;
    const std::optional<std::string> bytes = core::Files::Read(SceneFile(n));
    if (!bytes) return core::Log::Warning("The background {} is a template object, not a picture.", n);
    engine::TextureRef texture;
    // Bytes that cannot be decoded end in a warning, and the node keeps the picture it had.
    try {
        texture = engine::Texture::Decode(*bytes, n);
    } catch (const std::exception& error) {
        return core::Log::Warning("The background {} cannot be shown: {}", n, error.what());
    }
    // Without a node the file simply waits on the device; SetSceneNode reloads and shows it later.
    if (!sceneNode) return;
    sceneNode->Show(engine::Sprite::Whole(texture));
    sceneNode->MoveBg(pos);
    if (GamePreView::instance) GamePreView::instance->scenePosSlider->SetValue(pos);
}

CLASS_MEMBERS(ViewSceneLogic, core::Object, sceneNode, pos, m_CurrentSceneName, PROPERTY(currentSceneName),
              PROPERTY(sceneNameList), Init, LoadDefault, SetCurrentSceneName, SetSceneNode,
              OVERLOAD(FrontOrNextScene, void(int, const EventArgs&)),
              OVERLOAD(FrontOrNextScene, void(const std::string&, bool)), ReLoad, ReDownload, CheckDownloadSceneTex,
              RefreshScene)
