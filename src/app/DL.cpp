/*
 * Turns what scripts and C++ want logged into plain text and hands it to core::Log at the fitting
 * level. FormatText unpacks boxed values into format arguments, and the format variants go through
 * it. Init hooks a listener into core::Log, which passes error lines on to CrashSdk. The templates
 * further down adapt script values to the same DL functions, so both sides share one path.
 */
#include "app/DL.h"

#include "core/CompositeFormat.h"
#include "core/Log.h"
#include "script/host/HostType.h"
#include "sdk/CrashSdk.h"

namespace {

// Numbers and bools keep their type, so that the format can still treat them as such. Anything
// else is written into `text`, and the result is only a view of it: the caller must keep `text`
// alive and unmoved. An empty value gives an empty argument.
core::FormatArgument ArgumentOf(const core::Any& value, std::string& text) {
    if (!value) return {};
    const core::Type& type = *value.GetType();
    switch (type.kind) {
        case core::Kind::Bool:
            return type.ReadInteger(value.Data()) != 0;
        case core::Kind::Integer:
            return type.ReadInteger(value.Data());
        case core::Kind::Float:
            return type.size == sizeof(float) ? static_cast<double>(value.Get<float>()) : value.Get<double>();
        default:
            text = value.ToText();
            return std::string_view(text);
    }
}

void ReportError(core::LogKind kind, const std::string& line) {
    if (kind == core::LogKind::Error) CrashSdk::WriteCustomLog(line);
}

}  // namespace

std::string FormatText(std::string_view format, std::span<const core::Any> args) {
    // Sized before the loop, because `values` may point into these strings until CompositeFormat
    // has read them.
    std::vector<std::string> texts(args.size());
    std::vector<core::FormatArgument> values(args.size());
    for (std::size_t i = 0; i < args.size(); ++i) values[i] = ArgumentOf(args[i], texts[i]);
    return core::CompositeFormat(format, values);
}

void DL::Init() {
    // Taking the listener off first leaves one entry however often Init runs; two would report
    // each error twice.
    core::Log::onLine.Remove(&ReportError);
    core::Log::onLine.Add(&ReportError);
}

void DL::Log(const std::string& log) { core::Log::Info(log); }
void DL::LogFormat(const std::string& format, const Args& args) { core::Log::Info(FormatText(format, args)); }
void DL::LogWarning(const std::string& message) { core::Log::Warning(message); }
void DL::LogWarningFormat(const std::string& format, const Args& args) { core::Log::Warning(FormatText(format, args)); }
void DL::LogError(const std::string& message) { core::Log::Error(message); }
void DL::LogErrorFormat(const std::string& format, const Args& args) { core::Log::Error(FormatText(format, args)); }
void DL::LogException(const std::exception& exception) {
    CrashSdk::SetLogException(exception);
    // A warning, not an error: an error line would also pass ReportError and reach CrashSdk a
    // second time.
    core::Log::Warning("{}", exception.what());
}

// Scripts log any value, and may name an object that the line is about; it changes nothing of the text.
namespace {
using Quelba::ScriptValue;

template <void (*write)(const std::string&)>
void Line(const ScriptValue& message) {
    write(message.ToUtf8());
}
template <void (*write)(const std::string&)>
void LineAbout(const ScriptValue& message, core::Object*) {
    write(message.ToUtf8());
}
template <void (*write)(const std::string&, const DL::Args&)>
void FormatAbout(core::Object*, const std::string& format, const DL::Args& args) {
    write(format, args);
}
// The kind picks the function, and whatever is neither Error nor Warning goes to Log.
void FormatAs(core::LogKind kind, const core::Any&, core::Object*, const std::string& format, const DL::Args& args) {
    (kind == core::LogKind::Error     ? DL::LogError
     : kind == core::LogKind::Warning ? DL::LogWarning
                                      : DL::Log)(FormatText(format, args));
}
void LogCaught(const std::string& error) { DL::LogException(std::runtime_error(error)); }
}  // namespace

// Gives a level four script overloads: a value, a value with an object, a format with arguments,
// and an object followed by a format with arguments.
#define LEVEL(name)                                                                  \
    NAMED(name, &Line<&DL::name>), NAMED(name, &LineAbout<&DL::name>), name##Format, \
        NAMED(name##Format, &FormatAbout<&DL::name##Format>)
CLASS_MEMBERS(DL, core::Object, Init, LEVEL(Log), LEVEL(LogWarning), LEVEL(LogError), LEVEL(LogAssertion),
              NAMED(LogFormat, &FormatAs), NAMED(LogException, &Line<&LogCaught>),
              NAMED(LogException, &LineAbout<&LogCaught>))
#undef LEVEL
