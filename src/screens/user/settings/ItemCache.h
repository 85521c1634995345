#pragma once

// The rows of the cache tool.

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "resource/renewable/RenewableAsset.h"

// A book whose files lie on this device.
struct BookCache {
    STRUCT_TYPE(BookCache)
    static constexpr float kUnmeasured = -1;

    std::string bookId, name, icon, time;
    float size = 0;  // bytes
};
using BookCacheRef = std::shared_ptr<BookCache>;

class ItemCache : public engine::Component {
    CLASS_TYPE(ItemCache)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, obj_select), (engine::Ref<RenewableAsset>, img_icon),
                 (engine::Ref<engine::Label>, txt_name, txt_time, txt_size), (engine::Ref<engine::Button>, btn_select))

public:
    core::Delegate<void()> callBack;  // after a tap
    std::string Key;                  // the book's id
    bool Select = false;

    void Init(const BookCache& book);
    void SetSelect(bool select);
    void SetSelectActive(bool active);  // only the mark
    void OnClickSelect();

    static std::string SizeText(float size);

protected:
    void OnCreate() override;
};
