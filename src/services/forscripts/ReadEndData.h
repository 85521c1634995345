/*
 * Carries the result as plain numbers and flags, which start at 0 or false.
 */
#pragma once

#include "core/Type.h"

// How a reading ended.
class ReadEndData : public core::Object {
    CLASS_TYPE(ReadEndData)

public:
    int completedType = 0;
    bool isHasAchievement = false, isNextChapter = false;
    int bookTicketNum = 0, bookDayPassTicketRemainTime = 0;
    bool purchased = false;
    int nextChapterId = 0;
};
