#pragma once

// Where no list tells what a question has given, the reader has more than when they asked.
//
//     NetProtocolManager::AskOnce(ENetProtocolId::ConversionCode, body, HearOfGift(&ShowGift, &ShowRefusal));

#include <string>

#include "core/Delegate.h"
#include "net/Questions.h"
#include "services/items/ItemData.h"

class RewardInformation;

constexpr int kGivenWithAWord = 258;  // the code of an answer that gives something and says a word about it

struct Belongings {
    Belongings();  // what the reader has now, as far as the app knows
    std::int64_t diamonds, tickets;
    std::vector<ItemRef> bag;
    std::size_t seen;  // how many gifts they were shown before
};
// The reader is shown this gift, so it is no part of what came unseen.
void NoteSeenGift(const RewardInformation& gift);
// Asks the server what there is, and shows what has come since, apart from gifts that were shown meanwhile. `nothing`
// is called when nothing has come at all.
void ShowGiftSince(const Belongings& before, const core::Delegate<void()>& nothing = {});

// Takes the answer. When it is lost, the question goes out again; when the server then says that it was done before,
// what it gave is shown. `refused` gets the server's words when it gave nothing.
HandleProtocol HearOfGift(const HandleProtocol& answered,
                          const core::Delegate<void(const std::string& words)>& refused);
