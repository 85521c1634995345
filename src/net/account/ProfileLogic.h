#pragma once

// Changes of the reader's profile on their way to the server. Its answer does not say what it is about, so they are
// kept in the order in which they were sent; and here, because the screen that sent one may be gone by then.

#include <deque>
#include <string>

#include "app/EventManager.h"

class NetProtocol;

ENUM_TYPE(ChangeUserInfoType, Head = 0, Position = 1, Name = 2, Introduce = 3)

class ProfileLogic : public core::Object {
    CLASS_TYPE(ProfileLogic)

public:
    static inline ProfileLogic* instance = nullptr;

    void Init();

    // How screens ask for a change: by the event that the tab "Me" hands on to Send. Nothing when it is so already.
    void Request(ChangeUserInfoType kind, const std::string& value) const;
    void Send(ChangeUserInfoType kind, const std::string& value);
    // What the profile will say once the server has agreed to all that was sent.
    const std::string& Expected(ChangeUserInfoType kind) const;

    void OnAnswer(NetProtocol& protocol);

private:
    struct Change {
        ChangeUserInfoType kind;
        std::string value;
        double sentAt;
        // Its answer is probably lost: it may be sent again, and must not take the answer to a later one.
        bool Overdue() const;
    };
    // A new connection brings no answers to what the old one was asked.
    void OnConnection(int, const EventArgs&) { unanswered.clear(); }

    std::deque<Change> unanswered;
};
