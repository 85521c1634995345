/*
 * Keeps the reader's bag in static containers, fills them from the server's replies and sends the
 * requests that use items. Init registers the handlers for both kinds of reply. Using an item goes
 * through SendUserItem, and its answer closes the waiting panel, asks for the bag again and shows
 * what was given. The list and the dictionary hold the same ItemData objects, so a change to an
 * item is seen through both.
 */
#include "services/items/ItemLogic.h"

#include <algorithm>

#include "core/Log.h"
#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"
#include "resource/ResourceManager.h"
#include "services/RedDotLogic.h"
#include "services/ScheduleLogic.h"
#include "services/items/LostGift.h"
#include "services/items/RewardInformation.h"
#include "ui/UIManager.h"

using core::Json;

ItemLogic::~ItemLogic() {
    // The containers and the time are static and would outlive this object with their contents, so
    // they are reset by hand.
    Empty();
    getSceneTime = 0;
}

void ItemLogic::Init() {
    NetProtocolManager::Add(ENetProtocolId::UserItemData, {this, &ItemLogic::OnReceive_GetUserItemsData});
    NetProtocolManager::Add(ENetProtocolId::UserUseItem, {this, &ItemLogic::OnReceive_UseItemsData});
    if (!itemDataAtlas) itemDataAtlas = Resource::ResourceManager::LoadSpriteAtlasRes("itemDataAtlas", "itemDataAtlas");
}

// --- What is in it

void ItemLogic::SendGetUserItemsData() { NetProtocolManager::Ask(ENetProtocolId::UserItemData); }

void ItemLogic::OnReceive_GetUserItemsData(NetProtocol& protocol) {
    if (protocol.code != 0) return core::Log::Info("The bag was refused: {} {}", protocol.code, protocol.msg);
    RedDotLogic::Instance->SetActive(RedKey::UserBag, false);
    // HandleUpdateItemData only appends, so the old bag has to go first. A refused reply has
    // returned before this and leaves the bag as it was.
    Empty();
    HandleUpdateItemData(protocol);
    ScheduleLogic::Instance->ScheduleUpdate(Schedule::Bag, 1);
}

void ItemLogic::HandleUpdateItemData(NetProtocol& protocol) {
    const engine::Engine& engine = engine::Engine::Get();
    getSceneTime = static_cast<float>(engine.time.real);
    bool unseen = false;
    for (const Json& each : protocol.data["bagPropList"].Items()) {
        const auto item = std::make_shared<ItemData>();
        // A row that cannot be parsed is left out, and the rest of the bag still arrives.
        if (!item->ParseJson(each)) continue;
        itemDataList.push_back(item);
        itemDataWithCountDic[item->localKey()].push_back(item);
        // Items with the same localKey share one setting, so looking at one of them marks them
        // all. A single unseen item is enough for the red dot.
        unseen |= engine.settings.GetInt(SeenKey(*item)) == 0;
    }
    if (unseen) RedDotLogic::Instance->SetActive(RedKey::UserBag, true);
    // Sent after both containers are filled, so that listeners find the new bag.
    EventManager::SendEvent(EEvent::RefreshUserItem);
}

void ItemLogic::Empty() {
    itemDataList.clear();
    itemDataWithCountDic.clear();
}

std::string ItemLogic::SeenKey(const ItemData& item) { return "itemDataShow_" + item.localKey(); }

std::vector<ItemRef> ItemLogic::GetItemsByPropType(ItemPropType type) {
    std::vector<ItemRef> items = itemDataList;
    std::erase_if(items, [type](const ItemRef& item) { return !item || item->propType != type; });
    return items;
}

ItemRef ItemLogic::GetItemByPropType(ItemPropType type) {
    const std::vector<ItemRef> items = GetItemsByPropType(type);
    // False sorts before true, so items with an end come before those without one. End times 0,
    // 500 and 300 become (true, 0), (false, 500) and (false, 300), and the one ending at 300 wins.
    const auto end = [](const ItemRef& item) { return std::pair(item->endTime == 0, item->endTime); };
    return items.empty() ? nullptr : std::ranges::min(items, {}, end);
}

void ItemLogic::CheckIsOverTime() {
    std::erase_if(itemDataList, [](const ItemRef& item) {
        // Without a limit in minutes an item never runs out here. Less than one whole second left
        // counts as over.
        const bool over = item && item->limitMinute > 0 && item->realDownSeconds() < 1;
        if (over) itemDataWithCountDic.erase(item->localKey());
        return over;
    });
}

// --- Using items

void ItemLogic::UseCommonBook(const std::string& bookId) {
    const ItemRef ticket = GetItemByPropType(ItemPropType::CommonTicket);
    if (!ticket) return core::Log::Info("The Ticket is Empty!");
    UseItem(ticket->id, {{"bookId", bookId}});
}

void ItemLogic::UseItem(int itemId, const std::map<std::string, std::string>& extra) {
    // The id goes out as text because the same field also carries lists such as those of
    // UseMultipleItem.
    Json body = Json::Object({{"bagItemIds", std::to_string(itemId)}});
    for (const auto& [key, value] : extra) body.Set(key, value);
    SendUserItem(body);
}

void ItemLogic::UseMultipleItem(const std::string& ids) { SendUserItem(Json::Object({{"bagItemIds", ids}})); }

void ItemLogic::SendUserItem(const Json& body) {
    // Stays open until OnReceive_UseItemsData closes it, or HearOfGift does when it goes to look
    // for the gift itself.
    UI::UIManager::instance->OpenPanel_Waitting("Waitting_Loading");
    // Nothing was given, but a ticket that has left the bag has opened its book.
    const auto withId = [id = body.GetInt("bagItemIds")](const ItemRef& item) { return item && item->id == id; };
    const auto used = std::ranges::find_if(itemDataList, withId);
    // The pointer is copied now because the bag is replaced before these words are needed. The
    // iterator would be invalid by then, while the copy keeps the item and its brief alive.
    const auto tellLost = [withId, item = used == itemDataList.end() ? nullptr : *used](const std::string& words) {
        core::Log::Info("Using an item: {}", words);
        UI::UIManager& ui = *UI::UIManager::instance;
        const bool hasRunOut = item && item->limitMinute > 0 && item->realDownSeconds() < 1;
        // By now itemDataList is the new bag. An item that is still in it was not used, and one
        // whose time has run out may be missing for that reason alone, so neither proves that the
        // book was opened.
        if (!item || hasRunOut || std::ranges::any_of(itemDataList, withId))
            return ui.OpenPanel_Notice("Notice_AnswerLost", UI::NoticeType::Fade);
        ui.OpenPanel_MessageBox("Tips", item->brief, nullptr, nullptr, 0);
    };
    NetProtocolManager::AskOnce(ENetProtocolId::UserUseItem, body,
                                HearOfGift({instance, &ItemLogic::OnReceive_UseItemsData}, tellLost));
}

void ItemLogic::OnReceive_UseItemsData(NetProtocol& protocol) {
    UI::UIManager& ui = *UI::UIManager::instance;
    ui.ClosePanel_Waitting();
    if (protocol.code != 0) core::Log::Info("Using an item: {} {}", protocol.code, protocol.msg);
    // Asked before the code is looked at, so a refusal brings the bag up to date as well.
    SendGetUserItemsData();  // without what was used
    if (protocol.code == NetProtocol::kLost) ui.OpenPanel_Notice(protocol.msg, UI::NoticeType::Fade);
    if (protocol.code != 0 && protocol.code != kGivenWithAWord) return;
    ShowGiven(ItemData::ListOf(protocol.data["propList"]));
    if (protocol.code == kGivenWithAWord && !protocol.msg.empty())
        ui.OpenPanel_MessageBox("Tips", protocol.msg, nullptr, nullptr, 0);
}

void ItemLogic::ShowGiven(std::vector<ItemRef> items) {
    // The amounts are 0 because ShowGiftSince already passes diamonds and tickets as items in the
    // list.
    if (!items.empty())
        UI::UIManager::instance->OpenPanel_Reward(std::make_shared<RewardInformation>(0, 0, std::move(items)));
}

CLASS_MEMBERS(ItemLogic, HotFix::ScriptBase, PROPERTY(instance), Init, SendGetUserItemsData, itemDataList,
              itemDataWithCountDic, getSceneTime, itemDataAtlas, Number, Enough, GetItemsByPropType, GetItemByPropType,
              CheckIsOverTime, UseCommonBook, UseItem, UseMultipleItem, SendUserItem, OnReceive_GetUserItemsData,
              OnReceive_UseItemsData, HandleUpdateItemData)
CLASS_MEMBERS(ItemDataManager, HotFix::ScriptBase, PROPERTY(instance), Init)
