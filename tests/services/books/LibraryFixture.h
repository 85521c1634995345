/*
 * Gives the library's tests two ways to make the app receive something: the local server, which
 * answers real requests after a while, and Reply, which puts a made-up message into the same queue
 * and has it handled before it returns. GoHome logs in and waits until the home screen is up and
 * the server has caught up; OpenCover builds on that.
 */
#pragma once

// The app, logged in at the local server, and replies that a test makes up itself.

#include "net/ENetProtocolId.h"
#include "net/NetFixture.h"
#include "net/NetProtocolManager.h"
#include "services/books/BookLogic.h"
#include "ui/UIManager.h"

class LibraryTest : public AppTest {
protected:
    using Ids = std::vector<std::string>;
    static inline const std::string kBook = "lantern-quarter";

    // Handled at once.
    static void Reply(int message, const std::string& data, int code = 0) {
        NetProtocolManager::AddMessage(
            fmt::format(R"({{"mId":"{}","userId":"1","code":{},"msg":"","data":{}}})", message, code, data));
        NetProtocolManager::Breathe();
    }

    static Ids IdsOf(const BookList& books) {
        Ids ids;
        for (const BookRef& book : books) ids.push_back(book->ID);
        return ids;
    }

    static BookRef Book(const std::string& id, int order = 0, std::int64_t time = 0) {
        return std::make_shared<BookInformation>(
            core::Json::Object({{"bookId", id}, {"bookName", id}, {"seq", order}, {"updateTime", time}}));
    }

    static bool IsOpen(UI::EUIPanel panel) {
        UI::UICtrlBase* const controller = UI::UIManager::instance->GetController(panel);
        // A panel that has not been opened yet may have no controller, which counts as closed.
        return controller && controller->IsShow();
    }

    // All that was asked for until now has been answered, because the server answers in order.
    void Settle() {
        constexpr auto last = ENetProtocolId::GetChapterText;
        // Shared with the handler, which stays registered after this function has returned.
        const auto answered = std::make_shared<bool>(false);
        // Takes the place of the app's own handler for this message, which is not put back
        // afterwards.
        NetProtocolManager::Remove(std::to_string(MessageId(last)));
        NetProtocolManager::Add(last, [answered](NetProtocol&) { *answered = true; });
        NetProtocolManager::Send(last, {}, true);
        // A failed assertion leaves just this helper; the test that called it goes on.
        ASSERT_TRUE(Wait([&] { return *answered; }));
    }

    void GoHome() {
        // Told before the login, so that no first recommendations open over the home screen.
        server->Tell(R"(answer 1021 {"firstRecommend":[]})");
        StartAndLogIn();
        ASSERT_TRUE(Wait([] { return IsOpen(UI::EUIPanel::UIMain); }));
        Settle();
    }

    void OpenCover(const std::string& id) {
        library.RequestBookDetail(id, false);
        ASSERT_TRUE(Wait([&] { return library.PlayDetection(id) && IsOpen(UI::EUIPanel::UIBookCover); }));
    }

    BookLogic& library = *BookLogic::Instance;
    UI::UIManager& ui = *UI::UIManager::instance;
};
