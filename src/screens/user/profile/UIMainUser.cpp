/*
 * Shows the reader's account, counts and reading history, and turns taps into panels or requests.
 * What it shows is read from PlayerLogic, UserLogic and BookLogic at the time of drawing. OnCreate
 * wires the buttons and OnStart the events, which then redraw the whole or one part. A change of
 * the profile arrives as the event SendToServerUserInfo and goes on to ProfileLogic.
 */
#include "screens/user/profile/UIMainUser.h"

#include "app/helpers/Extensions.h"
#include "app/time/TimerManager.h"
#include "engine/ui/LayoutGroup.h"
#include "net/NetProtocolManager.h"
#include "net/account/PlayerLogic.h"
#include "net/account/UserLogic.h"
#include "screens/library/discover/UIBookMore.h"
#include "sdk/UserSdk.h"
#include "services/books/BookLogic.h"
#include "ui/UIManager.h"
#include "ui/touch/ButtonAnim.h"

using UI::EUIPanel;
using UI::UIManager;

bool UIMainUser::isLogin() const { return UserLogic::instance->userData->isLogin(); }
// Fetched anew on each call, so a replaced PlayerData shows at the next draw.
std::shared_ptr<PlayerData> UIMainUser::mPlayData() const { return PlayerLogic::playerData; }

void UIMainUser::OnCreate() {
    btn_signin->onClick.Add(this, &UIMainUser::OnClick_SignIn);
    btn_head->onClick.Add(this, &UIMainUser::OnClickHead);
    btn_position->onClick.Add(this, &UIMainUser::OnClickPosition);
    btn_comment->onClick.Add(this, &UIMainUser::OnClickComment);
    btn_collect->onClick.Add(this, &UIMainUser::OnClickCollect);
    btn_liked->onClick.Add(this, &UIMainUser::OnClickLiked);
    btn_giveLike->onClick.Add(this, &UIMainUser::OnClickGiveLike);
    btn_services->onClick.Add(this, &UIMainUser::OnClickUervices);
    btn_privcy->onClick.Add(this, &UIMainUser::OnClickPrivcy);
    btn_setting->onClick.Add(this, &UIMainUser::OnClickSetting);
    btn_help->onClick.Add(this, &UIMainUser::OnClickHelp);
    for (const auto& button : {btn_comment, btn_collect, btn_liked, btn_giveLike, btn_head, btn_signin})
        Extensions::AddButtonAnim(*button, ButtonAnimType::Scale);
    // RefreshUserInfo applies the same rule again, so a redraw for a guest doesn't bring the
    // button back where signing in is not allowed.
    if (!UserSdk::instance->isAllowLogin) btn_signin->Owner().SetActive(false);
}

void UIMainUser::OnStart() {
    using Handler = void (UIMainUser::*)(int, const EventArgs&);
    // RefreshUserInfo has two overloads; the type Handler picks the one that takes an event.
    const auto listen = [this](EEvent event, Handler handler) {
        EventManager::AddStaticHandler({this, handler}, {event});
    };
    listen(EEvent::RefreshUserData, &UIMainUser::RefreshUserData);
    // This event redraws only the three texts, whereas RefreshUserData runs the full
    // RefreshUserInfo().
    listen(EEvent::RefreshUserInfo, &UIMainUser::RefreshUserInfo);
    listen(EEvent::RefreshUserHeader, &UIMainUser::RefreshUserHeader);
    listen(EEvent::SendToServerUserInfo, &UIMainUser::SendToServerUserInfo);
    listen(EEvent::Book_Refresh_Library, &UIMainUser::RefreshLibrary);
    listen(EEvent::Book_Refresh_Collect, &UIMainUser::RefreshCollect);
    listen(EEvent::Book_Refresh_History, &UIMainUser::RefreshHistory);
    listen(EEvent::RefreshUserComment, &UIMainUser::RefreshUserComment);
    listen(EEvent::RefreshUserGiveLike, &UIMainUser::RefreshUserGiveLike);
}

// --- What it shows

void UIMainUser::Refresh() {
    RefreshUserInfo();
    // Both calls write txt_collect. This one comes second, so the size of the book collection
    // replaces collectCount.
    ShowFavourites();
}

void UIMainUser::RefreshUserInfo() {
    constexpr float kSignedInHeight = 720, kGuestHeight = 800;
    btn_signin->Owner().SetActive(!isLogin() && UserSdk::instance->isAllowLogin);
    btn_position->Owner().SetActive(isLogin());
    // A guest has no profile to edit; the tap falls through to the head, which offers to sign in.
    btn_edit->Owner().SetActive(isLogin());
    userPart->SetSize(engine::Axis::Vertical, isLogin() ? kSignedInHeight : kGuestHeight);
    // Comes after the new height, since it ends by rebuilding the layout.
    ShowHistory();

    PlayerLogic& player = *PlayerLogic::instance;
    // The picture already in img_head serves as the fallback. It has to be read before ShowHead
    // puts another in its place.
    if (!player.defaultSprite) player.defaultSprite = img_head->GetSprite();
    if (!player.headSprite) player.headSprite = img_head->GetSprite();
    ShowHead();
    ShowTexts();
    txt_comment->SetText(std::to_string(mPlayData()->commentCount()));
    txt_collect->SetText(std::to_string(mPlayData()->collectCount()));
    txt_giveLike->SetText(std::to_string(mPlayData()->giveLikeCount()));

    const auto measureClipArea = [this](Timer&, const TimerArgs&) {
        if (scrollRectArea) scrollRectArea->Compute();
    };
    // The clip area is measured half a second later rather than now. It is checked when the timer
    // fires, as it may be unset.
    TimerManager::AddRealTimer(0.5f, {this, measureClipArea});
}

void UIMainUser::ShowTexts() {
    txt_name->SetLiteral(mPlayData()->name());
    txt_introduce->SetLiteral(mPlayData()->showIntroduce());
    txt_position->SetLiteral(mPlayData()->position());
}

void UIMainUser::ShowHead() {
    // The effect goes by the text "-1", the picture by headSprite; a null sprite leaves the
    // current picture.
    effectObj->SetActive(mPlayData()->imgUrl() == "-1");
    if (const auto& head = PlayerLogic::instance->headSprite) img_head->SetSprite(head);
}

void UIMainUser::ShowFavourites() {
    txt_collect->SetText(std::to_string(BookLogic::Instance->bookCollection->books().size()));
}

void UIMainUser::ShowHistory() {
    if (historyGroup) {
        const auto& record = BookLogic::Instance->bookRecord;
        // An empty record hides the group and is not passed to it.
        const bool any = !record->books().empty();
        historyGroup->SetActive(any);
        if (any) historyGroup->Refresh(record);
    }
    // Runs with or without a group, because RefreshUserInfo also relies on it after resizing
    // userPart.
    if (auto* const column = contentRect->Get<engine::LayoutGroup>()) column->RebuildNow();
}

void UIMainUser::RefreshUserComment(int, const EventArgs&) {
    txt_comment->SetText(std::to_string(mPlayData()->commentCount()));
}

void UIMainUser::RefreshUserGiveLike(int, const EventArgs&) {
    txt_giveLike->SetText(std::to_string(mPlayData()->giveLikeCount()));
}

void UIMainUser::SendToServerUserInfo(int, const EventArgs& args) {
    // Checked before anything is stored, so a short event leaves the last change as it was. {Head,
    // "w_3"} sends the kind Head with the value "w_3".
    if (args.size() < 2) throw std::invalid_argument("a change of the profile needs its kind and its value");
    if (const auto* kind = args[0].As<ChangeUserInfoType>()) currentType = *kind;
    currentData = args[1].ToText();
    ProfileLogic::instance->Send(currentType, currentData);
}

// --- Taps

void UIMainUser::OnClick_SignIn() {
    // Checked again here because a guest's tap on the head also arrives, even while the sign-in
    // button is hidden.
    if (UserSdk::instance->isAllowLogin) UIManager::instance->OpenPanel(EUIPanel::UILogin);
}

void UIMainUser::OnClickHead() { isLogin() ? OnClick_Edit() : OnClick_SignIn(); }
void UIMainUser::OnClick_Edit() { UIManager::instance->OpenPanel(EUIPanel::UIViewEdit); }
void UIMainUser::OnClickPosition() { UIManager::instance->OpenPanel(EUIPanel::UIViewEditPos); }
// The argument tells the two lists apart: 0 for the reader's comments, 1 for their likes.
void UIMainUser::OnClickComment() { BookLogic::Instance->RequestCommentDynamic(0); }
void UIMainUser::OnClickLiked() { BookLogic::Instance->RequestCommentDynamic(1); }
// Hands over the books already in bookCollection, where the comment and like taps send a request.
void UIMainUser::OnClickCollect() { CtrlBookMore::OpenWith("", BookLogic::Instance->bookCollection->books()); }
void UIMainUser::OnClickGiveLike() { BookLogic::Instance->RequestCommentInteraction(); }
void UIMainUser::OnClickSetting() { UIManager::instance->OpenPanel(EUIPanel::UISet); }
void UIMainUser::OnClickHelp() { UIManager::instance->OpenPanel(EUIPanel::UIHelp); }

void UIMainUser::OnClickUervices() {
    // The privacy policy uses the same panel with another title and key.
    UIManager::instance->OpenPanel_UserAgreementAndPrivacyPolicy("User Agreement", "useragreement");
}

void UIMainUser::OnClickPrivcy() {
    UIManager::instance->OpenPanel_UserAgreementAndPrivacyPolicy("Privacy Policy", "privacypolicy");
}

CLASS_MEMBERS(UIMainUser, UI::UISubView, currentType, currentData, PROPERTY(isLogin), PROPERTY(mPlayData),
              OVERLOAD(RefreshUserInfo, void()), OVERLOAD(RefreshUserInfo, void(int, const EventArgs&)),
              RefreshUserData, RefreshUserHeader, RefreshLibrary, RefreshCollect, RefreshUserCollect, RefreshHistory,
              RefreshUserComment, RefreshUserGiveLike, SendToServerUserInfo, ChangeUserInfo, OnClick_SignIn,
              OnClickHead, OnClick_Edit, OnClickPosition, OnClickComment, OnClickCollect, OnClickLiked, OnClickGiveLike,
              OnClickUervices, OnClickPrivcy, OnClickSetting, OnClickHelp)
