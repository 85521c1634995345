#include "services/items/LostGift.h"

#include <algorithm>

#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"
#include "net/account/PlayerLogic.h"
#include "services/items/ItemLogic.h"
#include "services/items/RewardInformation.h"
#include "ui/UIManager.h"

namespace {

std::vector<ItemRef> GainedSince(const Belongings& before) {
    const Belongings now;
    std::vector<ItemRef> gained = RewardInformation::CurrencyToList(static_cast<int>(now.diamonds - before.diamonds),
                                                                    static_cast<int>(now.tickets - before.tickets));
    for (const ItemRef& each : now.bag) {
        if (std::ranges::count(before.bag, each->id, &ItemData::id) > 0) continue;
        each->number = 1;
        gained.push_back(each);
    }
    return gained;
}

}  // namespace

Belongings::Belongings()
    : diamonds(PlayerLogic::playerData->bank->diamond()),
      tickets(PlayerLogic::playerData->bank->bookcoupons()),
      bag(ItemLogic::itemDataList) {}

void ShowGiftSince(const Belongings& before, const core::Delegate<void()>& nothing) {
    const auto look = [before, nothing](NetProtocol& bag) {
        ItemLogic::instance->OnReceive_GetUserItemsData(bag);
        const std::vector<ItemRef> gained = GainedSince(before);
        gained.empty() ? nothing() : ItemLogic::ShowGiven(gained);
    };
    NetProtocolManager::Ask(ENetProtocolId::UserItemData, {}, look);
}

HandleProtocol HearOfGift(const HandleProtocol& answered,
                          const core::Delegate<void(const std::string& words)>& refused) {
    return [answered, refused, before = Belongings()](NetProtocol& reply) {
        if (NetProtocolManager::AskAgainIfLost(reply)) return;
        const bool mayBeDone = reply.code != 0 && reply.question && reply.question->isRepeated;
        if (!mayBeDone) return answered(reply);
        UI::UIManager::instance->ClosePanel_Waitting();
        ShowGiftSince(before, [refused, words = reply.msg] { refused(words); });
    };
}
