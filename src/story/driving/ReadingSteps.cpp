#include "story/driving/ReadingSteps.h"

#include <fmt/core.h>

#include "core/Files.h"
#include "engine/platform/Driver.h"
#include "engine/platform/StepWords.h"
#include "services/books/BookLogic.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/driving/DrivenReader.h"
#include "story/player/ZelGameJLogic.h"

namespace {

void OpenBook(engine::Driver& driver, engine::StepWords& words) {
    constexpr double kUntilHome = 60;  // seconds
    const std::string book = words.Text();
    const double begun = engine::Engine::Get().time.app;
    while (!driver.IsShown("UIMain") || driver.IsShown("UIInitDownLoad") || GameLogic::GetInGameOrLoadGame()) {
        if (engine::Engine::Get().time.app > begun + kUntilHome) throw std::runtime_error("the home screen never came");
        driver.Frame();
    }
    if (!BookLogic::Instance->Get(book)) throw std::runtime_error("the library has no book " + book);
    BookLogic::Instance->RequestBookDetail(book, false);
    driver.Frame();
}

void Read(engine::Driver& driver, engine::StepWords& words) {
    DrivenReader reader(driver);
    while (!words.AtEnd() && !reader.until) {
        if (words.Take("until"))
            reader.until = words.Text();
        else
            reader.picks.push_back(words.Text());
    }
    reader.Read();
}

std::string transcriptFile;

void Transcribe(ZelJDNode& node) {
    std::string speaker = node.type() == ZelType::BrachOption ? ">" : ZelGameJLogic::SpeakerOf(node);
    if (node.character())
        if (const CharacterDefRef definition = ZelResourceManager::GetCharacterDef(speaker))
            speaker = definition->displayName;
    std::string text;
    for (const char each : ZelGameJLogic::GetMessage(node)) text += each == '\n' ? "\\n" : std::string(1, each);
    core::Files::Append(transcriptFile, fmt::format("{}\t{}\t{}\n", node.key, speaker, text));
}

void BeginTranscript(engine::Driver& driver, engine::StepWords& words) {
    if (transcriptFile.empty()) ZelGameJLogic::onRead.Add(&Transcribe);
    transcriptFile = driver.Output(words.Text() + ".txt");
    core::Files::Write(transcriptFile, "");
}

}  // namespace

void AddReadingSteps() {
    engine::Driver::AddStep("open", OpenBook);
    engine::Driver::AddStep("read", Read);
    engine::Driver::AddStep("transcript", BeginTranscript);
}
