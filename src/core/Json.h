#pragma once

// A JSON value.
//
//     const Json reply = Json::Parse(text);                     // throws JsonError with line and column
//     for (const Json& book : reply["data"]["books"].Items()) {
//         shelf.Add(book.GetInt("bookId"), book.GetText("name"));
//     }
//     Json body;
//     body.Set("bookId", 12).Set("tags", Json::Array({"new", "free"}));
//     Send(body.ToJson());                                      // {"bookId":12,"tags":["new","free"]}
//
// Reading never fails: a missing member is a null, and what is no number, text or list reads as the fallback. Members
// keep their order. Copies share their content until one of them is changed, so a record may keep a part of a large
// document. It may be parsed on one thread and used on another.

#include <atomic>
#include <concepts>
#include <cstdint>
#include <cstring>
#include <initializer_list>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace core {

struct JsonError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

class Json {
public:
    enum class Kind : std::uint8_t { Null, Bool, Int, Long, Double, Text, Array, Object };
    struct Member;

    static Json Parse(std::string_view text);
    std::string ToJson() const;  // compact, in ASCII only

    Json() : Json(Kind::Null, std::int64_t{0}) {}
    Json(std::nullptr_t) : Json() {}
    template <std::integral T>
    Json(T value) : Json(KindOf(value), static_cast<std::int64_t>(value)) {}
    template <std::floating_point T>
    Json(T value) : Json(Kind::Double, static_cast<double>(value)) {}
    Json(std::string_view text);
    Json(const std::string& text) : Json(std::string_view(text)) {}
    Json(const char* text) : Json(std::string_view(text)) {}
    static Json Array(std::vector<Json> items = {});
    static Json Object(std::initializer_list<Member> members = {});

    Json(const Json& other) noexcept;
    Json(Json&& other) noexcept : Json() { Swap(other); }
    Json& operator=(Json other) noexcept {
        Swap(other);
        return *this;
    }
    ~Json() {
        if (IsShared()) Release();
    }

    // --- What it is. An integer that fits 32 bits is an Int, a larger one a Long.
    Kind GetKind() const { return static_cast<Kind>(tag & 15); }
    bool IsNull() const { return GetKind() == Kind::Null; }
    bool IsText() const { return GetKind() == Kind::Text; }
    bool IsArray() const { return GetKind() == Kind::Array; }
    bool IsObject() const { return GetKind() == Kind::Object; }

    // --- Its value. A number or a truth may be asked for as text, and a text that reads as a number as one.
    int ToInt(int fallback = 0) const;
    std::int64_t ToLong(std::int64_t fallback = 0) const;
    double ToDouble(double fallback = 0) const;
    bool ToBool(bool fallback = false) const { return GetKind() == Kind::Bool ? Load<std::int64_t>() != 0 : fallback; }
    std::string ToText() const;         // "True", "False"; empty for null
    std::string_view TextView() const;  // of a text, without a copy; empty for everything else

    // --- Members of an object.
    const Json& operator[](std::string_view key) const;  // null when there is none
    const Json* Find(std::string_view key) const;        // tells a missing member from a null one
    std::span<const Member> Members() const;
    int GetInt(std::string_view key, int fallback = 0) const { return (*this)[key].ToInt(fallback); }
    std::int64_t GetLong(std::string_view key, std::int64_t fallback = 0) const {
        return (*this)[key].ToLong(fallback);
    }
    double GetDouble(std::string_view key, double fallback = 0) const { return (*this)[key].ToDouble(fallback); }
    bool GetBool(std::string_view key, bool fallback = false) const { return (*this)[key].ToBool(fallback); }
    std::string GetText(std::string_view key) const { return (*this)[key].ToText(); }

    // --- Items of an array.
    std::span<const Json> Items() const;
    const Json& operator[](std::size_t index) const;  // null when there is none
    const Json& operator[](int index) const { return (*this)[static_cast<std::size_t>(index)]; }

    std::size_t Count() const { return IsObject() ? Members().size() : Items().size(); }

    // --- Changes. A value of another kind becomes the object or array that is needed.
    Json& Set(std::string_view key, Json value);  // returns this object
    Json& Add(Json item);                         // returns this array
    Json& At(std::string_view key);               // the member to be changed, made when missing
    Json& At(std::size_t index);                  // the item to be changed; throws when there is none
    bool Remove(std::string_view key);
    void Clear();  // keeps the kind

    friend bool operator==(const Json& a, const Json& b);

private:
    // A value takes 16 bytes. The last one holds the kind, and for a text of up to 14 bytes its length, with the text
    // before it; a longer text, an array or an object is a pointer to a counted block.
    static constexpr std::uint8_t inBlock = 15;
    struct Block {
        std::atomic<std::uint32_t> owners = 1;
    };
    struct TextBlock;
    struct ArrayBlock;
    struct ObjectBlock;
    friend class JsonReader;

    template <class T>
    static Kind KindOf(T value) {
        if (std::is_same_v<T, bool>) return Kind::Bool;
        const auto whole = static_cast<std::int64_t>(value);
        return whole == static_cast<int>(whole) ? Kind::Int : Kind::Long;
    }
    template <class T>
    Json(Kind kind, T payload) : tag(static_cast<std::uint8_t>(kind)) {
        static_assert(sizeof payload == 8);
        std::memcpy(bytes, &payload, sizeof payload);
        std::memset(bytes + 8, 0, 7);
        if constexpr (std::is_pointer_v<T>) tag |= inBlock << 4;
    }
    template <class T>
    T Load() const {
        T payload;
        std::memcpy(&payload, bytes, sizeof payload);
        return payload;
    }
    bool IsShared() const { return tag >> 4 == inBlock; }
    void Swap(Json& other) noexcept {
        Json* const a = this;
        char held[16];
        std::memcpy(held, static_cast<void*>(a), 16);
        std::memcpy(static_cast<void*>(a), static_cast<void*>(&other), 16);
        std::memcpy(static_cast<void*>(&other), held, 16);
    }
    void Release() noexcept;
    template <class B, Kind kind>
    B& Own();  // the block, for this value alone

    alignas(8) char bytes[15];
    std::uint8_t tag;
};

struct Json::Member {
    std::string key;
    Json value;
};

}  // namespace core
