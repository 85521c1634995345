#pragma once

// The commands of stories. The player, the packer and writers' tools all read this one table. A name has two halves, as
// `background` and `set`: the first is one of ECmdModule (ZelCommand.h), and both lead to the command's body, in the
// file of story/player that stands above its line here.

#include <string_view>

// Columns:
//   the constant of ZelConfig that holds its name, the name, its traits, its parameters
// Chapters in JSON and as text differ in what they wait for. All parameters may be left out, and others are passed
// over. One is a text or a number, unless it has a mark behind it:
//   :s a time in seconds   :v or a variable that has one   {} {"v": its value, "t": a time in seconds}
//   [] a list of texts or numbers   [post] one of records of that form (tools/pack/proofreading/Forms.cpp)
// A list without a name stands in place of them all.
#define STORY_COMMANDS(X)                                                                                          \
    /* scene/ZelGameSceneLogic.cpp */                                                                              \
    X(background_set, "background.set", Waits | Place, "n p e a backgroundSetFi:s backgroundSetFo:s")              \
    X(background_act, "background.act", Waits, "n move{} scale{} blur{} shake{}")                                  \
    X(effect_set, "effect.set", GoesOn, "n")                                                                       \
    X(effect_act_flashlight, "effect.act.flashlight", Waits,                                                       \
      "effectActType effectActDurTime:s effectActAlpha effectActPaths[point]")                                     \
    X(effect_act_colorShake, "effect.act.colorShake", GoesOn,                                                      \
      "effectActType effectActColorShakeBeginColor effectActColorShakeTargetColor effectActColorShakeDelayTime:s " \
      "effectActColorShakeShakeTime:s")                                                                            \
    X(effect_weather, "effect.weather", GoesOn, "n")                                                               \
    /* scene/ZelGameAudioLogic.cpp */                                                                              \
    X(background_audio_set, "bgm.set", GoesOn, "n bgmSetFo:v")                                                     \
    X(background_audio_stop, "bgm.stop", GoesOn, "bgmStopFi:v")                                                    \
    X(background_audio_fade, "bgm.fade", GoesOn, "ft:v bgmFadeV")                                                  \
    X(sound_auido_play, "sound.play", GoesOn, "n loop ts soundPlayV")                                              \
    X(sound_auido_stop, "sound.stop", GoesOn, "n")                                                                 \
    /* characters/ZelGameCharacterLogic.cpp */                                                                     \
    X(character_side_set, "character.side.set", Place, "n l")                                                      \
    X(character_part_set, "character.part.set", Place, "n part value")                                             \
    X(character_part_unset, "character.part.unset", Place, "n part value")                                         \
    /* runner/Commands.cpp */                                                                                      \
    X(character_dress_select, "character.dress.select", Waits | Place,                                             \
      "n style dressSelectPart dressSelectValue[candidate]")                                                       \
    X(character_role, "character.role", GoesOn, "n a")                                                             \
    X(stage_phone, "stage.phone", Waits | Place, "stagePhoneT self tag bn stagePhoneP")                            \
    X(stage_main, "stage.main", Place, "")                                                                         \
    X(game_jumpKey, "game.jumpKey", WaitsInChapters, "key")                                                        \
    X(game_jumpChapter, "game.jumpChapter", Place, "gameJumpChapterCi gameJumpChapterSi")                          \
    X(game_endTag, "game.endTag", Place, "n")                                                                      \
    X(game_complete, "game.complete", GoesOn, "")                                                                  \
    X(game_achievement, "game.achievement", Place, "n")                                                            \
    X(game_download, "game.down", Waits, "")                                                                       \
    X(game_bookReadEnd, "game.bookReadEnd", WaitsInChapters, "")                                                   \
    /* ui/PopUpCommands.cpp */                                                                                     \
    X(ui_set, "ui.set", GoesOn, "n")                                                                               \
    X(open_ui_newpaper, "open.newpaper", Waits | Place, "title1 title2 content")                                   \
    X(open_ui_punchcard, "open.punchcard", Waits | Place, "s")                                                     \
    X(open_ui_inputName, "open.inputName", Waits | Place, "n openInputNameSn")                                     \
    X(open_ui_inputVar, "open.inputVar", Waits | Place, "n title defaultStr length inputType")                     \
    X(open_ui_phoneSocial, "open.phoneSocial", Waits | Place, "[comment]")                                         \
    X(open_ui_giftBox, "open.giftBox", Waits | Place, "")                                                          \
    X(open_ui_letter, "open.letter", WaitsInText | Place, "c[]")                                                   \
    X(open_ui_phonedynamic, "open.phoneDynamic", Waits | Place, "arr[post]")                                       \
    X(open_ui_phonenews, "open.phoneNews", Waits | Place,                                                          \
      "openPhoneNewsTop openPhoneNewsTopTitle openPhoneNewsMsgTitle openPhoneNewsMsg openPhoneNewsImagePath")      \
    X(open_ui_phonemail, "open.phoneMail", Waits | Place, "openPhoneMailName openPhoneMailMsg")                    \
    X(open_ui_typeText, "open.typeText", Waits, "openTypeTextC openTypeTextFs openTypeTextOs openTypeTextDst:s")   \
    X(open_ui_warningText, "effect.warningText", Waits,                                                            \
      "effectWarningTextC effectWarningTextSb effectWarningTextFs effectWarningTextOs")                            \
    X(open_ui_sign, "open.anim", Waits | Place, "openAnimType openAnimNamepath openAnimParam")                     \
    X(open_ui_sign2, "open.anim2", Waits | Place, "openAnimType openAnimNamepath openAnimParam")                   \
    X(open_ui_maze, "open.maze", Waits | Place, "op paths[] position")                                             \
    X(open_ui_eliminate, "open.eliminate", Waits | Place, "op paths[] position")                                   \
    /* none: it does nothing */                                                                                    \
    X(effect_act, "effect.act", GoesOn, "")

struct StoryCommand {
    enum Traits : unsigned {
        GoesOn = 0,
        WaitsInChapters = 1,  // the story stands until the command reports that it is done
        WaitsInText = 2,
        Waits = WaitsInChapters | WaitsInText,
        Place = 4,  // a reader who leaves here returns to it
    };

    std::string_view name;
    unsigned traits = GoesOn;
    std::string_view parameters;

    bool Is(Traits trait) const { return (traits & trait) != 0; }
    static const StoryCommand& Of(std::string_view name);  // an unknown one has no name
};
