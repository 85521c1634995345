/*
 * Runs a looping carousel of looks for one character and carries the chosen one through payment
 * into the story. RefreshUI fills the list, OnScrollValueChanged sets the look in the middle with
 * its price, and the buttons act on that look. OnClick_Buy leads, with or without a pay check, to
 * CheckBuyStateSuccess, a short wait and HandleBuy; what is due then passes OnClick_Buy_Confirm,
 * and OnClick_Confirm ends each successful path. The flags isWaittingCallBack, m_IsPlayConfirm and
 * chosen mark these stages, and while one of them is set, Busy() keeps the choice from changing.
 */
#include "story/stage/choices/UISelectModel.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>

#include "app/audio/AudioManager.h"
#include "app/start/MainLogic.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "engine/ui/Flattened.h"
#include "net/account/PlayerLogic.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/player/scene/ZelGameAudioLogic.h"
#include "story/stage/characters/OviCharacterArt.h"
#include "story/stage/choices/Prices.h"
#include "ui/popups/UITips.h"

namespace {

// AnimationCompleteEvent compares the name of the ended clip with kFold, so both places must use
// the same string.
constexpr const char *kUnfold = "Bottom_img_Introduce_show", *kFold = "SelectModel_img_Introduce";

// Looks are bought in the row of the chooser's own node, which need not be the reader's saved place yet.
std::string ChooserRow() { return ZelGameJLogic::currentNode ? ZelGameJLogic::currentNode->key : ""; }

// RefreshUI has trimmed and lower-cased the part, so lower-case names are enough here; an unknown
// part reads "CHOICE".
const char* TitleOfPart(const std::string& part) {
    return part == "body" ? "Looks" : part == "clothes" ? "Outfit" : part == "hair" ? "Hairstyle" : "CHOICE";
}

}  // namespace

// --- A cell

void ItemModel::Refresh() {
    data = Source.Get<std::shared_ptr<SelectModelData>>();
    if (!data || !data->character) return;
    character = data->character->Name();
    if (character.empty()) return;
    // The model is made only when the cell has none. Later data dress it anew, so scale and
    // position stay as they were read at its creation.
    if (!model) model = CreateModel();
    RefreshModel();
}

OviCharacterArt* ItemModel::CreateModel() {
    if (const CharacterDefRef definition = ZelResourceManager::GetCharacterDef(character)) {
        const engine::Vec2 size = definition->selectModelScale(), place = definition->selectModelPos();
        // An x of 0 counts as not set, whatever y holds: a scale of (0, 2) becomes 1 on every
        // axis, and a place of (0, 50) becomes the origin.
        scale = size.x != 0 ? engine::Vec3{size, 1} : engine::Vec3{1, 1, 1};
        position = place.x != 0 ? place : engine::Vec2{};
    }
    engine::SceneObject& object = engine::SceneObject::Create("Model", &Owner());
    object.Transform().SetLocalScale(scale);
    object.Transform().SetLocalPosition(position);
    object.Add<engine::Flattened>();
    return &object.Add<OviCharacterArt>();
}

// Needs a model, which Refresh makes before it calls this.
void ItemModel::RefreshModel() {
    if (!data) return;
    model->Initialize(character);
    ZelGameCharacterLogic::SetCharacterArtByZelChar(*model, data->character);
    model->SetEffect(data->effect);
}

// Whoever is not in the mirror is out of sight in a narrow window, and would stand half cut off in a wide one.
void ItemModel::OnLateFrame(float) {
    // Up to 500 from the middle a cell is opaque, from 1000 on it is invisible; at 750 its alpha
    // is (1000 - 750) / 500 = 0.5.
    constexpr float kWhole = 500, kGone = 1000;
    engine::SetAlphaOf(Owner(), std::clamp((kGone - std::abs(Position().x)) / (kGone - kWhole), 0.f, 1.f));
}

// --- What is shown

bool UISelectModel::Init() {
    // Must be read before UpdateIntroduce first writes a look's description into the same label.
    s_DefaultIntroduce = txt_introduce->Text();
    flasheffect->SetActive(false);
    scroll->onValueChanged = {this, &UISelectModel::OnScrollValueChanged};
    animator = Owner().GetOrAdd<engine::Animator>();
    animator->onEnd.Add(this, &UISelectModel::AnimationCompleteEvent);
    // The answer to a pay check can come through this event or through the delegate given in
    // OnClick_Buy. Both end in the same method, which accepts only the first.
    EventManager::AddStaticHandler({this, &UISelectModel::CheckUserPayStateOver}, {EEvent::CheckUserPayState});
    return UIBase::Init();
}

void UISelectModel::RefreshUI(const std::string& character, const std::string& style, const std::string& part,
                              const Looks& list) {
    StopAll();
    m_CurrentSelectData = nullptr;
    // Cleared before OnScrollValueChanged is called below, since that returns at once while
    // Busy().
    m_IsPlayConfirm = isWaittingCallBack = chosen = false;
    m_character = character;
    m_style = style;
    m_part = core::ToLower(core::Trim(part));
    m_SelectModelDataList = list;
    // Entries without a character go first, so the count, the title and the carousel agree, and
    // later code can use each entry without a null check.
    std::erase_if(m_SelectModelDataList, [](const auto& look) { return !look || !look->character; });
    m_character_count = static_cast<int>(m_SelectModelDataList.size());
    scroll->Refresh(std::vector<core::Any>(m_SelectModelDataList.begin(), m_SelectModelDataList.end()));
    // The order matters: OnDefault shows the confirm button for any look, and the call after it
    // corrects the buttons by the price of the first. With an empty list that call returns early
    // and the defaults stay.
    OnDefault();
    OnScrollValueChanged(0);
}

void UISelectModel::OnDefault() {
    introduce_state = true;
    m_character_index = 0;
    btn_show_view->Owner().SetActive(false);
    view->SetActive(true);
    view->Transform().SetLocalScale({1, 1, 1});
    btn_buy->Owner().SetActive(false);
    btn_confirm->Owner().SetActive(true);
    for (const auto& arrow : {btn_left, btn_right}) arrow->Owner().SetActive(m_character_count > 1);
    LockWhileBusy();
}

void UISelectModel::OnScrollValueChanged(int index, const core::Any&) {
    const int count = static_cast<int>(m_SelectModelDataList.size());
    if (count == 0 || Busy()) return;
    m_character_index = index;
    // The index may run past either end, and % keeps the sign in C++, hence the second step. With
    // 5 looks, -1 gives (-1 + 5) % 5 = 4, titled [5/5], and 7 gives 2, titled [3/5].
    const int place = (index % count + count) % count;
    // Set before the lines below, because PriceDue() reads it.
    m_CurrentSelectData = m_SelectModelDataList[static_cast<std::size_t>(place)];
    txt_title->SetText(fmt::format("{} [{}/{}]", TitleOfPart(m_part), place + 1, count));

    // This goes by the listed cost, not by what is due. A look that was already taken keeps the
    // buy button, but is marked as owned and costs nothing when tapped.
    const bool priced = m_CurrentSelectData->cost > 0;
    ShowPrice(*txt_cost, *imageHaveGet, m_CurrentSelectData->cost, priced && PriceDue() == 0);
    obj_freeDimaond->SetActive(ZelGameJLogic::isFreeByActivity && PriceDue() > 0);
    flasheffect->SetActive(priced);
    btn_buy->Owner().SetActive(priced);
    btn_buy->SetPriced(priced && PriceDue() > 0);
    btn_confirm->Owner().SetActive(!priced);
    EventManager::SendEvent(priced ? EEvent::CTRL_Show_FrameFront_Diamind : EEvent::CTRL_Hide_FrameFront_Diamind);
    UpdateIntroduce();
}

void UISelectModel::UpdateIntroduce() {
    const bool described = m_CurrentSelectData && !m_CurrentSelectData->description.empty();
    txt_introduce->SetText(described ? m_CurrentSelectData->description : s_DefaultIntroduce);
    // Switches on either the panel or the button that brings it back, and switches neither off.
    if (m_CurrentSelectData) (introduce_state ? *introduce : btn_show_view->Owner()).SetActive(true);
}

// --- Looking around

void UISelectModel::OnClick_Left() { Turn(&InfiniteLoopScroll::Front); }
void UISelectModel::OnClick_Right() { Turn(&InfiniteLoopScroll::Back); }

void UISelectModel::Turn(void (InfiniteLoopScroll::*step)()) {
    if (Busy()) return;
    AudioManager::PlayButton1();
    (*scroll.*step)();
}

void UISelectModel::OnClick_Show_View() {
    if (Busy() || introduce_state) return;
    introduce_state = true;
    view->SetActive(true);
    btn_show_view->Owner().SetActive(false);
    animator->Play(kUnfold);
}

void UISelectModel::OnClick_Hide_View() {
    if (Busy() || !introduce_state) return;
    // The state changes at once, but the view stays active so that the folding can be seen;
    // AnimationCompleteEvent hides it at the end.
    introduce_state = false;
    btn_show_view->Owner().SetActive(true);
    animator->Play(kFold);
}

void UISelectModel::AnimationCompleteEvent(const std::string& name) {
    // If the panel was unfolded again before the fold reported its end, the state is true by now
    // and the view must stay.
    if (name == kFold && !introduce_state) view->SetActive(false);
}

// --- Choosing

int UISelectModel::PriceDue() const {
    const SelectModelData* const look = m_CurrentSelectData.get();
    // Ownership is looked up by the chooser's row and the look's val. A negative cost counts as 0.
    return !look || WasTaken(ChooserRow(), look->val) ? 0 : std::max(0, look->cost);
}

// The lock is stored, not worked out on demand, so this has to be called after each change to a
// flag that Busy() reads. A single look never scrolls.
void UISelectModel::LockWhileBusy() { scroll->Lock = Busy() || m_character_count < 2; }

void UISelectModel::OnClick_Buy() {
    if (Busy()) return;
    const int price = PriceDue();
    // Too few diamonds also take the direct way: the button still answers the tap, and HandleBuy
    // then tells the reader what is lacking. Only a price that is due and can be paid goes to the
    // pay check.
    if (price == 0 || ZelGameJLogic::isFreeByActivity || !PlayerLogic::instance->DiamondEnough(price))
        return CheckBuyStateSuccess();
    // Set before the request, so an answer that comes during the call itself is accepted too.
    isWaittingCallBack = true;
    LockWhileBusy();
    GameLogic::CheckPayOpitionState(ChooserRow(), m_CurrentSelectData->val, price,
                                    {this, &UISelectModel::CheckUserPayStateOver});
}

void UISelectModel::CheckUserPayStateOver(int, const EventArgs& args) {
    // Taking the flag down while reading it makes a second answer, or one nobody asked for, end
    // here.
    if (!std::exchange(isWaittingCallBack, false)) return;
    LockWhileBusy();
    // A refusal, an empty answer or a panel closed meanwhile only releases the carousel.
    if (Owner().Active() && !args.empty() && args[0].Get<bool>()) CheckBuyStateSuccess();
}

void UISelectModel::CheckBuyStateSuccess() {
    constexpr float kRingSeconds = 0.35f;
    if (!m_CurrentSelectData) return core::Log::Error("未选中角色");
    // A second tap during the wait, or after the choice, must not start another purchase.
    if (m_IsPlayConfirm || chosen) return;
    AudioManager::PlayButton1();
    HideConfirm();
    for (const auto& button : {btn_confirm, btn_buy})
        if (engine::SceneObject* ring = button->Owner().Child("Confirmkey")) ring->SetActive(true);
    ZelGameAudioLogic::PlaySelectAudio();
    m_IsPlayConfirm = true;
    LockWhileBusy();
    After(kRingSeconds, [this] { HandleBuy(); });
}

void UISelectModel::HandleBuy() {
    // Comes down first, so the panel can be used again if this ends without a choice, as it does
    // when diamonds are lacking.
    m_IsPlayConfirm = false;
    LockWhileBusy();
    HideConfirm();
    if (!Owner().Active()) return;
    // The price is asked for again after the wait instead of being carried over from the tap.
    if (PriceDue() == 0) return OnClick_Confirm(false);
    if (ZelGameJLogic::isFreeByActivity || PlayerLogic::instance->DiamondEnough(PriceDue()))
        return OnClick_Buy_Confirm();
    TellDiamondsLack("Message_Warning");
}

void UISelectModel::OnClick_Buy_Confirm() {
    // Nothing is marked as chosen until the network check below has passed, so a failed one leaves
    // the reader free to try again.
    if (!m_CurrentSelectData || chosen) return;
    if (!ZelGameJLogic::isFreeByActivity && !PlayerLogic::instance->DiamondEnough(m_CurrentSelectData->cost)) {
        btn_confirm->Owner().SetActive(true);
        btn_buy->Owner().SetActive(false);
        return;
    }
    // Sent into a closed connection, the purchase would be lost and the look not.
    if (!MainLogic::ForceCheckNet(true, true)) return;
    TellDiamondsSpent(m_CurrentSelectData->cost, {});
    OnClick_Confirm(true);
}

void UISelectModel::OnClick_Confirm(bool cost) {
    // The exchange stands last, so a missing look does not use up the choice. Once set, chosen
    // stays so until the next RefreshUI, which keeps the purchase from being sent twice.
    if (!m_CurrentSelectData || !m_CurrentSelectData->character || std::exchange(chosen, true)) return;
    const SelectModelData& look = *m_CurrentSelectData;
    // Unpriced and owned looks come with cost false and send nothing. A priced look during the
    // free activity comes with true and is sent as well.
    if (cost) GameLogic::SendBranchSelect(ChooserRow(), look.val, {}, look.cost, false, "");
    ZelGameCharacterLogic::SetCharacterSuit(m_style, look.character);
    ZelGameCharacterLogic::SetCharacter(*look.character);
    if (m_part == "body") ZelGameCharacterLogic::UpdateCharacterRelationShip();
    if (const ZelJDNodeRef next = ZelGameJLogic::GetNextNode()) GameLogic::AddStoryKey(*next);

    // Runs when the popup calls back, so the panel stays open beneath it until then. It captures
    // nothing and so needs no member of the panel it closes.
    const auto goOn = [] {
        UI::UIManager::instance->ClosePanel(UI::EUIPanel::UISelectModel);
        EventManager::SendEvent(EEvent::Stage_CurActionCompleted);
        EventManager::SendEvent(EEvent::Stage_NextAction);
    };
    UI::UIManager::instance->Open<UI::CtrlTips>([&](UI::CtrlTips& tips) {
        tips.message = "Item chosen /n Show off my look";
        tips.callBack = {this, goOn};
    });

    LockWhileBusy();
    for (const auto& button : {btn_show_view, btn_left, btn_right}) button->Owner().SetActive(false);
    // Scaled away, not switched off; OnDefault sets the scale back to 1 for the next use.
    view->Transform().SetLocalScale({0, 0, 0});
    EventManager::SendEvent(EEvent::CTRL_Hide_FrameFront_Diamind);
    EventManager::SendEvent(EEvent::Stage_Chapters_ShowFreeActivity, {false});
}

void UISelectModel::OnClick_Buy_Cancel() {
    AudioManager::PlayButton1();
    core::Log::Info("取消购买!");
}

void UISelectModel::HideConfirm() {
    for (const auto& button : {btn_confirm, btn_buy})
        if (engine::SceneObject* ring = button->Owner().Child("Confirmkey")) ring->SetActive(false);
}

CLASS_MEMBERS(ItemModel, InfiniteLoopItem, character, data, model, scale, position, CreateModel, RefreshModel)
CLASS_MEMBERS(UISelectModel, UIBase, animator, s_DefaultIntroduce, m_character, m_style, m_part, m_SelectModelDataList,
              m_CurrentSelectData, m_character_count, m_character_index, introduce_state, isWaittingCallBack,
              m_IsPlayConfirm, RefreshUI, OnDefault, OnScrollValueChanged, UpdateIntroduce, OnClick_Left, OnClick_Right,
              OnClick_Show_View, OnClick_Hide_View, AnimationCompleteEvent, OnClick_Buy, CheckUserPayStateOver,
              CheckBuyStateSuccess, HandleBuy, OnClick_Buy_Confirm, OnClick_Confirm, OnClick_Buy_Cancel, HideConfirm)

namespace UI {

void CtrlSelectModel::ShowBeforeUpdate() {
    // Without a command or a view the panel keeps what it showed before.
    if (const SelectModelCmdData* cmd = selectModelCmd.get(); cmd && ui)
        ui->RefreshUI(cmd->character, cmd->style, cmd->part, cmd->list);
}

void CtrlSelectModel::HideAfter() {
    // The panel may be closed during the ring's wait, and the ring must not still be lit at the
    // next opening.
    if (ui) ui->HideConfirm();
}

CLASS_MEMBERS(CtrlSelectModel, UICtrlBase, selectModelCmd, ui)

}  // namespace UI
