// Settings, the quick menu, the cache tool and help.

#include <unistd.h>

#include "app/Config.h"
#include "app/audio/AudioManager.h"
#include "core/Files.h"
#include "engine/platform/Window.h"
#include "screens/forscripts/ItemCacheFolder.h"
#include "screens/user/settings/UIQuickBag.h"
#include "screens/user/settings/UISet.h"
#include "story/data/book/ZelBookManager.h"
#include "ui/PanelFixture.h"
#include "ui/popups/UIMessageBox.h"
#include "ui/popups/UINotice.h"

using core::Files;
using testing::ElementsAre;
using UI::EUIPanel;

// Each test gets its own engine, folder and panels, while a few static settings are swapped for
// the test and put back by the destructor. The lists opened and heard collect the URLs and events
// that a test causes.
class SettingsTest : public UI::PanelTest {
protected:
    // The process id keeps test runs side by side out of each other's files. Within one process
    // the path is the same for each test, so the destructor has to remove the folder.
    static std::string Folder() { return fmt::format("{}settings-{}", testing::TempDir(), getpid()); }

    SettingsTest() : PanelTest(Folder()) {
        engine::SceneObject::Create("GameObjectInstance");
        AudioManager::instance->Init();
        ZelBookManager::Init();
        engine::Device::openUrlHook = [this](const std::string& url) { opened.push_back(url); };
    }
    ~SettingsTest() override {
        // The hook captures this fixture, so it must be gone before the list it appends to is
        // destroyed.
        engine::Device::openUrlHook = {};
        Config::abServerPath = contentServer;
        Files::Remove(Folder());
    }

    template <class View>
    View& Open(EUIPanel panel) {
        ui.OpenPanel(panel);
        Pass(0.3);
        return *ui.GetPanel<View>(panel);
    }

    // Notes the first argument of the event as text, or an empty text if it has none, so that the
    // size of heard also counts events without arguments.
    void Record(EEvent event) {
        const auto note = [this](int, const EventArgs& args) { heard.push_back(args.empty() ? "" : args[0].ToText()); };
        EventManager::AddStaticHandler({&guard, note}, {event});
    }

    // Waits first, so that a panel opened by the last click can appear. The whole plain text of a
    // label has to match, not a part of it.
    bool Says(const std::string& text) {
        Pass(0.3);
        return std::ranges::any_of(engine.scene.Root().GetAll<engine::Label>(),
                                   [&](const engine::Label* label) { return label->PlainText() == text; });
    }

    // One file makes up the whole size of the book: 512 shows as 512.00KB and 2048 as 2.00MB.
    static void Store(const std::string& book, std::size_t kilobytes) {
        Files::Write(ZelBookManager::bookPathFolder + "/" + book + "/art/a", std::string(kilobytes * 1024, 'x'),
                     Files::Access::Normal, Files::Flush::Later);
    }
    // Gives the rows in the order they are shown, a selected one with " x" behind its size.
    static std::vector<std::string> Rows(const UICacheClear& tool) {
        std::vector<std::string> rows;
        for (const auto& row : tool.items)
            rows.push_back(row->txt_name->Text() + " " + row->txt_size->Text() + (row->Select ? " x" : ""));
        return rows;
    }

    // As a member initializer this runs before the constructor body, so the Init calls there
    // already find the replaced address.
    const std::string contentServer = std::exchange(Config::abServerPath, "http://127.0.0.1:1/");  // none
    std::vector<std::string> opened, heard;
};

TEST_F(SettingsTest, VolumesAndEffectsAreKept) {
    Record(EEvent::Notice_Effect);
    auto& view = Open<UISet>(EUIPanel::UISet);
    view.slider_music->SetValue(0);
    EXPECT_TRUE(view.go_music->Active());
    EXPECT_FALSE(view.go_sound->Active());
    // A click at volume 0 raises it to 0.1, and the next click takes it back to 0.
    view.btn_music->Click();
    EXPECT_FALSE(view.go_music->Active());
    EXPECT_FLOAT_EQ(AudioManager::MusicValume, 0.1f);
    view.btn_music->Click();
    // The fallback of 1 makes this fail if the key was never written.
    EXPECT_EQ(engine.settings.GetFloat("Key_Music", 1), 0);
    view.toggle_effect->SetOn(false);
    // The stored value is inverted: 1 means that the effect is off. The event carries the same 1.
    EXPECT_EQ(engine.settings.GetInt("Key_Effect"), 1);
    EXPECT_THAT(heard, ElementsAre("1"));

    auto& menu = Open<UIQuickBag>(EUIPanel::UIQuickBag);
    menu.btn_volume->Click();
    EXPECT_TRUE(menu.go_music->Active());
    EXPECT_EQ(menu.slider_sound->Value(), AudioManager::SoundValume);
}

TEST_F(SettingsTest, TheQuickMenuSignsInOnlyWithConsentAndEndsWhenItHasSlidOut) {
    Record(EEvent::GoogleLogin);
    // A Ref can be asked whether the menu still exists, which the last checks need after it has
    // closed itself.
    const engine::Ref<UIQuickBag> menu = Open<UIQuickBag>(EUIPanel::UIQuickBag);
    for (const engine::Vec2 window : {engine::Vec2{996, 2160}, {1600, 1200}}) {
        engine.Resize(window);
        Pass(0.5);
        EXPECT_NEAR(menu->obj_bg->Transform().WorldRect().x, engine.scene.Root().Transform().WorldRect().x, 0.5);
    }
    menu->SetShowLogin(true);
    // Without consent the click raises no event. It only turns on the shake object, which is off
    // again 0.9 seconds later.
    menu->btn_Google->Click();
    EXPECT_TRUE(heard.empty());
    EXPECT_TRUE(menu->obj_toggleShake->Active());
    Pass(0.9);
    EXPECT_FALSE(menu->obj_toggleShake->Active());
    menu->toggle_Agree->SetOn(true);
    menu->btn_Google->Click();
    EXPECT_EQ(heard.size(), 1u);

    menu->btn_bg->Click();
    Pass(0.1);
    ASSERT_TRUE(menu);
    menu->btn_bg->Click();  // does not begin again
    // The menu is gone 0.22 seconds after the first click but only 0.12 after the second, so a
    // second click that restarted the slide would leave it less time.
    Pass(0.12);
    EXPECT_FALSE(menu);
}

TEST_F(SettingsTest, CachedBooksAreMeasuredSortedAndDeleted) {
    Store("apple", 512), Store("Zebra", 3), Store("pear", 2048);
    auto& view = Open<UISet>(EUIPanel::UISet);
    UICacheClear& tool = *view.viewCache;
    view.btn_clearCache->Click();
    tool.items.at(1)->btn_select->Click();  // before the sizes are there
    Pass(0.1);
    EXPECT_THAT(Rows(tool), ElementsAre("Zebra 3.00KB", "apple 512.00KB x", "pear 2.00MB"));
    // The sum is 3 + 512 + 2048 = 2563KB, and 2563 / 1024 gives 2.50MB.
    EXPECT_EQ(tool.txt_cacheSize->Text(), "Cache size 2.50MB");
    tool.btn_widget->Click();
    tool.widget->btn_sortBySize->Click();
    // Sorting by size puts the largest first and drops the selection of apple.
    EXPECT_THAT(Rows(tool), ElementsAre("pear 2.00MB", "apple 512.00KB", "Zebra 3.00KB"));

    for (const auto& row : tool.items) row->btn_select->Click();
    // With each row already selected, this button clears the selection, so the delete button has
    // nothing to ask about.
    tool.btn_all->Click();
    tool.btn_delete->Click();
    EXPECT_FALSE(Says("Delete these downloads?"));

    // ASSERT_TRUE returns from the lambda alone: without the message box the click on its second
    // button is skipped, and the test goes on to its next check.
    const auto deleteSelected = [&] {
        tool.btn_delete->Click();
        ASSERT_TRUE(Says("Delete these downloads?"));
        ui.GetPanel<UI::UIMessageBox>(EUIPanel::UIMessageBox)->btn_confirm.at(1)->Click();
        Pass(0.3);
    };
    tool.items.at(0)->btn_select->Click();
    deleteSelected();
    EXPECT_THAT(Rows(tool), ElementsAre("Zebra 3.00KB", "apple 512.00KB"));
    // Nothing is selected after a deletion, so this time the same button selects all rows.
    tool.btn_all->Click();
    deleteSelected();
    EXPECT_TRUE(tool.obj_empty->Active());
    EXPECT_EQ(tool.txt_cacheSize->Text(), "Cache size 0B");
    EXPECT_THAT(Files::List(ZelBookManager::bookPathFolder), testing::IsEmpty());
}

TEST_F(SettingsTest, ALayoutCanHaveAFolderDeletedButNoneBesideOrAboveIt) {
    Layout("Folder", R"(<ItemCacheFolder key="Covers" folder="covers"><Label name="txt_name"/><Label name="txt_size"/>
                        <Button name="btn_delete"/></ItemCacheFolder>)");
    Files::Write(Folder() + "/files/covers/a", "abc");
    auto& widget = *engine.assets->GetLayout("Folder")->Make(&engine.scene.Root()).Get<ItemCacheFolder>();
    EXPECT_EQ(widget.txt_size->Text(), "3B");
    // The first three names lead to the folder that holds covers, and the last is a root. Refresh
    // has to throw before such a folder can be measured or deleted.
    for (const char* folder : {"", ".", "covers/..", "/"}) {
        widget.folder = folder;
        EXPECT_ANY_THROW(widget.Refresh()) << folder;
    }
    widget.folder = "covers";
    widget.btn_delete->Click();
    EXPECT_EQ(widget.txt_size->Text(), "0B");
}

TEST_F(SettingsTest, HelpBeginsAMailOrSaysThatItHasNoAddress) {
    auto& view = Open<UISet>(EUIPanel::UISet);
    view.btn_help->Click();
    Pass(0.3);
    view.viewHelp->btn_send->Click();
    EXPECT_TRUE(Says("There is no address to write to yet"));
    view.viewHelp->email = "help desk@vorelle.example";
    view.viewHelp->btn_send->Click();
    // The clipboard gets the address as typed, while the mailto link needs its space written as
    // %20.
    EXPECT_EQ(engine::Device::Clipboard(), "help desk@vorelle.example");
    EXPECT_THAT(opened, ElementsAre("mailto:help%20desk@vorelle.example?subject=Vorelle"));
    view.viewHelp->btn_close->Click();
    EXPECT_FALSE(view.viewHelp->Owner().Active());
    EXPECT_TRUE(view.Owner().Active());
}
