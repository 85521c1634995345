/*
 * Runs the start screen through simulated time and checks what a player would read on it while
 * resources load: the bar, the standstill notice, the tips and the choice of a server. Tests set
 * the screen's flags and the static download progress directly, let frames run with Pass or Tick,
 * then read labels and objects. Since that progress is shared by the whole program, the fixture
 * zeroes it before and after each test.
 */
#include <set>

#include "PanelFixture.h"
#include "app/Config.h"
#include "app/ConfigLogic.h"
#include "core/TemporaryFolder.h"
#include "engine/layout/Layout.h"
#include "net/NetProtocolManager.h"
#include "net/account/LoginLogic.h"
#include "resource/ResourceManager.h"
#include "screens/start/UIInitDownLoad.h"

namespace UI {

class StartScreenTest : public PanelTest {
protected:
    // The screen is already made when this body runs, because its member initialiser below comes
    // first.
    StartScreenTest() {
        screen.isReady = true;
        screen.changeValue = 0.4f;
        Resource::ResourceManager::process = 0;
    }
    ~StartScreenTest() override { Resource::ResourceManager::process = 0; }
    UIInitDownLoad& screen = *engine.assets->GetLayout("UIInitDownLoad")->Make(nullptr).Get<UIInitDownLoad>();
};

TEST_F(StartScreenTest, TheBarCreepsThenFollowsTheDownloadAndNeverGoesBack) {
    Pass(1);
    EXPECT_EQ(screen.text->Text(), "5.00%");
    Pass(20);
    EXPECT_NEAR(screen.tubeSlider->Value(), 0.4, 0.001);
    screen.versionIsCheckOk = true;
    // 0.5 gives 0.4 + 0.6 * 0.5 = 70%. By the same sum 0.4 would be 64%, but the bar keeps its
    // 70%, and 1.3 stops at 100%.
    for (const auto& [progress, text] : {std::pair(0.5f, "70.00%"), {0.4f, "70.00%"}, {1.3f, "100.00%"}}) {
        Resource::ResourceManager::process = progress;
        engine.Tick(0.05f);
        EXPECT_EQ(screen.text->Text(), text);
    }
}

TEST_F(StartScreenTest, AStandstillIsToldEveryTenSeconds) {
    for (int time = 0; time < 2; ++time) {
        // The checks fall at 9.9, 10.2 and 11.2 seconds, then at 19.9, 20.2 and 21.2. The second
        // wait is 1.2 shorter because the ten seconds run on while the notice shows.
        Pass(9.9 - (time ? 1.2 : 0));
        EXPECT_FALSE(screen.netTipObj->Active());
        Pass(0.3);
        EXPECT_TRUE(screen.netTipObj->Active());
        Pass(1);
        EXPECT_FALSE(screen.netTipObj->Active());
    }
}

TEST_F(StartScreenTest, NothingLeftToFetchIsNoStandstill) {
    Resource::ResourceManager::process = 0.99f;
    screen.resDownOver = true;
    // Fifty steps of half a second span more than two periods of ten seconds.
    for (int time = 0; time < 50; ++time, Pass(0.5)) ASSERT_FALSE(screen.netTipObj->Active());
}

TEST_F(StartScreenTest, AnOfferThatCannotBeShownDoesNotHoldUpTheUpdate) {
    bool goesOn = false;
    // Without the earlier handlers, the one added next is alone in answering the event.
    EventManager::ClearStaticHandler(EEvent::Version_CheckOk);
    EventManager::AddStaticHandler([&](int, const EventArgs&) { goesOn = true; }, {EEvent::Version_CheckOk});
    UICtrlBase& offer = *ui.GetController(EUIPanel::UICheckVersion);
    offer.SetName("Broken");
    offer.Open(UIShowType::Null, PanelType::Null);
    Pass(0.2);
    EXPECT_TRUE(goesOn);
}

TEST_F(StartScreenTest, EveryTipIsShownBeforeOneComesAgain) {
    NetProtocol reply;
    reply.data = core::Json::Parse(R"({"infoList": [{"infoKey": "common", "infoValue": "one||two|three"}]})");
    ConfigLogic::Instance->OnReceive_Information(reply);
    Pass(0.2);
    for (int round = 0; round < 2; ++round) {
        std::set<std::string> shown;
        // A repeated tip would leave the set with fewer than three. The empty piece between the
        // two bars must not count as a tip, and the set sorts, so "three" comes before "two".
        for (int i = 0; i < 3; ++i, Pass(5)) shown.insert(screen.TipText->Text());
        EXPECT_THAT(shown, testing::ElementsAre("one", "three", "two"));
    }
}

TEST_F(StartScreenTest, WithoutAUsableLayoutABareOneLeadsTheStart) {
    Config::Init();
    for (int& port : Config::ports) port = 1;  // where nobody listens
    const TemporaryFolder damaged;
    core::Files::Write(damaged.path + "/layouts/UIInitDownLoad.xml", "<Object/>");
    // The colours are read through the old assets, so this has to happen before they are replaced.
    core::Files::Write(damaged.path + "/colors.json", *engine.assets->Read("colors.json"));
    engine.assets = std::make_unique<engine::Assets>(damaged.path);
    log.clear();
    UIInitDownLoad& bare = UIInitDownLoad::Make(engine.scene.Root());
    EXPECT_THAT(log, testing::IsEmpty());
    bare.InitServerChoice();
    Pass(1);
    EXPECT_EQ(bare.text->Text(), "5.00%");
}

TEST_F(StartScreenTest, ATesterChoosesAServerOnce) {
    Config::Init();
    for (int& port : Config::ports) port = 1;  // where nobody listens
    screen.InitServerChoice();
    Pass(0.1);
    const auto options = screen.choiceServer->GetAll<engine::Toggle>();
    // One server of the list is not offered, so the second option, options[1], stands for server
    // 2.
    ASSERT_EQ(options.size(), Config::serverInfoList.size() - 1);
    options[1]->SetOn(true);
    screen.choiceServer->FindDeep("OKBtn")->Get<engine::Button>()->Click();
    EXPECT_EQ(Config::connectServerIndex, 2);
    EXPECT_FALSE(screen.choiceServer);

    auto& later = *engine.assets->GetLayout("UIInitDownLoad")->Make(nullptr).Get<UIInitDownLoad>();
    later.InitServerChoice();
    EXPECT_EQ(later.serverIndex, 2);
    EXPECT_TRUE(later.isReady && !later.choiceServer);
}

}  // namespace UI
