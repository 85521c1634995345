/*
 * Takes a text from the keyboard to the server. Each edit passes through the blocked-text filter,
 * the end of editing stores the result in content, and a click checks it and sends it as a comment
 * or as an answer, depending on the submitter. From then on `sent` marks the text under way and
 * locks the controls, until bookComment's onSubmitted signal names the same text. Success empties
 * and closes the editor; failure only unlocks it, with the text still there.
 */
#include "screens/user/comments/UICommentSubmit.h"

#include <algorithm>

#include "app/helpers/Extensions.h"
#include "app/texts/BlockedTextLogic.h"
#include "core/Utf.h"
#include "net/account/UserLogic.h"
#include "services/books/BookLogic.h"
#include "services/comments/BookComment.h"
#include "ui/UIManager.h"
#include "ui/touch/ButtonAnim.h"

void UICommentSubmit::OnCreate() {
    UIBase::OnCreate();
    input_comment->onChange.Add(this, &UICommentSubmit::OnEdit);
    input_comment->onEndEdit.Add(this, &UICommentSubmit::OnSubmit);
    btn_submit->onClick.Add({this, &UICommentSubmit::OnClickSubmit});
    Extensions::AddButtonAnim(*btn_submit, ButtonAnimType::Scale);
    btn_close->onClick.Add({this, &UICommentSubmit::OnClickClose});
    BookLogic::Instance->bookComment->onSubmitted.Add(this, &UICommentSubmit::OnSubmitted);
}

// The controls are unlocked before the field takes the focus, as an earlier sending may have left
// it disabled.
void UICommentSubmit::Refresh() {
    const bool answers = submitter && !submitter->reply.empty();
    input_comment->hint->SetText(answers ? BookComment::FormatReply(engine::AsLiteral(submitter->reply), "")
                                         : "Enter your comment");
    SetSending(nullptr);
    Empty();
    input_comment->Focus();
}

namespace {
// The filter would join the words around a break. Letters that cannot stay are there until the reader is asked for
// others.
std::string Filtered(std::string text) {
    std::ranges::replace(text, '\n', ' ');
    return BlockedTextLogic::LosesLetters(text) ? text : BlockedTextLogic::Instance->DetectionOfInput(text);
}
}  // namespace

// The field is rewritten only if the filter changed something. The caret goes to where the
// filtered part before it ends: if 10 characters stood before it and the filter leaves 7 of them,
// it lands on 7. A text that loses letters only had its breaks replaced, one for one, so there the
// caret keeps its place.
void UICommentSubmit::OnEdit(const std::string& value) {
    const std::string filtered = Filtered(value);
    if (input_comment->Value() != filtered) {
        const std::size_t now = input_comment->Caret();
        const bool isWhole = BlockedTextLogic::LosesLetters(value);
        const std::size_t caret = isWhole ? now : Filtered(input_comment->Value().substr(0, now)).size();
        input_comment->SetValue(filtered);
        input_comment->SelectRange(caret, caret);
    }
    txt_count->SetText(std::to_string(filtered.size()));
}

void UICommentSubmit::OnClickSubmit() {
    if (sent || !submitter) return;
    // Editing has to end before content is read below, since OnSubmit fills it from onEndEdit.
    input_comment->StopEditing();
    if (BlockedTextLogic::LosesLetters(content))
        return UI::UIManager::instance->MessageBox("Message_ReInput", {}, {}, 0);
    const bool blank = core::Trim(content).empty();
    if (blank || BlockedTextLogic::Instance->DetectionOfKeyWords(content)) {
        UI::UIManager::instance->OpenPanel_Notice("Notice_SendFail", UI::NoticeType::Stay, 1.2f);
        // A blank text is nothing to lose, so the editor closes; one with blocked words stays open
        // to be changed.
        if (blank) Finish();
        return;
    }
    BookLogic& library = *BookLogic::Instance;
    if (submitter->commentID == Submitter::kNone) {
        library.RequestCommentSubmit(submitter->bookID, content);
        // Read after the request, so that `sent` is the very object that OnSubmitted will compare
        // with.
        SetSending(library.bookComment->current);
    } else {
        library.RequestCommentAdditionalSubmit(*submitter, content);
        SetSending(library.bookComment->additional);
    }
}

void UICommentSubmit::SetSending(const CommentRef& text) {
    sent = text;
    btn_submit->SetInteractable(!sent);
    input_comment->SetInteractable(!sent);
}

void UICommentSubmit::OnSubmitted(const CommentRef& text, bool online) {
    // The signal belongs to the shared bookComment and may speak of another text, or of one given
    // up by closing.
    if (!sent || text != sent) return;
    SetSending(nullptr);
    if (online) Finish();
}

void UICommentSubmit::Empty() {
    input_comment->SetValue("");
    content.clear();
}

void UICommentSubmit::Finish() {
    Empty();
    OnClickClose();
}

void UICommentSubmit::OnClickClose() {
    // Forgets the text under way, so that a late answer cannot empty or close an editor that was
    // opened again.
    SetSending(nullptr);
    UI::UIManager::instance->ClosePanel(UI::EUIPanel::UICommentSubmit);
}

void CtrlCommentSubmit::OpenWith(const SubmitterRef& submitter) {
    UI::UIManager::instance->Open<CtrlCommentSubmit>([&](CtrlCommentSubmit& editor) { editor.submitter = submitter; });
}

bool CtrlCommentSubmit::CheckLevel() {
    const CommentLevel level = BookLogic::Instance->bookComment->level;
    // EveryOne passes at once, OnlyLogin needs a third-party login, and any other level ends in
    // the notice.
    if (level == CommentLevel::EveryOne) return true;
    if (level == CommentLevel::OnlyLogin && UserLogic::instance->isLoginByThird()) return true;
    BookLogic::DisplayNotice("Notice_ProhibitionOfComments");
    return false;
}

void CtrlCommentSubmit::ShowAfterUpdate() {
    if (!view) return;
    // Set before Refresh, which picks the hint by whom the text answers.
    view->submitter = submitter;
    view->Refresh();
}

CLASS_MEMBERS(UICommentSubmit, UIBase, content, submitter, Refresh, OnEdit, OnSubmit, OnClickSubmit)
CLASS_MEMBERS(CtrlCommentSubmit, UI::UICtrlBase, view, submitter)
