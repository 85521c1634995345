#pragma once

// The story player's module for all on the story screen that is not text, characters, places or sound: it puts up the
// stage, the pop-ups and the panels around them, and keeps their state and the look of the frames.
//
// For each book: ParseServerToUI, LoadInit, PreLoadABFile, PreLoadUIMemRes, RunPre, UpdateCurrentUI; then Run for every
// node, Reset between chapters, and Exit.

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/Delegate.h"
#include "core/Json.h"
#include "engine/scene/SceneObject.h"
#include "story/player/ui/UIFrameData.h"
#include "ui/EUIPanel.h"

class UIABExt;
class ZelCommand;
class ZelGameUIData;
class ZelJDNode;
enum class EStage : int;
struct InputVar;
struct PhoneNewsData;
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
    static void RestartTipTiming();  // for a command that waits for a tap as a line does
    static void TipsPause(bool pause);
    static void ForceShowOnClickUI();
    static void HideOnClickUI();

    // --- Objects of the story screen
    // The object of that name on a layer, or a new one, switched off, from the layout of that name. Null, with a line
    // in the log, when there is neither.
    static engine::RectTransform* LoadRes(const std::string& name, UI::PanelType layer);
    static void CloseUI(const std::string& key);
    static engine::SceneObject* GetStageObject(const std::string& name);

    // --- Commands that open pop-ups. `done` runs when the reader has finished with one, and it is hidden.
    using Texts = std::vector<std::string>;
    static void ExeCommand(ZelJDNode& node, bool& isAddKey);  // false: a sign that goes marks no place
    static void ShowBlackTypeWrite(ZelCommand& cmd, Callback done);
    static void ShowBlackTypeWrite(const Texts& list, Callback done);  // text, font size, speed, duration
    static void ShowWarningText(ZelCommand& cmd, Callback done);
    static void ShowWarningText(const Texts& list, Callback done);  // text, "show" for a button, font size, speed
    static void ShowNewsPaper(ZelCommand& cmd, Callback done);
    static void ShowNewsPaper(const Texts& list, Callback done);
    static void ShowPunchCard(ZelCommand& cmd, Callback done);
    static void ShowPunchCard(const std::string& time, Callback done);
    static void ShowLetter(ZelCommand& cmd, Callback done);
    static void ShowLetter(const Texts& lines, float interval, Callback done);
    static void ShowPhoneNews(const PhoneNewsData& news, Callback done);
    static void ShowPhoneEmail(const std::string& name, const std::string& message, Callback done);
    static void ShowPhoneDynamic(const std::string& json, Callback done);
    static void ShowBox(Callback done);
    static void ShowInputRoleName(const std::string& bindingName, bool useSystemName, Callback done);
    static void ShowInputVar(const InputVar& input, Callback done);
    // Over the stage that is up. A phone that comes later hides it, and one that goes leaves it to the place.
    static void ShowUISign(const std::string& kind, const std::string& image, const std::string& parameter);
    static void HangSignOver(EStage stage);

    // --- The map and the book of names
    static void ShowUIMaze(int index, int type, Callback done);  // type 1: the map; 0: its thumbnail; else the place
    static void CloseUIMaze();
    static void UploadMazeToServer(int index);
    static void ShowUIEliminate(const std::string& position, Callback done);
    static void UploadEliminateToServer(const std::vector<int>& rows);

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
