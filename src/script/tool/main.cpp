/*
 * Runs one script, or only compiles it, as the command line asks, and reports the outcome as an
 * exit code. The words are first parsed into a struct; a command line that makes no sense prints
 * the usage and gives 2 before a file is opened. From there on errors travel as exceptions up to
 * the entry point, which writes their text to standard error and gives 1.
 */
#include <exception>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <optional>
#include <string>

#include "script/Script.h"
#include "script/Serializer.h"

namespace {

constexpr const char* usage =
    "Runs a Quelba script, from its source text or its compiled form.\n"
    "\n"
    "  quelba FILE                  run it; what it prints goes to standard output\n"
    "  quelba --value FILE          and show the value that it returned in a last line\n"
    "  quelba --plain FILE          on the plain machine instead of the fast one\n"
    "  quelba --compile OUT FILE    only write the compiled form to OUT\n";

struct Arguments {
    std::string file;
    std::optional<std::string> compileTo;
    bool value = false;
    bool plain = false;
};

// Options may stand before or after the file. A second file is refused, and so is "--compile" as
// the last word: with nothing behind it, it falls through to the branch for unknown options.
std::optional<Arguments> Parse(int count, char** texts) {
    Arguments arguments;
    for (int i = 1; i < count; ++i) {
        const std::string text = texts[i];
        if (text == "--value") {
            arguments.value = true;
        } else if (text == "--plain") {
            arguments.plain = true;
        } else if (text == "--compile" && i + 1 < count) {
            // The next word is taken as it is, even if it looks like an option.
            arguments.compileTo = texts[++i];
        } else if (text.starts_with("--") || !arguments.file.empty()) {
            return std::nullopt;
        } else {
            arguments.file = text;
        }
    }
    if (arguments.file.empty()) return std::nullopt;
    return arguments;
}

void Compile(const std::string& breviary, const std::string& source, const std::string& name) {
    const Quelba::SerializeData data = Quelba::Serializer::Serialize(breviary, source);
    std::ofstream file(name, std::ios::binary);
    data.WriteTo(file);
    // Closing flushes what is still buffered, so the state is tested afterwards: a full disk may
    // show only here.
    file.close();
    if (!file) throw Quelba::HostException("The file cannot be written: " + name);
}

void Run(const Arguments& arguments) {
    const std::string buffer = Quelba::Script::ReadFile(arguments.file);
    const std::string breviary = std::filesystem::path(arguments.file).stem();
    // Compiling ends here, before a runtime exists, so the other two options have no effect with
    // it.
    if (arguments.compileTo) return Compile(breviary, buffer, *arguments.compileTo);
    Quelba::Script::Options options;
    options.plain = arguments.plain;
    Quelba::Script script(options);
    const Quelba::ScriptValue value = script.LoadBuffer(breviary, buffer);
    if (arguments.value) std::cout << "=> " << value.ToUtf8() << std::endl;
}

}  // namespace

int main(int count, char** texts) {
    const std::optional<Arguments> arguments = Parse(count, texts);
    if (!arguments) {
        std::cerr << usage;
        return 2;
    }
    try {
        Run(*arguments);
        return 0;
    } catch (const Quelba::ScriptError& error) {
        // What the script printed before it failed should come out ahead of the error text.
        std::cout.flush();
        std::cerr << error.FullText() << std::endl;
    } catch (const std::exception& error) {
        std::cout.flush();
        std::cerr << error.what() << std::endl;
    }
    return 1;
}
