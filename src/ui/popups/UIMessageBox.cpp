/*
 * Asks the reader a question and passes the answer on. The controller keeps the question, its two
 * callbacks and its flags, filled by Register or RegisterByKey; ShowAfterUpdate hands them to the
 * view, which sets the labels, fits the box and runs a callback as it closes. SetPriced belongs
 * after registering, which clears that flag. While a vital box is up, Defers queues others, and
 * HideAfter releases them one at a time.
 */
#include "ui/popups/UIMessageBox.h"

#include <algorithm>
#include <utility>

#include "app/texts/LanguageLogic.h"
#include "app/time/CoroutineManager.h"
#include "core/Log.h"
#include "story/player/GameLogic.h"

namespace UI {

// A text that says that the reader's place is saved has a second one, for when it is not.
static std::string TrueKey(const std::string& key) {
    // A key without such a second text comes back unchanged, whatever the state of the reader's
    // place.
    const std::string other = key + "NotKept";
    return LanguageLogic::GetText(other) && !GameLogic::IsPlaceKept() ? other : key;
}

void MessageInfomation::Parse(const std::string& key, const std::vector<core::Any>& args) {
    // An empty or unknown key changes nothing. Parts fill the fields in order and empty ones are
    // skipped: "Sure?|Really go?||No" sets title, message and cancel, and leaves ok as it was.
    const std::optional<std::string> text = key.empty() ? std::nullopt : LanguageLogic::GetText(TrueKey(key));
    if (!text) return;
    std::string_view rest = *text;
    for (std::string* part : {&title, &message, &ok, &cancel}) {
        const std::size_t end = std::min(rest.find('|'), rest.size());
        if (end > 0) LanguageLogic::Fill(*part = rest.substr(0, end), key, args);  // a value may hold a '|'
        // Behind the last part there is no '|' to skip, so the step is held to what is left: for
        // "No", 2 and not 3.
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    // The table writes a line break as a backslash and an n. Each pass replaces one such pair, so
    // the loop ends.
    for (std::size_t at; (at = message.find("\\n")) != message.npos;) message.replace(at, 2, "\n");
}

void UIMessageBox::OnCreate() {
    UIBase::OnCreate();
    // All confirm buttons lead to one handler, so whichever view is turned on needs no wiring of
    // its own.
    for (auto& button : btn_confirm)
        if (button) button->onClick.Add(this, [this] { OnClickConfirm(); });
    for (auto& button : btn_cancel)
        if (button) button->onClick.Add(this, [this] { OnClickCancel(); });
}

void UIMessageBox::ShowMessageBox(const MessageInfomation& info, Callback confirm, Callback cancel) {
    callback_confirm = std::move(confirm);
    callback_cancel = std::move(cancel);
    txt_title->SetLiteral(info.title);
    txt_content->SetLiteral(info.message);
    // After both texts are set, since it measures them.
    FitTexts();
    for (auto& label : txt_confirm)
        if (label) label->SetLiteral(info.ok);
    for (auto& label : txt_cancel)
        if (label) label->SetLiteral(info.cancel);
    // Exactly the view whose index is the type is turned on; a type outside the range leaves them
    // all off.
    for (std::size_t i = 0; i < view.size(); ++i)
        if (view[i]) view[i]->SetActive(static_cast<int>(i) == info.messageType);
}

void UIMessageBox::FitTexts() {
    constexpr float kAroundTexts = 300, kAroundBox = 200;  // in height
    const bool titled = !txt_title->Text().empty();
    const float title = titled ? txt_title->PreferredHeight() : 0;
    // A title of several lines pushes the text down.
    const float top = titled ? 110 + std::max(0.f, title - txt_title->LineHeight()) : 60;
    // With a title 90 high and lines of 40, the text begins 110 + 50 = 160 below the top; under a
    // title of one line it is 110, and without a title 60.
    txt_title->Transform().Grow({txt_title->Transform().Width(), title});
    txt_content->Transform().SetOffsetMax({-50, -top});
    // However long a server's text is, the buttons stay on the screen.
    const float room = UIManager::instance->Resolution().y - kAroundBox - kAroundTexts - title;
    // On a screen 1920 high without a title, 1420 are left, which is 35 lines of 40. The limit is
    // set before the height is asked for below, and one line remains even where there is no room.
    txt_content->SetMaxLines(std::max(1, static_cast<int>(room / txt_content->LineHeight())));
    content->SetSize(engine::Axis::Vertical, kAroundTexts + title + txt_content->PreferredHeight());
}

void UIMessageBox::OnClickConfirm() { UIManager::instance->CallThenClose(EUIPanel::UIMessageBox, callback_confirm); }
void UIMessageBox::OnClickCancel() { UIManager::instance->CallThenClose(EUIPanel::UIMessageBox, callback_cancel); }
// Closes without an answer: neither callback runs.
void UIMessageBox::OnClickClose() { UIManager::instance->ClosePanel(EUIPanel::UIMessageBox); }

void CtrlMessageBox::Register(const std::string& key, const std::string& message, int type, Callback confirm,
                              Callback cancel) {
    if (message.empty()) return RegisterByKey(key, type, std::move(confirm), std::move(cancel), {});
    isPriced = false;
    // Back to the defaults, or the button texts of the question before would stay where the new
    // one names none.
    infomation = {};
    infomation.messageType = type;
    // Parsed for the sake of the buttons; title and message are then replaced, and the key itself
    // becomes the title.
    infomation.Parse(key);
    infomation.title = key;
    infomation.message = message;
    okAction = std::move(confirm);
    cancelAction = std::move(cancel);
}

void CtrlMessageBox::RegisterByKey(const std::string& key, int type, Callback confirm, Callback cancel,
                                   const std::vector<core::Any>& args) {
    isPriced = false;
    infomation = {};
    infomation.messageType = type;
    infomation.Parse(key, args);
    // With neither title nor message the box would be blank, so it shows the key.
    if (infomation.title.empty() && infomation.message.empty()) {
        infomation.message = key;
        // Some callers give a whole sentence for a key.
        if (!key.empty() && key.find(' ') == key.npos)
            core::Log::Warning("There is no text \"{}\"; its box shows this name.", key);
    }
    okAction = std::move(confirm);
    cancelAction = std::move(cancel);
}

void CtrlMessageBox::SetPriced() {
    isPriced = true;
    // The box may be showing already, so its buttons are brought up to date at once.
    ShowAfterUpdate();
}

bool CtrlMessageBox::Asks(const Callback& confirm) {
    const auto* const box = UIManager::instance->GetController<CtrlMessageBox>();
    // `okAction` outlives the box, so a match counts only while the panel is open.
    return box && box->okAction == confirm && UIManager::instance->IsOpen(EUIPanel::UIMessageBox);
}

bool CtrlMessageBox::Defers(Callback open) {
    // On false nothing was kept, and the caller opens its box itself.
    if (!IsVital()) return false;
    deferred.push_back(std::move(open));
    return true;
}

void CtrlMessageBox::HideAfter() {
    isVital = false;
    if (deferred.empty()) return;
    // Only one is released for each close; the rest wait until a box closes again. The next frame
    // lets this closing finish first.
    CoroutineManager::NextFrameExec(deferred.front());
    deferred.pop_front();
}

void CtrlMessageBox::ShowAfterUpdate() {
    if (!ui) return;
    // Set for false as well, which undoes the price of an earlier question.
    for (const auto& button : ui->btn_confirm)
        if (button) button->SetPriced(isPriced);
    ui->ShowMessageBox(infomation, okAction, cancelAction);
}

CLASS_MEMBERS(MessageInfomation, void, messageType, title, message, ok, cancel, Parse)
CLASS_MEMBERS(UIMessageBox, UIBase, callback_confirm, callback_cancel, ShowMessageBox, OnClickConfirm, OnClickCancel)
CLASS_MEMBERS(CtrlMessageBox, UICtrlBase, ui, infomation, okAction, cancelAction, Register, RegisterByKey)

}  // namespace UI
