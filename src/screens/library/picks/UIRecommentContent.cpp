/*
 * Shows one article and keeps its record current while the page is open. Opening by id puts the
 * record into the static currentData and asks for what is missing; UpdateUI then takes it into the
 * view, fills the parts and stacks them by height. Details arrive with an event that repeats this
 * with the newest record, and pictures through callbacks that restack the page. Closing drops the
 * cached pictures, and hiding empties currentData, which late answers check first.
 */
#include "screens/library/picks/UIRecommentContent.h"

#include <algorithm>
#include <cmath>

#include "app/audio/AudioHelper.h"
#include "app/audio/AudioManager.h"
#include "app/helpers/Extensions.h"
#include "app/time/TimerManager.h"
#include "core/Log.h"
#include "resource/downloads/CacheSpriteManager.h"
#include "resource/renewable/RenewableUtils.h"
#include "screens/library/home/ItemBookGroup.h"
#include "screens/library/picks/UIMainRecommend.h"
#include "services/books/BookLogic.h"
#include "ui/UIManager.h"
#include "ui/WaitAnew.h"

using Resource::CacheSpriteManager;

bool UIRecommentContent::Init() {
    const engine::SceneObject* const viewport = scrollView->Owner().FindDeep("Viewport");
    // Without both objects m_Viewport and m_Content stay null; the page is still stacked, but its
    // scroll height and position are left alone.
    if (const engine::SceneObject* const content = viewport ? viewport->Child("Content") : nullptr) {
        m_Viewport = viewport->Transform();
        m_Content = content->Transform();
    }
    for (const auto& paragraph : text) paragraph->SetColor({0.4f, 0.35f, 0.33f, 1});
    standIn = cover->GetSprite();
    closeBtn->onClick.Add(this, &UIRecommentContent::OnClickClose);
    return UIBase::Init();
}

void UIRecommentContent::UpdateUI() {
    if (std::exchange(package, CtrlRecommentContent::currentData) != package) cover->SetSprite(standIn);
    if (!package) return;
    ShowInformation(*mainTitleText, package->title);
    ShowInformation(*subTitleText, package->subTitle);
    ShowInformation(*briefText, package->description);
    coverRene->CreateAsset(package->cover, RenewableUtils::AssetKey(package->cover));
    view_waiting->SetActive(!package->isGetDetail);

    for (int i = 0; i < std::ssize(text); ++i) {
        text[i]->SetText(Extensions::GetValueByIndex(package->content, i));
        // A label without text is switched off, and Stack then leaves no room or gap for it.
        text[i]->Owner().SetActive(!text[i]->Text().empty());
    }
    for (std::size_t i = 0; i < image.size(); ++i) {
        image[i]->Owner().SetActive(false);
        ShowImage(i);
    }
    // The rows are switched on or off before the layout, because Stack skips inactive ones.
    ShowBooks(package->books());
    UpdateLayoutByData();
}

// --- Pictures

void UIRecommentContent::ShowImage(std::size_t place) {
    // The lambda keeps the record it was made for. A picture that arrives after the page has moved
    // to another record is dropped instead of landing in the wrong article.
    const auto show = [this, place, of = package](engine::SpriteRef picture) {
        if (package != of) return;
        image.at(place)->SetSprite(std::move(picture));
        image[place]->Owner().SetActive(true);
        // The height has to be set before Stack, which reads it to place everything below.
        AdjustImageProportionalSize(*image[place]);
        Stack();  // the reader may be further down by now
    };
    CacheSpriteManager::AsyncLoadSprite(Extensions::GetValueByIndex(package->image, static_cast<int>(place)),
                                        CtrlRecommentContent::kPictureGroup, {this, show});
}

void UIRecommentContent::DownloadImageComplate(const std::string& imageName) {
    if (!package) return;
    const auto place = static_cast<std::size_t>(std::ranges::find(package->image, imageName) - package->image.begin());
    if (place < image.size()) ShowImage(place);
}

void UIRecommentContent::AdjustImageProportionalSize(engine::Image& image) {
    // The width stays and the height follows the picture: a sprite of 800 by 600 in a width of 400
    // gets a height of 300. A native width of 0 leaves the size alone, which avoids a division by
    // zero.
    if (const engine::Vec2 own = image.NativeSize(); own.x > 0)
        image.Transform().SetSize(engine::Axis::Vertical, image.Transform().Width() * own.y / own.x);
}

// --- Books

// The second row is shown only when it is full.
void UIRecommentContent::ShowBooks(const BookList& books) {
    constexpr std::ptrdiff_t kInRow = 3;
    for (const auto& row : bookListNode) row->Owner().SetActive(false);
    const auto first = books.begin();
    // Two books fill part of the first row, five show only the first three, and six or more fill
    // both rows; a seventh is not shown.
    if (!books.empty()) ShowBookListNode(0, {first, first + std::min(std::ssize(books), kInRow)});
    if (std::ssize(books) >= 2 * kInRow) ShowBookListNode(1, {first + kInRow, first + 2 * kInRow});
}

void UIRecommentContent::ShowBookListNode(int index, const BookList& books) {
    engine::SceneObject& node = bookListNode.at(index)->Owner();
    node.SetActive(true);
    // The child is looked up by this very spelling. If it or its component is missing, the row
    // stays visible but is not filled.
    const engine::SceneObject* const child = node.Child("ItemGrounp");
    if (auto* const row = child ? child->Get<ItemBookGroupSample1>() : nullptr) row->ShowBookListByBookInfoData(books);
}

// --- The page

void UIRecommentContent::Stack() {
    constexpr float kBelowHead = 100, kGap = 50, kToRowMiddle = 300, kRow = 590, kFoot = 150;
    // y is the distance from the top of the content down to the next free place. With y at 350, a
    // text 80 high sits at -350 and the next part at -480; a row there is set at -780 and y
    // becomes 1070. If nothing follows, the content is 1220 high.
    float y = std::abs(top->AnchoredPosition().y) + top->Height() + kBelowHead;
    const auto put = [&y](engine::Graphic& part, float height) {
        if (!part.Owner().ActiveSelf()) return;
        part.Transform().SetSize(engine::Axis::Vertical, height);
        part.Transform().SetAnchoredPosition({0, -y});
        y += height + kGap;
    };
    for (std::size_t i = 0; i < std::min(text.size(), image.size()); ++i) {
        put(*text[i], text[i]->PreferredHeight());
        put(*image[i], image[i]->Transform().Height());
    }
    for (const auto& row : bookListNode) {
        if (!row->Owner().ActiveSelf()) continue;
        row->SetAnchoredPosition({0, -kToRowMiddle - y});
        y += kRow;
    }
    if (m_Content) m_Content->SetSize(engine::Axis::Vertical, y + kFoot);
}

void UIRecommentContent::UpdateLayoutByData() {
    Stack();
    // Leftover scroll speed would carry the page away from the top again.
    scrollView->StopMovement();
    if (m_Content) m_Content->SetAnchoredPosition({});
}

void UIRecommentContent::OnClickRetry() {
    if (!package) return;
    UI::WaitAnew(*view_waiting);
    BookLogic::Instance->RequestTodayContent(package->ID);
}

void UIRecommentContent::OnClickClose() {
    AudioManager::PlaySound(AudioHelper::GetSound(Sound::Cancel));
    UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIRecommentContent);
    CtrlRecommentContent::ClearCache();
}

// --- The controller

void CtrlRecommentContent::ShowRecommentContentUI(int id) {
    // The record is stored before the panel opens, because UpdateUI reads it from there. An
    // unknown id leaves it null, and nothing opens.
    currentData = BookLogic::Instance->GetBookPackageById(id);
    if (!currentData) return core::Log::Error("没有找到今日推荐:{}", id);
    currentData->isGetDetail ? SyncLoadSprite() : BookLogic::Instance->RequestTodayContent(id);
    UI::UIManager::instance->OpenPanel(UI::EUIPanel::UIRecommentContent);
}

void CtrlRecommentContent::SyncLoadSprite() {
    if (!currentData) return;
    for (const std::string& name : currentData->image) {
        if (name.empty()) continue;
        if (std::ranges::count(cacheSpriteNameList, name) == 0) cacheSpriteNameList.push_back(name);
        CacheSpriteManager::SyncLoadSprite(name, kPictureGroup);
    }
}

void CtrlRecommentContent::ClearCache() {
    cacheSpriteNameList.clear();
    RemoveAllRecmmentContentTexture();
}

void CtrlRecommentContent::RemoveAllRecmmentContentTexture() {
    CacheSpriteManager::RemoveAllTextureCacheByKey(kPictureGroup);
}

void CtrlRecommentContent::OnCreated(core::Object* made) {
    KeepView(m_View, made);
    if (!m_View) return;
    m_View->ctrl = this;
    // They end with the view: each book destroys it.
    const auto listen = [this](EEvent event, auto handler) {
        // The view owns the subscription while the controller does the work, so the member
        // function is wrapped in a lambda that holds the controller.
        const auto hear = [this, handler](int id, const EventArgs& args) { (this->*handler)(id, args); };
        EventManager::AddStaticHandler({m_View.Get(), hear}, {event});
    };
    listen(EEvent::Book_Refresh_TodayRecommentContent, &CtrlRecommentContent::GetTodayRecmmentContentDetail);
    listen(EEvent::Res_DownloadImageComplate, &CtrlRecommentContent::GetDownloadImage);
}

void CtrlRecommentContent::GetTodayRecmmentContentDetail(int, const EventArgs& args) {
    // The event carries the article's ID as text; an answer for another article is ignored.
    if (!currentData || args.empty() || args[0].ToText() != std::to_string(currentData->ID)) return;
    // A login in between has brought new records.
    if (BookPackageRef newest = BookLogic::Instance->GetBookPackageById(currentData->ID)) currentData = newest;
    SyncLoadSprite();
    ShowAfterUpdate();
}

void CtrlRecommentContent::GetDownloadImage(int, const EventArgs& args) {
    if (!m_View || args.empty()) return;
    // What has come shows itself. What has not is asked for again, and not at once, for it may never come.
    constexpr float kPause = 5;
    // The name is copied, because the timer fires long after this call. By then the page may be
    // hidden, and the empty currentData stops the retry.
    const auto again = [this, name = args[0].ToText()](Timer&, const TimerArgs&) {
        if (currentData) m_View->DownloadImageComplate(name);
    };
    TimerManager::AddGameTimer(kPause, {m_View.Get(), again});
}

void CtrlRecommentContent::ShowAfterUpdate() {
    if (m_View) m_View->UpdateUI();
}

void CtrlRecommentContent::HideAfter() {
    UICtrlBase::HideAfter();
    currentData = nullptr;
}

CLASS_MEMBERS(UIRecommentContent, UIBase, ctrl, m_Viewport, m_Content, package, ShowBookListNode, UpdateLayoutByData,
              DownloadImageComplate, AdjustImageProportionalSize, OnClickRetry)
CLASS_MEMBERS(CtrlRecommentContent, UI::UICtrlBase, currentData, cacheSpriteNameList, m_View, ShowRecommentContentUI,
              SyncLoadSprite, ClearCache, RemoveAllRecmmentContentTexture, GetTodayRecmmentContentDetail,
              GetDownloadImage)
