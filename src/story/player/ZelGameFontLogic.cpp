/*
 * Holds the reader's choice of font, line spacing and typing speed, and applies it to labels and
 * the typewriter. Init takes the choice from the device's settings, and the server's may then
 * replace it in memory. The settings screen works on a preview, which SaveChoiceFontChange makes
 * the choice, stores and sends. A mark with the reader's id stays in the settings until the server
 * is known to have the choice; while it is there, the device's choice wins and is sent again.
 */
#include "story/player/ZelGameFontLogic.h"

#include "engine/Engine.h"
#include "engine/ui/Label.h"
#include "net/ENetProtocolId.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/account/UserLogic.h"
#include "story/data/fonts/GameFontProfile.h"
#include "story/player/GameLogic.h"
#include "story/player/ui/ZelGameUILogic.h"
#include "story/stage/OviAnimationSettings.h"

namespace {

constexpr const char *kFontSetting = "ChoiceGameFontName", *kLineSpaceSetting = "ChoiceGameFontLineSpace",
                     *kSpeedSetting = "ChoiceGameFontSpeed", *kTipSetting = "TipGameBook",
                     *kUntoldSetting = "ChoiceGameFontUntold";  // whose choice the server does not have yet
constexpr std::string_view kBeforeTipBook = "@@";
constexpr int kTipBooks = 3;

// Changes the choice in memory only. One that comes from the server is not written to the
// settings, so the next Init starts with the device's own again.
void ChooseFont(const std::string& name, int lineSpace, int speed) {
    const auto profile = GameFontProfile::instance();
    ZelGameFontLogic::m_CurrentFontData = profile->GetDataByFontName(name);
    ZelGameFontLogic::currentFontIndex = profile->GetDataIndexByFontName(name);
    ZelGameFontLogic::currentLineSpaceIndex = lineSpace;
    ZelGameFontLogic::currentFontSpeedIndex = speed;
}

core::Settings& Settings() { return engine::Engine::Get().settings; }

void TakeChosenFont() {
    ChooseFont(Settings().GetText(kFontSetting), Settings().GetInt(kLineSpaceSetting),
               Settings().GetInt(kSpeedSetting));
}

core::Json ChosenFont() {
    return core::Json::Object({{"fontName", Settings().GetText(kFontSetting)},
                               {"lineSpace", Settings().GetInt(kLineSpaceSetting)},
                               {"fontSpeed", Settings().GetInt(kSpeedSetting)}});
}

bool IsUntold() {
    const std::string reader = Settings().GetText(kUntoldSetting);
    // The settings belong to the device, not to an account: a choice that another reader made here
    // is not sent in this one's name.
    return !reader.empty() && reader == UserLogic::instance->userData->userId();
}

// The server does not answer this. But it reads in order, so the answer to the next question says that it has arrived.
void TellChosenFont() {
    const core::Json chosen = ChosenFont();
    NetProtocolManager::Send(ENetProtocolId::ChangeGameFont, chosen, true);
    const auto next = [chosen](NetProtocol& reply) {
        // The reader may choose again before the answer comes. Then the settings differ from what
        // was sent, and the mark has to stay for the newer choice.
        if (reply.code != NetProtocol::kLost && chosen == ChosenFont()) Settings().Delete(kUntoldSetting);
    };
    NetProtocolManager::AskOnce(ENetProtocolId::GetEvaluateInfo, {}, next);
}

void TellAgain(int, const EventArgs&) {
    if (IsUntold()) TellChosenFont();
}

// A lower speed makes a longer step: at 0.8, an interval of 0.05 seconds becomes 0.0625.
float IntervalAt(int speedIndex) {
    return ZelGameFontLogic::_typeWriterCharInterval() /
           (speedIndex == 0 ? ZelGameFontLogic::normalSpeed : ZelGameFontLogic::slowSpeed);
}

}  // namespace

void ZelGameFontLogic::Init() {
    TakeChosenFont();
    fontSetDic.clear();
    slowSpeed = GameFontProfile::instance()->fontSlowSpeed;
    EventManager::AddStaticHandlerOnce(&TellAgain, {EEvent::Net_ReConnect_Success});
}

void ZelGameFontLogic::SetDataByServer(const std::string& fontName, int lineSpace, int fontSpeed) {
    // The server's values are older than the unsent choice, so they are passed over and the choice
    // is sent once more. An empty name from the server leaves everything as it is.
    if (IsUntold()) {
        TakeChosenFont();
        TellChosenFont();
    } else if (!fontName.empty()) {
        ChooseFont(fontName, lineSpace, fontSpeed);
    }
}

// --- For the stage

void ZelGameFontLogic::SetFontsDataByPos(engine::Label* text, FontSettingPos position, bool isTemp) {
    // The preview comes first, then the font that the line asks for, then the reader's own. If the
    // one that counts is null, the label keeps its look; there is no falling back to the next.
    const Font& font = isTemp ? m_TempFontData : isNodeFont ? node_FontData : m_CurrentFontData;
    if (!text || !font) return;
    engine::TextFormat format = text->Format();
    format.style.family = font->fontAsset;
    // A reference into the map, so the style found below is remembered. Where none is found the
    // entry stays null, and the next call looks again.
    FontSettingsRef& style = fontSetDic[font->fontDisplayName + "_" + std::string(core::EnumName(position))];
    if (!style) style = font->GetFontSettingByPos(position);
    if (style) {
        const bool narrow = (isTemp ? tempLineSpaceIndex : currentLineSpaceIndex) != 0;
        // Spacing is added to the height of a line in the label's own style, which grows with the size.
        const engine::TextStyle& own = engine::Fonts::Style(text->StyleName());
        if (style->fontSize > 0) format.style.size = style->fontSize;
        // Starts from the label's own style and not from its present format, or each call would
        // add the spacing once more. An own height of 30 at size 20, shown at size 24 with a
        // spacing of 4, gives 30 * 24 / 20 + 4 = 40.
        format.style.lineHeight =
            own.lineHeight * format.style.size / own.size + (narrow ? style->narrowLineSpace : style->normalLineSpace);
        format.style.bold = style->isBold;
        format.wordSpacing = style->wordSpace;
        format.letterSpacing = style->characterSpace;
    }
    // Without a style for this place, the font family alone changes.
    text->SetFormat(format);
}

void ZelGameFontLogic::ChangeFontsDataByNode(const std::string& fontDisplayName) {
    isNodeFont = !fontDisplayName.empty();
    node_FontData = isNodeFont ? GameFontProfile::instance()->FindFont(fontDisplayName) : nullptr;
}

float ZelGameFontLogic::typeWriterCharInterval() { return IntervalAt(currentFontSpeedIndex); }
float ZelGameFontLogic::tempWriterCharInterval() { return IntervalAt(tempFontSpeedIndex); }
float ZelGameFontLogic::_typeWriterCharInterval() { return OviAnimationSettings::instance().ctypewriterCharInterval(); }

bool ZelGameFontLogic::isShowTips() {
    const std::string& book = GameLogic::currentBookId;
    // Asking has an effect: the book is remembered at once, so a second call in a row for the same
    // book gives false, whatever the first one gave.
    if (std::exchange(lastTipBook, book) == book) return false;
    core::Settings& settings = engine::Engine::Get().settings;
    std::string books = settings.GetText(kTipSetting);
    int count = 0;
    // Each book in the setting has the mark before it, so counting marks counts books. "@@7@@12"
    // gives 2; book 15 still gets its tip and makes it "@@7@@12@@15", after which no further book
    // gets one.
    for (std::size_t at = 0; (at = books.find(kBeforeTipBook, at)) != books.npos; at += kBeforeTipBook.size()) ++count;
    if (count >= kTipBooks || (!books.empty() && books.find(book) != books.npos)) return false;
    settings.SetText(kTipSetting, books.append(kBeforeTipBook).append(book));
    return true;
}

// --- For the settings screen

void ZelGameFontLogic::OpenChoiceFontPanel() {
    ZelGameUILogic::ResetTipTiming();
    ZelGameUILogic::TipsPause(false);
    // Starts the preview from the present choice, so nothing counts as changed yet.
    CancelFontChange();
}

// Makes the preview equal to the choice. Opening the screen and saving need this as much as
// cancelling does; afterwards CheckHaveChange gives false.
void ZelGameFontLogic::CancelFontChange() {
    tempFontIndex = currentFontIndex;
    tempLineSpaceIndex = currentLineSpaceIndex;
    tempFontSpeedIndex = currentFontSpeedIndex;
    m_TempFontData = m_CurrentFontData;
}

bool ZelGameFontLogic::CheckHaveChange() {
    return tempFontIndex != currentFontIndex || tempLineSpaceIndex != currentLineSpaceIndex ||
           tempFontSpeedIndex != currentFontSpeedIndex;
}

void ZelGameFontLogic::ChangeFontsDataByChoice() {
    const auto profile = GameFontProfile::instance();
    // The preview's index may be -1 when the present font is not in the list. Then the font stays,
    // while spacing and speed can still be saved.
    if (tempFontIndex == currentFontIndex || tempFontIndex < 0 || tempFontIndex >= std::ssize(profile->fontDataList))
        return;
    currentFontIndex = tempFontIndex;
    m_CurrentFontData = profile->GetDataByFontIndex(currentFontIndex);
}

void ZelGameFontLogic::SaveChoiceFontChange() {
    if (!CheckHaveChange()) return;
    // Has to be asked before the calls below, which make both speeds equal.
    const bool speedChanged = tempFontSpeedIndex != currentFontSpeedIndex;
    ChangeFontsDataByChoice();
    ChangeFontsLineSpace();
    ChangeFontsSpeed();
    // The font's index has been taken over by now; this brings the preview's font data in line
    // with it.
    CancelFontChange();
    if (speedChanged) EventManager::SendEvent(EEvent::RefreshGameFontSpeed);
    // Without font data there is no name to store, so settings and server are left alone.
    if (!m_CurrentFontData) return;
    EventManager::SendEvent(EEvent::RefreshGameFont);

    const std::string& name = m_CurrentFontData->fontDisplayName;
    core::Settings& settings = Settings();
    settings.SetText(kFontSetting, name);
    settings.SetInt(kLineSpaceSetting, currentLineSpaceIndex);
    settings.SetInt(kSpeedSetting, currentFontSpeedIndex);
    // Set before sending, so that a message that gets lost is sent again after a reconnect or when
    // the server's data comes. The settings must be complete by then, as TellChosenFont reads the
    // choice from them.
    settings.SetText(kUntoldSetting, UserLogic::instance->userData->userId());
    TellChosenFont();
    NetManager::SendStatisticsData("gameChangeFont", GameLogic::currentBookId, "",
                                   std::to_string(currentLineSpaceIndex), name, std::to_string(currentFontSpeedIndex));
}

std::string ZelGameFontLogic::GetFontDisplayNameByIndex(int index) {
    // Checked here so that an index outside the list, such as -1, gives an empty name and does not
    // reach the profile.
    const bool listed = index >= 0 && index < std::ssize(GameFontProfile::instance()->fontDataList);
    const Font font = listed ? GetFontDataByIndex(index) : nullptr;
    return font ? font->fontDisplayName : "";
}

ZelGameFontLogic::Font ZelGameFontLogic::GetFontDataByIndex(int index) {
    return GameFontProfile::instance()->GetDataByFontIndex(index);
}

CLASS_MEMBERS(ZelGameFontLogic, core::Object, PROPERTY(instance), currentFontIndex, currentLineSpaceIndex,
              currentFontSpeedIndex, tempFontIndex, tempLineSpaceIndex, tempFontSpeedIndex, m_CurrentFontData,
              m_TempFontData, ALIAS(node_FontData), ALIAS(isNodeFont), fontSetDic, normalSpeed, slowSpeed, lastTipBook,
              Init, SetDataByServer, SetFontsDataByPos, ChangeFontsDataByNode, PROPERTY(typeWriterCharInterval),
              PROPERTY(tempWriterCharInterval), PROPERTY(_typeWriterCharInterval), isShowTips, OpenChoiceFontPanel,
              CheckHaveChange, SaveChoiceFontChange, CancelFontChange, ChangeFontsDataByChoice, ChangeFontsLineSpace,
              ChangeFontsSpeed, GetFontDisplayNameByIndex, GetFontDataByIndex)
