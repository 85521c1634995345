/*
 * Fills the rows of the comment screens from shared records and passes taps on to the store, the
 * server or another screen. A typed Refresh sets its own record first and then calls
 * ItemCommentBase::Refresh, which calls back into the virtual RefreshComment, RefreshAttitude and
 * Adapt, in that order. A vote changes the shared record first, then the row is redrawn, and then
 * TriggerAttribute lets the derived row pass the new state on. Refresh itself is not virtual, so a
 * list must call it through the row's real type.
 */
#include "screens/user/comments/CommentRows.h"

#include "app/helpers/Extensions.h"
#include "app/time/TimeUtils.h"
#include "net/account/PlayerLogic.h"
#include "screens/user/comments/UICommentAdditional.h"
#include "screens/user/comments/UICommentSubmit.h"
#include "services/books/BookLogic.h"
#include "services/comments/BookComment.h"
#include "services/comments/BookCommentCache.h"

namespace {

// What a row is higher than its text.
constexpr float kAroundComment = 280, kRepliesPlate = 85, kAroundReply = 210, kAroundOwn = 220, kAroundLiked = 260;
// Caps the text height in ItemCommentBook::Adapt, so that a long text does not stretch its row.
constexpr float kHighestOwnText = 150;
constexpr double kLikeEffectSeconds = 0.5;

// The joined answer goes through SetText, so both parts are made literal before they are
// formatted; the plain branch gets the same result with SetLiteral.
void ShowAnswer(engine::Label& label, const std::string& answered, const std::string& content) {
    if (answered.empty()) return label.SetLiteral(content);
    label.SetText(BookComment::FormatReply(engine::AsLiteral(answered), engine::AsLiteral(content)));
}

}  // namespace

// --- All rows

void ItemCommentBase::Refresh(const CommentRef& shown) {
    // Stored even when null, because the tap handlers look at it to see whether the row shows
    // anything.
    comment = shown;
    if (!comment) return SetActive(false);
    RefreshHead();
    // A reader without a name is shown by ID: userID 42 gives "UID42".
    txt_name->SetLiteral(comment->name.empty() ? "UID" + comment->userID : comment->name);
    txt_time->SetText(Utils::TimeUtils::ToString(comment->time));
    RefreshComment(comment->content);
    RefreshAttitude();
    // Has to follow RefreshComment, since the height is measured on the text that was just set.
    Adapt(txt_comment->PreferredHeight());
    SetActive(true);
}

// The face of the reader before neither stays while a picture is fetched, nor comes late.
void ItemCommentBase::RefreshHead() {
    // exchange stores the new head and returns the old one, so a row refreshed with the same head
    // stops here. On the first call shownHead holds no value and differs even from an empty head.
    if (std::exchange(shownHead, comment->head) == comment->head) return;
    PlayerLogic& player = *PlayerLogic::instance;
    Extensions::LoadSpriteByUrl(*img_head, "");
    img_head->SetSprite(player.defaultSprite);
    player.GetHeadIcon(img_head.Get(), comment->head);
    // If the image is left without a sprite after the request, the default one is put back.
    if (!img_head->GetSprite()) img_head->SetSprite(player.defaultSprite);
}

// 999 is still shown as "999", 1000 becomes "999+".
std::string ItemCommentBase::Number(int number) { return number > 999 ? "999+" : std::to_string(number); }

void ItemCommentBase::RefreshComment(const std::string& content) { txt_comment->SetLiteral(content); }

// Sets exactly the height it is given; overrides add their own margins and then call this one.
void ItemCommentBase::Adapt(float height) { Transform().SetSize(engine::Axis::Vertical, height); }

void ItemCommentBase::OnClickLaud() { Vote(CommentAttitude::Laud); }
void ItemCommentBase::OnClickTrample() { Vote(CommentAttitude::Trample); }

// The same vote again takes it back.
void ItemCommentBase::Vote(CommentAttitude pressed) {
    if (!comment) return;
    // Taken before the vote, because Vote changes the count in this same record.
    const int before = comment->laud;
    comment->Vote(comment->attitude == pressed ? CommentAttitude::None : pressed);
    // Only the difference is booked: laud going from 10 to 11 adds 1 to the reader's given likes,
    // going back to 10 takes 1 off, and a vote that leaves laud alone changes nothing.
    if (const int likes = comment->laud - before)
        PlayerLogic::playerData->SetGiveLikeCount(PlayerLogic::playerData->giveLikeCount() + likes);
    RefreshAttitude();
    // Comes last, as the overrides read the new attitude and counts from the record.
    TriggerAttribute();
}

// --- Votes

void ItemCommentVoted::OnCreate() {
    btn_laud->onClick.Add({this, &ItemCommentVoted::OnClickLaud});
    // OnClickTrample is inherited, so a pointer to it would belong to ItemCommentBase; the lambda
    // calls it through this row instead.
    btn_trample->onClick.Add(this, [this] { OnClickTrample(); });
}

void ItemCommentVoted::RefreshAttitude() {
    if (!comment) return;
    // Serves both sides. The attitude has one value at a time, so at most one mark is on, and with
    // None both are off.
    const auto show = [this](engine::Label& count, engine::SceneObject& mark, int votes, CommentAttitude kind) {
        // Votes is virtual: replies show the full count, other rows stop at "999+".
        count.SetText(Votes(votes));
        count.SetColor(comment->attitude == kind ? ownColor : restColor);
        mark.SetActive(comment->attitude == kind);
    };
    show(*txt_laudNumber, *obj_laud, comment->laud, CommentAttitude::Laud);
    show(*txt_trampleNumber, *obj_trample, comment->trample, CommentAttitude::Trample);
}

void ItemCommentVoted::OnClickLaud() {
    ItemCommentBase::OnClickLaud();
    // The base call may have taken the like back, and then no effect is played.
    if (!comment || comment->attitude != CommentAttitude::Laud) return;
    // The lambda holds the effect and not the row, and checks it first, since it may be gone
    // before the half second is over.
    After(kLikeEffectSeconds, [effect = engine::Ref<engine::SceneObject>(pap_laud.Create())] {
        if (effect) effect->Destroy();
    });
}

// Expects a record in `comment`, which the TriggerAttribute overrides check, and expects the vote
// to be in it already. A `thread` of 0 means a comment of the book itself; any other value is the
// ID of the comment that the reply stands under.
void ItemCommentVoted::TellAttitude(const std::string& bookID, int thread) const {
    BookLogic& library = *BookLogic::Instance;
    const Comment& voted = *comment;
    if (thread != 0) {
        library.bookComment->AttitudeChangeAdditional(thread, voted.ID, voted.attitude, voted.laud, voted.trample);
        library.RequestCommentAdditionalAttitude(bookID, thread, voted.ID, voted.attitude);
    } else {
        library.bookComment->AttitudeChange(voted.ID, voted.attitude, voted.laud, voted.trample);
        library.RequestCommentAttitude(bookID, voted.ID, voted.attitude);
    }
    // The cache holds what the reader likes, so a dislike removes the record just as a withdrawn
    // vote does.
    if (voted.attitude == CommentAttitude::Laud)
        library.bookCommentCache->AddOrReplace(comment);
    else
        library.bookCommentCache->Remove(comment);
}

// --- A book's comment

void ItemComment::OnCreate() {
    // Binds the vote buttons, which would stay dead without this call.
    ItemCommentVoted::OnCreate();
    // The record is read at the time of the tap, so a row that was given another one passes on
    // what it shows now.
    btn_widget->onClick.Add(this, [this] { callback(current); });
    btn_additional->onClick.Add(this, [this] { callbackAdditional(comment); });
    btn_comment->onClick.Add({this, &ItemComment::OnClickComment});
}

void ItemComment::Refresh(const ThreadRef& shown) {
    current = shown;
    // current is set before the base Refresh, because Adapt reads the number of replies from it.
    if (current) RefreshAdditional(current->number);
    ItemCommentBase::Refresh(current);
}

void ItemComment::RefreshAdditional(int number) {
    txt_replyNumber->SetText(Number(number));
    txt_number->SetText(Number(number) + " Replies");
    obj_additional->SetActive(number > 0);
    // Makes room for the replies plate. Adapt adds the same 85 on the same condition, so the two
    // must change together.
    foot->Transform().SetAnchoredPosition({0, number > 0 ? kRepliesPlate : 0});
}

// A text of 100 gives 100 + 280 = 380 without replies, and 465 with at least one.
void ItemComment::Adapt(float height) {
    ItemCommentBase::Adapt(height + kAroundComment + (current && current->number > 0 ? kRepliesPlate : 0));
}

void ItemComment::OnClickComment() {
    const BookLogic& library = *BookLogic::Instance;
    // A preview takes no answers.
    if (!current || library.bookComment->type == CommentType::Preview) return;
    CtrlCommentSubmit::OpenWith(std::make_shared<Submitter>(library.OrCurrentBook(), current->ID));
}

// --- A thread

void ItemCommentSelf::Adapt(float height) { ItemCommentBase::Adapt(height + kAroundReply); }

void ItemCommentAdditional::OnCreate() {
    ItemCommentVoted::OnCreate();
    btn_comment->onClick.Add(this, [this] { callback(current); });
}

void ItemCommentAdditional::Refresh(const ThreadRef& thread, const ReplyRef& reply) {
    main = thread;
    // Without a thread the reply is dropped too, and the base Refresh then hides the row.
    current = main ? reply : nullptr;
    // The line is off on the reply that Begin gives for the thread. This is decided here only, so
    // a row needs another Refresh when the replies before it change.
    obj_line->SetActive(main && Extensions::Begin(main->additionals) != reply);
    ItemCommentBase::Refresh(current);
}

// Reads the answered name from current, which Refresh must therefore set before it calls the base.
void ItemCommentAdditional::RefreshComment(const std::string& content) {
    ShowAnswer(*txt_comment, current ? current->reply : "", content);
}

void ItemCommentAdditional::Adapt(float height) { ItemCommentBase::Adapt(height + kAroundReply); }

// --- The reader's lists

void ItemCommentBook::OnCreate() {
    for (const auto& button : {btn_additional, btn_more})
        button->onClick.Add({this, &ItemCommentBook::OnClickAdditional});
}

void ItemCommentBook::Refresh(const ThreadRef& shown) {
    current = shown;
    if (current) item_book->Refresh(BookLogic::Instance->Get(current->bookID));
    ItemCommentBase::Refresh(current);
}

// A text of 400 counts as 150, so the row is 150 + 220 = 370 high.
void ItemCommentBook::Adapt(float height) { ItemCommentBase::Adapt(std::min(height, kHighestOwnText) + kAroundOwn); }

// The reader's replies are in this list too, and lead to the thread that they stand in.
void ItemCommentBook::OnClickAdditional() {
    if (!current) return;
    // A deputyID of 0 marks a comment of the book, which opens by its own ID; otherwise deputyID
    // is the thread, and its information is requested.
    if (current->deputyID == 0) return CtrlCommentAdditional::OpenWith(current->bookID, current->ID);
    BookLogic::Instance->RequestCommentInformation(current->bookID, current->deputyID);
}

void ItemCommentLike::Adapt(float height) { ItemCommentBase::Adapt(height + kAroundLiked); }

// --- Interactions

void ItemCommentInteraction::OnCreate() {
    btn_reply->onClick.Add({this, &ItemCommentInteraction::OnClickReply});
    btn_editor->onClick.Add(this, [this] { onEditor(current); });
    btn_additional->onClick.Add(this, [this] { onAdditional(current); });
}

void ItemCommentInteraction::Refresh(const InteractionRef& record) {
    current = record;
    if (current) {
        // Has to run before the base Refresh, since it sets the height that Adapt then adds to.
        RefreshReply(current->kind, current->reply2, current->content2);
        RefreshBook(current->bookID);
    }
    ItemCommentBase::Refresh(current);
}

void ItemCommentInteraction::RefreshReply(CommentKind kind, const std::string& reply, const std::string& content) {
    // Kind None stands for a like. It has no text, so the label is emptied of what the row showed
    // before, and HEIGHT_LIKE takes the place of a measured height.
    const bool liked = kind == CommentKind::None;
    go_laud->SetActive(liked);
    btn_reply->Owner().SetActive(!liked);
    ShowAnswer(*txt_reply, liked ? "" : reply, liked ? "" : content);
    height = liked ? HEIGHT_LIKE : txt_reply->PreferredHeight();
}

void ItemCommentInteraction::RefreshBook(const std::string& bookID) {
    const BookRef book = BookLogic::Instance->Get(bookID);
    // A book that the library does not return is shown by its ID.
    txt_book->SetLiteral(book ? book->name : bookID);
}

void ItemCommentInteraction::RefreshComment(const std::string& content) {
    ShowAnswer(*txt_comment, current ? current->reply : "", content);
    // A text of 100 gives 60 + 100 = 160; one of 300 is cut to 145 and gives 205.
    const float grown = HEIGHT_BOOK + std::min(txt_comment->PreferredHeight(), HEIGHT_COMMENT);
    bottom->SetOffsetMax({bottom->OffsetMax().x, bottom->OffsetMin().y + grown});
}

// Adds to the height that RefreshReply left, so each call needs a RefreshReply before it, or the
// margins count twice. A like above a text of 100 gives 90 + 100 + 180 + 60 = 430.
void ItemCommentInteraction::Adapt(float text) {
    height += std::min(text, HEIGHT_COMMENT) + HEIGHT_BASE + HEIGHT_BOOK;
    ItemCommentBase::Adapt(height);
}

void ItemCommentInteraction::OnClickReply() {
    if (!current || current->kind == CommentKind::None) return;
    const auto submitter = std::make_shared<Submitter>(current->bookID, BookComment::FormatCommentID(*current));
    // An answer to a reply also names that reply; for other kinds the ID alone is enough.
    if (current->kind == CommentKind::Additional) submitter->Answer(*current);
    CtrlCommentSubmit::OpenWith(submitter);
}

// These lists name members literally, so renaming one means changing it here as well.
CLASS_MEMBERS(ItemCommentBase, ItemBase, PROPERTY(rect), comment, Refresh, Number, RefreshComment, RefreshAdditional,
              RefreshAttitude, Adapt, TriggerAttribute, OnClickLaud, OnClickTrample)
CLASS_MEMBERS(ItemCommentVoted, ItemCommentBase, ownColor, restColor)
CLASS_MEMBERS(ItemComment, ItemCommentVoted, callback, callbackAdditional, current, Refresh, OnClickComment)
CLASS_MEMBERS(ItemCommentSelf, ItemCommentBase, current, Refresh)
CLASS_MEMBERS(ItemCommentAdditional, ItemCommentVoted, callback, main, current, Refresh)
CLASS_MEMBERS(ItemCommentBook, ItemCommentBase, current, Refresh, OnClickAdditional)
CLASS_MEMBERS(ItemCommentLike, ItemCommentVoted)
CLASS_MEMBERS(ItemCommentInteraction, ItemCommentBase, HEIGHT_BASE, HEIGHT_COMMENT, HEIGHT_LIKE, HEIGHT_BOOK,
              onAdditional, onEditor, current, height, Refresh, RefreshReply, RefreshBook, OnClickReply)
