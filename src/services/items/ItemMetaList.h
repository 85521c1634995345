#pragma once

// Icons and names of the kinds of items that the app knows by itself: assets/assetdata/ItemMetaList.json.

#include "services/items/ItemData.h"

class ItemMetaData : public core::Object {
    CLASS_TYPE(ItemMetaData)

public:
    int propId = 0;
    std::string propName;
    ItemPropType propType = ItemPropType::Diamond;
    std::vector<engine::SpriteRef> iconList;
    std::string iconName;
};

class ItemMetaList : public core::Object {
    CLASS_TYPE(ItemMetaList)

public:
    using Entry = std::shared_ptr<ItemMetaData>;

    static std::shared_ptr<ItemMetaList> instance();  // read when it is first asked for
    static void Destroy() { held = nullptr; }

    std::vector<Entry> itemMetaDataList;
    // The first that fits, or null.
    Entry GetDataByIconString(const std::string& icon) const;
    Entry GetDataById(int propId) const;
    Entry GetDataByType(ItemPropType type) const;

    // Letters and tasks name an item by its icon alone.
    static std::string NameFor(const std::string& given, const std::string& icon);

private:
    static inline std::shared_ptr<ItemMetaList> held;
};
