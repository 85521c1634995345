/*
 * Turns one statement, given as JSON or as text, into a name, a sign and parameters. Both
 * constructors parse at once. The two forms differ in what they keep: JSON numbers stay numbers,
 * while parameters from text are always texts. GetParam evens this out by returning text for both.
 */
#include "story/data/chapter/SCode.h"

#include <algorithm>

#include "core/Log.h"
#include "core/Utf.h"
#include "story/data/StoryNode.h"
#include "story/player/ForWriters.h"

using core::Json;

namespace {

bool FitsASlot(const Json& value) { return value.IsText() || value.GetKind() == Json::Kind::Int; }

}  // namespace

SCode::SCode(const Json& statement) : m_JsonData(statement) { ParseJson(); }
SCode::SCode(const std::string& text) : code(text) { Parse(text); }

void SCode::ParseJson() {
    const Json* named = m_JsonData.Find("n");
    if (!named) named = m_JsonData.Find("fn");
    if (!named || !m_JsonData.Find("p")) return;
    name = named->ToText();
    param.clear();
    // Other kinds leave a null so that later parameters keep their positions; GetParam looks up
    // the original.
    for (const Json& each : m_JsonData["p"].Items()) param.push_back(FitsASlot(each) ? each : Json());

    isFunc = !m_JsonData.GetBool("o");
    if (!isFunc || std::ranges::find(kAssignments, name) == std::end(kAssignments)) return;
    if (param.size() != 2)
        return core::Log::Error("解析l里边赋值参数不为2{}",
                                ForWriters("\"" + name + "\" needs a variable and a value in \"p\""));
    // The variable is read from the first parameter before that is erased. From "+=" with
    // ["trust", 5] come sign "+=", name "trust" and the single parameter 5.
    sign = std::exchange(name, GetParam(0));
    param.erase(param.begin());
    isFunc = false;
}

void SCode::Parse(const std::string& source) {
    const std::string text(core::Trim(source));
    param.clear();
    if (const std::size_t open = text.find('('), close = text.find(')'); close != text.npos && open < close) {
        isFunc = true;
        name = text.substr(0, open);
        std::string piece;
        // The added comma closes the last piece. Spaces and quotes are dropped wherever they
        // stand, and empty brackets give one empty parameter.
        for (const char each : text.substr(open + 1, close - open - 1) + ',') {
            if (each == ',')
                param.emplace_back(core::Trim(std::exchange(piece, {})));
            else if (each != ' ' && each != '"')
                piece += each;
        }
        return;
    }
    name = text;
    // The first sign in the list that occurs anywhere wins, so a longer one must stand before any
    // sign it contains. If "=" came before "+=", "trust+=5" would get the name "trust+".
    for (const std::string_view each : kAssignments) {
        const std::size_t at = text.find(each);
        if (at == text.npos) continue;
        sign = each;
        name = text.substr(0, at);
        if (at + each.size() < text.size()) param.emplace_back(text.substr(at + each.size()));
        return;
    }
}

std::string SCode::GetParam(int index) const {
    if (index < 0 || index >= std::ssize(param)) return {};
    if (!param[index].IsNull()) return param[index].ToText();
    // An empty text would wipe the variable that is given 1.5 or true. An assignment has lost its first element.
    const Json& elements = m_JsonData["p"];
    // Counting from the end makes up for the erased variable: with ["trust", 1.5] two elements
    // face one parameter, so index 0 reads element 2 - 1 + 0 = 1, which gives "1.5".
    const Json& written = elements[elements.Count() - param.size() + index];
    return written.IsNull() ? "" : written.ToJson();
}

CLASS_MEMBERS(SCode, core::Object, CONSTRUCTOR(const std::string&), CONSTRUCTOR(const Json&), isFunc, name, sign, param,
              code, m_JsonData, GetParam, ToString, ParseJson, Parse)
