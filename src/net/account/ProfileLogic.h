#pragma once

// Changes of the reader's profile on their way to the server. One that has lost its answer is asked for until there is
// one.

#include <array>
#include <string>

#include "app/EventManager.h"
#include "net/Questions.h"

ENUM_TYPE(ChangeUserInfoType, Head = 0, Position = 1, Name = 2, Introduce = 3)

class ProfileLogic : public core::Object {
    CLASS_TYPE(ProfileLogic)

public:
    static inline ProfileLogic* instance = nullptr;

    void Init();

    // How screens ask for a change: by the event that the tab "Me" hands on to Send, once it has been opened. Nothing
    // when it is so already.
    void Request(ChangeUserInfoType kind, const std::string& value);
    void Send(ChangeUserInfoType kind, const std::string& value);
    // What the profile will say once the server has agreed to all that was sent.
    std::string Expected(ChangeUserInfoType kind) const;

    void OnAnswer(NetProtocol& protocol);

private:
    std::array<QuestionRef, 4> last;  // of each kind
};
