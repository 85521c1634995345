#pragma once

// One character on the main stage: its figure, the bubble beside its head, and the frames in which it speaks and thinks
// (the block `stage-character`). It slides in from its side with its first line, and stays until it is told to leave.

#include <string>

#include "app/EventManager.h"
#include "story/stage/characters/OviCharacterArt.h"
#include "story/stage/characters/OviCharacterEmotion.h"
#include "story/stage/frames/OviCharacterDialog.h"

namespace engine {
class Animator;
}
class CharacterDef;
class EffectCountTime;

ENUM_TYPE(OviCharacterSide, Left = 0, Right = 1)

class OviCharacter : public engine::Component {
    CLASS_TYPE(OviCharacter)
    CLASS_FIELDS((engine::Ref<OviCharacterArt>, art), (engine::Ref<OviCharacterEmotion>, emotion),
                 (engine::Ref<OviCharacterDialog>, dialog, think))

public:
    using Action = core::Delegate<void()>;

    // --- Parts of the frames, known from Init on
    engine::Ref<SelectBranchMono> dialogSelectBranch, thinkSelectBranch;
    engine::Ref<EffectCountTime> countEffect;

    std::shared_ptr<CharacterDef> charDef;  // null for somebody whom the book does not know
    std::shared_ptr<OviCharacterDef> def;   // in its place, by InitializeDef

    void Init();
    void Initialize(const std::string& charName);  // unseen, in its look of now
    void InitializeDef(const std::shared_ptr<OviCharacterDef>& definition);

    // --- Coming and going. `action` runs at the end of the slide; a later call takes its place.
    OviCharacterSide side = OviCharacterSide::Left;
    bool isShow = false, isPlayShowCharAnima = false;
    void Show(Action action);
    void Hide(Action action);
    void AnimationCompleteEvent(const std::string& clipName);

    // --- A line. `action` runs when the character and its frame stand, right before the first word.
    void PlayDialog(const std::string& text, Action action) { Speak(*dialog, *think, text, std::move(action)); }
    void PlayThink(const std::string& text, Action action) { Speak(*think, *dialog, text, std::move(action)); }
    void UpdateDialogFrameSize(bool monologue, const std::string& text);
    void RefreshUIFrame(const std::string& text, bool isReplayTypeWrite);  // fits and types it anew
    void RefreshUIFrame() {}
    void CompleteCurrentDialog();
    bool playing() const;  // it is typing
    OviCharacterDialog& ShownFrame() const { return think->Owner().ActiveSelf() ? *think : *dialog; }

    // --- Looks
    void ChangeFace(const std::string& face);  // an empty one is a voice without a figure
    void ChangeAnyPart(const std::string& part, const std::string& partValue);
    void ChangeFrameColor();
    void InputRoleNameCompleted(int event, const EventArgs& args);

protected:
private:
    void Prepare(const std::string& shownName);
    void Slide(const char* clip, float speed, Action action);
    void Speak(OviCharacterDialog& frame, OviCharacterDialog& other, const std::string& text, Action action);

    engine::Ref<engine::Animator> _animator;
    Action _callback;
    std::string awaitedClip;
};
