/*
 * Shows the advert that RecommendBookLogic holds as current and answers the taps on it.
 * ShowBookData sets the text at once and the picture when its load has ended; a tap asks for the
 * detail of the advertised book, and the close button has the advert hidden. ShakeBookAd starts
 * the clip and a timer of the same length, whose end leads through OnShakePlayOver to
 * ResetAnimator, the rest position that both taps also return to.
 */
#include "screens/library/home/UIBOOKAd.h"

#include "net/NetManager.h"
#include "resource/downloads/CacheSpriteManager.h"
#include "services/books/BookLogic.h"
#include "services/books/RecommendBookLogic.h"

void UIBOOKAd::OnCreate() {
    Owner().GetOrAdd<engine::Button>().onClick.Add(this, &UIBOOKAd::EnterToBook);
    closeBtn->Owner().GetOrAdd<engine::Button>().onClick.Add(this, &UIBOOKAd::OnCloseClick);
    if (shakeAnim->clips.size() == 1) animName = shakeAnim->clips.front()->name;
    standIn = image->GetSprite();
}

void UIBOOKAd::ShowBookData() {
    const RecommendBookLogic& adverts = *RecommendBookLogic::instance;
    text->typeWriterCharInterval = 0.1f;
    text->PlayText(adverts.bookAdCurrentText);

    image->SetSprite(standIn);  // and not the picture of the advert before
    // The load may end after another advert has become current, so the name kept from the start is
    // compared first and a late picture is dropped.
    const auto show = [this, name = adverts.bookAdCurrentImage](engine::SpriteRef picture) {
        if (name == RecommendBookLogic::instance->bookAdCurrentImage) image->SetSprite(std::move(picture));
    };
    Resource::CacheSpriteManager::AsyncLoadSprite(adverts.bookAdCurrentImage, adverts.bookAdspritesKey, {this, show});
}

void UIBOOKAd::EnterToBook() {
    ResetAnimator();
    const auto advert = RecommendBookLogic::instance->bookAdCurrentBookAdData;
    if (!advert) return;
    NetManager::SendStatisticsData("ShowBookAdAndEnter", advert->bookId);
    BookLogic::Instance->RequestBookDetail(advert->bookId, false);
}

void UIBOOKAd::OnCloseClick() {
    RecommendBookLogic::instance->HideBookAd();
    ResetAnimator();
}

void UIBOOKAd::ShakeBookAd() {
    const engine::Clip* const clip = shakeAnim->Find(animName);
    if (!clip) return;
    // ResetAnimator leaves the animator disabled, so it has to be enabled before each shake.
    shakeAnim->SetEnabled(true);
    shakeAnim->Play(animName);
    TimerManager::AddRealTimer(clip->length, {this, &UIBOOKAd::OnShakePlayOver});
}

void UIBOOKAd::ResetAnimator() {
    shakeAnim->Play(animName);  // shows its first moment
    shakeAnim->Stop();
    shakeAnim->SetEnabled(false);
}

CLASS_MEMBERS(UIBOOKAd, engine::Component, animName, ShowBookData, EnterToBook, OnCloseClick, ShakeBookAd,
              ResetAnimator, OnShakePlayOver)
