#pragma once

#include "story/stage/phone/PhoneRows.h"

// A plainer row, for a feed that a script lays out.
class StageTwitterBox : public PhoneRow {
    CLASS_TYPE(StageTwitterBox)

public:
    void ShowMessage(bool isSelf, const std::string& message);
    void ReplaceFont(const std::string& fontName);  // empty: the one that it had at first

private:
    std::string defaultFont;
};
