#pragma once

// The reader's bag. Each reply of the server replaces it as a whole, and then sends the event RefreshUserItem.

#include <map>

#include "core/OrderedMap.h"
#include "hotfix/ScriptBase.h"
#include "services/items/ItemData.h"

class NetProtocol;
namespace Resource {
class SpriteAtlas;
}

class ItemLogic : public HotFix::ScriptBase {
    CLASS_TYPE(ItemLogic)

public:
    static inline ItemLogic* instance = nullptr;

    ~ItemLogic() override;
    void Init();
    void SendGetUserItemsData();

    // --- What is in it
    static inline std::vector<ItemRef> itemDataList;
    static inline core::OrderedMap<std::string, std::vector<ItemRef>> itemDataWithCountDic;  // by localKey
    static inline float getSceneTime = 0;  // real time of the last reply, from which items count down
    std::shared_ptr<Resource::SpriteAtlas> itemDataAtlas;

    static int Number(ItemPropType type) { return static_cast<int>(GetItemsByPropType(type).size()); }
    static bool Enough(ItemPropType type, int count) { return Number(type) >= count; }
    static std::vector<ItemRef> GetItemsByPropType(ItemPropType type);
    static ItemRef GetItemByPropType(ItemPropType type);  // the one that runs out first; null when there is none
    static void CheckIsOverTime();                        // drops those that have run out
    static std::string SeenKey(const ItemData& item);     // the setting that is 1 once the reader has looked at it

    // --- Using items
    static void UseCommonBook(const std::string& bookId);  // a day ticket
    static void UseItem(int itemId, const std::map<std::string, std::string>& extra = {});
    static void UseMultipleItem(const std::string& ids);  // "11,12"
    static void SendUserItem(const core::Json& body);
    // Opens the reward panel, unless there are none.
    static void ShowGiven(std::vector<ItemRef> items);

    // --- Replies
    void OnReceive_GetUserItemsData(NetProtocol& protocol);
    void OnReceive_UseItemsData(NetProtocol& protocol);
    void HandleUpdateItemData(NetProtocol& protocol);

private:
    static void Empty();
};

// Scripts may hang their own things on it.
class ItemDataManager : public HotFix::ScriptBase {
    CLASS_TYPE(ItemDataManager)

public:
    static inline ItemDataManager* instance = nullptr;
    void Init() {}
};
