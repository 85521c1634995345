#pragma once

// What a book's scripts keep in their variables, as JSON and back: numbers, texts, truths, lists, maps, and the objects
// of their classes. What JSON has no word for is one of its objects:
//
//     3   "three"   true   null   [1, 2]   {"long": 3}   {"map": [KEY, VALUE, …]}   {"class": NAME, "map": […]}
//
// Functions and classes are no data. They are left out of a map or an object, and null in a list.

#include <functional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "core/Json.h"
#include "script/values/Value.h"

namespace ScriptData {

struct TooMuch : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Appends it. Throws TooMuch when the text would become longer than `most`, and at what contains itself.
void Write(const Quelba::ScriptValue& value, std::string& text, std::size_t most);

// `classes` gives a class by its name. While its script fails there is none, and the object has one without methods.
Quelba::ScriptValue Read(const core::Json& json, Quelba::Script& script,
                         const std::function<Quelba::ScriptValue(std::string_view name)>& classes);

// A map or an object as it was left, in a new edition of the scripts, which had made it as `first` and make it as
// `made` now. What was not changed in it is as they make it, each entry and member for itself. Lists and all else stay
// as left.
core::Json Renewed(const core::Json& left, const core::Json& first, const core::Json& made);

// Functions and classes in maps and objects come from what the scripts have made in the same place anew.
void TakeFunctions(const Quelba::ScriptValue& from, const Quelba::ScriptValue& into);

}  // namespace ScriptData
