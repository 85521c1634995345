#pragma once

// A text file of the content server.

#include "engine/ui/Label.h"
#include "resource/renewable/RenewableBase.h"

class RenewableText : public RenewableBase {
    CLASS_TYPE(RenewableText)

public:
    engine::Ref<engine::Label> text, richText;  // the first label at or below it when neither is set

    void SetText(const std::string& key, int order, Callback callBack);
    void SetText(const std::string& value);

    DownloadFileType fileType() const override { return DownloadFileType::None; }
    void Create(const Delivery& handle) override;
};
