#pragma once

#include <cstdio>
#include <cstdlib>
#include <string>
#include <string_view>

#include "script/Convert.h"
#include "script/Script.h"

// What became of a script: the text of its value or of its error.
struct Outcome {
    std::string text;
    bool withinLimits = true;
};

// Runs it in a small runtime without files. Memory that earlier runs left on free lists does not count.
inline Outcome RunLimited(std::string_view buffer, bool plain) {
    Quelba::Script::Options options;
    options.byteLimit = Quelba::Heap::BytesHeld() + (size_t(32) << 20);
    options.stepLimit = 5000;
    options.files = false;
    options.plain = plain;
    Quelba::Script script(options);
    try {
        return {script.LoadBuffer("fuzz", buffer).ToUtf8()};
    } catch (const std::exception& error) {
        const std::string text = Quelba::Util::FullText(error);
        return {text, text.find("Out of memory") == std::string::npos};
    }
}

// Any input gives a value or an error, and both machines give the same.
inline void RunOnBothMachines(std::string_view buffer) {
    const Outcome plain = RunLimited(buffer, true);
    const Outcome fast = RunLimited(buffer, false);
    if (plain.text == fast.text || !plain.withinLimits || !fast.withinLimits) return;
    std::fprintf(stderr, "The machines differ.\n--- plain:\n%s\n--- fast:\n%s\n", plain.text.c_str(),
                 fast.text.c_str());
    std::abort();
}
