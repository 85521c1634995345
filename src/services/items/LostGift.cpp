/*
 * Finds out what a lost answer gave by comparing the reader's balances and bag from before the
 * question with those after it. HearOfGift takes the first snapshot when it is called, so it has
 * to be called before the question is sent. Gifts reported through NoteSeenGift in the meantime
 * are subtracted, so that they are not shown a second time.
 */
#include "services/items/LostGift.h"

#include <algorithm>

#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"
#include "net/account/PlayerLogic.h"
#include "services/items/ItemLogic.h"
#include "services/items/ItemMetaList.h"
#include "services/items/RewardInformation.h"
#include "ui/UIManager.h"

namespace {

struct SeenGift {
    std::string kind;
    int number;
};
// Belongings keeps a position in this list, so entries may only be added at the end while a
// snapshot is in use.
std::vector<SeenGift> seenGifts;

// Letters and the balances have different icons for the same thing.
std::string KindOf(const ItemRef& item) {
    const std::string name = ItemMetaList::NameFor("", item->iconString);
    return name.empty() ? item->iconString : name;
}

std::vector<ItemRef> GainedSince(const Belongings& before) {
    const Belongings now;
    // From 100 to 130 diamonds gives an item of 30. From 5 to 4 tickets gives -1, which
    // CurrencyToList leaves out.
    std::vector<ItemRef> gained = RewardInformation::CurrencyToList(static_cast<int>(now.diamonds - before.diamonds),
                                                                    static_cast<int>(now.tickets - before.tickets));
    for (const ItemRef& each : now.bag) {
        // Bag entries are compared by id, and each new one counts as a single piece.
        if (std::ranges::count(before.bag, each->id, &ItemData::id) > 0) continue;
        each->number = 1;
        gained.push_back(each);
    }
    return gained;
}

std::vector<ItemRef> UnseenSince(const Belongings& before) {
    std::vector<ItemRef> gained = GainedSince(before);
    for (std::size_t i = before.seen; i < seenGifts.size(); ++i) {
        // A copy, so that other snapshots still find the full number. With 30 diamonds gained and
        // 20 of them seen, both sides lose 20 and 10 remain to be shown.
        SeenGift left = seenGifts[i];
        for (const ItemRef& each : gained) {
            if (KindOf(each) != left.kind) continue;
            const int seen = std::min(each->number, left.number);
            each->number -= seen;
            left.number -= seen;
        }
    }
    std::erase_if(gained, [](const ItemRef& each) { return each->number < 1; });
    return gained;
}

}  // namespace

Belongings::Belongings()
    : diamonds(PlayerLogic::playerData->bank->diamond()),
      tickets(PlayerLogic::playerData->bank->bookcoupons()),
      bag(ItemLogic::itemDataList),
      seen(seenGifts.size()) {}

void NoteSeenGift(const RewardInformation& gift) {
    for (const ItemRef& each : gift.PropWithCurrency()) seenGifts.push_back({KindOf(each), each->number});
}

void ShowGiftSince(const Belongings& before, const core::Delegate<void()>& nothing) {
    const auto look = [before, nothing](NetProtocol& bag) {
        // Has to come first, because GainedSince reads the bag that this call replaces.
        ItemLogic::instance->OnReceive_GetUserItemsData(bag);
        // If something came but all of it was seen already, `nothing` is not called, and ShowGiven
        // gets an empty list and opens no panel.
        GainedSince(before).empty() ? nothing() : ItemLogic::ShowGiven(UnseenSince(before));
    };
    NetProtocolManager::Ask(ENetProtocolId::UserItemData, {}, look);
}

HandleProtocol HearOfGift(const HandleProtocol& answered,
                          const core::Delegate<void(const std::string& words)>& refused) {
    return [answered, refused, before = Belongings()](NetProtocol& reply) {
        if (NetProtocolManager::AskAgainIfLost(reply)) return;
        const bool isRefused = reply.code != 0 && reply.code != kGivenWithAWord;
        // A refusal of a repeated question may only mean that the first one was carried out. A
        // refusal at the first attempt is final and goes to `answered`.
        const bool mayBeDone = isRefused && reply.question && reply.question->isRepeated;
        if (!mayBeDone) return answered(reply);
        // `answered` is not called on this path, so the panel has to be closed here.
        UI::UIManager::instance->ClosePanel_Waitting();
        ShowGiftSince(before, [refused, words = reply.msg] { refused(words); });
    };
}
