#pragma once

#include <cstdio>
#include <cstdlib>
#include <string>
#include <string_view>

#include "script/Script.h"
#include "script/values/Convert.h"

// What became of a script: what it printed, and the text of its value or of its error.
struct Outcome {
    std::string text;
    bool withinLimits = true;
};

class Print : public Quelba::QuelbaHandle {
public:
    explicit Print(std::string& output) : output(output) {}
    Quelba::ScriptValue Call(const Quelba::ScriptValue&, const Quelba::ScriptValue* args, int length) override {
        for (int i = 0; i < length && output.size() < 100000; ++i) output += args[i].ToUtf8() + "    ";
        output += '\n';
        return {};
    }

private:
    std::string& output;
};

// Runs it in a small runtime without files: one where texts could grow further would copy them for minutes. Memory that
// earlier runs left on free lists does not count.
inline Outcome RunLimited(std::string_view buffer, bool plain) {
    Quelba::Script::Options options;
    options.byteLimit = Quelba::Heap::BytesHeld() + (size_t(4) << 20);
    options.stepLimit = 5000;
    options.files = false;
    options.plain = plain;
    std::string output;
    Quelba::Script script(options);
    script.SetGlobal("print", script.CreateFunction(std::make_unique<Print>(output)));
    try {
        const std::string value = script.LoadBuffer("fuzz", buffer).ToUtf8();
        return {output + value};
    } catch (const std::exception& error) {
        const std::string text = Quelba::Util::FullText(error);
        return {output + text, text.find("Out of memory") == std::string::npos};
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
