// What the art preview fetches from a real content server, and where it keeps it. art.py has what the artist sees.

#include <gmock/gmock.h>

#include "preview/art/ViewCharacterLogic.h"
#include "preview/art/ViewDownloadLogic.h"
#include "preview/art/ViewGameLogic.h"
#include "preview/art/ViewSceneLogic.h"
#include "resource/UpdateFixture.h"
#include "story/data/book/ZelBookManager.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/player/GameLogic.h"

using testing::ElementsAre;

// The tests lay files in the publisher's folder, let the preview logic fetch them, and wait until
// its static lists or the disk show the expected state.
class PreviewFiles : public testing::Test {
protected:
    PreviewFiles() {
        Config::IS_PREVIEW_STATE = true;
        Config::IS_OPEN_SEND_LOADGMAE_LOG = false;
        ZelBookManager::Init();
        ZelResourceManager::Init();
        ViewGameLogic::Init();
    }
    // Config is static and outlives the fixture, so both flags are set back for whichever test
    // runs next in this process.
    ~PreviewFiles() override {
        Config::IS_PREVIEW_STATE = false;
        Config::IS_OPEN_SEND_LOADGMAE_LOG = true;
    }

    void Serve(const std::string& path, const std::string& bytes) const {
        core::Files::Write(publisher.folder.path + "/preview/" + path, bytes);
    }
    // The name in the bundle differs from the place it is served at: for tides it is written as
    // bookdata/tides/book and lies at preview/tides/book.
    void ServeBook(const std::string& id, const std::string& info) const {
        const Resource::BundleWriter book{"bookdata/" + id + "/book", {}, {{"info", Resource::AssetType::Data, info}}};
        Serve(id + "/book", book.Write(publisher.keys.privateKey));
    }
    bool HasScenes(const std::vector<std::string>& names) {
        return device.Wait([&] { return ViewSceneLogic::sceneNameList() == names; });
    }

    // The order matters: device takes the publisher by reference and the path of data, so both
    // must be built before it and go after it.
    Publisher publisher;
    Folder data;
    Device device{publisher, data.path};
};

TEST_F(PreviewFiles, NamesAreAskedForAsTheyAreAndKeptInLowerCase) {
    Serve("bookinfo.txt", R"({"booklist": {"Tides": 0, "ash": 0}})");
    // The empty name and the repeated one must drop out, which leaves the single scene expected
    // below.
    ServeBook("tides", R"({"scenes": [{"name": "Old Quay #2"}, {"name": ""}, {"name": "Old Quay #2"}]})");
    // An unescaped # would end the path of an address, so the name must be encoded on the way. The
    // bytes are no image, as only the file's arrival is checked.
    Serve("tides/background/Old Quay #2.jpg", "no picture");
    ViewDownloadLogic::CheckDownloadAllBookInfo();
    ASSERT_TRUE(device.Wait([] { return ViewGameLogic::bookList.size() == 2; }));
    EXPECT_THAT(ViewGameLogic::bookList, ElementsAre("Tides", "ash"));

    ViewGameLogic::SetCurrentBook("Tides");
    ViewGameLogic::LoadBook();
    EXPECT_TRUE(HasScenes({"Old Quay #2"}));
    ViewSceneLogic::ReLoad();
    const std::string file = ZelBookManager::bookPreViewPathFolder + "/tides/background/old quay #2.jpg";
    EXPECT_TRUE(device.Wait([&] { return core::Files::Exists(file); }));
}

TEST_F(PreviewFiles, FetchingAnewLoadsTheBookThatIsChosen) {
    // The second round serves the same book with another scene, so a list kept from the first
    // would fail it. The third changes the book.
    for (const auto& [id, scene] : {std::pair{"tides", "quay"}, {"tides", "pier"}, {"ash", "hill"}}) {
        ServeBook(id, std::string(R"({"scenes": [{"name": ")") + scene + R"("}]})");
        ViewGameLogic::SetCurrentBook(id);
        ViewDownloadLogic::DownloadBookInfo();
        EXPECT_TRUE(HasScenes({scene})) << scene;
    }
}

TEST_F(PreviewFiles, NoNameLeadsOutOfItsBooksFolder) {
    // An id has to be one folder's name: a slash is refused even in tides/background, which would
    // stay inside, and so is an empty id.
    for (const char* id : {"..", "../bookdata/tides", "tides/background", ""}) {
        ViewGameLogic::SetCurrentBook(id);
        EXPECT_THROW(ViewDownloadLogic::DownloadBookInfo(), std::invalid_argument) << id;
    }
    // The book is a good one from here on, so the throws below are about the names of scenes,
    // characters and sprites.
    ViewGameLogic::SetCurrentBook("tides");
    ZelResourceManager::bookInfoObject = std::make_shared<BookInfoObject>(core::Json::Parse(R"({
        "scenes": [{"name": "../../x"}],
        "characters": [{"name": "ann", "path": "../../x"}, {"name": "bo", "path": "bo"}]})"));
    ViewSceneLogic::SetCurrentSceneName("../../x");
    EXPECT_THROW(ViewSceneLogic::ReDownload(), std::invalid_argument);
    ViewCharacterLogic::SetCurrentCharName("../../x");
    EXPECT_THROW(ViewCharacterLogic::ReLoad(), std::invalid_argument);

    ViewCharacterLogic::SetCurrentCharName("bo");
    const auto part = std::make_shared<CharacterPartData>();
    part->characterSpritePosition.emplace_back(std::make_shared<CharacterSpritePositionData>())->pathName =
        "../../../x";
    EXPECT_THROW(ViewCharacterLogic::CheckDownloadCharacterTex(part), std::invalid_argument);
}
