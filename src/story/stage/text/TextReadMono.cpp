/*
 * Keeps the chapter's lines in a deque and lets a virtual list build rows for them. AddItem stores
 * a line and tells the list, which comes back through kindOf, CreateItem and Fill with an index
 * into that deque. OnFrame glides to the newest line until it arrives or the reader drags. A pull
 * past the top asks TextReadLogic for earlier lines, once for each touch.
 */
#include "story/stage/text/TextReadMono.h"

#include "app/audio/AudioManager.h"
#include "app/helpers/Util.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/anim/Tween.h"
#include "engine/io/Assets.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/stage/characters/Cast.h"
#include "story/stage/hud/UIFrameFront.h"
#include "ui/UIManager.h"

// --- A line

void TextReadItemMono::SetCharacter(const std::string& name) {
    SetCharacter(name, ZelResourceManager::GetHeadIconSprite(name));
}

void TextReadItemMono::SetCharacter(const std::string& name, const engine::SpriteRef& head) {
    if (auto* const label = Common::Util::FindDeepChild<engine::Label>(&Owner(), "nameText"))
        label->SetText(NameInCast(name));
    // A missing head gives way to the general picture, "story-head".
    if (auto* const icon = Common::Util::FindDeepChild<engine::Image>(&Owner(), "headIcon"))
        icon->SetSprite(head ? head : engine::Assets::Get().GetSprite("story-head"));
}

void TextReadItemMono::SetText(const std::string& text) {
    auto* const label = Common::Util::FindDeepChild<engine::Label>(&Owner(), "contentText");
    if (!label) return;
    label->SetText(text);
    // Measured after SetText, since it depends on the text. A preferred height of 40 makes a
    // bubble of 100, and a row of 190 at the side or 100 in the middle; one of 100 makes a bubble
    // of 160, and rows of 240 or 160.
    const float height = label->PreferredHeight() + 60;
    engine::RectTransform& bubble = label->Owner().Parent()->Transform();
    bubble.Grow({bubble.Width(), height});
    useHeight = itemPos == TextReadLogic::ETRItem::Midden ? std::max(height, 80.f) : height <= 100 ? 190 : height + 80;
}

bool TextReadScrollRect::GlideToEnd(float share) {
    // How far the content's lower edge lies below that of the viewport. With 120 left and a share
    // of 0.25 it moves by 30, then by 22.5; under 1 it takes the rest in one step, as shares alone
    // would never arrive. Zero or less means there is nothing to move.
    const float left = viewport->LocalRect().y - viewport->ToLocal(content->ToWorld()({0, content->LocalRect().y})).y;
    const bool there = left < 1;
    if (left > 0) MoveContent(content->AnchoredPosition() + engine::Vec2{0, there ? left : left * share});
    return there;
}

// --- The screen

void TextReadMono::Init() {
    lines.clear();
    heads.clear();
    scrollView->kindOf = {
        this, [this](int index) { return static_cast<int>(lines.at(static_cast<std::size_t>(index)).kind); }};
    scrollView->make = {this, [this](int kind) { return CreateItem(static_cast<ETRItem>(kind)); }};
    scrollView->fill = {this, &TextReadMono::Fill};
    // Removed before it is added, so that a second Init does not make each scroll count twice.
    scrollView->onChange.Remove({this, &TextReadMono::ScrollValueChanged});
    scrollView->onChange.Add(this, &TextReadMono::ScrollValueChanged);
    // A quarter of the screen's height stays free below the newest line: 480 of 1920.
    scrollView->padding.bottom = 0.25f * engine::Engine::Get().scene.Root().Transform().Height();
    scrollView->Reload(0);
}

void TextReadMono::Show() {
    Owner().SetActive(true);
    chapterTitle->SetLiteral(UIFrameFront::OpenBookName());
    ShowTopPanel(false);
}

engine::SceneObject* TextReadMono::CreateItem(ETRItem kind) {
    if (kind != ETRItem::Left && kind != ETRItem::Right && kind != ETRItem::Midden) return nullptr;
    engine::SceneObject* const row = (kind == ETRItem::Left    ? leftItem
                                      : kind == ETRItem::Right ? rightItem
                                                               : middenItem)
                                         .Make();
    // Set before the row is filled, because SetText works out the height by it.
    if (row) row->GetOrAdd<TextReadItemMono>().itemPos = kind;
    return row;
}

float TextReadMono::Fill(engine::SceneObject& row, int index) {
    const Line& line = lines.at(static_cast<std::size_t>(index));
    auto& item = row.GetOrAdd<TextReadItemMono>();
    if (line.kind != ETRItem::Midden) {
        // A head that was not found is stored too, as null, so the map and not the pointer tells
        // whether it has been looked for.
        const auto [head, isNew] = heads.try_emplace(line.speaker);
        if (isNew) head->second = ZelResourceManager::GetHeadIconSprite(line.speaker);
        item.SetCharacter(line.speaker, head->second);
    }
    item.SetText(line.text);
    return item.useHeight;
}

void TextReadMono::AddItem(ZelJDNode& node, bool isAddup) {
    node.ParseJson();
    const std::string speaker = node.character() ? node.character()->Name() : std::string();
    // Earlier lines are measured against frontRole, new ones against the protagonist; a match goes
    // to the right, and a node without a character to the middle.
    const std::string& self = isAddup ? TextReadLogic::frontRole : ZelGameCharacterLogic::protagonist;
    const ETRItem kind = !node.character() ? ETRItem::Midden : speaker == self ? ETRItem::Right : ETRItem::Left;
    // The deque changes before the list hears of it, since the list's callbacks look lines up by
    // their new index.
    lines.insert(isAddup ? lines.begin() : lines.end(), {kind, speaker, ZelGameJLogic::GetMessage(node)});
    if (isAddup) return scrollView->Prepend(1);
    scrollView->Append(1);
    // There may be no row for the line; then there is nothing to fade in.
    if (engine::SceneObject* const row = scrollView->RowOf(scrollView->Count() - 1)) {
        engine::SetAlphaOf(*row, 0);
        engine::FadeTo(*row, 1, 0.2f);
    }
}

void TextReadMono::OnFrame(float dt) {
    if (scrollView->draging()) m_AudoResetPosition = false;
    // The share grows with the frame's time: 0.025 seconds at a smoothing of 4 cover a tenth of
    // the way. The cap at 1 keeps a long frame from overshooting.
    if (m_AudoResetPosition && scrollView->GlideToEnd(std::min(1.f, dt * m_Smoothing))) m_AudoResetPosition = false;
}

void TextReadMono::ScrollValueChanged(engine::Vec2) {
    if (m_AddFrontNode || scrollView->PulledDown() < m_DragUpVal) return;
    // Set before the request, so that scrolling caused by the added lines does not ask again.
    // PointerDown clears it.
    m_AddFrontNode = true;
    TextReadLogic::SyncTextItem(false);
}

void TextReadMono::PointerClick(engine::Pointer&) { EventManager::SendEvent(EEvent::Stage_OnClick); }

void TextReadMono::OnClickBG() {
    core::Log::Error("OnClickBG");
    EventManager::SendEvent(EEvent::Stage_OnClick);
}

// --- The bar

void TextReadMono::ShowTopPanel(bool durable) {
    frontTr->Owner().SetActive(true);
    engine::FadeTo(frontTr->Owner(), 1, 0.2f);
    // Ends an earlier countdown, which would otherwise hide a bar that is to stay, or cut short
    // the new five seconds.
    Stop(hidingTop);
    if (!durable) hidingTop = After(5, [this] { HideTopPanel(); });
}

void TextReadMono::HideTopPanel() {
    // The bar stays active until it has faded. The callback holds the bar itself, not this screen.
    engine::FadeTo(frontTr->Owner(), 0, 0.2f).OnEnd([bar = frontTr] { bar->Owner().SetActive(false); });
}

void TextReadMono::OnClickRetHome() {
    AudioManager::PlayButton1();
    UI::UIManager::instance->OpenPanel_MessageBox(
        "Message_Home", "", [] { EventManager::SendEvent(EEvent::CTRL_ReturnHome); }, nullptr, 1);
}

CLASS_MEMBERS(TextReadItemMono, engine::Component, itemPos, useHeight, Init, Show, Hide, SetPositionY, GetHeight,
              OVERLOAD(SetCharacter, void(const std::string&)), SetText)
CLASS_MEMBERS(TextReadScrollRect, VirtualRows, PROPERTY(draging))
CLASS_MEMBERS(TextReadMono, engine::Component, m_AudoResetPosition, m_Smoothing, m_DragUpVal, m_AddFrontNode, Init,
              Show, Hide, AddItem, CreateItem, SetBaseLinePosition, SetAudoResetPosition, ScrollValueChanged,
              ShowTopPanel, HideTopPanel, OnClickShowTop, OnClickRetHome, OnClickBG)
