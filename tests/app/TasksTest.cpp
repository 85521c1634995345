/*
 * Checks the task manager, pausable routines and encrypted save files that are offered to scripts.
 * The fixture owns a folder, an engine and a text of notes; tasks and routines write letters into
 * the notes, so one comparison shows both what ran and in which order.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "app/forscripts/RTaskManager.h"
#include "app/forscripts/SaveReadData.h"
#include "app/forscripts/TaskManager.h"
#include "app/helpers/Singleton.h"
#include "core/Files.h"
#include "core/TemporaryFolder.h"

namespace {

class Tasks : public testing::Test {
protected:
    // Runs while the engine and the notes still exist, which the tasks left in the singletons
    // refer to. The key and IV are static and are emptied, because the save test expects to begin
    // without them.
    ~Tasks() override {
        Singletons::End();
        FileCrypt::cryptKey = FileCrypt::cryptIV = {};
    }
    void Pass(double seconds) {
        for (; seconds > 0; seconds -= 0.02) engine.Tick(0.02f);
    }

    // Notes its name at each logic tick, until it has had so many.
    struct Counted : ITask {
        Counted(std::string& notes, char name, int taskType, int ticks) : notes(notes), name(name), ticks(ticks) {
            type = taskType;
        }
        // True asks for another tick: with ticks = 2 the name is noted twice, and the second call
        // returns false.
        bool LogicTick() override {
            notes += name;
            return --ticks > 0;
        }
        void Exit() override { notes += std::string("-") + name; }
        std::string& notes;
        char name;
        int ticks;
    };

    TemporaryFolder folder;
    engine::Engine engine{{.dataFolder = folder.path}};
    std::string notes;
};

TEST_F(Tasks, RunInTheOrderOfTheirTypesAndOneOfATypeAtATime) {
    TaskManager& manager = *TaskManager::instance();
    for (const auto& [name, type, ticks] : {std::tuple{'a', 5, 1}, {'b', 9, 3}, {'c', 1, 2}, {'d', 5, 9}, {'e', 5, 9}})
        manager.AddTask(std::make_shared<Counted>(notes, name, type, ticks));
    // This task is already there, so adding it again must neither end it nor run it twice.
    manager.AddTask(manager.GetTask(1));
    EXPECT_EQ(std::exchange(notes, {}), "-d") << "the later one waits in its place";
    // In the first frame c, a and b run by rising type, and a ends at once. In the second c ends
    // and e takes the place of a. Clear then ends e and b, although both have ticks left.
    for (int frame = 0; frame < 2; ++frame) {
        manager.LogicTick();
        manager.LateTick();
    }
    manager.Clear();
    EXPECT_EQ(notes,
              "ca-ab"
              "c-ceb"
              "-e-b");
    EXPECT_THROW(manager.AddWait(std::make_shared<IStateTask>(100)), std::out_of_range);
}

// Writes its letter first and then waits, so letters come a second apart.
engine::Routine Note(std::string& notes, char letter) {
    notes += letter;
    co_await engine::Seconds{1};
}
engine::Routine Spell(std::string& notes) {
    for (const char letter : std::string_view("abc")) co_await Note(notes, letter);
}

TEST_F(Tasks, APausedRoutineGoesOnWhereItWas) {
    const auto task = RTaskManager::CreateTask(Spell(notes));
    task->Finished.Add([this](bool) { notes += "."; });
    task->Start();
    Pass(1.5);
    task->Pause();
    // The pause falls about halfway through the wait after b. These 5 s must not count; after
    // Resume the rest of that wait passes before c.
    Pass(5);
    EXPECT_EQ(notes, "ab");
    task->Resume();
    Pass(1.5);
    EXPECT_EQ(notes, "abc.");
    EXPECT_EQ(task->state, RTaskState::EState::Finished);
}

TEST_F(Tasks, SaveFilesNeedTheirKeyAndAreNeverReplacedUnread) {
    const std::string file = SaveReadData::saveDataPath() + "/game";
    EXPECT_THAT([] { SaveReadData::WriteSaveData("a", "1", "game"); },
                testing::ThrowsMessage<std::runtime_error>(testing::HasSubstr("saveFile.key")));
    EXPECT_FALSE(core::Files::Exists(file));

    FileCrypt::cryptKey.assign(32, 1);
    FileCrypt::cryptIV.assign(16, 2);
    // Padding always adds something, so empty input still fills one block of 16 bytes.
    EXPECT_EQ(FileCrypt::EncryptBytes({}).size(), 16u);
    // An empty file counts as one without entries, not as an unreadable one.
    core::Files::Write(file, "");
    SaveReadData::WriteSaveData("a", "lantern", "game");
    SaveReadData::WriteSaveData("b", "2", "game");
    EXPECT_EQ(*SaveReadData::ReadSaveData("a", "", "game") + *SaveReadData::ReadSaveData("c", "!", "game"), "lantern!");
    const std::string stored = core::Files::Read(file).value();
    EXPECT_THAT(stored, testing::Not(testing::HasSubstr("lantern")));

    // With another key the old entries cannot be read, so writing must fail and leave the stored
    // bytes as they were.
    FileCrypt::cryptKey.assign(32, 3);
    EXPECT_ANY_THROW(SaveReadData::WriteSaveData("a", "lost", "game"));
    EXPECT_EQ(core::Files::Read(file), stored);
    // A name that leads out of the save folder is refused.
    EXPECT_THROW(SaveReadData::ReadSaveData("a", "", "../settings.json"), std::invalid_argument);
}

}  // namespace
