/*
 * Keeps one small record per key, in memory and as JSON in the settings. The first read of a key
 * in a run loads the stored record and accepts it only if its day equals today's; later reads
 * return the one in memory. Saving changes memory first and then writes the whole record out.
 */
#include "app/time/CurDayManager.h"

#include "core/Numbers.h"
#include "hotfix/ForScripts.h"

using core::Json;

int CurDayManager::Today() {
    const core::Clock& clock = engine::Engine::Get().clock;
    // The offset is added before rounding down to days: 23:30 UTC on the 4th, one hour ahead,
    // gives 5.
    const std::chrono::year_month_day date = std::chrono::floor<std::chrono::days>(clock.Now() + clock.LocalOffset());
    return static_cast<int>(static_cast<unsigned>(date.day()));
}

// Values that are not set are left out.
Json CurDayData::ToJson() const {
    Json json = Json::Object({{"curday", day}});
    if (paramInt1) json.Set("paramInt1", std::to_string(*paramInt1));
    if (paramFloat1) json.Set("paramFloat1", core::NumberText(*paramFloat1));
    if (!paramStr1.empty()) json.Set("paramStr1", paramStr1);
    return json;
}

// A number that cannot be read leaves its field as it is. The day is not taken over here;
// ReadCurDayData compares it beforehand.
void CurDayData::ParseJson(const Json& jd) {
    if (const auto number = core::TryParseInteger<int>(jd.GetText("paramInt1"))) paramInt1 = number;
    if (const auto number = core::TryParseDouble(jd.GetText("paramFloat1"))) paramFloat1 = static_cast<float>(*number);
    if (const Json* text = jd.Find("paramStr1")) paramStr1 = text->ToText();
}

// The day stays.
void CurDayData::Reset() {
    paramInt1.reset();
    paramFloat1.reset();
    paramStr1.clear();
}

CurDayData& CurDayManager::ReadCurDayData(const std::string& key) {
    // A map does not move its entries when others are added, so the returned reference stays
    // valid.
    const auto [place, isNew] = Instance()->curDayTimerDataDict.try_emplace(key);
    CurDayData& data = place->second;
    if (!isNew) return data;
    data.day = Today();
    try {
        const Json stored = Json::Parse(engine::Engine::Get().settings.GetText(key));
        if (stored.GetInt("curday") == data.day) data.ParseJson(stored);
    } catch (const core::JsonError&) {
        // Nothing was kept, or it cannot be read: the count begins anew.
    }
    return data;
}

void CurDayManager::ReadCurDayDataInt(const std::string& key, int& i) { i = ReadCurDayData(key).paramInt1.value_or(0); }

// A float or text that memory holds for the key is written along with the new count.
void CurDayManager::SaveCurDayDataInt(const std::string& key, int showCount) {
    CurDayData& data = Instance()->curDayTimerDataDict[key];
    data.day = Today();
    data.paramInt1 = showCount;
    engine::Engine::Get().settings.SetText(key, data.ToJson().ToJson());
}

// To scripts, a number that is not there is null.
namespace {
// The member pointer picks the field, so one template serves both numbers.
template <auto param>
Quelba::ScriptValue ParamOf(CurDayData& data) {
    return data.*param ? Quelba::ScriptValue(static_cast<double>(*(data.*param))) : Quelba::ScriptValue();
}
template <auto param>
void SetParam(CurDayData& data, const Quelba::ScriptValue& value) {
    data.*param = HotFix::Given<std::remove_reference_t<decltype(data.*param)>>::Take(value);
}
}  // namespace

CLASS_MEMBERS(CurDayData, core::Object, day, paramStr1, Reset, ToJson, ParseJson,
              EXTENSION_PROPERTY(paramInt1, &ParamOf<&Self::paramInt1>, &SetParam<&Self::paramInt1>),
              EXTENSION_PROPERTY(paramFloat1, &ParamOf<&Self::paramFloat1>, &SetParam<&Self::paramFloat1>))
CLASS_MEMBERS(CurDayManager, core::Object, ReadCurDayDataInt, SaveCurDayDataInt, Init, ReadCurDayData)
