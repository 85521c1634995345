#pragma once

#include "net/NetProtocolManager.h"
#include "ui/UIManager.h"

// A notice for a reader who waits for the answer: the server's words, or that it did not work when it has none.
inline void TellRefusal(const NetProtocol& reply) {
    const std::string text = reply.msg.empty() ? "Notice_BookError" : reply.msg;
    UI::UIManager::instance->OpenPanel_Notice(text, UI::NoticeType::Fade, 0, {reply.code});
}

// True when it is one.
inline bool TellIfRefused(const NetProtocol& reply) {
    if (reply.code != 0) TellRefusal(reply);
    return reply.code != 0;
}
