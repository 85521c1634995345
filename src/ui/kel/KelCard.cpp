/*
 * Turns a card between 0 degrees, its front, and 180, its back. TurnTo sets the goal, OnFrame
 * brings current nearer by at most speed * dt, and Rotate applies the angle and changes sides at
 * center.
 */
#include "ui/kel/KelCard.h"

#include <algorithm>
#include <cmath>

void KelCard::TurnTo(CardStatus side, float angle) {
    destination = angle;
    // Starts from the angle that the card has now, so a turn can be reversed halfway.
    current = Card().LocalEuler().y;
    center = 90;
    status = side;
}

void KelCard::OnFrame(float dt) {
    if (status == CardStatus::Idle) return;
    const float reach = std::abs(speed * dt);
    // At 360 degrees a second and a frame of 0.05 seconds, it moves by 18 degrees at most.
    current += std::clamp(destination - current, -reach, reach);
    if (std::abs(destination - current) < 0.1f) {
        status = CardStatus::Idle;
        current = destination;
    }
    Rotate(current);
}

void KelCard::Rotate(float angle) {
    // The tilt is 0 at 0 and 180 degrees, half of oblique at 45 and the whole of it at 90.
    Card().SetLocalEuler({oblique * (center - std::abs(center - current)) / center, angle, 0});
    SetSide(angle < center);
}

void KelCard::SetSide(bool showFront) {
    if (front) front->SetActive(showFront);
    if (back) back->SetActive(!showFront);
}

void KelCard::Default() {
    current = 0;
    status = CardStatus::Idle;
    Card().SetLocalEuler({});
    SetSide(true);
}

CLASS_MEMBERS(KelCard, engine::Component, card, front, back, oblique, speed, destination, current, center, status,
              ToFront, ToBack, Default, Rotate, SetSide)
