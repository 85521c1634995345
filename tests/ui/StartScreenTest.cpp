#include "PanelFixture.h"
#include "app/ConfigLogic.h"
#include "engine/layout/Layout.h"
#include "resource/ResourceManager.h"
#include "screens/UIInitDownLoad.h"

namespace UI {

class StartScreenTest : public PanelTest {
protected:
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
    for (const auto& [progress, text] : {std::pair(0.5f, "70.00%"), {0.4f, "70.00%"}, {1.3f, "100.00%"}}) {
        Resource::ResourceManager::process = progress;
        engine.Tick(0.05f);
        EXPECT_EQ(screen.text->Text(), text);
    }
}

TEST_F(StartScreenTest, AStandstillIsToldEveryTenSeconds) {
    for (int time = 0; time < 2; ++time) {
        Pass(9.9 - (time ? 1.2 : 0));
        EXPECT_FALSE(screen.netTipObj->Active());
        Pass(0.3);
        EXPECT_TRUE(screen.netTipObj->Active());
        Pass(1);
        EXPECT_FALSE(screen.netTipObj->Active());
    }
}

}  // namespace UI
