/*
 * Makes the five colour lists readable by name from scripts.
 */
#include "app/forscripts/GameColorDefine.h"

CLASS_MEMBERS(GameColorDefine, core::Object, PROPERTY(Job_Color), PROPERTY(JJ_Color), PROPERTY(Quality_Color),
              PROPERTY(NickName_Color), PROPERTY(Difficulty_Color))
