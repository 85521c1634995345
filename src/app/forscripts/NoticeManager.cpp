/*
 * Takes the finished notice off the front of its queue and updates the flag that says whether one
 * is showing. An empty queue is left as it is.
 */
#include "app/forscripts/NoticeManager.h"

#include "app/helpers/Singleton.h"

NoticeManager* NoticeManager::instance() { return Singleton<NoticeManager>::Instance(); }

void NoticeManager::NoticeFinishHandle(int, const Args&) {
    m_IsSystemTopNoticing = false;
    if (!m_SystemTopQueue.empty()) m_SystemTopQueue.erase(m_SystemTopQueue.begin());
}

void NoticeManager::NoticeMidFinishHandle(int, const Args&) {
    if (!m_SystemMidQueue.empty()) m_SystemMidQueue.erase(m_SystemMidQueue.begin());
    // Stays true while more wait: with two queued, true after the first and false after the
    // second.
    m_IsSystemMidNoticing = !m_SystemMidQueue.empty();
}

CLASS_MEMBERS(NoticeManager, core::Object, PROPERTY(instance), Init, Notice, Notice_SystemTop, Notice_SystemMid,
              NoticeFinishHandle, NoticeMidFinishHandle, m_SystemTopQueue, m_SystemMidQueue, m_IsSystemTopNoticing,
              m_IsSystemMidNoticing)
