/*
 * Shows the player's currencies and the countdown, and now and then plays a clip on one of the two
 * icons. CoinChanged leads to Refresh, while OnFrame runs the clips on their own timers.
 */
#include "ui/items/UITitle.h"

#include "engine/Engine.h"
#include "net/account/PlayerLogic.h"

void UITitle::OnCreate() {
    EventManager::AddStaticHandler({this, &UITitle::OnCoins}, {EEvent::CoinChanged});
    Refresh();
}

void UITitle::Refresh() {
    // Until there is player data, the bar stays as the layout made it.
    if (!PlayerLogic::playerData) return;
    const Bank& bank = *PlayerLogic::playerData->bank;
    if (txt_coupons) txt_coupons->SetNumber(static_cast<float>(bank.bookcoupons()));
    if (txt_diamond) txt_diamond->SetNumber(static_cast<float>(bank.diamond()));
    if (!txt_countdown) return;
    // An old countdown must not run on when there is nothing left to wait for.
    txt_countdown->Stop();
    if (bank.recoverTime() > 0) txt_countdown->CountDown(bank.recoverTime(), {});
}

void UITitle::OnFrame(float dt) {
    // Layouts and scripts can set both lists, so only places that exist in both are used.
    for (std::size_t i = 0; i < std::min(timer.size(), interval.size()); ++i) {
        timer[i] += dt;
        if (timer[i] <= interval[i]) continue;
        timer[i] = 0;
        // The first wait is the one that was set; later ones are drawn anew between 5 and 10
        // seconds, so the icons do not keep in step.
        interval[i] = static_cast<float>(engine::Engine::Get().random.Between(5.0, 10.0));
        Rock(static_cast<int>(i));
    }
}

void UITitle::Rock(int index) {
    if (animator && (index == 0 || index == 1)) animator->Play(index == 0 ? "Diamond" : "Bookcoupons");
}

void UITitle::SetActive(bool active) {
    if (target) target->SetActive(active);
}

CLASS_MEMBERS(UITitle, engine::Component, interval, target, animator, timer, Refresh, Rock, SetActive)
