// The cells that lists fill from records.

#include "WidgetFixture.h"
#include "engine/ui/Material.h"
#include "services/items/ItemData.h"
#include "ui/items/ItemMask.h"
#include "ui/items/ItemProp.h"
#include "ui/items/ItemStar.h"
#include "ui/items/ItemText.h"

namespace UI {

using ItemTest = WidgetFixture;

// The text is half the score with one decimal, so 7 gives "3.5", and the star at index i is lit
// while the score is above i: a score of 1 lights only the first. The 0 comes last to prove that a
// reused cell puts its stars out again.
TEST_F(ItemTest, AScoreCountsInHalfStars) {
    auto& stars = Make<ItemStar>("", "<Label name='txt_score'/><Object name='item_stars'><Object/><Object/></Object>");
    for (const auto& [score, text] : {std::pair(1, "0.5"), {7, "3.5"}, {0, "0.0"}}) {
        stars.Refresh(score);
        EXPECT_EQ(stars.txt_score->Text(), text);
        EXPECT_EQ(stars.item_stars[0]->Active(), score > 0);
        EXPECT_EQ(stars.item_stars[1]->Active(), score > 1);
    }
}

TEST_F(ItemTest, NumbersBeyondTheColoursAndMasksChangeLittle) {
    auto& rank = Make<ItemText>("", "<Label name='text'/>");
    rank.colors = {engine::Color::Hex(0x111111), engine::Color::Hex(0x222222)};
    // Only a number that is a valid index picks its own colour: 1 takes the second of the two,
    // while 5 and -1 fall back to the first. As 5 follows 1, the fallback must really set the
    // colour and not just leave the old one.
    for (const auto& [number, colour] : {std::pair(1, 1u), {5, 0u}, {-1, 0u}}) {
        rank.SetText(number);
        EXPECT_EQ(rank.text->GetColor(), rank.colors[colour]) << number;
    }
    auto& picture = Make<ItemMask>("", "<Image name='image'/>");
    for (const char* const name : {"mask-round", "mask-wide"})
        picture.textures.push_back(engine::Assets::Get().GetSprite(name));
    picture.SwitchMask(1);
    // There are two masks, so index 2 is one too far; the mask chosen by the call before stays in
    // place.
    picture.SwitchMask(2);
    EXPECT_EQ(picture.image->GetMaterial()->Picture("_MaskTex")->name, "mask-wide");
}

TEST_F(ItemTest, OnlyAThingThatRunsOutShowsItsTime) {
    auto& cell = Make<ItemProp>("unbound='img_icon img_board txt_name button'",
                                "<Label name='txt_number'/><TimerText name='txt_timer' unbound='obj_detail txt_colon "
                                "txt_countdown txt_second txt_minute txt_hour txt_day obj_respire'/>");
    cell.txt_timer->Create();
    ItemData item;
    item.number = 3;
    engine.time.real += 3600;  // since the bag came; it was given just now
    // Both values must be above zero for the timer to show: a limit of 0 hides it despite 7300
    // seconds left, and so do 0 seconds despite a limit.
    for (const auto& [minutes, seconds, shown] : {std::tuple(180, 7300, true), {0, 7300, false}, {180, 0, false}}) {
        item.limitMinute = minutes;
        item.remainSecond = seconds;
        cell.Refresh(item);
        EXPECT_EQ(cell.txt_timer->Owner().Active(), shown) << minutes << ' ' << seconds;
    }
    EXPECT_EQ(cell.txt_number->Text(), "3");
    // 7300 seconds are 2 hours, 1 minute and 40 seconds. Had the hour added to the clock above
    // been taken off, 3700 seconds would remain and this would read "01".
    EXPECT_EQ(cell.txt_timer->txt_hour->Text(), "02");
}

}  // namespace UI
