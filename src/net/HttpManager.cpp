/*
 * Sends single HTTP requests and hands each answer back as an HttpRetJson. PostJson and GetJson go
 * through Request, which starts SendData as a coroutine. SendData sends, suspends until the
 * response is there and sums it up in an HttpRetData; Request then parses the body and calls the
 * caller back.
 */
#include "net/HttpManager.h"

#include "app/time/CoroutineManager.h"
#include "app/time/TimerManager.h"
#include "core/Log.h"
#include "hotfix/ForScripts.h"
#include "net/transport/HttpClient.h"

// Request uses this to fill the base part of an HttpRetJson. A field added to HttpRetData must be
// added here too, or it is lost on the way to the caller.
void HttpRetData::Copy(const HttpRetData& other) {
    isSuccessed = other.isSuccessed;
    errorCode = other.errorCode;
    msg = other.msg;
    status = other.status;
    stateRet = other.stateRet;
    data = other.data;
}

namespace {

void Request(const std::string& url, bool isPost, const core::Json& json, HttpManager::RetJson callback, int timeout) {
    CoroutineManager::StartCoroutine(
        HttpManager::SendData(url, isPost, json, timeout, [callback = std::move(callback)](HttpRetData& answer) {
            const auto result = std::make_shared<HttpRetJson>();
            result->Copy(answer);
            try {
                // A failed request leaves data empty, and content then keeps its default instead
                // of counting as bad JSON.
                if (!result->data.empty()) result->content = core::Json::Parse(result->data);
            } catch (const std::exception& error) {
                // Only a success has data, so this turns a success into a failure. The status
                // stays 0.
                result->errorCode = HttpRetData::NotJson;
                result->isSuccessed = false;
                result->msg = "ParseJson Error!";
                core::Log::Error("HttpRetJson ParseJson Error!{}", error.what());
            }
            if (callback) callback(result);
        }));
}

}  // namespace

void HttpManager::PostJson(const std::string& url, const core::Json& json, RetJson callback, int timeout) {
    Request(url, true, json, std::move(callback), timeout);
}
void HttpManager::GetJson(const std::string& url, const core::Json& json, RetJson callback, int timeout) {
    Request(url, false, json, std::move(callback), timeout);
}

// The parameters are values, not references, because the coroutine outlives the call that starts
// it.
engine::Routine HttpManager::SendData(std::string url, bool isPost, core::Json form, int timeout, RetData callback) {
    // What a script asks for may do something.
    HttpRequest request{.url = std::move(url), .timeout = static_cast<double>(timeout), .isOnce = true};
    if (isPost) {
        request.method = HttpRequest::Method::Post;
        for (const core::Json::Member& field : form.Members())
            request.form.emplace_back(field.key, field.value.ToText());
    }
    // The coroutine and the response handler share this; while the optional is empty, there is no
    // answer yet.
    const auto answer = std::make_shared<std::optional<HttpResponse>>();
    HttpClient::Send(nullptr, std::move(request), [answer](HttpResponse& response) { *answer = std::move(response); });
    const engine::Condition answered = [answer] { return answer->has_value(); };
    co_await engine::Until{answered};

    const HttpResponse& response = **answer;
    HttpRetData result;
    // A 404 gives false, with 404 in errorCode and status. A 200 gives true, and both stay 0.
    result.isSuccessed = response.error.empty() && response.status < 400;
    if (result.isSuccessed)
        result.data = response.body;
    else
        result.errorCode = result.status = response.status;
    if (callback) callback(result);
}

void HttpManager::SimulaterSendHttp(const std::string&, const RetHttpFunc& callback) {
    TimerManager::AddGameTimer(0.5f, [callback](Timer&, const TimerArgs&) { callback(core::Json()); });
}

CLASS_MEMBERS(HttpRetData, core::Object, isSuccessed, errorCode, msg, status, stateRet, data, Copy)
CLASS_MEMBERS(HttpRetJson, HttpRetData, content)
CLASS_MEMBERS(HttpManager, HotFix::ScriptBase, PROPERTY(instance), Init, PostJson, GetJson, SimulaterSendHttp,
              SendRetJson, ADAPTED(SendData))
