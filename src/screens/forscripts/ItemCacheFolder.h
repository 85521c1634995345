#pragma once

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"

// Shows how large one folder of downloads is, and deletes it without asking.
class ItemCacheFolder : public engine::Component {
    CLASS_TYPE(ItemCacheFolder)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_name, txt_size), (engine::Ref<engine::Button>, btn_delete))

public:
    std::string key;     // what the reader knows it as
    std::string folder;  // below the folder of downloads

    void Refresh();
    void OnClickDelete();

protected:
    void OnCreate() override;
    void OnEnable() override { Refresh(); }

private:
    std::string Path() const;
};
