/*
 * Makes, interns, compares and joins texts whose units lie directly behind their head in one
 * block. The From functions choose the width and Make allocates; the caller then fills in the
 * units. Intern looks a text up by hash and units in one table for the process, so that names can
 * be compared by address. Extend is where an existing text grows: both Append functions and
 * TextBuilder call it first and then write behind the old end.
 */
#include "script/values/Text.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <random>
#include <type_traits>
#include <vector>

#include "core/Utf.h"
#include "script/Error.h"

namespace Quelba {

namespace {

// 2^30 - 1 units. Stored wide and with the extra half that Extend asks for, they take 3 * 2^30 - 3
// bytes, which still fits the uint32_t capacity.
constexpr size_t lengthMax = 0x3FFFFFFF;

uint32_t CheckedLength(size_t length) {
    if (length > lengthMax) throw ExecutionException("The text would be too long");
    return static_cast<uint32_t>(length);
}

// All interned texts, found by their units. It does not count them: a text leaves it when it is freed. Open addressing
// with steps of one, and removal closes the gap, so that a search may stop at the first empty place.
class InternTable {
public:
    // The never-freed only table: texts in static variables may outlive any static table.
    static InternTable& Get() {
        static InternTable& table = *new InternTable;
        return table;
    }

    template <class Same>
    ScriptText* Find(uint32_t hash, Same same) const {
        for (size_t i = hash & mask; places[i]; i = (i + 1) & mask) {
            if (places[i]->Hash() == hash && same(*places[i])) return places[i];
        }
        return nullptr;
    }

    // Does not look for an equal text: the caller must have searched first, or two texts with the
    // same units would both count as the interned one.
    void Add(ScriptText& text) {
        // Keeps at least half of the places empty, so that each probing loop meets a null. The
        // 513th text would make 1026 > 1024, so the table first grows to 2048.
        if (++count * 2 > places.size()) Grow();
        Place(text);
    }

    // The text must be in the table: this first loop compares addresses and does not stop at an
    // empty place.
    void Remove(const ScriptText& text) {
        size_t gap = text.Hash() & mask;
        while (places[gap] != &text) gap = (gap + 1) & mask;
        for (size_t i = (gap + 1) & mask; places[i]; i = (i + 1) & mask) {
            size_t home = places[i]->Hash() & mask;
            // An entry may move back only if the gap is not before its home, or a search starting
            // at home would miss it. With the gap at 5 and an entry at 7, home 5 gives 2 >= 2 and
            // it moves; home 6 gives 1 < 2 and it stays. The mask keeps the distances right across
            // the end of the table.
            if (((i - home) & mask) >= ((i - gap) & mask)) {
                places[gap] = places[i];
                gap = i;
            }
        }
        places[gap] = nullptr;
        --count;
    }

private:
    void Place(ScriptText& text) {
        size_t i = text.Hash() & mask;
        while (places[i]) i = (i + 1) & mask;
        places[i] = &text;
    }
    void Grow() {
        std::vector<ScriptText*> old(places.size() * 2);
        old.swap(places);
        // Must be set before the loop, because Place finds the new homes with it.
        mask = places.size() - 1;
        for (ScriptText* text : old) {
            if (text) Place(*text);
        }
    }

    std::vector<ScriptText*> places = std::vector<ScriptText*>(1024);
    size_t mask = 1023;
    size_t count = 0;
};

template <class Word>
uint64_t Load(const unsigned char* bytes) {
    Word word;
    std::memcpy(&word, bytes, sizeof word);
    return word;
}

uint32_t HashBytes(const unsigned char* bytes, size_t size) {
    // Another one in each process: a script could make names that all belong in the same place.
    static const uint64_t factor = [] {
        std::random_device dice;
        // The lowest bit is set to make the factor odd: multiplying by an odd number loses nothing
        // modulo 2^64.
        return uint64_t{dice()} << 32 | dice() | 1;
    }();
    // The size goes in first, so "a" and "aa", which give the same word below, still start from
    // different values.
    uint64_t hash = size * factor;
    auto mix = [&](uint64_t word) {
        hash = (hash ^ word) * factor;
        hash ^= hash >> 32;
    };
    // The last word overlaps the one before it, so that no byte needs a step of its own.
    if (size >= 8) {
        // Stops before the last word: 16 bytes are read at 0 and 8, 11 bytes at 0 and 3.
        for (size_t i = 0; i + 8 < size; i += 8) mix(Load<uint64_t>(bytes + i));
        mix(Load<uint64_t>(bytes + size - 8));
    } else if (size >= 4) {
        mix(Load<uint32_t>(bytes) << 32 | Load<uint32_t>(bytes + size - 4));
    } else if (size) {
        // One to three bytes: the first, the middle and the last cover them all, some of them
        // twice. For two bytes the middle is already the last.
        mix(uint64_t{bytes[0]} << 16 | uint64_t{bytes[size / 2]} << 8 | bytes[size - 1]);
    }
    auto result = static_cast<uint32_t>(hash);
    // 0 is kept for "not computed yet" in ScriptText::hash.
    return result ? result : 1;
}

// Without an early end, so that many units are looked at in one step.
template <class Unit>
bool AllBelow(std::basic_string_view<Unit> units, unsigned end) {
    // The units are only combined with OR, so the answer is right just for an `end` that is a
    // power of two, as 0x80 and 0x100 are. The unsigned type keeps a char of 0x80 or more from
    // counting as negative.
    std::make_unsigned_t<Unit> all = 0;
    for (Unit unit : units) all |= static_cast<std::make_unsigned_t<Unit>>(unit);
    return all < end;
}
bool IsAscii(std::string_view text) { return AllBelow(text, 0x80); }

// Texts of one unit are made all the time, one by one from a longer text.
TextRef& SingleLatin(char unit) {
    static TextRef* const made = new TextRef[256];
    return made[static_cast<unsigned char>(unit)];
}

}  // namespace

// --- Making ---

ScriptText* ScriptText::Make(uint32_t length, uint32_t capacityBytes, bool wide) {
    // Blocks come in steps of 16 bytes; the rest of the last one is room to append.
    size_t size = (sizeof(ScriptText) + capacityBytes + 15) & ~size_t{15};
    auto* text = new (Heap::Allocate(size)) ScriptText();
    text->length = length;
    // Includes what rounding up added, so that Extend can use it without a new block.
    text->capacity = static_cast<uint32_t>(size - sizeof(ScriptText));
    if (wide) text->marks = Wide;
    return text;
}

TextRef ScriptText::Empty() {
    static TextRef* const empty = new TextRef(Intern(std::string_view()));
    return *empty;
}

TextRef ScriptText::FromLatin(std::string_view units) {
    if (units.empty()) return Empty();
    if (units.size() == 1 && SingleLatin(units[0])) return SingleLatin(units[0]);
    uint32_t length = CheckedLength(units.size());
    TextRef text = Make(length, length, false);
    std::memcpy(text->Bytes(), units.data(), length);
    // Interning may hand back an equal text that was there before; the cache and the caller both
    // get that one.
    if (length == 1) SingleLatin(units[0]) = text = Intern(*text);
    return text;
}

TextRef ScriptText::FromUnits(std::u16string_view units) {
    uint32_t length = CheckedLength(units.size());
    // Looks at the units themselves, whatever width they came in. SameUnits and the hash rely on
    // it: the same units must lead to the same width.
    if (AllBelow(units, 0x100)) {
        if (length <= 1) return FromLatin(std::string(units.begin(), units.end()));
        ScriptText* text = Make(length, length, false);
        std::copy(units.begin(), units.end(), text->Bytes());
        return text;
    }
    ScriptText* text = Make(length, length * 2, true);
    std::memcpy(text->Bytes(), units.data(), length * size_t{2});
    return text;
}

TextRef ScriptText::FromUtf8(std::string_view text) {
    // ASCII bytes are already units. Others must be decoded first: the two bytes of "é" become the
    // single unit 0xE9, which is then stored in one byte.
    return IsAscii(text) ? FromLatin(text) : FromUnits(core::ToUtf16(text));
}

std::string ScriptText::ToUtf8() const {
    if (IsWide()) return core::ToUtf8({WideUnits(), length});
    const unsigned char* units = LatinUnits();
    std::string text;
    text.reserve(length);
    for (uint32_t i = 0; i < length; ++i) core::AppendUtf8(text, units[i]);
    return text;
}

// --- Interning ---

TextRef ScriptText::Intern(std::string_view utf8) {
    if (!IsAscii(utf8)) return Intern(*FromUnits(core::ToUtf16(utf8)));
    InternTable& table = InternTable::Get();
    // ASCII has the same bytes in UTF-8 and in a text of one byte per unit, so this equals what
    // ComputeHash gives, and a known name is found without making a text.
    uint32_t hash = HashBytes(reinterpret_cast<const unsigned char*>(utf8.data()), utf8.size());
    auto same = [&](const ScriptText& text) {
        return !text.IsWide() &&
               utf8 == std::string_view(reinterpret_cast<const char*>(text.LatinUnits()), text.length);
    };
    if (ScriptText* found = table.Find(hash, same)) return found;
    uint32_t length = CheckedLength(utf8.size());
    TextRef text = Make(length, length, false);
    if (length) std::memcpy(text->Bytes(), utf8.data(), length);
    text->hash = hash;
    text->marks |= Interned;
    table.Add(*text);
    return text;
}

TextRef ScriptText::Intern(ScriptText& text) {
    // Holds the text during the call and is the result if no equal one was interned. Otherwise the
    // caller must go on with the returned text, as this one stays unmarked.
    TextRef hold = &text;
    if (ScriptText* found = FindInterned(text)) return found;
    text.marks |= Interned;
    InternTable::Get().Add(text);
    return hold;
}

bool ScriptText::Keep() {
    constexpr int mostKept = 20000;
    constexpr uint32_t longestKept = 200;
    static int kept = 0;
    // Comes before the limits, so a text that was kept once stays a success when the number is
    // used up, and it is neither counted nor retained twice.
    if (marks & Kept) return true;
    if (kept == mostKept || length > longestKept) return false;
    ++kept;
    marks |= Kept;
    // This reference is not given back; it is what keeps the text alive for values that do not
    // count it.
    Retain();
    return true;
}

ScriptText* ScriptText::SearchInterned() {
    // The lengths are compared first because SameUnits reads `length` units from both texts.
    return InternTable::Get().Find(
        Hash(), [this](const ScriptText& text) { return text.length == length && text.SameUnits(*this); });
}

void ScriptText::Forget() { InternTable::Get().Remove(*this); }

uint32_t ScriptText::ComputeHash() const {
    return hash = HashBytes(LatinUnits(), IsWide() ? length * size_t{2} : length);
}

// --- Comparing ---

// A text that fits one byte per unit is never stored wide, so equal texts have equal bytes.
bool ScriptText::SameUnits(const ScriptText& other) const {
    // Needs equal lengths, which the callers check. Different widths settle it: only the wide text
    // has a unit above 255.
    return IsWide() == other.IsWide() &&
           !std::memcmp(LatinUnits(), other.LatinUnits(), IsWide() ? length * size_t{2} : length);
}

int ScriptText::Compare(const ScriptText& other) const {
    uint32_t common = std::min(length, other.length);
    if (!IsWide() && !other.IsWide()) {
        // memcmp compares unsigned bytes, which here are whole units. Wide units cannot go this
        // way: on a little-endian machine 0x0100 starts with byte 0 and would come before 0x00FF.
        if (int order = std::memcmp(LatinUnits(), other.LatinUnits(), common)) return order;
    } else {
        for (uint32_t i = 0; i < common; ++i) {
            if (int order = At(i) - other.At(i)) return order;
        }
    }
    // One is the beginning of the other, so the shorter comes first.
    return length < other.length ? -1 : length > other.length;
}

// --- Cutting and joining ---

TextRef ScriptText::Sub(uint32_t start, uint32_t count) const {
    // `start + count` must not exceed the length. The whole text is returned itself, not copied.
    if (start == 0 && count == length) return const_cast<ScriptText*>(this);
    // Goes through FromUnits because the part may have lost the wide units and must then be stored
    // in one byte each.
    if (IsWide()) return FromUnits({WideUnits() + start, count});
    return FromLatin({reinterpret_cast<const char*>(LatinUnits()) + start, count});
}

TextRef ScriptText::Concat(const ScriptText& left, const ScriptText& right) {
    if (!left.length) return const_cast<ScriptText*>(&right);
    if (!right.length) return const_cast<ScriptText*>(&left);
    uint32_t length = CheckedLength(size_t{left.length} + right.length);
    // One wide side is enough: it has a unit above 255, so the result has one too.
    bool wide = left.IsWide() || right.IsWide();
    ScriptText* text = Make(length, wide ? length * 2 : length, wide);
    text->Write(0, left);
    text->Write(left.length, right);
    return text;
}

// A wide source needs a wide text here; the callers choose the width before. `at` counts units,
// not bytes.
void ScriptText::Write(uint32_t at, const ScriptText& source) {
    if (source.IsWide()) {
        std::memcpy(Bytes() + at * size_t{2}, source.LatinUnits(), source.length * size_t{2});
    } else if (IsWide()) {
        std::copy_n(source.LatinUnits(), source.length, reinterpret_cast<char16_t*>(Bytes()) + at);
    } else {
        std::memcpy(Bytes() + at, source.LatinUnits(), source.length);
    }
}

// Makes room for `more` units behind the old ones and counts them in; the caller writes them.
void ScriptText::Extend(TextRef& target, uint32_t more, bool wideTail) {
    uint32_t length = CheckedLength(size_t{target->length} + more);
    bool wide = target->IsWide() || wideTail;
    size_t bytes = wide ? size_t{length} * 2 : length;
    // In place only if nobody else refers to the text, it is not in the table, where its hash and
    // units must stay, and the width fits.
    bool own = target->refs == 1 && !target->IsInterned() && target->IsWide() == wide;
    if (!own || bytes > target->capacity) {
        // Half as much again is asked for: growing 10 Latin units by 5 needs 15 bytes and asks for
        // 22. So most appends in a loop find room and copy nothing old.
        ScriptText* grown = Make(target->length, static_cast<uint32_t>(bytes + bytes / 2), wide);
        grown->Write(0, *target);
        target = grown;
    }
    target->length = length;
    // The units are about to change, so the stored hash would be wrong.
    target->hash = 0;
}

void ScriptText::Append(TextRef& target, const ScriptText& tail) {
    if (!tail.length) return;
    if (!target->length) {
        // Shares the tail instead of copying it. If others hold it too, the next Extend sees more
        // than one reference and makes a copy.
        target = const_cast<ScriptText*>(&tail);
        return;
    }
    // With "ab" appended to itself this second reference makes Extend build a new text, so the old
    // one keeps its length 2 and its units for Write.
    TextRef hold = const_cast<ScriptText*>(&tail);  // the tail may be the target itself
    // Read before Extend, which already raises the length.
    uint32_t end = target->length;
    Extend(target, tail.length, tail.IsWide());
    target->Write(end, tail);
}

// The tail must not point into the target, whose old block Extend may release.
void ScriptText::Append(TextRef& target, std::string_view latinTail) {
    if (latinTail.empty()) return;
    uint32_t end = target->length;
    uint32_t count = CheckedLength(latinTail.size());
    Extend(target, count, false);
    auto* units = reinterpret_cast<const unsigned char*>(latinTail.data());
    if (target->IsWide()) {
        std::copy_n(units, count, reinterpret_cast<char16_t*>(target->Bytes()) + end);
    } else {
        std::memcpy(target->Bytes() + end, units, count);
    }
}

// --- Building ---

TextBuilder& TextBuilder::Append(const ScriptText& piece) {
    // The shared empty text is interned, so Extend replaces it and does not write into it.
    if (!text) text = ScriptText::Empty();
    ScriptText::Append(text, piece);
    return *this;
}

TextBuilder& TextBuilder::Append(char16_t unit) {
    if (!text) text = ScriptText::Empty();
    uint32_t end = text->length;
    ScriptText::Extend(text, 1, unit > 255);
    if (text->IsWide()) {
        reinterpret_cast<char16_t*>(text->Bytes())[end] = unit;
    } else {
        text->Bytes()[end] = static_cast<unsigned char>(unit);
    }
    return *this;
}

TextBuilder& TextBuilder::Append(std::string_view utf8) {
    if (!text) text = ScriptText::Empty();
    if (IsAscii(utf8)) {
        ScriptText::Append(text, utf8);
    } else {
        // Each piece is decoded on its own, so a character of several bytes must come whole in one
        // piece.
        ScriptText::Append(text, *ScriptText::FromUnits(core::ToUtf16(utf8)));
    }
    return *this;
}

TextRef TextBuilder::Finish() {
    if (!text) return ScriptText::Empty();
    TextRef result = std::move(text);
    // What is kept should not drag the builder's spare room along.
    size_t bytes = result->IsWide() ? result->length * size_t{2} : result->length;
    // A text that others share stays as it is, and so does one with little to spare. 1000 Latin
    // units are copied only from a capacity of 1157 bytes on.
    if (result->refs > 1 || result->capacity < bytes + bytes / 8 + 32) return result;
    ScriptText* exact = ScriptText::Make(result->length, static_cast<uint32_t>(bytes), result->IsWide());
    exact->Write(0, *result);
    return exact;
}

}  // namespace Quelba
