#pragma once

// Stands in for the outside services on a desktop. Each call is one line of JSON in platform.jsonl of the data folder,
// which begins anew with each start; what reporting services get is seen there and nowhere else.
//
// Answers are settings: "desktop" in assets/config.json maps a call to what it answers.
//     "google.signIn": {"id": "7", "name": "Robin", "token": "any"}      an account that the local server believes
//     "google.signIn": {"cancelled": true}                                or {"error": "why"}: the sign-in fails
//     "push.token": {"token": "any"}                                      arrives once push messages are on

#include <deque>
#include <fstream>
#include <string>

#include "core/Ref.h"
#include "sdk/PlatformBridge.h"

class DesktopBridge : public PlatformBridge, public core::Handled {
public:
    core::Json Call(std::string_view call, const core::Json& with = {}) override;
    void Ask(std::string_view call, const core::Json& with, Answer answer) override;

    // The last lines of the journal. Secrets are a short hash in it.
    const std::deque<std::string>& Journal() const { return journal; }
    core::Json answers;

private:
    core::Json AnswerTo(std::string_view call) const;
    void Write(std::string_view call, const core::Json& with, const core::Json& answer);

    std::deque<std::string> journal;
    std::ofstream file;
};
