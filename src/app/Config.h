#pragma once

// What this build of the app is, and where its servers are. The addresses and the keys of outside services stand in
// assets/config.json and nowhere in the source.

#include <string>
#include <string_view>

#include "core/Json.h"
#include "core/OrderedMap.h"
#include "core/Type.h"

struct ServerInfo {
    STRUCT_TYPE(ServerInfo)

    std::string key, name;
    std::string abServerPath;   // of the content, ends with "/"
    std::string serverPath;     // ws://HOST:PORT/ws
    std::string getServerPath;  // HOST:PORT of the service that knows the production addresses
};

class Config : public core::Object {
    CLASS_TYPE(Config)

public:
    static void Init();
    // Takes the addresses of the entry in use; an entry that does not exist becomes the last one.
    static void UpdateConfig();
    static void ChangeServerAddress(const std::string& serverPath, const std::string& abPath);

    // A value of assets/config.json by its path ("google.clientId"); null when it is not set.
    static const core::Json& Value(std::string_view path);

    // --- The build
    static inline std::string appVersion = "1.0.0";
    static inline std::string CodeVersion = "10013", ResourceVersion = "BOOK_10017", UIResVersion = "UI_10013";
    static inline std::string COMPILE_VERSION = "2013-08-29 11:51:48", LANG = "cn";
    static inline std::string signTeamId, packageIosName, packageAndroidName;
    static inline int iosAppId = 0;

    // --- The server in use
    static inline core::OrderedMap<std::string, ServerInfo> serverInfoList;  // by their keys
    static inline int connectServerIndex = 0;  // entry 0 talks in plain text, all others packed
    static inline std::string serverPath, abServerPath, choiceServerAddress;
    static inline bool choiceServer = false;  // developers choose a server at the start
    // Of the local server, which then stands in for all in the file: socket, address service, content. 0: it does not.
    static inline int ports[3] = {};

    // --- Switches
    static inline bool printLog = false;
    static inline bool SHOW_BLOOD = true, useTestScript = false;
    static inline bool compressImg = true;
    static inline bool USE_LOCAL_RESOURCE = false;
    static inline bool showDiamond = true;
    static inline bool resUseVersionCtrl = true;  // content addresses carry the version folders
    static inline bool IS_PREVIEW_STATE = false;
    static inline bool IS_OPEN_SEND_STATICS_LOG = true, IS_OPEN_SEND_LOADGMAE_LOG = true;
    static bool allowUpdateRes();
};
