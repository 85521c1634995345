// The comment screens beside the local server, and the legal texts.

#include <algorithm>

#include "net/NetManager.h"
#include "screens/user/comments/UIComment.h"
#include "screens/user/comments/UICommentAdditional.h"
#include "screens/user/comments/UICommentInteraction.h"
#include "screens/user/comments/UICommentSubmit.h"
#include "screens/user/comments/UIUserComment.h"
#include "screens/user/legal/UIUserAgreementAndPrivacyPolicy.h"
#include "screens/user/legal/UIUserServerAgreePanel.h"
#include "services/comments/CommentFixture.h"
#include "ui/popups/UINotice.h"

using UI::EUIPanel;

// Drives the comment screens by clicks and typing while a local server answers, and reads back
// labels, panels, the store and the requests that went out. Orders to the server are given with
// Tell ahead of the request they concern: refuse it, swallow it, lose or delay its answer, or drop
// the connection. Answers fill the store and the screens draw from it, so a test acts at one end
// and checks the other. Answers take time, which is why Wait and Settle stand in between.
class CommentScreensTest : public CommentTest {
protected:
    // Does not open the panel itself: a request or a click before it must have set that going.
    // Failure is thrown because ASSERT_TRUE returns without a value and cannot be used in a
    // function that returns a reference.
    template <class View>
    View& Shown(EUIPanel panel) {
        if (!Wait([&] { return IsOpen(panel); })) throw std::runtime_error("the panel does not open");
        Settle();
        return *ui.GetPanel<View>(panel);
    }
    // The request is what brings up the screen, so orders about the first pages (1044) must reach
    // the server before this call.
    UIComment& Comments(CommentType type = CommentType::Normal) {
        library.RequestComment(type);
        return Shown<UIComment>(EUIPanel::UIComment);
    }
    // Expects an editor that is open or about to open. The text goes in at the caret, as typing
    // does, so what the field holds already stays unless it is emptied first. With an empty text
    // this merely fetches the editor.
    UICommentSubmit& EditorWith(const std::string& text) {
        auto& editor = Shown<UICommentSubmit>(EUIPanel::UICommentSubmit);
        editor.input_comment->Focus();
        editor.input_comment->Typed(text);
        return editor;
    }
    // The list has row objects just for entries in view, so a far index needs ScrollToEnd first.
    // The throw turns a missing row into a failed test instead of a null dereference.
    template <class Item>
    static Item& RowAt(const VirtualRows& list, int index) {
        if (!list.RowOf(index)) throw std::runtime_error("the row is not in view");
        return *list.RowOf(index)->Get<Item>();
    }
    // After the move the new position is emitted by hand, because code that asks for the next page
    // listens to onChange. Two calls in a row stand for a reader who pulls at the end again.
    void ScrollToEnd(VirtualRows& list) {
        list.ShowEnd();
        list.onChange.Emit(list.Normalized());
    }
};

// Six taps on one row, each starting from the state the last one left, so the order of the table
// matters. The row begins at 318 likes and 3 dislikes without a vote. A second tap on the same
// button takes the vote back, and a tap on the other moves both counts: from 318 and 4, a like
// gives 319 and 3.
TEST_F(CommentScreensTest, VotesFollowTheirTable) {
    ItemComment& row = RowAt<ItemComment>(*Comments().contents[0]->scroll, 1);
    const struct {
        bool like;
        const char *likes, *dislikes;
        int attitude;
    } taps[] = {{true, "319", "3", 1}, {true, "318", "3", 0},  {false, "318", "4", 2},
                {true, "319", "3", 1}, {false, "318", "4", 2}, {false, "318", "3", 0}};
    for (const auto& tap : taps) {
        (tap.like ? row.btn_laud : row.btn_trample)->Click();
        EXPECT_EQ(row.txt_laudNumber->Text(), tap.likes) << "before the server has answered";
        EXPECT_EQ(row.txt_trampleNumber->Text(), tap.dislikes);
        EXPECT_EQ(Sent(1045).back().GetInt("attitude"), tap.attitude);
        EXPECT_EQ(row.obj_laud->Active(), tap.attitude == 1);
        EXPECT_EQ(row.obj_trample->Active(), tap.attitude == 2);
        // A dislike adds nothing here: the player's count and the list of likes hold one entry
        // while the attitude is 1 and none at 0 or 2.
        EXPECT_EQ(player.giveLikeCount(), tap.attitude == 1);
        EXPECT_EQ(likes.List().size(), tap.attitude == 1);
    }
}

// The two scrolls come without a pause and may cost one request between them. The list grows from
// a first page of 10 to 12 while the first row shown stays the same. With its last page loaded, a
// further scroll leaves the number of requests at 3.
TEST_F(CommentScreensTest, TheEndOfAListAsksOnceForEachPageAndKeepsItsPlace) {
    UIComment& screen = Comments();
    VirtualRows& list = *screen.contents[0]->scroll;
    ScrollToEnd(list);
    ScrollToEnd(list);
    const int first = list.FirstShown();
    EXPECT_EQ(Sent(1044).size(), 3u);
    EXPECT_EQ(list.Count(), 12);
    EXPECT_EQ(list.FirstShown(), first);
    ScrollToEnd(list);
    EXPECT_EQ(Sent(1044).size(), 3u);

    screen.btn_submit->Click();
    EditorWith("Mine").btn_submit->Click();
    Settle();
    EXPECT_EQ(RowAt<ItemComment>(list, 0).txt_comment->Text(), "Mine");

    // Closing must empty the rows, and the next book has no comments, so a row left over from the
    // first book would show up here.
    screen.btn_close->Click();
    EXPECT_TRUE(screen.contents[0]->items.empty());
    OpenCover("nine-minutes-of-rain");
    EXPECT_TRUE(Comments().contents[0]->empty->Active());
}

TEST_F(CommentScreensTest, ARowFromWhichAHotFixTookItsComponentIsAnErrorAndNoCrash) {
    UICommentContent& list = *Comments().contents[0];
    // The entry stays in items while its object is gone, which is the state Refresh has to meet
    // with an exception that a caller can catch.
    list.items[0]->Destroy();
    EXPECT_ANY_THROW(list.Refresh());
}

TEST_F(CommentScreensTest, ATextStaysInTheEditorUntilTheServerHasIt) {
    Comments().btn_submit->Click();
    UICommentSubmit& editor = EditorWith("Caf\u00e9");
    editor.btn_submit->Click();
    EXPECT_TRUE(Wait([] { return IsOpen(EUIPanel::UIMessageBox); })) << "other letters are asked for";
    ui.ClosePanel(EUIPanel::UIMessageBox);
    // Emptied first, because the next text would otherwise be typed behind the old one.
    editor.input_comment->SetValue("");
    // Nine characters go in and eight remain: the ellipsis is dropped and the line end becomes a
    // blank, which gives "Caf ok" with two blanks behind it.
    EditorWith("Caf… ok \n");  // as phones end a text
    EXPECT_EQ(editor.txt_count->Text(), "8");
    // The swallowed request gets no answer at all, so the editor is freed when patience ends; 300
    // ms keeps that wait short.
    Questions::patience = std::chrono::milliseconds(300);
    for (const char* trouble : {"refuse 1042 500", "swallow 1042"}) {
        server->Tell(trouble);
        editor.btn_submit->Click();
        // Called directly, since a disabled button would not let a second click through. The count
        // of 1042 after the loop shows that this second call sent nothing, neither in the refused
        // round nor in the swallowed one.
        editor.OnClickSubmit();
        EXPECT_FALSE(editor.btn_submit->Interactable());
        ASSERT_TRUE(Wait([&] { return editor.btn_submit->Interactable(); })) << trouble;
        EXPECT_TRUE(IsOpen(EUIPanel::UICommentSubmit));
        EXPECT_EQ(editor.input_comment->Value(), "Caf ok  ");
    }
    EXPECT_EQ(Received(1042), 1) << "but for the one that was swallowed";

    editor.input_comment->Focus();
    editor.input_comment->SetValue("Otherwords");
    // Puts the caret between "Other" and "words" with nothing selected. The line end typed there
    // becomes one blank, so the caret goes from 5 to 6 and the stored text is "Other words".
    editor.input_comment->SelectRange(5, 5);
    editor.input_comment->Typed("\n");
    EXPECT_EQ(editor.input_comment->Caret(), 6) << "behind the blank that it has become";
    editor.btn_submit->Click();
    EXPECT_TRUE(Wait([&] { return !IsOpen(EUIPanel::UICommentSubmit); }));
    EXPECT_EQ(store.Comments(CommentColumn::New)[0]->content, "Other words");
}

TEST_F(CommentScreensTest, WithoutAConnectionTheTextWaitsToo) {
    Comments().btn_submit->Click();
    UICommentSubmit& editor = EditorWith("Kept");
    server->Tell("drop");
    // The drop takes a while to be noticed. A click before that would test a lost request instead
    // of a missing connection.
    ASSERT_TRUE(Wait([] { return !NetManager::NetIsOpen(); }));
    editor.btn_submit->Click();
    Tick();
    // Without a connection the button must be free again after one tick, as there is no answer to
    // wait for.
    EXPECT_TRUE(editor.btn_submit->Interactable());
    ASSERT_TRUE(Wait([&] { return Count(EEvent::Net_ReConnect_Success) > 0; }));
    Settle();
    EXPECT_TRUE(IsOpen(EUIPanel::UICommentSubmit));
    editor.btn_submit->Click();
    EXPECT_EQ(Sent(1042).at(0).GetText("commentText"), "Kept");
}

// The server has the comment but the editor does not hear of it, so it looks for the text with
// 1106 instead of sending it again. In each round 1042 may arrive once and the player's count may
// rise by one, whether the answer is lost, late, or lost along with a held-up search.
TEST_F(CommentScreensTest, ATextWhoseAnswerWasLostIsFoundAndCountsOnce) {
    UIComment& screen = Comments();
    Questions::patience = std::chrono::milliseconds(300);
    for (const char* trouble : {"lose 1042", "delay 1042 1", "lose 1042\ndelay 1106 60"}) {
        // The count makes each round's text different, so that the search cannot take an earlier
        // round's comment for this one. The blank typed behind it must not keep the text from
        // being found.
        const std::string text = "Words " + std::to_string(player.commentCount());
        SCOPED_TRACE(trouble);
        const int before = Received(1042), own = player.commentCount();
        screen.btn_submit->Click();
        UICommentSubmit& editor = EditorWith(text + " ");
        server->Tell(trouble);
        editor.btn_submit->Click();
        ASSERT_TRUE(Wait([&] { return Received(1106) > 0; }));
        // Applies to the third round alone, where the answer to the search is held back as well.
        // The connection goes once the search has arrived, so the text has to be found over a new
        // one.
        if (std::string_view(trouble).ends_with("60")) server->Tell("drop");
        ASSERT_TRUE(Wait([&] { return !IsOpen(EUIPanel::UICommentSubmit); }));
        Settle();
        EXPECT_EQ(Received(1042) - before, 1);
        EXPECT_TRUE(Wait([&] { return player.commentCount() == own + 1; }));
        EXPECT_NE(store.Comments(CommentColumn::New)[0]->ID, 0);
        // Clears the requests received so far; otherwise the next round's wait for 1106 would end
        // at once on this round's search.
        server->Tell("forget");
    }
}

// A missing answer and a refusal must end differently. When the answer to a deletion is lost, the
// comment and the reply still go and the player's count returns to 0; when the server refuses, the
// comment stays and its words are shown in the notice.
TEST_F(CommentScreensTest, ADeletionWhoseAnswerWasLostIsSeenAllTheSame) {
    library.RequestComment(CommentType::Normal);
    Settle();
    library.RequestCommentSubmit("", "Mine");
    library.RequestCommentAdditionalSubmit(Submitter(kBook, 1), "Mine too");
    Settle();
    // The IDs are read after Settle, when the answers have brought them, and kept because the
    // entries will be gone later.
    const int comment = store.Comments(CommentColumn::New)[0]->ID, reply = store.Find(1)->additionals[0]->ID;
    server->Tell("lose 1043\nbreak 1103");
    library.RequestCommentDelete(comment);
    library.RequestCommentAdditionalDelete("", 1, reply);
    const auto isReplyThere = [&] {
        return std::ranges::any_of(store.Find(1)->additionals, [&](const auto& each) { return each->ID == reply; });
    };
    EXPECT_TRUE(Wait([&] { return !store.Find(comment) && !isReplyThere(); }));
    EXPECT_TRUE(Wait([&] { return player.commentCount() == 0; }));

    server->Tell("refuse 1043 403 1 Not yours.");
    library.RequestCommentDelete(1);
    Settle();
    EXPECT_TRUE(store.Find(1));
    EXPECT_EQ(ui.GetController<UI::CtrlNotice>(EUIPanel::UINotice)->content, "Not yours.");
}

TEST_F(CommentScreensTest, ARefusedFirstPageDoesNotSayThatThereAreNone) {
    // Given before the screen opens and for two requests, since opening it asks for more than one
    // list. Waiting, not empty, is the right state after a refusal, and OnClickRetry then brings
    // the first 10 rows.
    server->Tell("refuse 1044 500 2");
    UICommentContent& list = *Comments().contents[0];
    Settle();
    EXPECT_FALSE(list.empty->Active());
    EXPECT_TRUE(list.obj_waiting->Active());
    list.OnClickRetry();
    Settle();
    EXPECT_EQ(list.scroll->Count(), 10);
}

TEST_F(CommentScreensTest, AnAnswerWithoutAPageSaysThatThereAreNone) {
    // The doubled braces are how fmt writes single ones. Unlike a refusal, a null page is an
    // answer, so the list may say that it is empty and stop waiting.
    server->Tell(fmt::format(R"(answer 1044 {{"bookId":"{}","page":null}})", kBook));
    const UICommentContent& list = *Comments().contents[0];
    EXPECT_TRUE(list.empty->Active());
    EXPECT_FALSE(list.obj_waiting->Active());
}

TEST_F(CommentScreensTest, APageThatWentWithTheConnectionComesWithTheNext) {
    server->Tell("swallow 1044 2");
    UICommentContent& list = *Comments().contents[0];
    EXPECT_TRUE(list.obj_waiting->Active());
    EXPECT_FALSE(list.empty->Active());
    // Nobody presses retry here: the new connection alone has to bring the swallowed first page
    // with its 10 rows.
    server->Tell("drop");
    ASSERT_TRUE(Wait([&] { return list.scroll->Count() == 10; }));
    EXPECT_FALSE(list.obj_waiting->Active());

    server->Tell("refuse 1044 500");
    ScrollToEnd(*list.scroll);
    Settle();
    EXPECT_FALSE(list.request) << "the end of the list can ask again";
}

// The next page is lost with the connection, and the list is closed and asked for again before the
// connection is back. The old request must not put its later comments ahead of the first page, so
// the first ID is compared.
TEST_F(CommentScreensTest, AListThatIsOpenedAnewWhileAPageIsLostKeepsItsOrder) {
    UIComment& screen = Comments();
    const int first = store.Comments(CommentColumn::Hot).at(0)->ID;
    server->Tell("swallow 1044");
    ScrollToEnd(*screen.contents[0]->scroll);
    server->Tell("drop");
    ASSERT_TRUE(Wait([] { return !NetManager::NetIsOpen(); }));
    screen.btn_close->Click();
    library.RequestComment(CommentType::Normal);
    ASSERT_TRUE(Wait([&] { return Count(EEvent::Net_ReConnect_Success) > 0; }));
    Settle();
    EXPECT_EQ(store.Comments(CommentColumn::Hot).at(0)->ID, first);
}

TEST_F(CommentScreensTest, NothingIsWrittenBlankOrAgainstTheLevelOrToAnOutlinesComment) {
    UIComment& screen = Comments(CommentType::Preview);
    RowAt<ItemComment>(*screen.contents[0]->scroll, 0).btn_comment->Click();
    for (const CommentLevel level : {CommentLevel::Nobody, CommentLevel::OnlyLogin}) {
        store.level = level;
        screen.btn_submit->Click();
    }
    // One check covers three clicks: the one on the preview's row and the two on submit under
    // levels that forbid writing. Had one of them started a comment, a submitter would be set.
    EXPECT_FALSE(ui.GetController<CtrlCommentSubmit>(EUIPanel::UICommentSubmit)->submitter);

    store.level = CommentLevel::EveryOne;
    screen.btn_submit->Click();
    // Three blanks count as no text: the editor closes and no 1062 goes out.
    EditorWith("   ").btn_submit->Click();
    EXPECT_FALSE(IsOpen(EUIPanel::UICommentSubmit));
    EXPECT_TRUE(Sent(1062).empty());
}

// Texts "0" to "23" are listed newest first in pages of 10. Two pages reach down to "4". Once the
// 12 newest are deleted, what the server has left moves up to earlier pages, so "3" to "0" no
// longer lie on a third page and must still be found.
TEST_F(CommentScreensTest, WhatMovesUpWhenRowsGoIsSeenWithoutATouch) {
    OpenCover("nine-minutes-of-rain");
    for (int i = 0; i < 24; ++i) library.RequestCommentSubmit("", std::to_string(i));
    Settle();
    UIComment& screen = Comments();
    const UICommentContent& list = *screen.contents[1];
    const auto oldest = [&] {
        const auto rows = store.Comments(CommentColumn::New);
        return rows.empty() ? "" : rows.back()->content;
    };
    screen.toggle->DesignatedIndex(1);
    ScrollToEnd(*list.scroll);
    Settle();
    ASSERT_EQ(oldest(), "4");
    // Index i relies on the store keeping its rows until the answers come. If each row went at
    // once, i = 10 would lie beyond the 10 left of 20.
    for (int i = 0; i < 12; ++i) library.RequestCommentDelete(store.Comments(CommentColumn::New)[i]->ID);
    ASSERT_TRUE(Wait([&] {
        ScrollToEnd(*list.scroll);
        return oldest() == "0";
    }));
    EXPECT_EQ(list.scroll->Count(), 12);

    server->Tell("forget");
    // Deletes "11" to "1", which leaves "0". The other tab's list has to shrink to that one row by
    // itself, with no more than 3 requests for pages.
    for (int i = 0; i < 11; ++i) library.RequestCommentDelete(store.Comments(CommentColumn::New)[i]->ID);
    EXPECT_TRUE(Wait([&] { return screen.contents[0]->scroll->Count() == 1; }));
    EXPECT_LE(Sent(1044).size(), 3u);
}

TEST_F(CommentScreensTest, AShortListWaitsForTheReaderAfterARefusal) {
    // One row out of nine pages does not fill the view, so the end of the list is in sight from
    // the start. After a refusal the list may not ask again by itself at each refresh; the
    // reader's scroll then has to cause exactly one request.
    server->Tell(fmt::format(
        R"(answer 1044 {{"bookId":"{}","page":{{"currentPage":1,"totalPage":9,"rows":[{{"id":1}}]}}}})", kBook));
    UICommentContent& list = *Comments().contents[0];
    Settle();
    server->Tell("refuse 1044 500 0\nforget");
    EventManager::SendEvent(EEvent::Book_Refresh_Comment);
    for (int i = 0; i < 3; ++i) Settle();
    EXPECT_LE(Sent(1044).size(), 1u);
    server->Tell("forget");
    ScrollToEnd(*list.scroll);
    EXPECT_EQ(Sent(1044).size(), 1u);
}

// A refusal of the thread with 404 removes the comment from the store, closes the thread and
// passes the server's words to the notice. The next comment then takes the first place.
TEST_F(CommentScreensTest, AThreadWhoseCommentIsGoneClosesAndSaysSo) {
    UIComment& screen = Comments();
    const int comment = store.Comments(CommentColumn::Hot)[0]->ID;
    server->Tell("refuse 1100 404 1 This comment is gone.");
    RowAt<ItemComment>(*screen.contents[0]->scroll, 0).btn_additional->Click();
    ASSERT_TRUE(Wait([&] { return !store.Find(comment); }));
    EXPECT_TRUE(Wait([] { return !IsOpen(EUIPanel::UICommentAdditional); }));
    EXPECT_EQ(ui.GetController<UI::CtrlNotice>(EUIPanel::UINotice)->content, "This comment is gone.");
    EXPECT_NE(store.Comments(CommentColumn::Hot)[0]->ID, comment);
}

// Eight replies join the four already there. They begin at row 1, newest first, so row 1 is the
// player's own and row 12 belongs to someone else. The same menu button therefore deletes in one
// case and reports in the other.
TEST_F(CommentScreensTest, AThreadPagesAndItsMenuKnowsWhoseReplyItIs) {
    for (int i = 0; i < 8; ++i) library.RequestCommentAdditionalSubmit(Submitter(kBook, 1), "Again");
    RowAt<ItemComment>(*Comments().contents[0]->scroll, 0).btn_additional->Click();
    auto& thread = Shown<UICommentAdditional>(EUIPanel::UICommentAdditional);
    EXPECT_EQ(thread.txt_number->Text(), "12 Replies");
    RowAt<ItemCommentAdditional>(*thread.scroll, 1).btn_comment->Click();
    EXPECT_EQ(thread.widget->texts[1]->Text(), "Delete");
    thread.widget->cancel->Click();

    for (int i = 0; i < 2; ++i) {
        ScrollToEnd(*thread.scroll);
        // Holds in both rounds: the first scroll fetches the second page and the next one finds
        // nothing more to ask for.
        EXPECT_EQ(Sent(1100).size(), 2u);
    }
    auto& last = RowAt<ItemCommentAdditional>(*thread.scroll, 12);
    last.btn_comment->Click();
    EXPECT_EQ(thread.widget->texts[1]->Text(), "Report");
    thread.widget->buttons[1]->Click();
    EXPECT_EQ(Sent(1104).at(0).GetInt("secondCommentId"), last.current->ID);
    EXPECT_TRUE(Sent(1103).empty());

    last.btn_comment->Click();
    thread.widget->buttons[0]->Click();
    EXPECT_EQ(EditorWith("").input_comment->hint->PlainText(), "Reply@Anders:");

    thread.OnClickBack();
    EXPECT_THROW(thread.scroll->Append(2), std::out_of_range);  // as a script may, without a thread
}

TEST_F(CommentScreensTest, TheOwnListsLeadToThreadsAndLoseWhatIsNoLongerLiked) {
    library.RequestCommentAdditionalSubmit(Submitter(kBook, 1), "A reply of mine");
    // The reply liked here is the one entry of the second list. Taking the like back sends
    // attitude 0 and must leave that list empty at once.
    library.RequestCommentAdditionalAttitude(kBook, 1, 2, CommentAttitude::Laud);
    library.RequestCommentDynamic(1);
    auto& screen = Shown<UIUserComment>(EUIPanel::UIUserComment);
    EXPECT_FALSE(screen.contents[0]->Owner().Active());
    RowAt<ItemCommentLike>(*screen.contents[1]->scroll, 0).btn_laud->Click();
    EXPECT_EQ(Sent(1102).back().ToJson(),
              R"({"bookId":"lantern-quarter","cmntId":1,"secondCommentId":2,"attitude":0})");
    EXPECT_TRUE(screen.contents[1]->empty->Active());

    screen.toggle->DesignatedIndex(0);
    RowAt<ItemCommentBook>(*screen.contents[0]->scroll, 0).btn_more->Click();
    EXPECT_EQ(Shown<UICommentAdditional>(EUIPanel::UICommentAdditional).current->ID, 1);
}

TEST_F(CommentScreensTest, AThreadDoesNotOpenOnceItsListIsClosed) {
    library.RequestCommentAdditionalSubmit(Submitter(kBook, 1), "A reply of mine");
    library.RequestCommentDynamic(0);
    auto& screen = Shown<UIUserComment>(EUIPanel::UIUserComment);
    RowAt<ItemCommentBook>(*screen.contents[0]->scroll, 0).btn_more->Click();
    // The screen closes before the thread's answer is in. The request has gone out once, but its
    // answer may not open a panel over a list the reader has left.
    screen.btn_close->Click();
    EXPECT_EQ(Sent(1123).size(), 1u);
    EXPECT_FALSE(ui.IsOpen(EUIPanel::UICommentAdditional));
}

TEST_F(CommentScreensTest, NoTextBreaksARow) {
    std::string words;
    while (words.size() < 5000) words += "lantern ";
    // Each text strains something else: markup, right-to-left script, joined emoji, words that can
    // wrap, 5000 letters with no place to break, and nothing at all.
    const std::string texts[] = {"<size=900><color=red>big</b><br><link=1>",
                                 "مرحبا بالعالم، هذه قصة جميلة جدا",
                                 "👩‍👩‍👧🏮🎁",
                                 words,
                                 std::string(5000, 'W'),
                                 ""};
    // The text's height is measured down from the top of its label and must end above the strip of
    // the given height at the foot of the row. Width has one unit of tolerance, and the name stays
    // on one line.
    const auto expectWhole = [](const ItemCommentBase& row, const engine::Label& label, float below) {
        const engine::Vec2 text = label.Lines().Size();
        EXPECT_LE(text.x, label.Transform().Width() + 1);
        EXPECT_GE(label.Transform().WorldRect().Top() - text.y, row.Transform().WorldRect().y + below);
        EXPECT_LE(row.txt_name->Lines().LineCount(), 1);
        // Tags in a reader's words may not act as formatting: a label with more than one span must
        // show its text exactly as written.
        EXPECT_TRUE(engine::ParseTags(label.Text()).spans.size() <= 1 || label.PlainText() == label.Text());
    };
    UIComment& comments = Comments();
    library.RequestCommentInteraction();
    auto& news = Shown<UICommentInteraction>(EUIPanel::UICommentInteraction);
    for (const std::string& text : texts) {
        SCOPED_TRACE(text.substr(0, 40));
        // One record feeds both kinds of row. Its book is unknown here, so the news row has to
        // fall back on the ID "withdrawn".
        core::Json row = core::Json::Object({{"id", 1}, {"interactionType", 1}, {"bookId", "withdrawn"}});
        for (const char* key : {"nickName", "commentText", "beCmntdNickName", "parentCommentText"}) row.Set(key, text);
        store.Reset({CommentColumn::Hot, CommentColumn::Interaction});
        store.AddOrReplace(0, std::make_shared<CommentInformation>(row), -1);
        store.AddOrReplaceInteraction(std::make_shared<CommentInformationInteraction>(row));
        EventManager::SendEvent(EEvent::Book_Refresh_Comment);

        const auto& comment = RowAt<ItemComment>(*comments.contents[0]->scroll, 0);
        EXPECT_EQ(comment.txt_comment->PlainText(), text);
        expectWhole(comment, *comment.txt_comment, 130);
        const auto& answer = RowAt<ItemCommentInteraction>(*news.content->scroll, 0);
        expectWhole(answer, *answer.txt_reply, 48 + answer.bottom->Height());
        EXPECT_EQ(answer.txt_book->Text(), "withdrawn");
    }
}

TEST_F(CommentScreensTest, ALegalTextIsCutAtTheEndsOfLines) {
    ui.OpenPanel_UserAgreementAndPrivacyPolicy("User Agreement", "useragreement");
    auto& view = Shown<UIUserAgreementAndPrivacyPolicy>(EUIPanel::UIUserAgreementAndPrivacyPolicy);
    ASSERT_TRUE(Wait([&] { return !view.introduce.empty(); }));
    EXPECT_THAT(view.introduce[0]->PlainText(), testing::HasSubstr("is a sample"));

    view.MaxCount = 5;
    // The limit counts characters, not bytes: five é fit in one piece. A piece of five runs on to
    // the next line end, so "abcdefg" stays whole, unless it already ends with one, as "abcd\n"
    // does. With no line end ahead it is cut at five. Labels are kept between cases, so a shorter
    // text must blank those left over, hence the empty strings.
    const std::pair<const char*, Ids> cases[] = {{"ééééé", {"ééééé"}},
                                                 {"abcdef", {"abcde", "f"}},
                                                 {"abcdefg\nhijk\nl", {"abcdefg", "\nhijk", "\nl"}},
                                                 {"abcd\nef\ng", {"abcd\n", "ef\ng", ""}},
                                                 {"", {"", "", ""}}};
    for (const auto& [text, pieces] : cases) {
        view.Refresh(text);
        Ids shown;
        for (const auto& label : view.introduce) shown.push_back(label->Text());
        EXPECT_EQ(shown, pieces);
    }
    view.btn_close->Click();
    EXPECT_FALSE(ui.GetPanel<UIBase>(EUIPanel::UIUserAgreementAndPrivacyPolicy));

    for (const int agrees : {1, 0}) {
        ui.OpenPanel(EUIPanel::UIUserServerAgreePanel);
        auto& question = Shown<UIUserServerAgreePanel>(EUIPanel::UIUserServerAgreePanel);
        (agrees ? question.btn_agree : question.btn_disAgree)->Click();
        // The default of -1 tells a missing setting from a stored 0. As 1 comes first, the refusal
        // also has to overwrite it.
        EXPECT_EQ(engine.settings.GetInt("agreeServer", -1), agrees);
        EXPECT_FALSE(IsOpen(EUIPanel::UIUserServerAgreePanel));
    }
}
