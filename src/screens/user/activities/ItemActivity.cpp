/*
 * Dresses a row for one activity with the looks configured for its type, and passes taps on as
 * that activity. Rows are used again for other activities, so Refresh first undoes what an
 * advertisement may have left: font size, countdown and disabled buttons. Advertisements take a
 * path of their own, where the status decides the button's words, colour and whether it can be
 * tapped. An advertisement that is not yet due becomes available by itself when its countdown
 * ends.
 */
#include "screens/user/activities/ItemActivity.h"

#include "app/texts/ExtensionEmoji.h"
#include "engine/io/Assets.h"
#include "engine/text/Font.h"
#include "sdk/Adsdk.h"

// The first entry of the type wins, and empty slots are skipped. The pointer stays owned by data.
ActivityConfigInformation* ActivityConfig::Get(ActivityType activity) const {
    for (const auto& entry : data)
        if (entry && entry->type == activity) return entry.Get();
    return nullptr;
}

void ItemActivity::OnCreate() {
    btn_enter->onClick.Add(this, &ItemActivity::OnClick);
    btn_background->onClick.Add(this, &ItemActivity::OnClick);
}

void ItemActivity::Refresh(const ActivityRef& shown, ActivityConfigInformation* entry) {
    activity = shown;
    if (!activity) return;
    // Stands in for a missing entry and lives only during this call. Its buttonEnable is false, so
    // it is not passed to RefreshAdvertisement, which may keep a reference to the looks until a
    // countdown ends. Changing that default would break this.
    ActivityConfigInformation plain;
    ActivityConfigInformation& look = entry ? *entry : plain;
    // White words need a picture behind them.
    img_background->SetSprite(look.background ? look.background
                                              : engine::Assets::Get().GetSprite("pictures/activity_redeem"));
    if (look.button) img_button->SetSprite(look.button);
    txt_title->SetText(look.title);
    txt_title->SetFontSize(static_cast<float>(look.titleFontSize));
    ExtensionEmoji::SetTextWithEmoji(*txt_description, look.description);         // for its width
    txt_button->SetFontSize(engine::Fonts::Style(txt_button->StyleName()).size);  // the row may have been a film's
    txt_button->SetColor(look.buttonFontColor);
    // A countdown left from the row's former film would end by calling RefreshAdvertisement on
    // whatever the row shows by then.
    txt_countdown->Stop();
    SetInteractable(true);

    // Without an enabled button neither branch runs and go_button is hidden, but the background
    // still takes taps.
    if (look.buttonEnable && activity->type == ActivityType::Advertisement)
        RefreshAdvertisement(look);
    else if (look.buttonEnable)
        ShowButton(look.enter, look.buttonBackgroundColor);
    go_button->SetActive(look.buttonEnable);
    layout->SetAlignX(look.style == ActivityStyle::Left ? engine::GroupAlign::Start : engine::GroupAlign::Center);

    reddot->UpdeteRedDotKey({activity->type == ActivityType::SignIn   ? RedKey::SignIn
                             : activity->type == ActivityType::Invite ? RedKey::Invite
                                                                      : RedKey::None});
    SetActive(true);
    layout->RebuildNow();  // emoji are placed once, so the label needs its size
    ExtensionEmoji::SetTextWithEmoji(*txt_description, look.description);
}

void ItemActivity::RefreshAdvertisement(ActivityConfigInformation& entry) {
    constexpr engine::Color kGrey{0.64f, 0.64f, 0.64f, 1};
    if (!activity) return;
    // Set before the switch: watched and waiting films take no taps.
    SetInteractable(activity->status == TaskStatus::Available);
    txt_button->SetText("");
    switch (activity->status) {
        case TaskStatus::Received:
            // Refresh sets the style's own size again when the row is next filled.
            txt_button->SetFontSize(30);
            return ShowButton("Watched all 3 times", kGrey);
        case TaskStatus::Available:
            // The row looks disabled here but still takes taps; UIActivity then answers with a
            // notice that there are no films.
            if (!Adsdk::instance->IsADOpen(AdPositon::Activity)) return ShowButton("Not available", kGrey);
            return ShowButton(entry.enter, entry.buttonBackgroundColor);
        case TaskStatus::Undone:
            ShowButton("", kGrey);
            // The lambda holds the activity and the looks itself, as it runs long after this call.
            // The new status goes into the shared record, so other holders of the activity see it
            // too. The call back into this method then takes the Available branch. This case must
            // stay last, since C++ lets no later label jump past the initialisation of offer.
            const auto offer = [this, waiting = activity, look = core::Ref<ActivityConfigInformation>(entry)] {
                waiting->status = TaskStatus::Available;
                RefreshAdvertisement(*look);
            };
            txt_countdown->CountDown(activity->countdown, {this, offer});
    }
}

void ItemActivity::ShowButton(const std::string& text, engine::Color ground) {
    txt_button->SetText(text);
    img_button->SetColor(ground);
}

void ItemActivity::SetInteractable(bool on) {
    btn_enter->SetInteractable(on);
    btn_background->SetInteractable(on);
}

// Both the button and the background end here.
void ItemActivity::OnClick() {
    if (activity) callBack(activity);
}

CLASS_MEMBERS(ActivityConfigInformation, engine::Component, type, style, background, button, buttonEnable, title,
              titleFontSize, description, enter, buttonFontColor, buttonBackgroundColor)
CLASS_MEMBERS(ActivityConfig, engine::Component, Get)
CLASS_MEMBERS(ItemActivity, ItemBase, callBack, activity, Refresh, RefreshAdvertisement, OnClick)
