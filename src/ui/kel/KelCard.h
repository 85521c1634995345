#pragma once

// A card that turns about its upright axis. Its back is seen mirrored, so the layout mirrors it once more.

#include "engine/scene/SceneObject.h"

class KelCard : public engine::Component {
    CLASS_TYPE(KelCard)

public:
    CLASS_ENUM(CardStatus, Idle = 0, Front = 1, Back = 2)

    engine::Ref<engine::RectTransform> card;  // its own when not set
    engine::Ref<engine::SceneObject> front, back;
    float oblique = 0;  // its tilt in the middle of a turn
    float speed = 0;    // degrees a second
    float destination = 0, current = 0, center = 90;
    CardStatus status = CardStatus::Idle;

    void ToFront() { TurnTo(CardStatus::Front, 0); }
    void ToBack() { TurnTo(CardStatus::Back, 180); }
    void Default();  // the front, at once
    void Rotate(float angle);
    void SetSide(bool showFront);

protected:
    void OnFrame(float dt) override;

private:
    void TurnTo(CardStatus side, float angle);
    engine::RectTransform& Card() const { return card ? *card : Transform(); }
};
