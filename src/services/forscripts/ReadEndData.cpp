/*
 * Names the seven fields of ReadEndData in CLASS_MEMBERS.
 */
#include "services/forscripts/ReadEndData.h"

CLASS_MEMBERS(ReadEndData, core::Object, completedType, isHasAchievement, isNextChapter, bookTicketNum,
              bookDayPassTicketRemainTime, purchased, nextChapterId)
