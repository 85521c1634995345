/*
 * Reads the kinds of items from a JSON asset and finds them by icon, id or type. The list is built
 * at the first call of instance() and then shared; after Destroy the next call reads the asset
 * again. Lookups go through the list in the order of the file, so where two kinds fit, the earlier
 * one is returned.
 */
#include "services/items/ItemMetaList.h"

#include <algorithm>

#include "app/helpers/Singleton.h"
#include "core/Log.h"
#include "engine/io/Assets.h"

namespace {

std::shared_ptr<ItemMetaList> ReadItemKinds() {
    engine::Assets& assets = engine::Assets::Get();
    auto list = std::make_shared<ItemMetaList>();
    try {
        // A missing asset counts as an empty list and logs no error; only unreadable JSON does.
        const core::Json kinds = core::Json::Parse(assets.Read("assetdata/ItemMetaList.json").value_or("[]"));
        for (const core::Json& each : kinds.Items()) {
            // The entry is in the list before its fields are filled, so kinds read before a
            // JsonError are kept.
            ItemMetaData& kind = *list->itemMetaDataList.emplace_back(std::make_shared<ItemMetaData>());
            kind.propId = each.GetInt("propId");
            kind.propName = each.GetText("propName");
            kind.propType = static_cast<ItemPropType>(each.GetInt("propType"));
            kind.iconName = each.GetText("iconName");
            for (const core::Json& icon : each["iconList"].Items())
                kind.iconList.push_back(assets.GetSprite(icon.TextView()));
        }
    } catch (const core::JsonError& error) {
        core::Log::Error("assetdata/ItemMetaList.json cannot be read: {}", error.what());
    }
    return list;
}

// The member pointer chooses the field to compare, so one search serves all three lookups. T is
// deduced from both the member and the value, whose types must therefore match exactly.
template <class T>
ItemMetaList::Entry KindWith(const std::vector<ItemMetaList::Entry>& kinds, T ItemMetaData::*member, const T& value) {
    const auto found = std::ranges::find_if(kinds, [&](const auto& each) { return each && (*each).*member == value; });
    return found == kinds.end() ? nullptr : *found;
}

}  // namespace

std::shared_ptr<ItemMetaList> ItemMetaList::instance() {
    if (!held) {
        held = ReadItemKinds();
        Singletons::OnEnd(Destroy);
    }
    return held;
}

ItemMetaList::Entry ItemMetaList::GetDataByIconString(const std::string& icon) const {
    return KindWith(itemMetaDataList, &ItemMetaData::iconName, icon);
}
ItemMetaList::Entry ItemMetaList::GetDataById(int propId) const {
    return KindWith(itemMetaDataList, &ItemMetaData::propId, propId);
}
ItemMetaList::Entry ItemMetaList::GetDataByType(ItemPropType type) const {
    return KindWith(itemMetaDataList, &ItemMetaData::propType, type);
}

std::string ItemMetaList::NameFor(const std::string& given, const std::string& icon) {
    // A given name wins without any lookup. An empty one stays empty when no kind has the icon,
    // and KindOf relies on that.
    const Entry kind = given.empty() ? instance()->GetDataByIconString(icon) : nullptr;
    return kind ? kind->propName : given;
}

CLASS_MEMBERS(ItemMetaData, core::Object, propId, propName, propType, iconList, iconName)
CLASS_MEMBERS(ItemMetaList, core::Object, PROPERTY(instance), Destroy, itemMetaDataList, GetDataByIconString,
              GetDataById, GetDataByType)
