#pragma once

// The main stage: narration, characters who speak and think, and choices, over the place.
//
// A line comes in steps, each begun by the end of the one before: whoever stood there leaves, the speaker or the box
// arrives, the text is typed. From the first word on it stays for its reading delay, and only then do taps count.

#include <map>
#include <string>
#include <vector>

#include "app/EventManager.h"
#include "engine/layout/Layout.h"
#include "engine/ui/Canvas.h"
#include "story/stage/StageBase.h"
#include "story/stage/frames/OviNarrative.h"

class OviCharacter;

class StageMain : public StageBase {
    CLASS_TYPE(StageMain)
    CLASS_FIELDS((engine::Ref<ImageSelectBranchMono>, imageSelect), (engine::Ref<OviNarrative>, narrative),
                 (engine::Template, characterTemplate), (engine::Ref<engine::SceneObject>, chapterFree),
                 (engine::Ref<engine::Canvas>, shade))

public:
    bool completed = true;  // the line's reading delay is over
    std::string currentText;
    engine::Ref<OviCharacter> currentCharacter;
    engine::Ref<SelectBranchMono> m_CurrentBranch;  // the list that is open
    engine::Ref<engine::RectTransform> m_CharacterTr;

    void Init() override;
    void Show(ZelStage* stage) override;
    void Hide(Callback callback) override;

    // --- A node
    void RunNode(ZelJDNode& node) override;
    bool GetCompleted() override;
    bool HidesWords() const override { return Frame().textWindow->HidesEnd(); }
    void FastForward() override;
    void CompleteCurrent(Callback callback) override;
    void ExitSelectMono(Callback callback);  // without an open list, not even the callback runs

    // --- Its steps. `delay` is the node's: seconds as a text, empty for the usual ones.
    void PlayZelNode(OviCharacter& character, ZelJDNode& node);
    void PlayNarrative(const std::string& text, const std::string& delay, Callback callback);
    void DelayWait(const std::string& delay, Callback callback);
    void HideCharacter(Callback callback);
    void HideNarrative();

    // --- Characters: one widget for each name, from its first line on
    std::string GetCurrentCharacter() const;  // empty when nobody speaks
    void SetCurrentCharacter(OviCharacter* character);
    std::vector<std::string> GetCharacterListName() const;
    OviCharacter* GetCharacterByName(const std::string& name) const;
    OviCharacter* GetCharacterAndCreateByName(const std::string& name);  // null when its art does not load
    OviCharacter* CreateCharacterByName(const std::string& name);
    void RemoveCharacterByName(const std::string& name);
    void SetCharacterPosByScreenHeight();

    // --- Looks
    void ReplaceFont();
    void RefreshUIFrame();
    void ChangeFrameColor();
    void RefreshGameFont(int event, const EventArgs& args);
    void SetChapterFreeState(int event, const EventArgs& args);

protected:
    void OnCreate() override;
    void OnLateFrame(float dt) override;

private:
    void Clear(Callback then);
    StoryFrame& Frame() const;  // of the line
    void PlayWithoutSpeaker(ZelJDNode& node);
    void Open(SelectBranchMono& list, ZelJDNode& node, float scale);
    void EndLine();

    std::map<std::string, engine::Ref<OviCharacter>> m_Characters;
    engine::RoutineId readingDelay = 0;
};
