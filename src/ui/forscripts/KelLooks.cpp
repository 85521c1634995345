/*
 * Two animations on top of KelBase: one switches lists of objects as it begins, the other colours
 * a graphic along a curve.
 */
#include "ui/forscripts/KelLooks.h"

void KelActive::Begin(bool forwards) {
    for (const auto& object : show)
        if (object) object->SetActive(forwards);
    // An object in both lists ends as this one says, since it is applied last.
    for (const auto& object : hide)
        if (object) object->SetActive(!forwards);
    KelBase::Begin(forwards);
}

void KelGraphic::OnCreate() {
    KelBase::OnCreate();
    if (!graphic) graphic = target->Get<engine::Graphic>();
}

void KelGraphic::Transition(float at) {
    progress = curve(at);
    if (graphic) graphic->SetColor(color.Lerp(progress));
}

CLASS_MEMBERS(KelActive, KelBase, show, hide)
CLASS_MEMBERS(KelGraphic, KelBase, color, graphic)
