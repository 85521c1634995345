#pragma once

#include "net/NetProtocolManager.h"
#include "ui/UIManager.h"

// A notice for a reader who waits for the answer: the server's words, or that it did not work when it has none for
// them. Those about a fault of its own are for its makers.
inline void TellRefusal(const NetProtocol& reply) {
    constexpr int kServerFault = 500;
    const bool hasWords = reply.code != kServerFault && !reply.msg.empty();
    const std::string text = hasWords ? reply.msg : "Notice_BookError";
    UI::UIManager::instance->OpenPanel_Notice(text, UI::NoticeType::Fade, 0, {reply.code});
}

// True when it is one.
inline bool TellIfRefused(const NetProtocol& reply) {
    if (reply.code != 0) TellRefusal(reply);
    return reply.code != 0;
}
