/*
 * Counts a term down by the steps its owner passes in, once or repeatedly.
 */
#include "app/forscripts/TimeCalc.h"

void TimeCalc::BeginTimeCalc(float term, bool isDel) {
    m_Term = m_LeftTime = term;
    m_EndDel = isDel;
    m_IsStart = true;
}
bool TimeCalc::CountTime(float time) {
    if (!m_IsStart) return false;
    m_LeftTime -= time;
    // Exactly 0 has not expired: a term of 1 survives two steps of 0.5.
    if (m_LeftTime >= 0) return false;
    if (m_EndDel)
        m_IsStart = false;
    else
        m_LeftTime = m_Term;
    return true;
}

CLASS_MEMBERS(TimeCalc, void, BeginTimeCalc, CountTime, GetLeftTime, IsStart, CleanUp, m_Term, m_LeftTime, m_IsStart,
              m_EndDel)
