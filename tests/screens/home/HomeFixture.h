/*
 * Feeds made-up replies straight into the book and config logic and looks at the panels that come
 * of them. A test usually sends a reply or a setting, fetches a view and asks which books it
 * shows. Sending a reply and fetching a view let time pass, because panels and rows may fill in
 * later frames; a setting and the question about the books do not.
 */
#pragma once

// The home screen and what opens from it, with a library that a test makes up. No server answers.

#include <fmt/format.h>

#include "app/Config.h"
#include "app/ConfigLogic.h"
#include "net/NetProtocolManager.h"
#include "resource/downloads/ImageDownload.h"
#include "screens/library/home/UIMain.h"
#include "services/books/BookLogic.h"
#include "ui/PanelFixture.h"
#include "ui/items/ItemBook.h"

class HomeTest : public UI::PanelTest {
protected:
    using EUIPanel = UI::EUIPanel;
    using Texts = std::vector<std::string>;

    HomeTest() { Resource::ImageDownload::Init(); }
    ~HomeTest() override { Config::abServerPath = contentServer; }

    // [{"bookId": "b0", "bookName": "Book 0"}, …]
    static std::string Books(int count, const std::string& more = {}) {
        Texts books;
        for (int i = 0; i < count; ++i)
            books.push_back(fmt::format(R"({{"bookId":"b{0}","bookName":"Book {0}"{1}}})", i, more));
        return fmt::format("[{}]", fmt::join(books, ","));
    }
    void Reply(void (BookLogic::*handler)(NetProtocol&), const std::string& data) {
        NetProtocol reply;
        reply.data = core::Json::Parse(data);
        (library.*handler)(reply);
        Pass(0.5);
    }
    static void Setting(const std::string& key, const std::string& value) {
        NetProtocol reply;
        reply.data =
            core::Json::Parse(fmt::format(R"({{"infoList":[{{"infoKey":"{}","infoValue":"{}"}}]}})", key, value));
        ConfigLogic::Instance->OnReceive_Information(reply);
    }

    template <class View>
    View& ViewOf(EUIPanel panel) {
        Pass(0.3);
        View* const view = ui.GetPanel<View>(panel);
        // Ends the test with the panel's name rather than with a null view later on.
        if (!view) throw std::runtime_error(UI::NameOf(panel) + " is not there");
        return *view;
    }
    UIMain& Home() { return ViewOf<UIMain>(EUIPanel::UIMain); }
    template <class Tab>
    Tab& OpenTab(int index) {
        ui.OpenPanel_Main(index);
        return *core::As<Tab>(Home().view.at(index).Get());
    }
    bool IsOpen(EUIPanel panel) {
        Pass(0.3);
        return ui.GetController(panel) && ui.GetController(panel)->IsShow();
    }
    // Of the books that are shown in it.
    static Texts Shown(const engine::Component& part) {
        Texts ids;
        // A hidden part shows nothing, whatever cells it still holds.
        if (!part.Owner().Active()) return ids;
        for (const ItemBook* item : part.Owner().GetAll<ItemBook>()) ids.push_back(item->book->ID);
        return ids;
    }

    // Members are initialized before the constructor's body, so the path is already changed when
    // the image downloads start. The old one is kept for the destructor.
    const std::string contentServer = std::exchange(Config::abServerPath, "http://127.0.0.1:1/");
    BookLogic& library = *BookLogic::Instance;
};
