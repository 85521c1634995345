// Nothing is cut off: every prepared screen, on every common size, also with its texts a third longer.

#include "PanelFixture.h"
#include "app/Config.h"
#include "engine/layout/Layout.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "engine/ui/ScrollView.h"
#include "services/books/BookLogic.h"
#include "ui/Situations.h"
#include "ui/items/ItemPoint.h"
#include "ui/lists/Carousel.h"

namespace UI {

class FitTest : public PanelTest {
protected:
    FitTest() {
        for (const char* name : {"Romance", "Mystery", "Festival", "Adventure", "Comedy", "Fantasy", "Sea"})
            BookLogic::Instance->bookCategory->Insert(core::Json::Object({{"catName", name}}));
    }
    ~FitTest() override { Config::abServerPath = contentServer; }

    static constexpr const char* kNobody = "http://127.0.0.1:1/";  // whom covers are asked of
    const std::string contentServer = std::exchange(Config::abServerPath, kNobody);

    static bool Holds(const engine::Rect& outer, const engine::Rect& inner) {
        const engine::Rect room = outer.Grown(1);
        return inner.x >= room.x && inner.y >= room.y && inner.Right() <= room.Right() && inner.Top() <= room.Top();
    }

    // On the screen and on its card, unless it can be scrolled there.
    void ExpectInItsPlace(const engine::SceneObject& part) {
        if (part.Parent()->GetInParents<Carousel>() || part.Parent()->GetInParents<engine::ScrollView>()) return;
        const engine::Rect place = part.Transform().WorldRect();
        EXPECT_TRUE(Holds(engine.scene.Root().Transform().WorldRect(), place)) << part.Path() << " leaves the screen";
        for (const engine::SceneObject* card = part.Parent(); card; card = card->Parent())
            if (card->Get<engine::Image>()) {
                EXPECT_TRUE(Holds(card->Transform().WorldRect(), place)) << part.Path() << " leaves " << card->name;
            }
    }

    void ExpectAllFits(bool wholeTexts) {
        for (const engine::Label* label : engine.scene.Root().GetAll<engine::Label>()) {
            if (label->PlainText().empty()) continue;
            const std::string path = label->Owner().Path();
            EXPECT_EQ(label->PlainText().find("{0}"), std::string::npos) << path << " lacks a value";
            const engine::Vec2 text = label->Lines().Size(), room = label->Transform().Size();
            EXPECT_TRUE(text.x <= room.x + 1 && text.y <= room.y + 1) << path << " overflows: " << label->Text();
            if (wholeTexts) {
                EXPECT_GE(label->Lines().VisibleBytes(), label->PlainText().size()) << path << " ends with …";
            }
            ExpectInItsPlace(label->Owner());
        }
        // The foot of a sheet may lie below that of the screen.
        for (const engine::Image* image : engine.scene.Root().GetAll<engine::Image>())
            if (image->Name() == "Content" && image->SpriteName() != "sheet") ExpectInItsPlace(image->Owner());
        for (const engine::Selectable* control : engine.scene.Root().GetAll<engine::Selectable>()) {
            // The ground beside a pop-up takes taps, too, and reaches beyond the screen.
            const bool isGround = Holds(control->Transform().WorldRect(), engine.scene.Root().Transform().WorldRect());
            if (!control->Interactable() || isGround) continue;
            ExpectInItsPlace(control->Owner());
            // The points below a carousel stand closer together; its arrows do the same.
            if (control->Owner().Get<ItemPoint>()) continue;
            EXPECT_GE(std::min(control->Transform().Width(), control->Transform().Height()), 88) << control->Name();
        }
    }
};

TEST_F(FitTest, NothingIsCutOff) {
    for (const engine::Vec2 pixels : {engine::Vec2{996, 2160}, {1080, 1920}, {720, 1280}, {1080, 2400}}) {
        engine.Resize(pixels);
        ui.ChangeScreenIsStrange();
        for (const Situation& situation : Situations::All()) {
            if (situation.use == Situation::DrivenOnly) continue;
            SCOPED_TRACE(fmt::format("{} at {} x {}", situation.name, pixels.x, pixels.y));
            engine::SceneObject& start = engine.assets->GetLayout("UIInitDownLoad")->Make(&ui.UI2DRoot()->Owner());
            situation.show();
            Pass(situation.name == std::string_view("tips") ? 1 : 2.2);
            ExpectAllFits(true);
            LengthenTexts();
            Pass(0.02);
            ExpectAllFits(!std::string_view(situation.name).ends_with("-many"));  // whose names are long already
            start.Destroy();
            ui.CloseAllPanel();
            // These stay, and their texts would grow with each situation.
            for (const EUIPanel each : {EUIPanel::UIMessageBox, EUIPanel::UILoadingBook}) ui.RemovePanel(each);
        }
    }
    ForgetNetworkTrouble();
    EXPECT_THAT(log, testing::Each(testing::HasSubstr(kNobody)));
}

}  // namespace UI
