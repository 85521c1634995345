/*
 * Reads config.json into one shared JSON value and fills the static settings from it. Init comes
 * first: it reads the file, builds the server list and selects the last entry, then UpdateConfig
 * copies that entry's addresses and ChangeServerAddress derives the download path from them. Value
 * looks into the same JSON, so it finds nothing before Init. A new connectServerIndex takes effect
 * only with another call of UpdateConfig.
 */
#include "app/Config.h"

#include <fmt/core.h>

#include "app/DL.h"
#include "app/Platform.h"
#include "app/start/MainLogic.h"
#include "core/Log.h"
#include "engine/io/Assets.h"
#include "engine/platform/Window.h"
#include "hotfix/ForScripts.h"

namespace {

core::Json& Values() {
    static core::Json values;
    return values;
}

void ReadValues() {
    // Emptied first, so that a file that is missing or cannot be parsed leaves no old values
    // behind. The error is logged and not passed on: the app starts all the same, with an empty
    // server list.
    Values() = {};
    try {
        const std::optional<std::string> text = engine::Assets::Get().Read("config.json");
        if (!text) throw std::runtime_error("it is missing");
        Values() = core::Json::Parse(*text);
        if (!Values()["servers"].Count()) throw std::runtime_error("it has no \"servers\"");
    } catch (const std::exception& error) {
        core::Log::Error("The app cannot reach its servers, because assets/config.json cannot be used: {}",
                         error.what());
    }
}

}  // namespace

void Config::Init() {
    ReadValues();
    serverInfoList.clear();
    for (const core::Json& each : Values()["servers"].Items()) {
        // Entries with the same key share one place in the list, and the later one overwrites the
        // earlier.
        ServerInfo& server = serverInfoList[each.GetText("key")];
        // The order follows the fields of ServerInfo: "content" becomes abServerPath, "socket"
        // serverPath and "address" getServerPath.
        server = {each.GetText("key"), each.GetText("name"), each.GetText("content"), each.GetText("socket"),
                  each.GetText("address")};
        // Without a local server the addresses of the file stay; with one, every entry gets the
        // same three local addresses and keeps only its key and name.
        if (ports[0] == 0) continue;
        server.serverPath = fmt::format("ws://127.0.0.1:{}/ws", ports[0]);
        server.getServerPath = fmt::format("127.0.0.1:{}", ports[1]);
        server.abServerPath = fmt::format("http://127.0.0.1:{}/", ports[2]);
    }
    signTeamId = Value("store.signTeamId").ToText();
    packageIosName = Value("store.packageIosName").ToText();
    packageAndroidName = Value("store.packageAndroidName").ToText();
    iosAppId = Value("store.iosAppId").ToInt();

    choiceServer = false;
    // With no servers this is -1, which UpdateConfig copes with.
    connectServerIndex = static_cast<int>(serverInfoList.size()) - 1;
    USE_LOCAL_RESOURCE = false;
    compressImg = true;
    core::Log::printLines = printLog;
    UpdateConfig();
    DL::Init();
}

void Config::UpdateConfig() {
    const int count = static_cast<int>(serverInfoList.size());
    // Of three servers, index 5 becomes 2. With none it becomes -1, and the test of `count` below
    // then takes an empty ServerInfo instead of indexing the list.
    if (connectServerIndex < 0 || connectServerIndex >= count) connectServerIndex = count - 1;
    const ServerInfo server = count ? serverInfoList.begin()[connectServerIndex].second : ServerInfo{};
    choiceServerAddress = server.getServerPath;
    ChangeServerAddress(server.serverPath, server.abServerPath);
}

void Config::ChangeServerAddress(const std::string& serverPath, const std::string& abPath) {
    // The parameter hides the member of the same name, hence the `Config::`.
    Config::serverPath = serverPath;
    abServerPath = abPath;
    MainLogic::downServerPath = abServerPath + Platform::GetPlatFormPath();
}

// Goes down one name at a time: "store.iosAppId" looks up "store", then "iosAppId" in it. An empty
// path gives the whole file. The reference points into the shared JSON, so it must not be kept
// across another Init.
const core::Json& Config::Value(std::string_view path) {
    const core::Json* value = &Values();
    while (!path.empty()) {
        // Without a further dot, find gives npos, and min makes that the end of the path; the last
        // name is then taken whole and the loop ends.
        const std::size_t dot = std::min(path.find('.'), path.size());
        value = &(*value)[path.substr(0, dot)];
        path.remove_prefix(std::min(dot + 1, path.size()));
    }
    return *value;
}

bool Config::allowUpdateRes() { return engine::Device::Clipboard() == "upload"; }

CLASS_MEMBERS(ServerInfo, void, key, name, abServerPath, serverPath, getServerPath)
CLASS_MEMBERS(Config, core::Object, Init, UpdateConfig, ChangeServerAddress, appVersion, CodeVersion, ResourceVersion,
              UIResVersion, COMPILE_VERSION, LANG, signTeamId, packageIosName, packageAndroidName, iosAppId,
              connectServerIndex, serverPath, abServerPath, choiceServerAddress, choiceServer, printLog, SHOW_BLOOD,
              useTestScript, compressImg, USE_LOCAL_RESOURCE, showDiamond, resUseVersionCtrl, IS_PREVIEW_STATE,
              IS_OPEN_SEND_STATICS_LOG, IS_OPEN_SEND_LOADGMAE_LOG, PROPERTY(allowUpdateRes), serverInfoList)
