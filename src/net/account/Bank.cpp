/*
 * Takes over the balances the server sends and keeps by how much each currency changed. The update
 * from JSON goes through the overload for a single balance four times, and the free and the paid
 * part of a currency add up to one variation.
 */
#include "net/account/Bank.h"

#include "app/EventManager.h"
#include "app/time/TimeUtils.h"

float Bank::recoverTime() const {
    return _bookcouponsRecoverTime > 0 ? Utils::TimeUtils::Remaining(_bookcouponsRecoverTime) : 0;
}

void Bank::UpdateCurrency(const core::Json& data) {
    if (data.IsNull()) return;
    // Cleared first, because the four updates below only add to it.
    _diamondVariation = _bookcouponsVariation = 0;
    _bookcouponsRecoverTime = data.GetLong("ticketRecoveryEndTime");
    UpdateCurrency(CurrencyType::Diamond, data.GetLong("freeDiamond"), true);
    UpdateCurrency(CurrencyType::Diamond, data.GetLong("paidDiamond"), false);
    UpdateCurrency(CurrencyType::BookCoupon, data.GetLong("freeTicket"), true);
    UpdateCurrency(CurrencyType::BookCoupon, data.GetLong("paidTicket"), false);
    // Comes last, so that a handler reads complete totals.
    EventManager::SendEvent(EEvent::CoinChanged);
}

void Bank::UpdateCurrency(CurrencyType coin, std::int64_t value, bool free) {
    const auto update = [value](std::int64_t& amount, int& variation) {
        // Unsigned arithmetic wraps where signed would be undefined on overflow. From 100 to 70
        // the low 32 bits read as an int give -30.
        const auto change = static_cast<std::uint64_t>(value) - static_cast<std::uint64_t>(amount);
        variation = static_cast<int>(static_cast<std::uint32_t>(variation) + static_cast<std::uint32_t>(change));
        amount = value;
    };
    if (coin == CurrencyType::Diamond)
        update(free ? _diamondFree : _diamond, _diamondVariation);
    else if (coin == CurrencyType::BookCoupon)
        update(free ? _bookcouponsFree : _bookcoupons, _bookcouponsVariation);
}

CLASS_MEMBERS(Bank, core::Object, _diamond, _diamondFree, _diamondVariation, _bookcoupons, _bookcouponsFree,
              _bookcouponsVariation, _bookcouponsRecoverTime, PROPERTY(diamond), PROPERTY(bookcoupons),
              PROPERTY(diamondVariation), PROPERTY(bookcouponsVariation), PROPERTY(recoverTime), DiamondEnough,
              BookCouponsEnough, OVERLOAD(UpdateCurrency, void(CurrencyType, std::int64_t, bool)),
              OVERLOAD(UpdateCurrency, void(const core::Json&)))
