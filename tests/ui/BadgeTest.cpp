// Red dots, the currency bar, and the tile of a book.

#include "WidgetFixture.h"
#include "net/NetProtocolManager.h"
#include "screens/library/discover/UIBookCommingSoon.h"
#include "services/RedDotLogic.h"
#include "services/books/BookLogic.h"
#include "ui/items/ItemBook.h"
#include "ui/items/UIRedDot.h"
#include "ui/items/UITitle.h"

// Fixture for widgets built from the shared layout templates. A test lays one out with Block,
// feeds it through the public calls and reads its parts back; the dots come from the one
// RedDotLogic instance, so a key set early in a test still counts further down.
class BadgeTest : public UI::WidgetFixture {
protected:
    // Parses a single <Use> element, makes it below the parent of the Top panels and hands back
    // the component of the object made. The result of Get is dereferenced unchecked, so the root
    // of the template itself must carry a T.
    template <class T>
    T& Block(const std::string& use) {
        return *engine::LayoutFile::Parse(use, "Test")->Make(ui.GetParent(UI::PanelType::Top)).template Get<T>();
    }
    RedDotLogic& dots = *RedDotLogic::Instance;
};

TEST_F(BadgeTest, ADotIsShownWhileOneOfItsKeysIsOn) {
    UIRedDot& dot = Block<UIRedDot>(R"(<Use template="red-dot" keys="Mail | SignIn"/>)");
    // Neither None nor Invite is among the dot's two keys, so switching them on must leave it
    // dark. Invite stays on for the key change further down.
    dots.SetActive(RedKey::None, true);
    dots.SetActive(RedKey::Invite, true);
    EXPECT_FALSE(dot.target->Active());
    NetProtocol reply;
    reply.data = core::Json::Parse(R"({"userActivityLoginRedPoint": true})");
    dots.OnReceive_Reddot(reply);
    EXPECT_TRUE(dot.target->Active());

    // A reply with a non-zero code changes nothing, although its data is empty. The same empty
    // data with code 0 counts as "nothing new" and puts the dot out.
    reply.data = core::Json::Object();
    reply.code = 5;
    dots.OnReceive_Reddot(reply);
    EXPECT_TRUE(dot.target->Active());
    reply.code = 0;
    dots.OnReceive_Reddot(reply);
    EXPECT_FALSE(dot.target->Active());

    // New keys are judged at once, without waiting for the next change: Invite is still on from
    // the start, as the replies did not clear it. An empty set of keys means no dot.
    dot.UpdeteRedDotKey({RedKey::Invite});
    EXPECT_TRUE(dot.target->Active());
    dot.UpdeteRedDotKey({});
    EXPECT_FALSE(dot.target->Active());
}

TEST_F(BadgeTest, ADailyDotComesOnceADay) {
    dots.Today(RedKey::Mail);
    EXPECT_TRUE(dots.Get({RedKey::Mail}));
    dots.SetActive(RedKey::Mail, false);
    dots.Today(RedKey::Mail);
    EXPECT_FALSE(dots.Get({RedKey::Mail}));
    // The setting holds a day as a whole number, so one less makes the last showing yesterday's.
    // Until then a second Today on the same day must not relight a dot that was put out.
    engine.settings.SetInt("red_Mail", engine.settings.GetInt("red_Mail") - 1);
    dots.Today(RedKey::Mail);
    EXPECT_TRUE(dots.Get({RedKey::Mail}));
}

TEST_F(BadgeTest, TheDiamondRocksFirstAndThenTheTicket) {
    UITitle& bar = Block<UITitle>(R"(<Use template="money"/>)");
    // The first rocking has to start between 5.9 and 6.2 seconds, and three seconds later the
    // ticket has taken over from the diamond.
    Pass(5.9);
    EXPECT_FALSE(bar.animator->Playing());
    EXPECT_FALSE(bar.txt_countdown->Owner().Active());
    Pass(0.3);
    EXPECT_EQ(bar.animator->Current(), "Diamond");
    Pass(3);
    EXPECT_EQ(bar.animator->Current(), "Bookcoupons");
}

TEST_F(BadgeTest, ThePillsGrowWithWhatTheyShow) {
    const UITitle& bar = Block<UITitle>(R"(<Use template="money"/>)");
    for (const auto& number : {bar.txt_diamond, bar.txt_coupons}) {
        // Six wide digits need more room than the pill starts with; the short pass lets the layout
        // follow before the widths are compared.
        number->SetNumber(888'888);
        Pass(0.1);
        EXPECT_GE(number->Transform().Width(), number->m_text->PreferredWidth()) << number->m_text->Text();
    }
}

TEST_F(BadgeTest, ATileShowsItsBookAndOpensWhatItsStatusAllows) {
    ItemBook& tile = Block<ItemBook>(R"(<Use template="book-row"/>)");
    const auto book = std::make_shared<BookInformation>(core::Json::Parse(
        R"({"bookId": "a", "bookName": "<b>Bells", "score": 7, "categorys": "Sea", "updateStatus": 2})"));
    book->icon.clear();
    BookLogic::Instance->bookCategory->Insert(core::Json::Parse(R"({"catName": "Sea"})"));
    tile.Refresh(book, "my_");
    // A second Refresh without a trigger keeps the earlier "my_", and it must not add a second
    // label for the single category.
    tile.Refresh(book);
    EXPECT_EQ(tile.trigger, "my_");
    EXPECT_EQ(tile.txt_title->PlainText(), "<b>Bells");
    EXPECT_EQ(tile.star->txt_score->Text(), "3.5");
    const auto labels = tile.Owner().GetAll<ItemLabel>();
    ASSERT_EQ(labels.size(), 1u);
    // Shortening counts characters and not bytes: of the ten in this word eight stay, followed by
    // two dots.
    EXPECT_EQ(labels[0]->Label("Abenteuerü"), "Abenteue..");

    // With updateStatus 2 a tap leads to the coming-soon panel, which gets the very same book
    // object, and no book detail may come into being.
    tile.button->Click();
    EXPECT_EQ(ui.GetController<CtrlBookCommingSoon>(UI::EUIPanel::UIBookCommingSoon)->book, book);
    EXPECT_FALSE(BookLogic::Instance->bookDetail);
    tile.Refresh(nullptr);
    EXPECT_FALSE(tile.Owner().Active());
}
