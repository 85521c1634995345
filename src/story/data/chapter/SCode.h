#pragma once

// One statement of a story's logic. It only holds the shape; the player's variables run it.
//
//                 in a chapter file                     as text       isFunc  name   sign  param
//     call        {"fn": "owns", "p": ["key"]}          owns("key")   true    owns         key
//     assignment  {"n": "+=", "p": ["trust", 5]}        trust+=5      false   trust  +=    5
//     value       {"n": "trust", "p": [], "o": true}    trust         false   trust

#include <memory>
#include <string>
#include <vector>

#include "core/Json.h"
#include "core/Type.h"

class SCode : public core::Object {
    CLASS_TYPE(SCode)

public:
    explicit SCode(const core::Json& statement);  // one without a name or without "p" stays empty
    explicit SCode(const std::string& text);

    bool isFunc = false;
    std::string name;
    std::string sign;
    std::vector<core::Json> param;  // texts and 32-bit integers; a null for an element of any other kind
    std::string code;               // of the text form
    core::Json m_JsonData;          // of the JSON form

    // As text, also one of another kind ("1.5", "true"); empty past the end.
    std::string GetParam(int index) const;
    std::string ToString() const { return code; }

    void ParseJson();
    void Parse(const std::string& text);
};
using SCodeRef = std::shared_ptr<SCode>;
