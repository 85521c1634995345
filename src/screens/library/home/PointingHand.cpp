/*
 * Places a hand over the next thing worth tapping on the home screen each time the component is
 * enabled. Books already begun come first, then the first cover that can be tapped; with neither,
 * the hand is hidden.
 */
#include "screens/library/home/PointingHand.h"

#include "engine/Engine.h"
#include "engine/input/Pointers.h"
#include "screens/library/home/CarouselItems.h"
#include "screens/library/home/UIMain.h"

namespace {

// Compares the click handler of whatever graphic lies at the object's centre with the object's
// own. An object covered by something with another handler, or with no graphic at that point, is
// passed over.
bool TakesTap(engine::SceneObject& object) {
    const engine::Pointers& pointers = *engine::Engine::Get().pointers;
    engine::Graphic* const hit = pointers.GraphicAt(pointers.ToPixels(object.Transform().WorldRect().Center()));
    const auto button = [](engine::SceneObject& from) {
        return engine::HandlerFor(&from, engine::PointerHandler::Click).first;
    };
    return hit && button(hit->Owner()) == button(object);
}

engine::SceneObject* NextStep(const engine::SceneObject& home) {
    for (const ItemBookProgress* begun : home.GetAll<ItemBookProgress>())
        if (TakesTap(*begun->play)) return begun->play.Get();
    for (const ItemBook* book : home.GetAll<ItemBook>()) {
        const bool isCover = book->display == BookDisplayType::Book || book->display == BookDisplayType::Cover;
        if (isCover && TakesTap(book->picture->Owner())) return &book->picture->Owner();
    }
    return nullptr;
}

}  // namespace

void PointingHand::OnEnable() {
    const engine::Ref<UIMain> home = Owner().GetInParents<UIMain>();
    const engine::SceneObject* const next = home ? NextStep(home->Owner()) : nullptr;
    // The pointer serves as the flag: null hides the hand, and the position is then left as it
    // was.
    hand->SetActive(next);
    if (next) Transform().SetWorldPosition(next->Transform().WorldRect().Center());
}

CLASS_MEMBERS(PointingHand, engine::Component)
