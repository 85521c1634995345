/*
 * Puts one character on the stage: its art, its emotion, and one frame each for speech and
 * thought. Initialize sets it up from the book, InitializeDef from a given definition. Show and
 * Hide start an animator clip through Slide, which stores one callback for that clip's end. Speak
 * combines these with the frames' own slides, so that a line begins only when its speaker and
 * frame are in place. isShow turns at the start of a slide, not at its end.
 */
#include "story/stage/characters/OviCharacter.h"

#include "app/helpers/Extensions.h"
#include "engine/anim/Animator.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/stage/OviAnimationSettings.h"
#include "story/stage/background/effects/EffectCountTime.h"

void OviCharacter::Init() {
    side = OviCharacterSide::Left;
    dialogSelectBranch = dialog->branch;
    thinkSelectBranch = think->branch;
    countEffect = Extensions::Begin(dialog->Owner().GetAll<EffectCountTime>(true));
    // The rest is done once, or each further Initialize would register the handlers again. The
    // side and the branches above are reset every time.
    if (_animator) return;
    _animator = Owner().GetOrAdd<engine::Animator>();
    _animator->onEnd.Add(this, [this](const std::string& clip) {
        // Only the clip that Slide started last counts, so the end of another one can't set off
        // the new clip's action.
        if (clip == awaitedClip) AnimationCompleteEvent(clip);
    });
    EventManager::AddStaticHandler({this, &OviCharacter::InputRoleNameCompleted},
                                   {EEvent::CTRL_InputRoleNameCompleted});
}

void OviCharacter::Prepare(const std::string& shownName) {
    // Drops the action of a slide that was still under way, so it does not run for the new
    // character.
    _callback = {};
    emotion->Hide();
    for (OviCharacterDialog* frame : {&*dialog, &*think}) {
        frame->Hide();
        frame->SetName(shownName);
    }
}

void OviCharacter::Initialize(const std::string& charName) {
    Init();
    charDef = ZelResourceManager::GetCharacterDef(charName);
    if (!charDef)
        ZelGameCharacterLogic::ErrorOnce("缺少配置人物的关联! " + charName + " (info.json has no such character)");
    // Even a stranger's line should say who speaks.
    Prepare(charDef ? charDef->displayName : charName);
    for (OviCharacterDialog* frame : {&*dialog, &*think}) {
        frame->Init();
        if (frame->branch) frame->branch->Init();
    }
    // Played directly, not through Slide, because nothing waits for its end.
    _animator->Play("Init");
    ChangeFrameColor();
    art->characterName = charName;

    const ArtDefRef artDef = ZelGameCharacterLogic::GetCharacterArtDef(charName);
    art->SetActive(artDef != nullptr);
    // Without art the character can still speak: its frames are ready, and only the art is emptied
    // and hidden.
    if (!artDef) return art->PartReset();
    art->Initialize(charName);
    art->Modify(artDef->size, charDef->pos(), charDef->scale());
    ZelGameCharacterLogic::SetCurrentCharacterArt(*art);
}

// Works without Init and without a look into the book. A null definition leaves the frames and art
// as they were, and one without art changes only the names and hides what was showing.
void OviCharacter::InitializeDef(const std::shared_ptr<OviCharacterDef>& definition) {
    def = definition;
    if (!def) return;
    Prepare(def->displayName);
    if (!def->art) return;
    art->Initialize(def->name);
    art->Modify(def->art->size, def->pos, def->scale);
}

// --- Coming and going

void OviCharacter::Slide(const char* clip, float speed, Action action) {
    // Replaces the action of a slide that has not ended yet; the earlier one will not run.
    _callback = std::move(action);
    awaitedClip = clip;
    _animator->speed = speed;
    _animator->Play(clip);
}

void OviCharacter::Show(Action action) {
    isShow = isPlayShowCharAnima = true;
    Slide(side == OviCharacterSide::Right ? "ShowFromRight" : "ShowFromLeft",
          OviAnimationSettings::instance().canimationCharactorShowSpeed(), std::move(action));
}

void OviCharacter::Hide(Action action) {
    isShow = false;
    const bool right = side == OviCharacterSide::Right;
    Slide(right ? "HideToRight" : "HideToLeft", OviAnimationSettings::instance().canimationCharactorHideSpeed(),
          std::move(action));
    // Only frames that are open slide out, to the character's side. The action waits for the
    // character's clip, not for them.
    for (OviCharacterDialog* frame : {&*dialog, &*think})
        if (frame->Owner().ActiveSelf()) right ? frame->HideToRight() : frame->HideToLeft();
}

void OviCharacter::AnimationCompleteEvent(const std::string& clipName) {
    // The callback is emptied before it is called, so it runs once, and an action that starts
    // another slide keeps the callback it sets.
    if (clipName != "Init") std::exchange(_callback, {})();
}

// --- A line

void OviCharacter::Speak(OviCharacterDialog& frame, OviCharacterDialog& other, const std::string& text, Action action) {
    const Action begin(&frame, [&frame, text, action] {
        action();
        frame.PlayDialog(text, {});
    });
    const auto slideIn = [&](const Action& then) {
        side == OviCharacterSide::Right ? frame.ShowFromRight(then) : frame.ShowFromLeft(then);
    };
    other.Hide();
    if (isShow) return frame.Owner().ActiveSelf() ? begin() : slideIn(begin);
    // The frame gets an empty action here, since begin goes to Show; given to both, it would play
    // the line twice.
    slideIn({});
    Show(begin);
}

void OviCharacter::UpdateDialogFrameSize(bool monologue, const std::string& text) {
    (monologue ? think : dialog)->ForceUpdateFrameSize(text);
}

void OviCharacter::RefreshUIFrame(const std::string& text, bool) {
    OviCharacterDialog& frame = ShownFrame();
    // A closed frame is left alone; the flag has no effect here.
    if (frame.Owner().ActiveSelf()) frame.RefreshUIFrame(text);
}

void OviCharacter::CompleteCurrentDialog() { ShownFrame().CompleteCurrentDialog(); }
bool OviCharacter::playing() const { return ShownFrame().playing(); }

// --- Looks

void OviCharacter::ChangeFace(const std::string& face) {
    // Faces are ignored for a character that the book does not have.
    if (!charDef) return;
    art->SetActive(!face.empty());
    // An empty face hides the art and the emotion together, and the next named face brings the art
    // back.
    if (face.empty()) return emotion->Hide();
    art->ChangeFace(face, isShow ? 1 : -1);
    // The art has reported a face that nobody knows.
    if (!OviCharacterEmotionLibrary::instance().GetEmotion(face) && art->LacksFace(face)) return;
    isShow ? emotion->ChangeEmotion(face) : emotion->ShowEmotion(face);
}

void OviCharacter::ChangeAnyPart(const std::string& part, const std::string& partValue) {
    if (art) art->ChangeAny(part, partValue);
}

void OviCharacter::ChangeFrameColor() {
    dialog->ChangeFrameColor();
    think->ChangeFrameColor();
}

void OviCharacter::InputRoleNameCompleted(int, const EventArgs&) {
    if (!charDef) return;
    // The definition is fetched again by its internal name, because the book may now hold a new
    // one with the name that was typed in. If none is found, the old one stays.
    if (const CharacterDefRef renamed = ZelResourceManager::GetCharacterDef(charDef->name)) charDef = renamed;
    dialog->SetName(charDef->displayName);
    think->SetName(charDef->displayName);
}

CLASS_MEMBERS(OviCharacter, engine::Component, dialogSelectBranch, thinkSelectBranch, countEffect, charDef, def, side,
              isShow, isPlayShowCharAnima, Init, Initialize, InitializeDef, Show, Hide, AnimationCompleteEvent,
              PlayDialog, PlayThink, UpdateDialogFrameSize, OVERLOAD(RefreshUIFrame, void(const std::string&, bool)),
              OVERLOAD(RefreshUIFrame, void()), CompleteCurrentDialog, PROPERTY(playing), ChangeFace, ChangeAnyPart,
              ChangeFrameColor, InputRoleNameCompleted)
