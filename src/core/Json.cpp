/*
 * Holds JSON values, reads them from text and writes them back. Short texts and numbers lie in the
 * value itself; longer texts, arrays and objects lie in counted blocks that copies share. Whatever
 * changes an array or object goes through Own first, which gives the value a block of its own, so
 * other copies do not notice. Parsing goes down through the text with JsonReader, and ToJson walks
 * the values with WriteJson. The reader limits depth and memory; comparing and writing watch the
 * stack instead, because values built by code may be nested deeper.
 */
#include "core/Json.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "core/Numbers.h"
#include "core/Stack.h"
#include "core/Utf.h"

namespace core {

namespace {
// What the lookups return for a missing key or index. It is null and has no members, so
// json["a"]["b"] needs no check in between.
const Json nothing;
constexpr int deepest = 200;
constexpr std::size_t mostBytes = 128 << 20;  // of memory, that the values of one text may take; honest ones take a few
}  // namespace

// The characters lie directly behind this header, in the same piece of memory, with no zero byte
// at the end.
struct Json::TextBlock : Block {
    std::size_t size;
    char* Data() { return reinterpret_cast<char*>(this + 1); }

    static TextBlock* Make(std::string_view text) {
        // The memory is taken raw for header and characters together, which is why Release gives
        // it back with operator delete and not with delete.
        auto* block = new (::operator new(sizeof(TextBlock) + text.size())) TextBlock;
        block->size = text.size();
        std::memcpy(block->Data(), text.data(), text.size());
        return block;
    }
};

struct Json::ArrayBlock : Block {
    std::vector<Json> items;
    ArrayBlock() = default;
    explicit ArrayBlock(std::vector<Json> items) : items(std::move(items)) {}
    // Leaves the base out, so that the new block starts with its own count of owners. The items
    // are copied as values and go on sharing their own blocks.
    ArrayBlock(const ArrayBlock& other) : items(other.items) {}
};

struct Json::ObjectBlock : Block {
    std::vector<Member> members;
    // Where each key lies, in a table with twice the room; used above eight members, which are compared faster.
    std::vector<std::uint32_t> places;

    ObjectBlock() = default;
    ObjectBlock(const ObjectBlock& other) : members(other.members), places(other.places) {}

    static constexpr std::size_t few = 8;
    static constexpr std::uint32_t free = 0xFFFFFFFF;

    // The place in the table where the key is or would be.
    std::size_t Slot(std::string_view key) const {
        // The size is a power of two, so the mask replaces a division. The table must not be
        // empty, and needs a free place, or the search for a missing key would not end; Put keeps
        // at least half of it free.
        const std::size_t mask = places.size() - 1;
        std::size_t slot = std::hash<std::string_view>()(key) & mask;
        while (places[slot] != free && members[places[slot]].key != key) slot = (slot + 1) & mask;
        return slot;
    }

    // The number of members stands for "not found".
    std::size_t Find(std::string_view key) const {
        if (places.empty()) {
            for (std::size_t i = 0; i < members.size(); ++i) {
                if (members[i].key == key) return i;
            }
            return members.size();
        }
        const std::uint32_t place = places[Slot(key)];
        return place == free ? members.size() : place;
    }

    // Builds the table anew for so many members, or leaves it empty when they are few. A room of
    // 20 needs 40 places and gets 64; a room of 16 gets 32.
    void Index(std::size_t room) {
        places.clear();
        if (room <= few) return;
        std::size_t size = 32;
        while (size < 2 * room) size *= 2;
        places.assign(size, free);
        for (std::size_t i = 0; i < members.size(); ++i) places[Slot(members[i].key)] = static_cast<std::uint32_t>(i);
    }

    // The last of several members with one key counts, at the place of the first.
    Json& Put(std::string key, Json value) {
        // The table grows before the search, because growing moves every place. The ninth member
        // finds no table and gets one of 32 places; the seventeenth would fill more than half of
        // it, so it is built again with 64.
        if (2 * (members.size() + 1) > places.size() && members.size() >= few) Index(2 * members.size());
        if (places.empty()) {
            const std::size_t found = Find(key);
            if (found < members.size()) return members[found].value = std::move(value);
        } else {
            std::uint32_t& place = places[Slot(key)];
            if (place != free) return members[place].value = std::move(value);
            // The index of the member that is appended below.
            place = static_cast<std::uint32_t>(members.size());
        }
        // The key is moved here at last, after the searches that needed it. The reference holds
        // until a further member makes the vector move.
        return members.emplace_back(Member{std::move(key), std::move(value)}).value;
    }
};

// ---- Values

Json::Json(std::string_view text) : Json() {
    if (text.size() < inBlock) {
        if (!text.empty()) std::memcpy(bytes, text.data(), text.size());
        // The low four bits tell the kind and the high four the length: a text of 5 letters adds 5
        // << 4 = 80. So `inBlock` must not be more than 16.
        tag = static_cast<std::uint8_t>(static_cast<std::uint8_t>(Kind::Text) | text.size() << 4);
    } else {
        *this = Json(Kind::Text, TextBlock::Make(text));
    }
}

Json Json::Array(std::vector<Json> items) { return Json(Kind::Array, new ArrayBlock(std::move(items))); }

Json Json::Object(std::initializer_list<Member> members) {
    auto* block = new ObjectBlock;
    // Takes the block over before the loop, so that it is freed if a Put throws.
    Json object(Kind::Object, block);
    for (const Member& each : members) block->Put(each.key, each.value);
    return object;
}

Json::Json(const Json& other) noexcept {
    std::memcpy(static_cast<void*>(this), static_cast<const void*>(&other), sizeof *this);
    // No order is needed here, since `other` keeps the block alive meanwhile.
    if (IsShared()) Load<Block*>()->owners.fetch_add(1, std::memory_order_relaxed);
}

// Gives up this value's share of its block and frees the block if it was the last. The value must
// have one.
void Json::Release() noexcept {
    Block* block = Load<Block*>();
    // Whoever sees a count of 1 is the sole owner, and nobody else can raise it, so the dearer
    // subtraction is left out. Otherwise the subtraction decides: one that finds more than 1
    // leaves the block to the others.
    if (block->owners.load(std::memory_order_acquire) != 1 &&
        block->owners.fetch_sub(1, std::memory_order_acq_rel) != 1) {
        return;
    }
    if (IsText()) return ::operator delete(static_cast<TextBlock*>(block));

    // Destructors call each other down into what is nested. What lies too deep waits for the outermost one.
    using Nested = std::pair<Block*, bool>;
    constexpr int manyAtOnce = 100;
    static thread_local int depth = 0;
    static thread_local std::vector<Nested>* deep = nullptr;  // a plain pointer: static values are freed last of all
    // With arrays nested 1000 deep, the first hundred are deleted inside each other and the next
    // one is put on the pile. The outermost call then takes it off and so frees the next hundred,
    // and the stack does not grow with the depth.
    if (depth == manyAtOnce) {
        if (!deep) deep = new std::vector<Nested>;
        // The block does not know its kind, and the value that does will be gone by then.
        deep->emplace_back(block, IsArray());
        return;
    }
    const auto destroy = [](Nested nested) {
        if (nested.second) {
            delete static_cast<ArrayBlock*>(nested.first);
        } else {
            delete static_cast<ObjectBlock*>(nested.first);
        }
    };
    ++depth;
    destroy({block, IsArray()});
    while (depth == 1 && deep && !deep->empty()) {
        // Taken off before it is destroyed, because destroying it may put others on the same pile.
        const Nested next = deep->back();
        deep->pop_back();
        destroy(next);
    }
    // The outermost call deletes the pile too, so a thread keeps no memory for it.
    if (--depth == 0) delete std::exchange(deep, nullptr);
}

// Gives a block of that kind which this value alone owns, and must come before any change. A value
// of another kind is dropped for an empty block, so setting a member on a text makes it an object.
// A shared block is copied, but one level deep: what is nested stays shared until it is changed
// itself.
template <class B, Json::Kind kind>
B& Json::Own() {
    if (GetKind() != kind) {
        *this = Json(kind, new B);
    } else if (Load<Block*>()->owners.load(std::memory_order_acquire) != 1) {
        *this = Json(kind, new B(*Load<B*>()));
    }
    return *Load<B*>();
}

// A short text is seen inside this very value, so the view ends when the value is changed, moved
// or destroyed.
std::string_view Json::TextView() const {
    if (!IsText()) return {};
    if (!IsShared()) return {bytes, static_cast<std::size_t>(tag >> 4)};
    TextBlock* block = Load<TextBlock*>();
    return {block->Data(), block->size};
}

std::int64_t Json::ToLong(std::int64_t fallback) const {
    switch (GetKind()) {
        case Kind::Int:
        case Kind::Long:
            return Load<std::int64_t>();
        case Kind::Double:
        case Kind::Text:
            // Doubles go through their text as well, and get the fallback if that is no integer.
            return TryParseInteger<std::int64_t>(ToText()).value_or(fallback);
        default:
            return fallback;
    }
}

int Json::ToInt(int fallback) const {
    const std::int64_t value = ToLong(fallback);
    // 4294967297 would become 1 as an int; the two differ, so the fallback is given.
    return value == static_cast<int>(value) ? static_cast<int>(value) : fallback;
}

double Json::ToDouble(double fallback) const {
    switch (GetKind()) {
        case Kind::Int:
        case Kind::Long:
            return static_cast<double>(Load<std::int64_t>());
        case Kind::Double:
            return Load<double>();
        case Kind::Text:
            return TryParseDouble(TextView()).value_or(fallback);
        default:
            return fallback;
    }
}

// Texts come bare, without quotation marks, and truth values with a capital letter, unlike in
// ToJson. Arrays and objects come as JSON.
std::string Json::ToText() const {
    switch (GetKind()) {
        case Kind::Null:
            return {};
        case Kind::Bool:
            return ToBool() ? "True" : "False";
        case Kind::Int:
        case Kind::Long:
            return NumberText(Load<std::int64_t>());
        case Kind::Double:
            return NumberText(Load<double>());
        case Kind::Text:
            return std::string(TextView());
        default:
            return ToJson();
    }
}

// ---- Members and items

std::span<const Json::Member> Json::Members() const {
    if (!IsObject()) return {};
    return Load<ObjectBlock*>()->members;
}

// The pointer leads into the block, and holds until the object changes or goes.
const Json* Json::Find(std::string_view key) const {
    if (!IsObject()) return nullptr;
    const ObjectBlock& object = *Load<ObjectBlock*>();
    const std::size_t found = object.Find(key);
    return found < object.members.size() ? &object.members[found].value : nullptr;
}

const Json& Json::operator[](std::string_view key) const {
    const Json* member = Find(key);
    return member ? *member : nothing;
}

std::span<const Json> Json::Items() const {
    if (!IsArray()) return {};
    return Load<ArrayBlock*>()->items;
}

const Json& Json::operator[](std::size_t index) const {
    const std::span<const Json> items = Items();
    return index < items.size() ? items[index] : nothing;
}

Json& Json::Set(std::string_view key, Json value) {
    Own<ObjectBlock, Kind::Object>().Put(std::string(key), std::move(value));
    return *this;
}

Json& Json::Add(Json item) {
    Own<ArrayBlock, Kind::Array>().items.push_back(std::move(item));
    return *this;
}

// A missing key is added with null, so that there is something to assign to. The reference ends
// when another member is added or removed.
Json& Json::At(std::string_view key) {
    ObjectBlock& object = Own<ObjectBlock, Kind::Object>();
    const std::size_t found = object.Find(key);
    return found < object.members.size() ? object.members[found].value : object.Put(std::string(key), Json());
}

Json& Json::At(std::size_t index) {
    // Checked before Own, so a failed call changes nothing. What is no array has no items, and
    // throws for each index.
    if (index >= Items().size()) {
        throw std::out_of_range("there is no item " + std::to_string(index) + " in a list of " +
                                std::to_string(Items().size()));
    }
    return Own<ArrayBlock, Kind::Array>().items[index];
}

bool Json::Remove(std::string_view key) {
    // Looks first, so that a missing key does not cost a copy of a shared block, nor turn another
    // kind into an object.
    if (!Find(key)) return false;
    ObjectBlock& object = Own<ObjectBlock, Kind::Object>();
    object.members.erase(object.members.begin() + static_cast<std::ptrdiff_t>(object.Find(key)));
    // All members behind the removed one have moved down by one, so the places in the table are
    // wrong and are built again. With eight or fewer left the table goes.
    object.Index(object.members.size());
    return true;
}

// An object or array stays one and becomes empty; any other value becomes null. Copies keep what
// they have, because this value gets a new block.
void Json::Clear() {
    if (IsObject()) {
        *this = Object();
    } else if (IsArray()) {
        *this = Array();
    } else {
        *this = Json();
    }
}

// For the functions that call themselves for nested values: an exception can be caught, a stack
// that overflows cannot.
static void NeedStack() {
    if (StackEndsSoon()) throw JsonError("too many values lie inside each other");
}

bool operator==(const Json& a, const Json& b) {
    NeedStack();
    // A whole number and a double differ by kind, so 1 and 1.0 are not equal.
    if (a.GetKind() != b.GetKind()) return false;
    if (a.IsText()) return a.TextView() == b.TextView();
    if (a.GetKind() == Json::Kind::Double) return a.ToDouble() == b.ToDouble();
    if (a.IsArray()) return std::ranges::equal(a.Items(), b.Items());
    // Null, truth values and integers are compared by their eight bytes, so those must be set in
    // full for each of these kinds.
    if (!a.IsObject()) return a.Load<std::int64_t>() == b.Load<std::int64_t>();
    // The order of members does not count. Keys are unique within an object, so with equal counts
    // it is enough to look up the members of one side in the other.
    return a.Count() == b.Count() && std::ranges::all_of(a.Members(), [&](const Json::Member& member) {
               const Json* other = b.Find(member.key);
               return other && *other == member.value;
           });
}

// ---- Reading

// Members and items are collected on one pile each; an object or array takes its own off when it closes, and so gets
// exactly the room that it needs.
class JsonReader {
public:
    explicit JsonReader(std::string_view text) : text(text), at(text.data()), end(at + text.size()) {}

    Json ReadAll() {
        Json value = ReadValue();
        SkipSpace();
        if (at != end) FailFor(at, "something follows the end");
        return value;
    }

private:
    const std::string_view text;
    // The next character to read; what lies before it is done.
    const char* at;
    const char* const end;
    int depth = 0;
    std::size_t taken = 0;  // bytes, about
    std::vector<Json> items;
    std::vector<Json::Member> members;
    // One buffer for all texts with escapes, so that its memory is used again.
    std::string unescaped;
    std::string_view last;  // of the texts, as it is written
    static constexpr std::string_view kEndless = "this text does not end: write \" behind it";

    // Line and column are counted here, from the start of the text, so reading itself need not
    // keep them. Both start at 1, and the column counts bytes. In the first line rfind finds
    // nothing, and npos + 1 is 0.
    [[noreturn]] void Fail(const char* place, std::string_view fault) const {
        const std::string_view before = text.substr(0, static_cast<std::size_t>(place - text.data()));
        const auto line = 1 + std::count(before.begin(), before.end(), '\n');
        const std::size_t column = before.size() - (before.rfind('\n') + 1) + 1;
        throw JsonError("line " + std::to_string(line) + ", column " + std::to_string(column) + ": " +
                        std::string(fault));
    }

    // Something is `missing` at this place. What stands there is mostly what people write, and JSON does not know.
    [[noreturn]] void FailFor(const char* place, std::string_view missing) const {
        // A text with a line break in it that ends just here has probably lost its closing
        // quotation mark and run on to the next one. The fault is then shown where that text
        // begins.
        if (last.find('\n') != last.npos && last.data() + last.size() == text.data() + Behind())
            Fail(last.data(), kEndless);
        const std::string_view rest(at, static_cast<std::size_t>(end - at));
        for (const std::string_view quote : {"“", "”", "„", "‘", "’", "'"})
            if (rest.starts_with(quote)) Fail(at, std::string(quote) + " is no quotation mark here: write \"");
        if (const std::string odd = NameOddSign(rest); !odd.empty()) Fail(at, odd);
        if (rest.starts_with("//") || rest.starts_with("/*")) Fail(at, "JSON has no comments: leave this one out");
        // In [1,] the reader stands at the ] and wants a value; the comma before it is what is
        // shown.
        if ((rest.starts_with('}') || rest.starts_with(']')) && text.substr(0, Behind()).ends_with(','))
            Fail(text.data() + Behind() - 1, "this comma is one too many");
        Fail(place, missing);
    }
    // Where what stands before this place ends. There a comma is missing: nobody looks for it in the next line.
    std::size_t Behind() const {
        // With nothing but white space before, this is npos + 1, which is 0.
        return text.substr(0, static_cast<std::size_t>(at - text.data())).find_last_not_of(" \n\r\t") + 1;
    }

    void SkipSpace() {
        while (at != end && (*at == ' ' || *at == '\n' || *at == '\r' || *at == '\t')) ++at;
    }
    // The white space is skipped even when the character is another one, so after false `at`
    // stands on what was found instead.
    bool Take(char c) {
        SkipSpace();
        if (at == end || *at != c) return false;
        ++at;
        return true;
    }
    // What follows the word is not looked at: in "truex" the x fails at the next step, which wants
    // a comma or an end.
    bool TakeWord(std::string_view word) {
        if (!std::string_view(at, static_cast<std::size_t>(end - at)).starts_with(word)) return false;
        at += word.size();
        return true;
    }

    // Each reader below starts on the first character of its value and leaves `at` behind the last
    // one.
    Json ReadValue() {
        SkipSpace();
        if (at == end) Fail(at, "the text ends where a value should be");
        switch (*at) {
            case '{':
                return ReadObject();
            case '[':
                return ReadArray();
            case '"':
                return ReadText();
            case 't':
                if (TakeWord("true")) return true;
                break;
            case 'f':
                if (TakeWord("false")) return false;
                break;
            case 'n':
                if (TakeWord("null")) return nullptr;
                break;
            default:
                if (*at == '-' || IsDigit()) return ReadNumber();
        }
        FailFor(at, "this is no value");
    }

    // A packed text of a few bytes can hold millions of the smallest values, each many times as large in memory.
    void Account(std::size_t bytes) {
        // It is not lowered when something closes, so it bounds the whole text and not one branch.
        taken += bytes;
        if (taken > mostBytes) Fail(at, "its values take too much memory");
    }

    // Steps over the opening bracket. Depth goes down again when the bracket closes; after a
    // failure that does not matter, because the exception ends the reading.
    void Enter() {
        if (++depth > deepest) Fail(at, "more than " + std::to_string(deepest) + " values lie inside each other");
        Account(sizeof(Json::ObjectBlock));
        ++at;
    }

    Json ReadArray() {
        Enter();
        // An index and not an iterator, because nested arrays make the pile grow. In [1,[2,3]] the
        // inner one starts at 1, takes 2 and 3 off and is then put there itself, so the outer one
        // finds two items.
        const std::size_t first = items.size();
        if (!Take(']')) {
            do {
                Account(sizeof(Json));
                items.push_back(ReadValue());
            } while (Take(','));
            if (!Take(']')) FailFor(text.data() + Behind(), "a comma or ] is missing");
        }
        --depth;
        const auto begin = items.begin() + static_cast<std::ptrdiff_t>(first);
        Json array = Json::Array({std::make_move_iterator(begin), std::make_move_iterator(items.end())});
        // Drops the emptied values and leaves those of the arrays still open.
        items.resize(first);
        return array;
    }

    Json ReadObject() {
        Enter();
        const std::size_t first = members.size();
        if (!Take('}')) {
            do {
                SkipSpace();
                if (at == end || *at != '"') FailFor(at, "the name of a member is missing");
                // A copy, because the view would not outlast the next text, which may come with
                // the value.
                std::string key(ReadText());
                Account(sizeof(Json::Member) + key.size());
                if (!Take(':')) FailFor(at, "a colon is missing after \"" + key + "\"");
                Json value = ReadValue();
                members.push_back({std::move(key), std::move(value)});
            } while (Take(','));
            if (!Take('}')) FailFor(text.data() + Behind(), "a comma or } is missing");
        }
        --depth;
        auto* block = new Json::ObjectBlock;
        // Owns the block from here on, so that nothing is lost if memory runs out below.
        Json object(Json::Kind::Object, block);
        block->members.reserve(members.size() - first);
        // Sized beforehand, so Put need not build the table again on the way.
        block->Index(members.size() - first);
        for (std::size_t i = first; i < members.size(); ++i) {
            block->Put(std::move(members[i].key), std::move(members[i].value));
        }
        members.resize(first);
        return object;
    }

    bool IsDigit() const { return at != end && *at >= '0' && *at <= '9'; }
    void SkipDigits() {
        if (!IsDigit()) Fail(at, "a digit is missing");
        while (IsDigit()) ++at;
    }

    Json ReadNumber() {
        const char* const start = at;
        if (*at == '-') ++at;
        // Nothing may follow a leading zero but a point or an exponent: 012 ends after the 0, and
        // the 1 then stands where a comma should be.
        if (at != end && *at == '0') {
            ++at;
        } else {
            SkipDigits();
        }
        bool whole = true;
        if (at != end && *at == '.') {
            whole = false;
            ++at;
            SkipDigits();
        }
        if (at != end && (*at == 'e' || *at == 'E')) {
            whole = false;
            ++at;
            if (at != end && (*at == '+' || *at == '-')) ++at;
            SkipDigits();
        }
        std::int64_t integer;
        // A whole number beyond 64 bits, such as 9223372036854775808, fails here and is read as a
        // double.
        if (whole && std::from_chars(start, at, integer).ec == std::errc()) return integer;
        double number;
        if (std::from_chars(start, at, number).ec == std::errc()) return number;
        // from_chars gives the same error for 1e400 and 1e-400. strtod makes the first infinite,
        // which is refused, and the second 0, which is taken.
        number = std::strtod(std::string(start, at).c_str(), nullptr);  // tells too small from too large
        if (std::isinf(number)) Fail(start, "this number is too large");
        return number;
    }

    // Good until the next text is read. Line breaks and other control characters are let through as they are.
    std::string_view ReadText() {
        const char* const start = at++;
        // Where the characters begin that are not in `unescaped` yet.
        const char* piece = at;
        unescaped.clear();
        for (;; ++at) {
            while (at != end && *at != '"' && *at != '\\') ++at;
            if (at == end) Fail(start, kEndless);
            const std::string_view plain(piece, static_cast<std::size_t>(at - piece));
            if (*at == '"') {
                last = {start, static_cast<std::size_t>(++at - start)};
                // Without an escape the view leads straight into the source and nothing is copied.
                // Each escape adds at least one byte, so an empty buffer means that there was
                // none.
                return unescaped.empty() ? plain : unescaped.append(plain);
            }
            unescaped += plain;
            ReadEscape();
            // The loop steps over the last character of the escape too, so both go on at the same
            // place.
            piece = at + 1;
        }
    }

    // Leaves `at` on the last character of the escape.
    void ReadEscape() {
        static constexpr std::string_view names = "\"\\/bfnrt", meanings = "\"\\/\b\f\n\r\t";
        const char* const start = at++;
        if (at == end) Fail(start, "the text ends inside an escape");
        if (*at != 'u') {
            // Both lists have the same order: n is at 5 in the first, and the line feed at 5 in
            // the second.
            const std::size_t which = names.find(*at);
            if (which == names.npos) Fail(start, "there is no such escape");
            unescaped += meanings[which];
            return;
        }
        char32_t character = ReadUnit(start);
        // The first half of a pair. The second must follow at once as another escape.
        if (character >= 0xD800 && character < 0xDC00 && end - at > 2 && at[1] == '\\' && at[2] == 'u') {
            const char* const before = at;
            at += 2;
            const char32_t low = ReadUnit(start);
            if (low >= 0xDC00 && low < 0xE000) {
                // Each half carries ten bits: D83D and DE00 give 0x10000 + 0xF400 + 0x200 =
                // 0x1F600.
                character = 0x10000 + ((character - 0xD800) << 10) + (low - 0xDC00);
            } else {
                // The second escape is no other half, so it is left to be read by itself.
                at = before;
            }
        }
        // Half of a pair is what stays of an emoji in a text that was cut; it must not cost the whole document.
        if (character >= 0xD800 && character < 0xE000) character = 0xFFFD;
        AppendUtf8(unescaped, character);
    }

    char32_t ReadUnit(const char* start) {
        unsigned unit = 0;
        // Needs the u and four more characters, and all four must be hexadecimal, or the number
        // ends before them.
        if (end - at < 5 || std::from_chars(at + 1, at + 5, unit, 16).ptr != at + 5)
            Fail(start, "\\u needs four digits");
        at += 4;
        return unit;
    }
};

// The values copy what they keep, so the text may go afterwards.
Json Json::Parse(std::string_view text) { return JsonReader(WithoutMark(text)).ReadAll(); }

// ---- Writing

namespace {

// Writes plain ASCII: what is outside 32 to 126 becomes an escape, so the result reads the same in
// any encoding that contains ASCII.
void WriteText(std::string& out, std::string_view text) {
    static constexpr char digits[] = "0123456789ABCDEF";
    const auto escape = [&](unsigned unit) {
        out += "\\u";
        // Four digits from the highest down: E9 becomes 00E9.
        for (int shift = 12; shift >= 0; shift -= 4) out += digits[unit >> shift & 15];
    };
    out += '"';
    for (std::size_t i = 0; i < text.size();) {
        const char c = text[i];
        if (c >= 32 && c < 127) {
            if (c == '"' || c == '\\') out += '\\';
            out += c;
            ++i;
            continue;
        }
        static constexpr char letters[] = "btn\0fr";  // for the control characters from 8 on
        // 10 is at place 2, the n. 11 has no short form in JSON, so it goes on to the long one.
        if (c >= 8 && c <= 13 && c != 11) {
            out += '\\';
            out += letters[c - 8];
            ++i;
            continue;
        }
        const char32_t character = NextCharacter(text, i);
        if (character < 0x10000) {
            escape(character);
        } else {
            // The way back from ReadEscape: 0x1F600 gives D83D and DE00. The low ten bits are the
            // same with or without the 0x10000.
            escape(0xD800 + ((character - 0x10000) >> 10));
            escape(0xDC00 + (character & 0x3FF));
        }
    }
    out += '"';
}

void WriteDouble(std::string& out, double value) {
    if (!std::isfinite(value)) {
        out += "null";  // the format has no other word for it
        return;
    }
    char buffer[numberTextMax];
    std::string_view text(buffer, WriteNumber(value, buffer));
    // Reads the short form back to see whether it still is the same number.
    double read = 0;
    std::from_chars(text.data(), text.data() + text.size(), read);
    if (read != value) {  // it needs more digits than people want to see
        // Without a precision, to_chars gives the shortest digits that read back as exactly this
        // value.
        text = {buffer, std::to_chars(buffer, buffer + sizeof buffer, value).ptr};
    }
    out += text;
    // Keeps the kind: 3 would be read back as an integer, 3.0 is read as a double.
    if (text.find_first_of(".eE") == text.npos) out += ".0";
}

void WriteJson(std::string& out, const Json& json) {
    NeedStack();
    switch (json.GetKind()) {
        case Json::Kind::Null:
            out += "null";
            break;
        case Json::Kind::Bool:
            out += json.ToBool() ? "true" : "false";
            break;
        case Json::Kind::Int:
        case Json::Kind::Long: {
            // The longest 64-bit number has 20 characters with its sign.
            char buffer[24];
            out.append(buffer, std::to_chars(buffer, buffer + sizeof buffer, json.ToLong()).ptr);
            break;
        }
        case Json::Kind::Double:
            WriteDouble(out, json.ToDouble());
            break;
        case Json::Kind::Text:
            WriteText(out, json.TextView());
            break;
        case Json::Kind::Array: {
            // Stands before the first item as the bracket and from then on as the comma. An empty
            // array has not written it, so both brackets come at the end.
            char before = '[';
            for (const Json& item : json.Items()) {
                out += std::exchange(before, ',');
                WriteJson(out, item);
            }
            out += json.Count() ? "]" : "[]";
            break;
        }
        case Json::Kind::Object: {
            char before = '{';
            for (const auto& [key, value] : json.Members()) {
                out += std::exchange(before, ',');
                WriteText(out, key);
                out += ':';
                WriteJson(out, value);
            }
            out += json.Count() ? "}" : "{}";
            break;
        }
    }
}

}  // namespace

// Throws JsonError when the values are nested too deep for the stack.
std::string Json::ToJson() const {
    std::string text;
    WriteJson(text, *this);
    return text;
}

}  // namespace core
