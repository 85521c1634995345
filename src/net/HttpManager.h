#pragma once

// Single requests that are answered with JSON.

#include <functional>
#include <memory>
#include <string>

#include "core/Json.h"
#include "engine/scene/Routine.h"
#include "hotfix/ScriptBase.h"

class HttpRetData : public core::Object {
    CLASS_TYPE(HttpRetData)

public:
    bool isSuccessed = false;
    int errorCode = 0;  // else the HTTP status, 0 when there was no answer, or NotJson
    std::string msg;
    int status = 0, stateRet = 0;
    std::string data;  // the body of a success

    static constexpr int NotJson = 10001;
    void Copy(const HttpRetData& other);
};

class HttpRetJson : public HttpRetData {
    CLASS_TYPE(HttpRetJson)

public:
    core::Json content;
};

class HttpManager : public HotFix::ScriptBase {
    CLASS_TYPE(HttpManager)

public:
    static inline HttpManager* instance = nullptr;
    using RetHttpFunc = core::Delegate<void(const core::Json& json)>;
    using RetJson = core::Delegate<void(const std::shared_ptr<HttpRetJson>& answer)>;
    using RetData = std::function<void(HttpRetData& answer)>;

    void Init() { ScriptCall("Init"); }

    // The members of `json` are the fields of the posted form. The time-out is in seconds.
    static void PostJson(const std::string& url, const core::Json& json, RetJson callback, int timeout);
    static void GetJson(const std::string& url, const core::Json& json, RetJson callback, int timeout);
    static engine::Routine SendData(std::string url, bool isPost, core::Json form, int timeout, RetData callback);

    // Answers with nothing, after half a second, where a server is missing.
    static void SimulaterSendHttp(const std::string& key, const RetHttpFunc& callback);
    static void SendRetJson(const std::string& key, const RetHttpFunc& callback) {}
};
