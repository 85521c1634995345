// Every prop, the phone and the text-only view, each with the words of a book and with far too many of them.

#include <fmt/format.h>

#include "story/data/ZelConfig.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/data/state/ZelGameUIData.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/player/ui/ZelGameUILogic.h"
#include "story/stage/StageMono.h"
#include "story/stage/phone/StagePhone.h"
#include "story/stage/props/PaperPopUps.h"
#include "story/stage/props/phone/UIPhoneSocial.h"
#include "story/stage/text/TextReadMono.h"
#include "ui/Situations.h"
#include "ui/UIManager.h"

namespace prop_situations {
namespace {

using Logic = ZelGameUILogic;
using core::Json;

// Mixes scripts and an emoji, so that one name tries line width and glyphs together. It also goes
// into lists split at commas, bars and ampersands, so it must contain none of these.
const std::string kName = "Wilhelmina Oosterhuis-van der Kanaal 灯笼坊 🏮";
const std::string kTitle = "Ten thousand paper lanterns went up the canal last night 今夜は灯籠祭り 🏮";
// Six copies of a sentence in several scripts. The closing words show at a glance whether a layout
// has cut off the end of the text.
const std::string kWords = [] {
    std::string words;
    for (int i = 0; i < 6; ++i)
        words +=
            "The bridge carries anyone who owes nothing; all others wear boots. 纸桥只承载无所亏欠的人。종이 다리 🏮🐟 ";
    return words + "The end.";
}();
// TextOnlyChapter cuts pieces out of this by bytes. It must stay plain ASCII, or a cut could split
// a character, and at least 49 bytes long, or substr would throw.
const std::string kNews =
    "At nine the paper bridge is lit. At midnight the last lanterns of the year are read aloud, from the middle. The "
    "bridge carries anyone who owes nothing. All others are advised to wear boots.";
const Logic::Texts kLetter = {
    "Dear maker,", "you left a good deal of canal on my steps and took a lantern away. You may keep the canal.",
    "Tonight is Licence Evening at the Guild Hall. Everybody comes. Do come.", "Serrat"};

// Takes away what an earlier situation has shown. The stage of an open book stays.
void Clear() {
    // Entries can be null, so each is tested before it is switched off.
    for (const auto& [name, object] : Logic::stageDict)
        if (object && name != "StageMono") object->SetActive(false);
    // The social feed is a panel of the UIManager, so it is closed there and not through the stage
    // dictionary.
    UI::UIManager::instance->RemovePanel(UI::EUIPanel::UIPhoneSocial);
}

template <class View>
View& Shown(const char* layout, UI::PanelType layer = UI::PanelType::Window) {
    // Both the loaded object and its component are dereferenced unchecked: the layout must exist
    // and carry a View.
    return *Logic::LoadRes(layout, layer)->Get<View>();
}

// --- Lines

struct Line {
    // The order of the fields matters, because the situations below fill them by position:
    // speaker, text, then thought.
    std::string speaker, text;  // nobody: narration
    bool thought = false;
};

ZelJDNodeRef NodeOf(const Line& line) {
    // The same word serves twice, as the value of "t" and as the key under which the block lies,
    // so the two cannot disagree.
    const char* const kind = line.speaker.empty() ? "n" : "cd";
    const Json block = Json::Object({{"m", line.text}, {"c", Json::Object({{"n", line.speaker}})}});
    // The runner keeps a line's text by its key.
    const auto node = std::make_shared<ZelJDNode>(Json::Object({{"k", line.text}, {"t", kind}, {kind, block}}));
    node->ParseJson();
    // Set on the node itself, since the JSON built above has no entry for it.
    node->monologue = line.thought;
    return node;
}

// Sets up the stage as a phone talk between "mira" and `other`, then runs the lines in order. A
// line is mira's own when its speaker is "mira"; an empty speaker makes it narration.
void Phone(StagePhone::EPhoneType type, const std::string& other, std::initializer_list<Line> lines) {
    StageMono& stage = Shown<StageMono>("StageMono", UI::PanelType::Base);
    stage.Init();
    stage.ChangeUIMatchToHeight(0, {});
    const auto phone = std::make_shared<ZelPhoneStage>();
    phone->eStage = EStage::Phone;
    phone->eType = type;
    phone->selfCharacterName = "mira";
    phone->targetCharacterName = other;
    stage.ShowStage(phone, false);
    // The lines go to the phone of the stage, so they can only run after ShowStage. The temporary
    // reference holds each node until its statement ends.
    for (const Line& line : lines) stage.phone->RunNode(*NodeOf(line));
}

void TextOnly(const std::vector<Line>& lines) {
    // Named before the view is filled, so that lines spoken by "mira" are the protagonist's. The
    // value is static and stays after this situation.
    ZelGameCharacterLogic::protagonist = "mira";
    TextReadMono& view = Shown<TextReadMono>("TextRead", UI::PanelType::Base);
    view.Init();
    view.Show();
    for (const Line& line : lines) view.AddItem(*NodeOf(line), false);
}

// No two of its lines are alike, in words or in length.
void TextOnlyChapter() {
    const char* const speakers[] = {"", "bram", "mira"};
    std::vector<Line> lines;
    for (std::size_t i = 0; i < 3000; ++i)
        lines.push_back({speakers[i % 3], fmt::format("{}. {}", i, kNews.substr(i % 50, 20 + i * 37 % 120))});
    TextOnly(lines);
    Shown<TextReadMono>("TextRead", UI::PanelType::Base).SetBaseLinePosition();
}

// --- What has a state, or many parts

void Map(int view) {
    // The state is written first, because ShowUIMaze is only told which view to show, not what is
    // in it.
    Logic::m_data().AddOrReplace(ZelUIKey::MAZE, "1,1,0,0,1", false);
    Logic::m_data().AddOrReplace(ZelUIKey::MAZERES, "canal_night,market_evening,guild_hall,paper_bridge", false);
    Logic::ShowUIMaze(2, view, {});
}

// Six rows of two names, in the form that UIEliminate::Refresh describes; the fifth row is already
// done. Position "3" strikes out the whole fourth row, Dorit and Hanno, while "14" means one name:
// (14 - 10) / 2 = 2 is the third row and an even number its left side, Ivo.
void Ledger(const std::string& first, const std::string& position) {
    Logic::m_data().AddOrReplace(ZelUIKey::ELIMINATE, "0,0,0,0,1,0", false);
    // `first` becomes the left name of the first row. A comma or a bar in it would shift all names
    // after it.
    Logic::m_data().AddOrReplace(ZelUIKey::ELIMINATERES,
                                 first + "|Teo,Bram|Anneke,Ivo|Lise,Dorit|Hanno,Wim|Old Sara,Pia|Joost", false);
    Logic::ShowUIEliminate(position, {});
}

void LongFeed() {
    const std::string post = Json::Object({{"nn", kName}, {"t", kTitle}, {"c", kWords}}).ToJson();
    // The feed takes its posts as JSON text. The braces within the post do no harm, as fmt reads
    // placeholders only in the format string.
    Logic::ShowPhoneDynamic(fmt::format("[{0}, {0}, {0}]", post), {});
}

void LongSocial() {
    // This panel takes a Json array instead of text, and its posts have longer keys than those of
    // LongFeed.
    const Json post = Json::Object({{"nickname", kName}, {"content", kWords}});
    UI::UIManager::instance->Open<CtrlPhoneSocial>([&](CtrlPhoneSocial& phone) {
        phone.posts = Json::Array({post, post, post});
    });
}

void Ask(const std::string& title, const std::string& offer) {
    Logic::ShowInputVar({.name = "words", .title = title, .defaultStr = offer, .length = 80}, {});
}

// The props have a check of their own, because they are no panels and stay when those are closed.
template <auto show>
constexpr UI::Situation Prop(const char* name) {
    // The comma operator makes Clear run first; the other way round, it would hide the prop just
    // shown. As `show` is a template argument, the lambda captures nothing.
    return {name, [] { Clear(), show(); }, UI::Situation::DrivenOnly};
}

using Kind = StagePhone::EPhoneType;

// Each entry starts from a cleared screen, so they can be run in any order. The long ones use
// kWords, kTitle and kName to push a layout past its usual content.
const UI::Situations kPropSituations = {
    Prop<[] { Logic::ShowLetter(kLetter, 0, {}); }>("prop-letter"),
    Prop<[] {
        Logic::ShowLetter(kLetter, 0, {});
        // Seal needs the letter to be there, so it follows ShowLetter and fetches the view by the
        // name of its layout.
        Shown<LetterUI>("Letter").Seal();
    }>("prop-letter-closed"),
    Prop<[] {
        Logic::ShowLetter({kWords, kWords, kName}, 0.001f, {});
    }>("prop-letter-long"),
    Prop<[] {
        Logic::ShowNewsPaper({kNews, "BRIDGE*NIGHT"}, {});
    }>("prop-newspaper-plain"),
    Prop<[] {
        Logic::ShowNewsPaper({kWords, kTitle, kTitle}, {});
    }>("prop-newspaper-long"),
    Prop<[] {
        // Text, font size and seconds per character, all as texts. At 0.001 the long text is typed
        // almost at once.
        Logic::ShowBlackTypeWrite({kWords, "72", "0.001"}, {});
    }>("prop-typewriter-long"),
    Prop<[] { Logic::ShowWarningText({"The warden is on the stairs."}, {}); }>("prop-warning-any"),
    Prop<[] {
        // The empty second text selects the style without a button.
        Logic::ShowWarningText({kWords, "", "60", "0.001"}, {});
    }>("prop-warning-any-long"),
    Prop<[] {
        // Only "show" selects the style with a button, which also makes the plate 50 higher.
        Logic::ShowWarningText({kWords, "show", "60", "0.001"}, {});
    }>("prop-warning-ok-long"),
    Prop<[] { Logic::ShowPunchCard("119:42", {}); }>("prop-clock-long"),
    Prop<[] { Logic::ShowBox({}); }>("prop-box"),
    Prop<[] { Logic::ShowUISign("icon", "lantern&" + kName, "0"); }>("prop-sign-long"),
    Prop<[] { Logic::ShowUISign("picture", "bridge", "3"); }>("prop-sign-picture"),
    Prop<[] { Logic::ShowInputRoleName("Moth", false, {}); }>("prop-name"),
    Prop<[] { Ask(kTitle, kName); }>("prop-words-long"),
    Prop<[] { Map(1); }>("prop-map"),
    Prop<[] { Map(0); }>("prop-map-small"),
    Prop<[] { Map(2); }>("prop-map-place"),
    Prop<[] { Ledger("Mira", "3"); }>("prop-ledger"),
    Prop<[] { Ledger(kName, "14"); }>("prop-ledger-long"),
    Prop<[] { Logic::ShowPhoneEmail(kName, kWords + kWords, {}); }>("prop-mail-long"),
    Prop<[] {
        Logic::ShowPhoneNews({kTitle, kName, kTitle + kTitle, kWords, ""}, {});
    }>("prop-news-long"),
    Prop<LongFeed>("prop-posts-long"),
    Prop<LongSocial>("prop-social-long"),
    Prop<[] {
        Phone(Kind::Tel, "jonas", {{"mira", "Whose phone is this?"}});
    }>("prop-call-self"),
    Prop<[] {
        // The third value marks the line as a thought; where it is left out, the line is spoken.
        Phone(Kind::Tel, "teo", {{"mira", "Anyone who owes nothing.", true}});
    }>("prop-call-thought"),
    Prop<[] {
        Phone(Kind::Tel, "teo", {{"teo", "She has not slept. I can hear it from here.", true}});
    }>("prop-call-other-thought"),
    Prop<[] {
        // The long name is both the partner and the speaker, so the line belongs to the other side
        // of the call.
        Phone(Kind::Tel, kName, {{kName, kWords}});
    }>("prop-call-long"),
    Prop<[] {
        // Without a speaker the same words become narration, although the call still has its
        // partner.
        Phone(Kind::Tel, kName, {{"", kWords}});
    }>("prop-call-narration-long"),
    Prop<[] {
        // Narration, a spoken line and a thought follow each other in one chat.
        Phone(Kind::Sms, kName, {{"", kTitle}, {"mira", kWords}, {"mira", kTitle, true}});
    }>("prop-chat-long"),
    Prop<[] {
        Phone(Kind::Twitter, kName, {{"mira", kWords}, {"", kTitle}, {"mira", kTitle}});
    }>("prop-feed-long"),
    Prop<[] {
        TextOnly({{"", "A bell, and the ferry comes out of the dark, going the way it always goes."},
                  {"bram", "Up or down?"},
                  {"mira", "Across."},
                  {"bram", "That isn’t one of them."},
                  {"", "No boat has gone across in nineteen years. You can be fined for asking."},
                  {"mira", "Did you see who lit that lantern?"},
                  {"bram", "Old man. Bad knees."},
                  {"", "Something creaks. It could be the oars."}});
    }>("prop-text-only"),
    Prop<[] {
        TextOnly({{kName, kTitle}, {"", kTitle}, {"mira", kWords}});
    }>("prop-text-only-long"),
    Prop<TextOnlyChapter>("text-only-chapter"),
};

}  // namespace
}  // namespace prop_situations
