#pragma once

// The fixed words of stories: names of commands, colours, marks of the text form, keys of the story's screens. Chapter
// files and saved story state rely on their spelling.

#include <string>
#include <string_view>
#include <vector>

#include "core/Type.h"

ENUM_TYPE(EBackGroundColor, Red = 0, Green = 1, Blue = 2, White = 3, Black = 4, Yellow = 5, Cyan = 6, Magenta = 7,
          Gray = 8, Grey = 9)

class ZelConfig : public core::Object {
    CLASS_TYPE(ZelConfig)

public:
    // --- Marks of the text form
    static constexpr char16_t BranchOptionPrefix = u'-', CommandPrefix = u'>', CommentPrefix = u'#', FacePrefix = u'@',
                              BestDialogPrefix = u':';
    static inline const std::vector<char16_t> DialogPrefixes{u':', u'：'};
    static inline const std::vector<char16_t> MonologuePrefixes{u'"', u'“', u'”'}, MonologueSuffixes{u'"', u'“', u'”'};

    // --- Backgrounds that are a plain colour and have no art: these, and all that begin with '#'.
    static inline const std::vector<std::string> colorList{"Red",    "Green", "Blue",    "White", "Black",
                                                           "Yellow", "Cyan",  "Magenta", "Gray",  "Grey"};
    static bool IsColor(std::string_view backgroundName);

    // --- Commands
    static constexpr const char* background_set = "background.set";
    static constexpr const char* background_act = "background.act";
    static constexpr const char* background_audio_set = "bgm.set";
    static constexpr const char* background_audio_stop = "bgm.stop";
    static constexpr const char* background_audio_fade = "bgm.fade";
    static constexpr const char* sound_auido_play = "sound.play";
    static constexpr const char* sound_auido_stop = "sound.stop";
    static constexpr const char* ui_set = "ui.set";
    static constexpr const char* character_side_set = "character.side.set";
    static constexpr const char* character_part_set = "character.part.set";
    static constexpr const char* character_part_unset = "character.part.unset";
    static constexpr const char* character_dress_select = "character.dress.select";
    static constexpr const char* character_role = "character.role";
    static constexpr const char* stage_phone = "stage.phone";
    static constexpr const char* stage_main = "stage.main";
    static constexpr const char* effect_set = "effect.set";
    static constexpr const char* effect_act = "effect.act";
    static constexpr const char* effect_act_flashlight = "effect.act.flashlight";
    static constexpr const char* effect_act_colorShake = "effect.act.colorShake";
    static constexpr const char* effect_weather = "effect.weather";
    static constexpr const char* game_jumpKey = "game.jumpKey";
    static constexpr const char* game_jumpChapter = "game.jumpChapter";
    static constexpr const char* game_endTag = "game.endTag";
    static constexpr const char* game_complete = "game.complete";
    static constexpr const char* game_achievement = "game.achievement";
    static constexpr const char* game_download = "game.down";
    static constexpr const char* game_bookReadEnd = "game.bookReadEnd";
    static constexpr const char* open_ui_newpaper = "open.newpaper";
    static constexpr const char* open_ui_punchcard = "open.punchcard";
    static constexpr const char* open_ui_inputName = "open.inputName";
    static constexpr const char* open_ui_inputVar = "open.inputVar";
    static constexpr const char* open_ui_phoneSocial = "open.phoneSocial";
    static constexpr const char* open_ui_giftBox = "open.giftBox";
    static constexpr const char* open_ui_letter = "open.letter";
    static constexpr const char* open_ui_phonedynamic = "open.phoneDynamic";
    static constexpr const char* open_ui_phonenews = "open.phoneNews";
    static constexpr const char* open_ui_phonemail = "open.phoneMail";
    static constexpr const char* open_ui_typeText = "open.typeText";
    static constexpr const char* open_ui_warningText = "effect.warningText";
    static constexpr const char* open_ui_sign = "open.anim";
    static constexpr const char* open_ui_sign2 = "open.anim2";
    static constexpr const char* open_ui_maze = "open.maze";
    static constexpr const char* open_ui_eliminate = "open.eliminate";
};

// Keys and values of ZelGameUIData.
class ZelUIKey : public core::Object {
    CLASS_TYPE(ZelUIKey)

public:
    static constexpr const char *ICON = "icon", *PICTURE = "picture", *MAZE = "maze", *UIStage = "uistage",
                                *MAZERES = "mazeres", *ELIMINATE = "eliminate", *ELIMINATERES = "eliminateres",
                                *CLOSE = "close", *CLEAR = "clear", *Key = "key";
    static constexpr const char *TRUE = "1", *FALSE = "0", *ZERO = "0", *ONE = "1", *TWO = "2", *THREE = "3";
};
