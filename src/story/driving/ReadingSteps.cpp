/*
 * Gives the driver's scripts their words for opening, reading and recording a book. A step takes
 * its own arguments from StepWords; `open`, `connected` and `pictures` wait in Await, which runs
 * frames and throws when the time is up. `open` ends with the book's cover on the screen, and
 * `read` leaves the rest to a DrivenReader. `frames` and `transcript` set up recorders that go on
 * through the steps after them, so they have to come before the reading they are to record.
 */
#include "story/driving/ReadingSteps.h"

#include <fmt/core.h>

#include <algorithm>

#include "core/Files.h"
#include "engine/platform/Driver.h"
#include "engine/platform/StepWords.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "net/NetManager.h"
#include "resource/renewable/RenewableAsset.h"
#include "services/books/BookLogic.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/driving/DrivenReader.h"
#include "story/driving/FrameLog.h"
#include "story/driving/strain/StrainSteps.h"
#include "story/player/ZelGameJLogic.h"
#include "ui/UIManager.h"
#include "ui/items/ItemBook.h"

namespace {

// Gifts, adverts and questions come over the home screen whenever the server's answers say so.
void CloseAllBut(UI::EUIPanel wanted) {
    using enum UI::EUIPanel;
    for (const core::EnumMember& each : core::TypeOf<UI::EUIPanel>().EnumMembers()) {
        const auto panel = static_cast<UI::EUIPanel>(each.value);
        UI::UICtrlBase* const controller = UI::UIManager::instance->GetController(panel);
        // A message box and the waiting panel stay too, so that a step can still see them.
        const bool stays = panel == wanted || panel == UIMain || panel == UIMessageBox || panel == UIWaitting;
        if (!stays && controller && controller->IsShow()) UI::UIManager::instance->ClosePanel(panel);
    }
}

void Await(engine::Driver& driver, const std::string& what, const std::function<bool()>& holds) {
    constexpr double kPatience = 120;  // seconds
    // A reference, so that it follows the clock while frames run; a copy would let the wait go on
    // for ever.
    const double& now = engine::Engine::Get().time.app;
    for (const double end = now + kPatience; !holds(); driver.Frame())
        if (now > end) throw std::runtime_error(what + " never came");
}

void TapBook(engine::Driver& driver, engine::StepWords& words) {
    constexpr double kCoverOpens = 1, kLatePopUps = 4;  // seconds
    constexpr UI::EUIPanel kCovers[] = {UI::EUIPanel::UIBookCover, UI::EUIPanel::UIBookPreview,
                                        UI::EUIPanel::UIBookCommingSoon};
    const std::string id = words.Text();
    const double& now = engine::Engine::Get().time.app;
    Await(driver, "the home screen", [&] {
        return driver.IsShown("UIMain") && !driver.IsShown("UIInitDownLoad") && !GameLogic::GetInGameOrLoadGame() &&
               !driver.IsShown("UIWaitting");
    });
    const BookRef book = BookLogic::Instance->Get(id);
    if (!book) throw std::runtime_error("the library has no book " + id);
    CloseAllBut(UI::EUIPanel::UIMain);
    // A tile made for this one click goes through the app's own OnClickBook, wherever the book
    // stands on the home screen.
    ItemBook& tile = engine::SceneObject::Create("tile").Add<ItemBook>();
    tile.book = book;
    tile.OnClickBook();
    tile.Owner().Destroy();
    const UI::EUIPanel* cover = nullptr;
    Await(driver, "its cover", [&] {
        // Points into kCovers, or past its end while no cover is shown. Await returns only when
        // one is found, so it can be read afterwards.
        cover = std::ranges::find_if(kCovers, [&](UI::EUIPanel each) { return driver.IsShown(UI::NameOf(each)); });
        return cover != std::end(kCovers);
    });
    // At least 1 second, and then until no request is outstanding, but no longer than 5 seconds in
    // all. Pop-ups that come meanwhile are closed in each pass.
    Await(driver, "a calm moment", [&, open = now + kCoverOpens] {
        CloseAllBut(*cover);
        return now >= open && (engine::Outstanding::Count() == 0 || now >= open + kLatePopUps);
    });
}

void AwaitConnection(engine::Driver& driver, engine::StepWords&) {
    Await(driver, "the connection", NetManager::NetIsOpen);
}

// Until each fetched picture on the screen is the one that was asked for, or the server does not have it.
void AwaitPictures(engine::Driver& driver, engine::StepWords&) {
    constexpr double kAnswered = 1;  // seconds without a request
    const double& now = engine::Engine::Get().time.app;
    double asked = now;
    const engine::SceneObject& root = engine::Engine::Get().scene.Root();
    const auto lacks = [&root](const RenewableAsset* view) {
        return view->key != view->current && view->Transform().WorldRect().Overlaps(root.Transform().WorldRect());
    };
    Await(driver, "a picture", [&] {
        // Moves along while a request is out. A picture that is still lacking after more than a
        // second without one is taken as not to be had.
        if (engine::Outstanding::Count() > 0) asked = now;
        return now > asked + kAnswered || std::ranges::none_of(root.GetAll<RenewableAsset>(), lacks);
    });
    driver.Frame();
}

// Faster than any finger: both in one frame.
void SwapBook(engine::Driver& driver, engine::StepWords& words) {
    EventManager::SendEvent(EEvent::CTRL_ReturnHome);
    GameLogic::SetCurrentBookID(words.Text());
    GameLogic::LoadGame(ELoadGameFromWhere::Quick);
    driver.Frame();
}

void BeginFrameLog(engine::Driver& driver, engine::StepWords& words) {
    const std::string file = driver.Output(words.Text() + ".tsv");
    const int every = words.Take("every") ? static_cast<int>(words.Number()) : 1;
    // A second `frames` finds the same component and goes on in its new file.
    engine::Engine::Get().scene.Root().GetOrAdd<FrameLog>().WriteTo(file, every);
}

void Read(engine::Driver& driver, engine::StepWords& words) {
    DrivenReader reader(driver);
    // "7 12 until 30" gives the picks 7 and 12 and the goal 30. The loop ends with the goal, so
    // words after it are left unread.
    while (!words.AtEnd() && !reader.until) {
        if (words.Take("until"))
            reader.until = words.Text();
        else
            reader.picks.push_back(words.Text());
    }
    reader.Read();
}

// Keeps a text with line breaks from spreading one record over several lines.
std::string OneLine(const std::string& text) {
    std::string line;
    for (const char each : text) line += each == '\n' ? "\\n" : std::string(1, each);
    return line;
}

std::string transcriptFile;

void Transcribe(ZelJDNode& node) {
    std::string speaker = node.type() == ZelType::BrachOption ? ">" : ZelGameJLogic::SpeakerOf(node);
    // Without a definition for the speaker, the name stays as the node gives it.
    if (node.character())
        if (const CharacterDefRef definition = ZelResourceManager::GetCharacterDef(speaker))
            speaker = definition->displayName;
    core::Files::Append(transcriptFile,
                        fmt::format("{}\t{}\t{}\n", node.key, speaker, OneLine(ZelGameJLogic::GetMessage(node))));
}

void BeginTranscript(engine::Driver& driver, engine::StepWords& words) {
    // An empty name means that the handler has not been added. A later `transcript` changes the
    // file alone; a second handler would write each line twice.
    if (transcriptFile.empty()) ZelGameJLogic::onRead.Add(&Transcribe);
    transcriptFile = driver.Output(words.Text() + ".txt");
    core::Files::Write(transcriptFile, "");
}

std::string PictureOrText(const engine::Graphic& graphic) {
    if (const auto* const image = core::As<engine::Image>(&graphic)) return image->SpriteName();
    const auto* const label = core::As<engine::Label>(&graphic);
    return label ? OneLine(label->PlainText()) : "";
}

// Whatever can be seen of the stage and the places behind it, one part a line. What moves by itself is left out.
std::string PartsOnStage(const engine::SceneObject& object, const std::string& path) {
    // Returns before the children are looked at, so all below a hidden object is left out with it.
    if (!object.ActiveSelf() || object.name == "Weather") return {};
    std::string parts;
    const engine::Graphic* const graphic = object.Has().graphic;
    // An object that draws nothing has no line of its own, but its children are still visited.
    if (graphic && graphic->Enabled() && graphic->Alpha() > 0) {
        const engine::Rect place = object.Transform().WorldRect();
        parts = fmt::format("{}\t{}\t{:.0f}\t{:.0f}\t{:.0f}\t{:.0f}\n", path, PictureOrText(*graphic), place.x, place.y,
                            place.width, place.height);
    }
    for (const auto& child : object.Children()) parts += PartsOnStage(*child, path + "/" + child->name);
    return parts;
}

void ListStage(engine::Driver& driver, engine::StepWords& words) {
    std::string parts;
    // A root that is not there is passed over; without either the file is written empty.
    for (const char* root : {"CameraNode", "StageMono"})
        if (const engine::SceneObject* const object = engine::SceneObject::Find(root))
            parts += PartsOnStage(*object, root);
    core::Files::Write(driver.Output(words.Text() + ".tsv"), parts);
}

}  // namespace

// Has to run before a script uses these words.
void AddReadingSteps() {
    engine::Driver::AddStep("open", TapBook);
    engine::Driver::AddStep("connected", AwaitConnection);
    engine::Driver::AddStep("pictures", AwaitPictures);
    engine::Driver::AddStep("swap", SwapBook);
    engine::Driver::AddStep("frames", BeginFrameLog);
    engine::Driver::AddStep("read", Read);
    engine::Driver::AddStep("transcript", BeginTranscript);
    engine::Driver::AddStep("stage", ListStage);
    engine::Driver::AddStep("roam", RoamAtRandom);
    engine::Driver::AddStep("home", FindTheWayHome);
}
