#pragma once

// Where the lines of a story are shown: on the main stage, or on a phone.
//
//     if (const auto* phone = core::As<ZelPhoneStage>(stage.get())) Call(phone->targetCharacterName);

#include <memory>
#include <string>

#include "core/Json.h"
#include "core/OrderedMap.h"
#include "core/Type.h"
#include "story/data/state/ZelSceneData.h"

ENUM_TYPE(EStage, Null = 0, Main = 1, Phone = 2)

class ZelStage : public core::Object {
    CLASS_TYPE(ZelStage)

public:
    EStage eStage = EStage::Null;
    core::OrderedMap<std::string, std::string> stageParams;
    void AddStageParam(const std::string& name, const std::string& value) { stageParams[name] = value; }
    std::string GetStageParam(const std::string& name) const;  // empty when there is none

    // From the parameters of its command; false in every case.
    virtual bool ParseJson(const core::Json& parameters);

    // --- As it is saved: {"es": "Phone", "paramArr": {…}, "et": "Sms"}. It is restored by ParseServerJson and then
    // ParseText, which makes the fields from the parameters. Both throw at a name that is no kind of stage or phone.
    virtual core::Json ToJson() const;
    virtual bool ParseServerJson(const core::Json& record);
    virtual void ParseText() {}
};
using ZelStageRef = std::shared_ptr<ZelStage>;

class ZelMainStage : public ZelStage {
    CLASS_TYPE(ZelMainStage)

public:
    ZelMainStage() { eStage = EStage::Main; }
};

class ZelPhoneStage : public ZelStage {
    CLASS_TYPE(ZelPhoneStage)

public:
    CLASS_ENUM(EPhoneType, Tel = 0, Video = 1, Sms = 2, Twitter = 3)

    ZelPhoneStage() { eStage = EStage::Phone; }

    EPhoneType eType = EPhoneType::Tel;
    std::string selfCharacterName, targetCharacterName;  // who calls, and whom
    ZelSceneDataRef sceneData;                           // behind a video call; else null
    bool IsSame(const ZelPhoneStage& call) const;        // it goes on when the story asks for it again

    bool ParseJson(const core::Json& parameters) override;
    core::Json ToJson() const override;
    bool ParseServerJson(const core::Json& record) override;
    void ParseText() override;
};
