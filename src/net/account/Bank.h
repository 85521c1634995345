#pragma once

// The reader's diamonds and book tickets, as the server gave them last.

#include "core/Json.h"
#include "core/Type.h"

ENUM_TYPE(CurrencyType, None = 0, Diamond = 1, BookCoupon = 2)

class Bank : public core::Object {
    CLASS_TYPE(Bank)

public:
    std::int64_t diamond() const { return _diamond + _diamondFree; }
    std::int64_t bookcoupons() const { return _bookcoupons + _bookcouponsFree; }
    bool DiamondEnough(int price) const { return diamond() >= price; }
    bool BookCouponsEnough(int price) const { return bookcoupons() >= price; }

    // What the last update changed.
    int diamondVariation() const { return _diamondVariation; }
    int bookcouponsVariation() const { return _bookcouponsVariation; }
    // Seconds until the next free ticket; 0 when none is due.
    float recoverTime() const;

    // Takes over all balances; one that is missing is 0.
    void UpdateCurrency(const core::Json& data);
    void UpdateCurrency(CurrencyType coin, std::int64_t value, bool free);

private:
    std::int64_t _diamond = 0, _diamondFree = 0;
    int _diamondVariation = 0;
    std::int64_t _bookcoupons = 0, _bookcouponsFree = 0;
    int _bookcouponsVariation = 0;
    std::int64_t _bookcouponsRecoverTime = 0;  // milliseconds since 1970, UTC
};
