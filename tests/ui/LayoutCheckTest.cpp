// Loads every layout that ships, and opens and closes every panel.

#include <algorithm>
#include <filesystem>

#include "PanelFixture.h"
#include "engine/layout/Layout.h"

namespace UI {

// Layouts are found on disk and not listed here, so a new one is covered as soon as it is added.
// Those in "blocks" are left out, and one without a controller is only checked for warnings.
TEST_F(PanelTest, EveryLayoutFitsItsPanel) {
    std::vector<std::string> panels;
    for (const auto& file : std::filesystem::recursive_directory_iterator(SOURCE_DIR "/assets/layouts"))
        if (file.path().extension() == ".xml" && file.path().parent_path().filename() != "blocks")
            panels.push_back(file.path().stem());
    // Directory order is unspecified; sorting keeps runs comparable. The minimum count stops the
    // test from passing on a wrong or empty folder, where the loops would check nothing.
    std::sort(panels.begin(), panels.end());
    ASSERT_GT(panels.size(), 10u);

    for (const std::string& panel : panels) {
        const auto layout = engine.assets->GetLayout(panel);
        ASSERT_TRUE(layout) << panel;
        EXPECT_THAT(layout->Warnings(), testing::IsEmpty());
        // The others are parts of panels, or stand in the scene by themselves, as the developer's console does.
        if (!ui.GetController(panel) || panel == "UIDebuger") continue;
        EXPECT_TRUE(core::EnumFromName<PanelType>(layout->Attribute("layer")))
            << panel << ".xml names no layer: panel.layer=\"Window\"";

        // Emptied for each panel, so that a message left at the end belongs to the panel named in
        // the failure.
        log.clear();
        // The second round opens a panel that has already been shown and hidden, which takes
        // another path than the first opening.
        for (int time = 0; time < 2; ++time) {
            ui.OpenPanel(panel);
            Pass(0.3);
            UICtrlBase& controller = *ui.GetController(panel);
            EXPECT_TRUE(controller.GetBaseUI()) << panel << ".xml must begin with a view";
            EXPECT_EQ(controller.name, panel) << "the first element must be named like its panel";
            ui.HidePanel(panel);
            Pass(0.05);
        }
        ui.GetController(panel)->Remove();
        Pass(0.05);
        ForgetNetworkTrouble();
        EXPECT_THAT(log, testing::IsEmpty()) << panel;
    }
    // Gathered over the whole run, so it is checked once, after the last panel.
    EXPECT_THAT(engine.assets->Missing(), testing::IsEmpty());
}

}  // namespace UI
