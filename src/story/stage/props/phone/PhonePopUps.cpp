/*
 * Fills the phone's pop-ups and decides when they go. The Show methods set their texts and
 * pictures before they call Open; from then on OnFrame runs two clocks, one that forgets a lone
 * tap and one that ends the pop-up after its reading time. The feed builds an object for each
 * post, routes taps on it to the same counter, and has no reading time.
 */
#include "story/stage/props/phone/PhonePopUps.h"

#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/ui/LayoutGroup.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/player/GameLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/stage/characters/Cast.h"

namespace {

// The name that the reader gave, else the book's; nothing for what is no character.
std::optional<std::string> NameInMail(const std::string& name) {
    // The display name comes first, then the cast. Without either the result is empty, and
    // WithNames leaves the braces as they are.
    const CharacterDataRef data = ZelGameCharacterLogic::GetCharacterDataByName(name);
    if (data && !data->displayName.empty()) return data->displayName;
    return FindInCast(name) ? std::optional(NameInCast(name)) : std::nullopt;
}

std::string WithNames(std::string text) {
    for (std::size_t open = 0; (open = text.find('{', open)) != text.npos;) {
        const std::size_t close = text.find('}', open);
        if (close == text.npos) break;
        const std::optional<std::string> name = NameInMail(text.substr(open + 1, close - open - 1));
        if (name) text.replace(open, close - open + 1, *name);
        // Goes on behind an inserted name, so that braces within it are not replaced in turn;
        // after an unknown one it moves a single character, to find a brace nested inside. In "Hi
        // {mira}!" with the name "Mi", six characters at 3 give way to two, and the search resumes
        // at 5.
        open += name ? name->size() : 1;
    }
    return text;
}

}  // namespace

// --- Putting it away

void PhonePopUp::OnClick() {
    // The tap is counted inside this call: without the line, taps would have no effect.
    core::Log::Info("click Screen count={}", ++clickCount);
    if (clickCount >= 2) Finish();
}

void PhonePopUp::InitClickState() {
    clickCount = 0;
    timer = 0;
}

// Seconds. A Chinese letter takes as long as three Latin ones, and has as many bytes.
float PhonePopUp::TimeToRead() const {
    constexpr float kLeast = 10, kForAByte = 0.1f;
    std::size_t bytes = 0;
    for (const engine::Label* each : Owner().GetAll<engine::Label>()) bytes += each->PlainText().size();
    // 250 bytes give 25 seconds; 60 would give 6, and so get the least, 10.
    return std::max(kLeast, kForAByte * static_cast<float>(bytes));
}

void PhonePopUp::OnFrame(float dt) {
    // Both clocks stop while the story stands.
    if (GameLogic::Stands()) return;
    // With an interval of 3, a second tap after 2 seconds finishes, while one after 4 counts as a
    // first tap again.
    if (clickCount > 0 && (timer += dt) > intervalTime) InitClickState();
    if (engine::Engine::Get().pointers->First().dragging) {  // who scrolls still reads
        InitClickState();
        allTimer = 0;
    }
    if (TimesOut() && (allTimer += dt) > TimeToRead()) Finish();
}

void PhonePopUp::Hide() {
    // Show does not reset the tap count, so a tap left over here could count towards the next
    // pop-up.
    InitClickState();
    allTimer = 0;
    StoryPopUp::Hide();
}

// --- Mail and news

void PhoneMailUI::Show(const std::string& name, const std::string& message, Callback completion) {
    allTimer = 0;
    nameText->SetText(name);
    msgText->SetText(WithNames(message));
    Open(std::move(completion));
}

void PhoneNewsUI::Show(const PhoneNewsData& news, Callback completion) {
    allTimer = 0;
    topText->SetText(news.top);
    topTitleText->SetText(news.topTitle);
    titleText->SetText(news.msgTitle);
    msgText->SetText(news.msg);
    // Kept before the first change, as the layout's picture is lost afterwards. The optional tells
    // "not yet kept" from a layout that has no picture.
    if (!usualPicture) usualPicture = image->GetSprite();
    const engine::SpriteRef own =
        news.imagePath.empty() ? nullptr : ZelResourceManager::GetPhoneNewsSprite(news.imagePath);
    image->SetSprite(own ? own : *usualPicture);
    Open(std::move(completion));
}

// --- The feed

void DynamicMsgItemUI::ShowMsg(const DynamicMsgData& post, StoryPopUp::Callback action) {
    m_action = std::move(action);
    // Empty fields, and a head that is not found, leave what the template shows.
    if (!post.name.empty()) nameText->SetText(post.name);
    if (!post.time.empty()) timeText->SetText(post.time);
    if (!post.msg.empty()) msgText->SetText(post.msg);
    if (post.imgName.empty()) return;
    if (engine::SpriteRef head = ZelResourceManager::GetDynamicHeadSprite(post.imgName)) headSprite->SetSprite(head);
}

void PhoneDynamicUI::Init() {
    PhonePopUp::Init();
    Clear(0);
}

std::vector<DynamicMsgData> PhoneDynamicUI::GetDataFromJson(const std::string& text) const {
    std::vector<DynamicMsgData> posts;
    try {
        const core::Json list = core::Json::Parse(text);
        // The values go in by position, so their order must match the fields of DynamicMsgData. An
        // error is logged, and the posts read before it are still returned.
        for (const core::Json& each : list.Items())
            posts.push_back({each.GetText("hi"), each.GetText("nn"), each.GetText("t"), each.GetText("c")});
    } catch (const core::JsonError& error) {
        core::Log::Error("The posts of a feed cannot be read: {}", error.what());
    }
    return posts;
}

void PhoneDynamicUI::Show(const std::string& json, Callback completion) {
    Clear(0);
    for (const DynamicMsgData& each : GetDataFromJson(json))
        post.Make<DynamicMsgItemUI>().ShowMsg(each, {this, &PhonePopUp::OnClick});
    Open(std::move(completion));
    // Fit needs the height with the new posts, so the rows are laid out now.
    if (auto* const list = content->Get<engine::LayoutGroup>()) list->RebuildNow();
    scroll->Fit(content->Transform().Height(), scroll->Owner().Parent()->Transform().Height());
}

// Destroys from the back until `first` posts are left: of five, Clear(2) keeps the first two. A
// negative number counts as 0. The loop ends only because Destroy takes the child out of the list
// at once.
void PhoneDynamicUI::Clear(int first) {
    while (std::cmp_greater(content->Children().size(), std::max(first, 0))) content->Children().back()->Destroy();
}

void PhoneDynamicUI::Hide() {
    Clear(0);
    PhonePopUp::Hide();
}

CLASS_MEMBERS(PhonePopUp, StoryPopUp, intervalTime, allTimer, clickCount, OnClick, InitClickState)
CLASS_MEMBERS(PhoneMailUI, PhonePopUp, Show)
CLASS_MEMBERS(PhoneNewsUI, PhonePopUp, Show)
CLASS_MEMBERS(DynamicMsgItemUI, engine::Component, m_action, ShowMsg, OnItemClick)
CLASS_MEMBERS(PhoneDynamicUI, PhonePopUp, Show, GetDataFromJson, Clear, OnCloseScroll)
