#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <new>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "script/compiler/Token.h"

// The tree of one expression. It lives from the reading of its statement to the end of that statement.
namespace Quelba {

enum class CodeKind : uint8_t {
    Native,
    MemberIndex,
    MemberInternal,
    MemberString,
    MemberObject,
    Operator,
    Region,
    Function,
    CallFunction,
    Class,
    Array,
    Map,
    Ternary,
    Assign,
};

struct CodeObject {
    CodeObject(CodeKind kind, int32_t line) : kind(kind), line(line) {}

    CodeKind kind;
    TokenType prefix = TokenType::None;  // Not, Minus or Negative: applied to the value
    int32_t line;
};

template <CodeKind Kind>
struct CodeNode : CodeObject {
    explicit CodeNode(int32_t line) : CodeObject(Kind, line) {}
    static constexpr CodeKind ownKind = Kind;
};

// A list in reading order.
template <typename Item>
struct CodeList {
    struct Link {
        Item item;
        Link* next = nullptr;
    };
    struct Iterator {
        const Link* link;
        const Item& operator*() const { return link->item; }
        Iterator& operator++() {
            link = link->next;
            return *this;
        }
        bool operator!=(const Iterator& other) const { return link != other.link; }
    };

    Iterator begin() const { return {first}; }
    Iterator end() const { return {nullptr}; }

    Link* first = nullptr;
    Link* last = nullptr;
    int32_t count = 0;
};

struct CodeNativeObject : CodeNode<CodeKind::Native> {
    CodeNativeObject(const Token& constant, int32_t line) : CodeNode(line), constant(constant) {}
    Token constant;  // Null, Boolean, Number or String
};

struct CodeMemberIndex : CodeNode<CodeKind::MemberIndex> {
    CodeMemberIndex(int32_t slot, int32_t line) : CodeNode(line), slot(slot) {}
    int32_t slot;
};

struct CodeMemberInternal : CodeNode<CodeKind::MemberInternal> {
    CodeMemberInternal(int32_t cell, int32_t line) : CodeNode(line), cell(cell) {}
    int32_t cell;
};

struct CodeMemberString : CodeNode<CodeKind::MemberString> {
    CodeMemberString(CodeObject* parent, int32_t key, int32_t line) : CodeNode(line), parent(parent), key(key) {}
    CodeObject* parent;  // null: `key` names a global
    int32_t key;         // symbol
};

struct CodeMemberObject : CodeNode<CodeKind::MemberObject> {
    CodeMemberObject(CodeObject* parent, CodeObject* key, int32_t line) : CodeNode(line), parent(parent), key(key) {}
    CodeObject* parent;
    CodeObject* key;
};

struct CodeOperator : CodeNode<CodeKind::Operator> {
    CodeOperator(CodeObject* left, CodeObject* right, TokenType type, int32_t line)
        : CodeNode(line), left(left), right(right), type(type) {}
    CodeObject* left;
    CodeObject* right;
    TokenType type;
};

struct CodeRegion : CodeNode<CodeKind::Region> {
    CodeRegion(CodeObject* context, int32_t line) : CodeNode(line), context(context) {}
    CodeObject* context;
};

struct CodeFunction : CodeNode<CodeKind::Function> {
    CodeFunction(int32_t function, bool isLambda, int32_t line)
        : CodeNode(line), function(function), isLambda(isLambda) {}
    int32_t function;
    bool isLambda;
};

struct CodeClass : CodeNode<CodeKind::Class> {
    CodeClass(int32_t index, int32_t line) : CodeNode(line), index(index) {}
    int32_t index;
};

struct CodeArray : CodeNode<CodeKind::Array> {
    using CodeNode::CodeNode;
    CodeList<CodeObject*> elements;
};

struct CodeMap : CodeNode<CodeKind::Map> {
    using CodeNode::CodeNode;
    struct MapVariable {
        Token key;          // String, Number or Boolean
        CodeObject* value;  // null when the entry has none
    };
    CodeList<MapVariable> variables;
};

struct CodeFunctionParameter {
    CodeObject* value;
    bool unfold;  // written with "..." behind it
};

struct CodeCallFunction : CodeNode<CodeKind::CallFunction> {
    CodeCallFunction(CodeObject* callee, int32_t line) : CodeNode(line), callee(callee) {}
    CodeObject* callee;
    CodeMap* initializer = nullptr;
    CodeList<CodeFunctionParameter> parameters;
};

struct CodeTernary : CodeNode<CodeKind::Ternary> {
    CodeTernary(CodeObject* allow, int32_t line) : CodeNode(line), allow(allow) {}
    CodeObject* allow;
    CodeObject* whenTrue = nullptr;
    CodeObject* whenFalse = nullptr;
};

struct CodeAssign : CodeNode<CodeKind::Assign> {
    CodeAssign(CodeObject* member, CodeObject* value, TokenType type, int32_t line)
        : CodeNode(line), member(member), value(value), type(type) {}
    CodeObject* member;
    CodeObject* value;
    TokenType type;
};

template <typename T>
T& As(CodeObject& node) {
    return static_cast<T&>(node);
}

template <typename T>
T* TryAs(CodeObject* node) {
    return node && node->kind == T::ownKind ? static_cast<T*>(node) : nullptr;
}

inline bool IsMember(const CodeObject& node) {
    return node.kind >= CodeKind::MemberIndex && node.kind <= CodeKind::MemberObject;
}

// Memory of the trees: taken in a row, given back from a mark on.
class CodeArena {
public:
    struct Mark {
        size_t block = 0;
        size_t used = 0;
    };

    template <typename T, typename... Arguments>
    T* New(Arguments&&... arguments) {
        static_assert(std::is_trivially_destructible_v<T> && sizeof(T) <= blockSize && alignof(T) <= alignment);
        return new (Take((sizeof(T) + alignment - 1) / alignment * alignment)) T(std::forward<Arguments>(arguments)...);
    }

    template <typename Item>
    void Append(CodeList<Item>& list, const Item& item) {
        auto* link = New<typename CodeList<Item>::Link>(typename CodeList<Item>::Link{item});
        (list.last ? list.last->next : list.first) = link;
        list.last = link;
        ++list.count;
    }

    Mark Here() const { return here; }
    void ReleaseFrom(Mark mark) { here = mark; }

private:
    static constexpr size_t blockSize = 32 * 1024;
    static constexpr size_t alignment = alignof(std::max_align_t);
    struct alignas(std::max_align_t) Block {
        std::byte bytes[blockSize];
    };

    void* Take(size_t size) {
        if (blocks.empty() || here.used + size > blockSize) {
            if (!blocks.empty()) ++here.block;
            if (here.block == blocks.size()) blocks.push_back(std::make_unique_for_overwrite<Block>());
            here.used = 0;
        }
        void* taken = blocks[here.block]->bytes + here.used;
        here.used += size;
        return taken;
    }

    std::vector<std::unique_ptr<Block>> blocks;
    Mark here;
};

}  // namespace Quelba
