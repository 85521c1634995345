#pragma once

// The story player's module for all on the story screen that is not text, characters, places or sound: it puts up the
// stage, the pop-ups and the panels around them, and keeps their state and the look of the frames.
//
// For each book: ParseServerToUI, LoadInit, PreLoadABFile, PreLoadUIMemRes, RunPre, UpdateCurrentUI; then Run for every
// node, Reset between chapters, and Exit.

#include <map>
#include <memory>
#include <string>

#include "core/Delegate.h"
#include "core/Json.h"
#include "engine/scene/SceneObject.h"
#include "story/player/ui/UIFrameData.h"
#include "ui/EUIPanel.h"

class UIABExt;
class ZelCommand;
class ZelGameUIData;
class ZelJDNode;
namespace UI {
class CtrlClick;
}

class ZelGameUILogic : public core::Object {
    CLASS_TYPE(ZelGameUILogic)

public:
    using Callback = core::Delegate<void()>;

    static ZelGameUILogic& instance();
    static void Init();

    // --- The way through a book
    static void ParseServerToUI(const std::string& key, const core::Json& json);
    static void LoadInit();
    static void PreLoadABFile();
    static void PreLoadUIMemRes(Callback action);  // puts up the stage
    static void LoadStateCallback(Callback action);
    static void RunPre();
    static void UpdateCurrentUI();  // shows again what the saved state holds
    static void Run(ZelJDNode& node);
    static void Reset(bool inGame);
    static void Exit();
    static void UnLoadABFile();

    // --- Panels
    static void ShowUI(UI::EUIPanel panel);
    static void HideUI(UI::EUIPanel panel);
    static void RemoveUI(UI::EUIPanel panel);
    static void ShowFrontFrame();
    static void ShowSelectMode(ZelCommand& cmd);
    static void ShowChapterCompleted(bool isHasAchievement, bool isNextChapter, int bookTicketNum, bool purchased,
                                     std::int64_t time, int chapterId);
    static void ShowBookCompleted(bool isMaxBookChapter, bool isHasAchievement, const std::string& recommentBookId);

    // --- The hint to tap; nothing happens while no chapter runs
    static void ResetTipTiming();
    static void TipsPause(bool pause);
    static void ForceShowOnClickUI();
    static void HideOnClickUI();

    // --- Objects of the story screen
    // The object of that name on a layer, or a new one, switched off, from the layout of that name. Null, with a line
    // in the log, when there is neither.
    static engine::RectTransform* LoadRes(const std::string& name, UI::PanelType layer);
    static void CloseUI(const std::string& key);
    static engine::SceneObject* GetStageObject(const std::string& name);

    // --- Commands that open pop-ups
    static void ExeCommand(ZelJDNode& node, bool& isAddKey);
    static void ShowUISign(const std::string& kind, const std::string& image, const std::string& parameter);

    // --- The saved state
    static ZelGameUIData& m_data();
    static void UploadToServer(const std::string& key, const std::string& value);
    static void UpdateJsonToServer(const std::string& key, const core::Json& json);  // without keeping it here

    // --- The look of the frames
    static inline std::string currentColor;                         // empty: the frames' own
    static inline std::shared_ptr<UIFrameData> currentUIFrameData;  // null until a colour is in force
    static inline std::map<std::string, std::shared_ptr<UIFrameData>> uiframeDataDict;
    static void UpdateStageUI();

    static inline std::map<std::string, std::shared_ptr<UIABExt>> uiABDict;
    static inline std::map<std::string, engine::Ref<engine::SceneObject>> stageDict;

private:
    static void DestroyStageObjects();
    static void ForgetBook();

    static inline engine::Ref<UI::CtrlClick> m_CtrlClick;
};
