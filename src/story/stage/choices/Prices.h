#pragma once

// What options and looks with a price have in common.

#include <string>

#include "core/Any.h"

namespace engine {
class Image;
class Label;
}  // namespace engine

// The reader has taken it before, and so does not pay for it again.
bool WasTaken(const std::string& rowKey, const std::string& keyName);
// The amount with the gem that stands beside it, or else the mark of what is owned.
void ShowPrice(engine::Label& amount, engine::Image& ownedMark, int price, bool owned);
// `key` names the message box; with "_Closed" at its end, the one for an app in which no diamonds can be had.
void TellDiamondsLack(const std::string& key);
// Sends ConsumeDiamond; with 0 while an activity makes everything free.
void TellDiamondsSpent(int price, const core::Any& what);
