/*
 * Counts down a time and shows it as a filling picture with a number. Play looks up both children
 * through Init, enables the component only if both exist, and rewinds. OnFrame then advances the
 * time, redraws, and ends the count when the duration is reached.
 */
#include "story/stage/background/effects/EffectCountTime.h"

#include <fmt/format.h>

#include "app/helpers/Util.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"

void EffectCountTime::Init() {
    if (m_Init) return;
    EffectBase::Init();
    _image = Common::Util::FindDeepChild<engine::Image>(&Owner(), "CountImage");
    _text = Common::Util::FindDeepChild<engine::Label>(&Owner(), "CountText");
}

void EffectCountTime::OnStart() {
    if (autoPlay) Play();
}

void EffectCountTime::Play() {
    Init();
    SetEnabled(_image && _text);
    if (!Enabled()) return;
    Rewind();
    ShowTime();
}

void EffectCountTime::Stop() {
    SetEnabled(false);
    Rewind();
}

void EffectCountTime::Show() {
    SetEnabled(true);
    Owner().SetActive(true);
}

void EffectCountTime::Hide() { Owner().SetActive(false); }

void EffectCountTime::ShowAndPlay() {
    Show();
    Play();
}

void EffectCountTime::StopAndHide() {
    Stop();
    Hide();
}

void EffectCountTime::OnFrame(float dt) {
    if (ended || !_image || !_text) return;
    Advance(dt);
    ShowTime();
    if (currentTime >= duration) End();
}

void EffectCountTime::ShowTime() {
    const bool over = currentTime >= duration;
    // Testing for the end first keeps a duration of 0 from being divided by.
    _image->SetFillAmount(over ? 1 : currentTime / duration);
    // Rounds to the nearest second: with 5 s to run and 1.4 s gone, 3.6 + 0.5 = 4.1 is shown as 4.
    // At the end the last number stays.
    if (!over) _text->SetText(fmt::format("{:.0f}", std::floor(duration - currentTime + 0.5f)));
}

CLASS_MEMBERS(EffectCountTime, EffectBase, _image, _text, ShowAndPlay, StopAndHide)
