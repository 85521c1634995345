#pragma once

#include <string>
#include <string_view>

#include "script/values/Heap.h"

// Texts of the language count 16-bit units, and a lone half of a pair is a legal text. A text whose units are all below
// 256 stores one byte per unit, any other two. It never changes once others can see it. UTF-8 exists only at the edges:
// FromUtf8 on the way in, ToUtf8 on the way out, where a lone half becomes U+FFFD.
namespace Quelba {

class ScriptText;
using TextRef = HeapRef<ScriptText>;

class ScriptText final : public HeapCell {
public:
    enum Mark : uint16_t {
        Wide = 1,      // two bytes per unit
        Kept = 4,      // lives as long as the process
        Interned = 2,  // the only interned text with these units: two of them are equal only when they are the same
    };

    static TextRef Empty();
    static TextRef FromUtf8(std::string_view text);
    static TextRef FromLatin(std::string_view units);  // one unit per byte
    static TextRef FromUnits(std::u16string_view units);
    std::string ToUtf8() const;

    // The one text with these units that names members. Names in shapes and classes are always interned.
    static TextRef Intern(std::string_view utf8);
    static TextRef Intern(ScriptText& text);
    // The interned text with these units, or null: then no object has a member of that name. Never allocates.
    static ScriptText* FindInterned(ScriptText& text) { return text.IsInterned() ? &text : text.SearchInterned(); }

    // Keeps this text for ever, so that values need not count it. False when there are too many of these already.
    bool Keep();

    uint32_t Length() const { return length; }
    char16_t At(uint32_t index) const { return IsWide() ? WideUnits()[index] : LatinUnits()[index]; }
    bool IsWide() const { return marks & Wide; }
    bool IsInterned() const { return marks & Interned; }
    const unsigned char* LatinUnits() const { return reinterpret_cast<const unsigned char*>(this + 1); }
    const char16_t* WideUnits() const { return reinterpret_cast<const char16_t*>(this + 1); }

    // By units. An interned text first compares its address.
    bool Equals(const ScriptText& other) const {
        if (this == &other) return true;
        if (length != other.length || (marks & other.marks & Interned)) return false;
        return SameUnits(other);
    }
    int Compare(const ScriptText& other) const;  // below, equal to or above 0, unit by unit
    uint32_t Hash() const { return hash ? hash : ComputeHash(); }

    TextRef Sub(uint32_t start, uint32_t count) const;
    static TextRef Concat(const ScriptText& left, const ScriptText& right);
    // target = target + tail. Writes behind the old units when nobody else refers to the text, so that building one in
    // a loop costs time in proportion to its length.
    static void Append(TextRef& target, const ScriptText& tail);
    static void Append(TextRef& target, std::string_view latinTail);

    // For the machines: where this name was found last, as Shape::SlotOf and ScriptMap::FindAgain read it.
    uint32_t slotHint = 0;

private:
    friend class Heap;
    friend class TextBuilder;
    ScriptText() : HeapCell(CellKind::Text) {}

    static ScriptText* Make(uint32_t length, uint32_t capacityBytes, bool wide);
    unsigned char* Bytes() { return reinterpret_cast<unsigned char*>(this + 1); }
    size_t BlockSize() const { return sizeof(ScriptText) + capacity; }
    bool SameUnits(const ScriptText& other) const;
    uint32_t ComputeHash() const;  // never 0
    ScriptText* SearchInterned();
    void Write(uint32_t at, const ScriptText& source);
    // Counts `more` units in behind the old ones of a text that only `target` refers to then; the caller writes them.
    static void Extend(TextRef& target, uint32_t more, bool wideTail);
    void Forget();  // an interned text leaves the table when it is freed

    uint32_t length = 0;
    mutable uint32_t hash = 0;  // 0: not computed yet
    uint32_t capacity = 0;      // bytes behind the head
    // the units follow
};

// Puts a text together from pieces; turns to two bytes per unit when the first wide one comes.
class TextBuilder {
public:
    TextBuilder& Append(const ScriptText& text);
    TextBuilder& Append(char16_t unit);
    TextBuilder& Append(std::string_view utf8);
    uint32_t Length() const { return text ? text->Length() : 0; }
    TextRef Finish();  // leaves the builder empty

private:
    TextRef text;
};

}  // namespace Quelba
