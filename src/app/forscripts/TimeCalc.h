#pragma once

#include "core/Type.h"

// A countdown that its owner moves on by hand.
class TimeCalc {
    STRUCT_TYPE(TimeCalc)

public:
    void BeginTimeCalc(float term, bool isDel);  // isDel: ends at its first expiry instead of beginning again
    bool CountTime(float time);                  // true when it expired
    float GetLeftTime() const { return m_LeftTime; }
    bool IsStart() const { return m_IsStart; }
    void CleanUp() { *this = {}; }

private:
    float m_Term = 0, m_LeftTime = 0;
    bool m_IsStart = false, m_EndDel = false;
};
