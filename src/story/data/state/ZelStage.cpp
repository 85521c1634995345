/*
 * Fills a stage from the parameters of its command or from a saved record. Everything goes through
 * stageParams: ParseJson replaces it and, for a phone, also sets the fields from named parameters,
 * while ParseServerJson restores only the kinds and stageParams, so ParseText must follow it to
 * make the other fields. ToJson writes stageParams and the kinds back, not the fields made from
 * them.
 */
#include "story/data/state/ZelStage.h"

#include "app/helpers/Extensions.h"
#include "core/Log.h"
#include "core/Numbers.h"

using core::Json;

namespace {

constexpr const char *kType = "stagePhoneT", *kSelf = "self", *kTarget = "tag", *kBackground = "bn",
                     *kPosition = "stagePhoneP";
constexpr float kMiddle = 0.5f;

// Throws at an unknown name; the places that call EnumFromName directly carry on and answer with
// false instead.
template <class E>
E Named(const std::string& name, const char* what) {
    const std::optional<E> value = core::EnumFromName<E>(name);
    if (!value) throw std::runtime_error("\"" + name + "\" is no kind of " + what);
    return *value;
}

}  // namespace

std::string ZelStage::GetStageParam(const std::string& name) const { return Extensions::GetValue(stageParams, name); }

bool ZelStage::ParseJson(const Json& parameters) {
    stageParams.clear();
    for (const auto& [name, value] : parameters.Members()) AddStageParam(name, value.ToText());
    return false;
}

Json ZelStage::ToJson() const {
    Json parameters = Json::Object();
    for (const auto& [name, value] : stageParams) parameters.Set(name, value);
    return Json::Object({{"es", core::EnumName(eStage)}, {"paramArr", std::move(parameters)}});
}

bool ZelStage::ParseServerJson(const Json& record) {
    eStage = Named<EStage>(record.GetText("es"), "stage");
    // The qualified call keeps a phone stage from running its own ParseJson here, so that only
    // stageParams is filled and the fields wait for ParseText.
    ZelStage::ParseJson(record["paramArr"]);
    return true;
}

// --- The phone

bool ZelPhoneStage::ParseJson(const Json& parameters) {
    ZelStage::ParseJson(parameters);
    const std::optional<EPhoneType> type = core::EnumFromName<EPhoneType>(GetStageParam(kType));
    // An unknown kind leaves the kind and both names as they were, although stageParams already
    // holds the new parameters.
    if (!type) return false;
    eType = *type;
    selfCharacterName = GetStageParam(kSelf);
    targetCharacterName = GetStageParam(kTarget);
    if (eType != EPhoneType::Video) return false;
    sceneData = std::make_shared<ZelSceneData>();
    sceneData->backgroundName = GetStageParam(kBackground);
    sceneData->m_Position = static_cast<float>(parameters.GetDouble(kPosition, kMiddle));
    return false;
}

// The position is not compared: two video calls that differ only in it are the same call.
bool ZelPhoneStage::IsSame(const ZelPhoneStage& call) const {
    return eType == call.eType && selfCharacterName == call.selfCharacterName &&
           targetCharacterName == call.targetCharacterName &&
           GetStageParam(kBackground) == call.GetStageParam(kBackground);
}

Json ZelPhoneStage::ToJson() const { return ZelStage::ToJson().Set("et", core::EnumName(eType)); }

bool ZelPhoneStage::ParseServerJson(const Json& record) {
    ZelStage::ParseServerJson(record);
    const std::optional<EPhoneType> type = core::EnumFromName<EPhoneType>(record.GetText("et"));
    if (type) eType = *type;
    return type.has_value();
}

void ZelPhoneStage::ParseText() {
    // Parameters that have their names are read by them, because a server may hand them back in another order.
    if (stageParams.contains(kType)) {
        // Called only for its exception, since ParseJson would merely return false at an unknown
        // kind.
        Named<EPhoneType>(GetStageParam(kType), "phone");
        // ToJson gives a copy of the parameters, which is needed because ParseJson empties
        // stageParams before it reads them.
        ParseJson(ZelStage::ToJson()["paramArr"]);
        return;
    }
    // Without names the place decides: 0 kind, 1 caller, 2 who answers, 3 background, 4 position.
    const auto at = [this](int place) { return Extensions::GetValueByIndex(stageParams, place); };
    if (stageParams.size() < 3)
        return core::Log::Error(
            "配置电话场景的参数不齐全， 应该有类型 拔出方 接听方 (a call needs its kind, who calls and who answers)");
    eType = Named<EPhoneType>(at(0), "phone");
    selfCharacterName = at(1);
    targetCharacterName = at(2);
    if (eType != EPhoneType::Video) return;
    // The kind and both names are already set when this gives up; the scene stays as it was.
    if (stageParams.size() < 5)
        return core::Log::Error(
            "配置视频场景的参数不齐全， 视频当前场景 和角色场景位置 (a video call needs its place and the position in "
            "it, too)");
    if (!sceneData) sceneData = std::make_shared<ZelSceneData>();
    sceneData->backgroundName = at(3);
    sceneData->m_Position = static_cast<float>(core::ParseDouble(at(4)));
}

CLASS_MEMBERS(ZelStage, core::Object, CONSTRUCTOR(), eStage, stageParams, AddStageParam, GetStageParam, ParseJson,
              ToJson, ParseServerJson, ParseText)
CLASS_MEMBERS(ZelMainStage, ZelStage, CONSTRUCTOR())
CLASS_MEMBERS(ZelPhoneStage, ZelStage, CONSTRUCTOR(), eType, selfCharacterName, targetCharacterName, sceneData)
