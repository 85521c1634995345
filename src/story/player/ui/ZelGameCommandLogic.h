#pragma once

// Reads the command "character.dress.select": the looks among which the reader chooses one for a character.

#include <memory>
#include <string>
#include <vector>

#include "core/Json.h"
#include "core/Type.h"

class ZelCharacter;

class SelectModelData : public core::Object {
    CLASS_TYPE(SelectModelData)

public:
    std::string part;                         // in lower case
    std::string val;                          // what that part becomes
    std::shared_ptr<ZelCharacter> character;  // the whole look with it
    int cost = 0;                             // diamonds
    int effect = 0;                           // 1, 2: its price is the book's usual one for hair, for clothes
    std::string description;

    void ParseJson(const core::Json& jd);
};

class SelectModelCmdData : public core::Object {
    CLASS_TYPE(SelectModelCmdData)

public:
    std::string character, style, part;
    std::vector<std::shared_ptr<SelectModelData>> list;

    bool isHavePay() const;
};

class ZelGameCommandLogic : public core::Object {
    CLASS_TYPE(ZelGameCommandLogic)

public:
    static ZelGameCommandLogic& instance();
    static void Init() {}

    // `cmd`: the parameters of the command. When one is missing, that is logged and the list stays empty.
    static void GetDataListJson(const core::Json& cmd, SelectModelCmdData& smcd);
};
