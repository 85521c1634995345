/*
 * Plays the Kel animation components through simulated time and checks where they stand on the way
 * and at their end. Each test builds its component from a snippet of layout, hooks up callbacks if
 * it counts them, starts the movement and lets time run with Pass. Colours, positions, active
 * flags and the number of callbacks then tell whether the movement ran, stopped or repeated as it
 * should. Some movements are started by a call, others run from the moment they are made.
 */
#include "PanelFixture.h"
#include "engine/layout/Layout.h"
#include "engine/ui/Image.h"
#include "ui/forscripts/KelLooks.h"
#include "ui/forscripts/KelRotate.h"
#include "ui/forscripts/KelSequences.h"
#include "ui/kel/KelBillboard.h"
#include "ui/kel/KelCard.h"

class Kels : public UI::PanelTest {
protected:
    // Returns the first T anywhere in what was made, so the component may sit below the root, as
    // the billboard does in its window. Warnings are checked before that, which reports a misspelt
    // attribute by name; at(0) throws if there is no T.
    template <class T>
    T& Make(const std::string& xml) {
        const auto layout = engine::LayoutFile::Parse(xml, "Kel");
        EXPECT_THAT(layout->Warnings(), testing::IsEmpty());
        return *layout->Make(&engine.scene.Root()).GetAll<T>().at(0);
    }
};

TEST_F(Kels, AMovementRunsOnceInEitherDirectionAndCanBeginAgainAtItsEnd) {
    auto& fade = Make<KelGraphic>(R"(<Image with="KelGraphic" KelGraphic.color="origin=#000000; destination=#FFFFFF"
                                            useConfig="true"/>)");
    int begun = 0, completed = 0;
    fade.onBegin.Add([&] { ++begun; });
    // The first end starts the way back from inside the callback, so a movement must already be
    // free to begin again when it tells its end. The count stops this after one return, or the two
    // directions would follow each other forever.
    fade.onCompleted.Add([&] {
        if (++completed == 1) fade.Begin(false);
    });
    fade.Begin(true);
    Pass(0.1);
    EXPECT_NEAR(fade.graphic->GetColor().r, 0.6, 0.01);
    fade.Pause(true);
    Pass(1);
    fade.Pause(false);
    Pass(1);
    // Forward and back each begin and complete once, and the pause in between adds nothing to
    // either count. The colour is back at the black origin.
    EXPECT_EQ(std::pair(begun, completed), std::pair(2, 2));
    EXPECT_EQ(fade.graphic->GetColor().r, 0);
    // Nothing is running any more, so the pause is refused with a message in the log, spelt just
    // as here.
    fade.Pause(true);
    EXPECT_THAT(log, testing::ElementsAre("Current status : Idel don't support pause!"));
}

TEST_F(Kels, ABillboardEndsOnlyWhenItRunsOnce) {
    // A strip of 400 in a view of 200 travels from 100 to -100. The expected places fit one
    // crossing a second: after 1.25 seconds Once rests at -100, Loop has started over and reached
    // 100 - 50 = 50, and PingPong is on its way back at -100 + 50 = -50.
    for (const auto& [circle, x] : {std::pair{"Once", -100.f}, {"Loop", 50.f}, {"PingPong", -50.f}}) {
        auto& board = Make<KelBillboard>(fmt::format(
            R"(<Object name="window" width="200"><KelBillboard width="400" viewPort="window" axis="Horizontal"
               circle="{}" enable="true"/></Object>)",
            circle));
        Pass(1.25);
        EXPECT_NEAR(board.Transform().LocalPosition().x, x, 5) << circle;
        EXPECT_EQ(board.status == Kel::Status::Idel, circle == std::string("Once"));
    }
}

TEST_F(Kels, AControllerPlaysItsMembersInTurnAsOftenAsItIsBegun) {
    auto& chain = Make<KelController>(R"(<KelController sams="first | second">
        <KelActive name="first" show="a"/><KelActive name="second" hide="a"/><Object name="a" active="false"/>
        </KelController>)");
    int completed = 0;
    chain.onCompleted.Add([&] { ++completed; });
    for (int round = 1; round <= 2; ++round) {
        chain.Begin();
        // The first member acts within Begin itself, before any time passes; the second follows in
        // its turn and hides the object again.
        EXPECT_TRUE(chain.Owner().Child("a")->Active());
        Pass(1.5);
        EXPECT_FALSE(chain.Owner().Child("a")->Active());
        Pass(1);
        EXPECT_EQ(completed, round);
    }
    // With no members there is nothing to wait for, so Begin reports completion before it returns.
    chain.sams.clear();
    chain.Begin();
    EXPECT_EQ(completed, 3);
}

TEST_F(Kels, SegmentsMoveOneChildAfterTheOther) {
    auto& segment = Make<KelSegment>(R"(<KelSegment><Image name="a"/><Image name="b"/></KelSegment>)");
    SegmentAnimation move;
    move.destination = {.position = {10, 0, 0}, .rotation = {}, .scale = {2, 2, 2}, .color = {}, .alpha = 0};
    move.speed = 2;
    // One animation for each of the two children. Relevance is called once they are set and before
    // StartUp.
    segment.animations = {move, move};
    segment.Relevance();
    int completed = 0;
    segment.onCompleted = [&] { ++completed; };
    segment.StartUp();
    // At speed 2 a child takes half a second. After 0.6 seconds the first has arrived and the
    // second is 0.1 seconds, or a fifth, under way, which leaves its alpha near 0.8.
    Pass(0.6);
    EXPECT_EQ(segment.Owner().Child("a")->Transform().LocalPosition().x, 10);
    EXPECT_GT(segment.Owner().Child("b")->Get<engine::Image>()->GetColor().a, 0.7);
    Pass(2);
    EXPECT_EQ(segment.Owner().Child("b")->Get<engine::Image>()->GetColor().a, 0);
    EXPECT_EQ(completed, 1);
}

TEST_F(Kels, ACardShowsItsBackPastTheMiddleAndATurnTellsItsEndOnce) {
    auto& card =
        Make<KelCard>(R"(<KelCard front="f" back="b" speed="180"><Object name="f"/><Object name="b"/></KelCard>)");
    card.ToBack();
    // At 180 degrees a second the card is edge-on after half a second. It has turned 81 degrees
    // here and 99 after the next step, so the sides must change places in between.
    Pass(0.45);
    EXPECT_FALSE(card.back->Active());
    Pass(0.1);
    EXPECT_TRUE(card.back->Active() && !card.front->Active());

    auto& turn = Make<KelRotate>(R"(<KelRotate destination="0 0 90"/>)");
    int ends = 0;
    // Show is called from inside the end callback, and even so the turn must end just once, stop
    // playing and stay at 90 degrees.
    turn.callBack = [&] { ++ends, turn.Show(); };
    Pass(1);
    EXPECT_EQ(std::tuple(ends, turn.play, turn.Transform().LocalEuler().z), std::tuple(1, false, 90.f));
}
