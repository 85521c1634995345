#pragma once

#include <bit>
#include <exception>
#include <string>
#include <typeinfo>

#include "core/Any.h"
#include "core/Stack.h"
#include "script/Error.h"
#include "script/values/Value.h"

// Conversions between script values and what the host and its texts want.
namespace Quelba {

struct Util {
    // The text in double quotes; everything but plain ASCII is escaped, unit by unit.
    static TextRef ParseJsonString(const ScriptText& text);
    static void WriteJsonString(TextBuilder& out, const ScriptText& text);

    // "Quelba.ScriptGlobal", "Quelba.LibraryBasis+print": how texts name a class of the host.
    static std::string ClassName(const std::type_info& type);
    // "Type name: message" of any error.
    static std::string FullText(const std::exception& error);

    // Calls the host's static method whose parameters have exactly the types of these arguments. Empty, or T{}, when
    // there is none or its result is no T. It lies with the bridge, in script/host.
    static core::Any Call(std::string_view typeName, std::string_view methodName, std::span<core::Any> args);
    template <class T>
    static T Call(std::string_view typeName, std::string_view methodName, std::span<core::Any> args) {
        return Call(typeName, methodName, args).Get<T>();
    }

    // What picks an element of an array: any number but an unsigned one of 64 bits.
    static bool IsIndex(const ScriptValue& key) {
        if (key.IsNumber()) return true;
        return key.valueType() == ScriptValue::objectValueType && key.hostKind() < HostKind::UInt64;
    }

    // For texts in messages and logs, which are cut when they are long.
    static std::string Shown(const ScriptText& text, uint32_t most = shownMax);
    static constexpr uint32_t shownMax = 500;
    static constexpr uint32_t printedMax = 100'000;  // of what scripts write: more than that nobody reads

    // While one is held, arrays and maps write no more of themselves than an error message shows: an object may be far
    // larger as a text than in memory.
    class Excerpt {
    public:
        Excerpt() { ++held; }
        ~Excerpt() { --held; }
        Excerpt(const Excerpt&) = delete;
        static bool IsHeld() { return held > 0; }
        static bool IsFull(const TextBuilder& out) { return held && out.Length() > shownMax; }

    private:
        static inline int held = 0;
    };

    // Held by everything that goes down into nested objects. Raises a script error when the stack would end, and when
    // one contains itself, unless only the beginning is wanted.
    class Nesting {
    public:
        explicit Nesting(const ScriptObject* object = nullptr) : before(landmark) {
            if ((object && object == landmark && !Excerpt::IsHeld()) || core::StackEndsSoon()) Fail();
            // A way that leads in a circle sooner or later comes by the last landmark again.
            if (std::has_single_bit(++depth)) landmark = object;
        }
        ~Nesting() {
            --depth;
            landmark = before;
        }
        Nesting(const Nesting&) = delete;

    private:
        [[noreturn]] static void Fail();
        static inline unsigned depth = 0;
        static inline const ScriptObject* landmark = nullptr;
        const ScriptObject* const before;
    };
};

}  // namespace Quelba
