#pragma once

// How a character looks at one moment of a story. It is the speaker of a line, the look that the player keeps and saves
// on the server, and a candidate of the outfit chooser. An empty part is not set.

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/Json.h"
#include "core/OrderedMap.h"
#include "core/Type.h"

ENUM_TYPE(ESide, Null = 0, Left = 1, Right = 2)

class ZelCharacter : public core::Object {
    CLASS_TYPE(ZelCharacter)

public:
    std::optional<std::string> name;  // an empty one counts as set
    std::string Name() const { return name.value_or(""); }
    ESide left = ESide::Null;
    std::string bodyBase, m_BodyExt, hair, face, clothes;
    core::OrderedMap<std::string, std::vector<std::string>> m_DictValue;  // extra parts, each with several values

    std::string body() const { return bodyBase + m_BodyExt; }
    const std::string& bodyExt() const { return m_BodyExt; }
    void SetBodyExt(const std::string& value) { m_BodyExt = value == "0" ? "" : value; }

    // --- By the name of a part: "body", "bodyext", "face", "hair", "clothes"; every other one is an extra part.
    void SetPartValue(const std::string& part, const std::string& value);
    void UnSetPartValue(const std::string& part, const std::string& value);  // of an extra part only
    std::string GetPartValue(const std::string& part) const;                 // empty for an extra part

    // Takes what is set in the other look, but for its extra parts.
    void CopyNotNull(const ZelCharacter& other);

    // --- As it is saved: {"n", "l", "b", "be", "f", "h", "c", PART: [VALUE …]}
    core::Json ToJson() const;
    // Empties all but the side first. False at a side that is unknown; what stands before it has been read.
    bool ParseJson(const core::Json& object, const std::vector<std::string>& skippedKeys = {});
    bool ParseByStr(std::string_view text);

    std::string ToString() const;  // for the log
};
using ZelCharacterRef = std::shared_ptr<ZelCharacter>;
