/*
 * Builds the rows of a chat or a feed and keeps the newest in view. PhoneList::Add makes a row,
 * which picks one of its five variants, writes the message and fits the bubble; ReplaceFont then
 * sets the font and fits it again. Whatever changes the rows or the room below them ends in
 * ShowNewest, which lays the list out anew and glides to its end. Rows and Refill save and restore
 * the list through the values that each row was shown with.
 */
#include "story/stage/phone/PhoneRows.h"

#include "engine/ui/LayoutGroup.h"
#include "story/data/fonts/GameFontProfile.h"
#include "story/player/ZelGameFontLogic.h"
#include "story/stage/fitting/ShrinkText.h"

// --- Rows

bool PhoneRow::Write(const engine::SceneObject& variant, const std::string& message) {
    // When this returns false m_Message is empty, which ReplaceFont tests for, and m_ImageRect
    // must not be relied on.
    const engine::SceneObject* const holder = variant.FindDeep("contentText");
    m_Message = holder ? holder->Get<engine::Label>() : nullptr;
    if (!m_Message) return false;
    m_Message->SetText(message);
    m_ImageRect = holder->Parent()->Transform();
    return true;
}

void PhoneRow::SetHeight(float height) {
    m_ImageRect->Grow({m_ImageRect->Width(), height});
    Transform().SetSize(engine::Axis::Vertical, height);
    engine::LayoutGroup::MarkDirty(Owner());
}

void StageSmsBox::ShowMessage(bool isSelf, bool isThink, bool isNarractive, const std::string& message) {
    // Narration wins over the other two flags, so isSelf and isThink do not matter for it.
    const auto shown = isNarractive ? narractive
                       : isSelf     ? (isThink ? selfThink : self)
                                    : (isThink ? targetThink : target);
    // PhoneList::Refill reads these four by position, so their order must stay the same in both
    // places.
    said = core::Json::Array({message, isSelf, isThink, isNarractive});
    for (const auto& variant : {self, target, selfThink, targetThink, narractive}) variant->SetActive(variant == shown);
    if (Write(*shown, message)) FitBubble();
}

// The size handed to ShrinkText for a narration is 6 below the font's but at least 30: 40 gives
// 34, and 33 gives 30.
void StageSmsBox::ReplaceFont() {
    if (!m_Message) return;
    ZelGameFontLogic::SetFontsDataByPos(m_Message.Get(), FontSettingPos::PhoneSmsDialogText);
    // A note stays smaller than what is said.
    if (narractive->ActiveSelf()) ShrinkText(*m_Message, 0, std::max(30.f, m_Message->FontSize() - 6));
    FitBubble();
}

// A bubble that hangs on one side is as wide as its text, within its variant; one that stretches keeps its width.
void StageSmsBox::FitBubble() {
    engine::RectTransform& bubble = *m_ImageRect;
    // The label stretches with its bubble, so this difference stays the same at any size. It is
    // taken before the bubble changes.
    const engine::Vec2 margins = bubble.Size() - m_Message->Transform().Size();
    if (bubble.AnchorMin().x == bubble.AnchorMax().x && bubble.Owner().Parent()) {
        const float widest = bubble.Owner().Parent()->Transform().Width();
        // First as wide as allowed, so that the lines break as late as they can, then down to the
        // longest line. With 412.3 for that line and margins of 60 the bubble becomes 413 + 1 + 60
        // = 474.
        bubble.Grow({widest, bubble.Height()});
        bubble.Grow({std::min(widest, std::ceil(m_Message->Lines().Size().x) + 1 + margins.x), bubble.Height()});
    }
    // The height comes after the width, because the width decides how many lines there are.
    SetHeight(m_Message->PreferredHeight() + margins.y);
}

// --- The list

void PhoneList::Add(const std::string& message, bool isSelf, bool isThink, bool isNarractive) {
    if (message.empty()) return;
    auto& row = messageBox.Make<StageSmsBox>();
    row.ShowMessage(isSelf, isThink, isNarractive, message);
    row.ReplaceFont();
    ShowNewest();
}

void PhoneList::Clear() {
    content->DestroyChildren();
    // Otherwise the next conversation would keep the space that a choice needed in this one.
    covered = 0;
    ShowNewest();
}

core::Json PhoneList::Rows() const {
    core::Json said = core::Json::Array();
    const auto rows = content->GetAll<StageSmsBox>(true);
    constexpr std::ptrdiff_t kMost = 40;
    // Starts at row 15 of 55, or at row 0 of 12, and goes from old to new, so that Refill adds
    // them in the right order.
    for (auto each = rows.end() - std::min(std::ssize(rows), kMost); each != rows.end(); ++each)
        said.Add((*each)->Said());
    return said;
}

void PhoneList::Refill(const core::Json& rows) {
    for (const core::Json& each : rows.Items())
        Add(each[0].ToText(), each[1].ToBool(), each[2].ToBool(), each[3].ToBool());
}

void PhoneList::ReplaceFont() {
    for (StageSmsBox* row : content->GetAll<StageSmsBox>(true)) row->ReplaceFont();
    ShowNewest();
}

void PhoneList::MakeWay(float height) {
    constexpr std::size_t kOldest = 3;
    const auto& rows = content->Children();
    // Hidden, not destroyed. Of five rows two stay, while a list of three or fewer loses none.
    for (std::size_t i = 0; rows.size() > kOldest && i < kOldest; ++i) rows[i]->SetActive(false);
    covered = height;
    ShowNewest();
}

void PhoneList::ShowNewest() {
    auto* const rows = content->Get<engine::LayoutGroup>();
    if (!rows) return;
    engine::Edges padding = rows->Padding();
    // The larger of the two and not their sum: 150 below and 400 covered make 400.
    padding.bottom = std::max(spaceBelow, covered);
    rows->SetPadding(padding);
    rows->RebuildNow();

    const float room = Transform().Height(), whole = content->Transform().Height();
    // Depths are measured from the top of the content to the foot of the visible part. This is
    // where the view stands now.
    const float seen = content->Transform().AnchoredPosition().y + room;
    // Of a message that is longer than the screen, the beginning.
    const float newest = content->Children().empty() ? 0 : content->Children().back()->Transform().Height();
    // Usually the very end. With 3000 in all, 150 of padding, a newest row of 1000, a gap of 20
    // and room for 900 it is 2730: the view then begins at 1830, one gap above the row's start at
    // 1850.
    const float wanted = std::min(whole, whole - padding.bottom - newest - rows->Gap().y + room);
    scroll->Fit(whole, room);
    // The glide starts no deeper than its goal, so it runs only downwards, even when the content
    // has become shorter.
    scroll->Reach(std::min(seen, wanted));
    gliding.Stop();
    gliding = engine::ValueTo(
        Owner(), std::min(seen, wanted), wanted, 0.2f, [this](float depth) { scroll->Reach(depth); },
        engine::Ease::Out);
}

CLASS_MEMBERS(PhoneRow, engine::Component, m_Message, m_ImageRect)
CLASS_MEMBERS(StageSmsBox, PhoneRow, ShowMessage, ReplaceFont)
CLASS_MEMBERS(PhoneList, engine::Component, spaceBelow, Add, Clear, ReplaceFont)
