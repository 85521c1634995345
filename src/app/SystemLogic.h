#pragma once

// Facts of the device, for requests, layouts and developers.

#include <string>

#include "hotfix/ScriptBase.h"

class SystemLogic : public HotFix::ScriptBase {
    CLASS_TYPE(SystemLogic)

public:
    static inline SystemLogic* instance = nullptr;

    // Logs this device's reader in: a secret, for the messages that do so. What only counts devices gets
    // `deviceDigest`, and logs, reports and the screen show its beginning, `deviceMark`: both give nothing away.
    const std::string& deviceId();
    // Where it cannot be kept, each start would make a new account. Tries again, and says why it fails.
    enum class Keeping { Done, NoRoom, Refused };
    Keeping KeepDeviceId();
    std::string deviceDigest();
    std::string deviceMark() { return deviceDigest().substr(0, 8); }
    std::string WithoutDeviceId(std::string text);  // the mark stands wherever the id stood

    const std::string& currentDeviceModel();
    std::string deviceName() const;
    std::string deviceType() const;
    std::string operatingSystem() const;
    std::string SystemMemorySize() const;  // megabytes
    float gcMemory() const;                // megabytes in use by the app
    std::string appVersion() const;
    int platformId() const { return 1; }
    // True when this app is older. A part that is missing or no number counts as 0.
    bool CompareVersion(const std::string& version) const;

    // A very tall screen has layouts of its own, unless the server names the model as an exception.
    bool GetIsStrange();
    void SetScreenState(const std::string& phoneModels);

    // For developers, while Config::printLog is on.
    void Breathe();
    float fps() const { return m_fps; }
    float pingValue() const;

private:
    std::string _deviceId, _currentDeviceModel;
    bool isIdKept = false;    // in a file of its own
    bool isIdHidden = false;  // in settings that cannot be read
    int frames = 0;
    bool firstTime = true;
    double lastUpdate = 0;
    float m_fps = 0;
    bool isGetMsgFromServer = false, isStrange = false;
};
