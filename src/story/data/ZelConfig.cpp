#include "story/data/ZelConfig.h"

#include <algorithm>

bool ZelConfig::IsColor(std::string_view backgroundName) {
    return backgroundName.starts_with('#') || std::ranges::find(colorList, backgroundName) != colorList.end();
}

CLASS_MEMBERS(ZelConfig, core::Object, BranchOptionPrefix, CommandPrefix, CommentPrefix, FacePrefix, BestDialogPrefix,
              DialogPrefixes, MonologuePrefixes, MonologueSuffixes, colorList, background_set, background_act,
              background_audio_set, background_audio_stop, background_audio_fade, sound_auido_play, sound_auido_stop,
              ui_set, character_side_set, character_part_set, character_part_unset, character_dress_select,
              character_role, stage_phone, stage_main, effect_set, effect_act, effect_act_flashlight,
              effect_act_colorShake, effect_weather, game_jumpKey, game_jumpChapter, game_endTag, game_complete,
              game_achievement, game_download, game_bookReadEnd, open_ui_newpaper, open_ui_punchcard, open_ui_inputName,
              open_ui_inputVar, open_ui_phoneSocial, open_ui_giftBox, open_ui_letter, open_ui_phonedynamic,
              open_ui_phonenews, open_ui_phonemail, open_ui_typeText, open_ui_warningText, open_ui_sign, open_ui_sign2,
              open_ui_maze, open_ui_eliminate)
CLASS_MEMBERS(ZelUIKey, core::Object, ICON, PICTURE, MAZE, UIStage, MAZERES, ELIMINATE, ELIMINATERES, CLOSE, CLEAR, Key,
              TRUE, FALSE, ZERO, ONE, TWO, THREE)
