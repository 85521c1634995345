#pragma once

// What the screens of a story remember, and what its phone pop-ups show.

#include <map>
#include <string>

#include "core/Type.h"

// Values by the keys of ZelUIKey.
class ZelGameUIData : public core::Object {
    CLASS_TYPE(ZelGameUIData)

public:
    std::map<std::string, std::string> m_information;

    void AddOrReplace(const std::string& key, const std::string& value, bool upload);  // upload: save it on the server
    void Remove(const std::string& key) { m_information.erase(key); }
    void Clear() { m_information.clear(); }
    bool Exists(const std::string& key) const { return m_information.contains(key); }
    bool TryParse(const std::string& key, std::string& value) const;  // false and an empty value when there is none
};

// One post of the phone's feed.
struct DynamicMsgData {
    STRUCT_TYPE(DynamicMsgData)

    std::string imgName, name, time, msg;
};

struct PhoneNewsData {
    STRUCT_TYPE(PhoneNewsData)

    std::string top, topTitle, msgTitle, msg, imagePath;
};
