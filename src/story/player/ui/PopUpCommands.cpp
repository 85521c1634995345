// The commands by which a story opens its pop-ups, hangs up signs and plays its two games.

#include <fmt/ranges.h>

#include "app/helpers/Extensions.h"
#include "app/time/CoroutineManager.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "engine/io/Assets.h"
#include "story/data/ZelConfig.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/player/ForWriters.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/ui/ZelGameUILogic.h"
#include "story/stage/StageMono.h"
#include "story/stage/props/HandPopUps.h"
#include "story/stage/props/InputPopUps.h"
#include "story/stage/props/PaperPopUps.h"
#include "story/stage/props/TypedPopUps.h"
#include "story/stage/props/UISign.h"
#include "story/stage/props/games/UIEliminate.h"
#include "story/stage/props/games/UIMaze.h"
#include "story/stage/props/phone/PhonePopUps.h"

namespace popups {
namespace {

using Logic = ZelGameUILogic;
using Callback = Logic::Callback;
using Texts = std::vector<std::string>;

constexpr int kPlaces = 4;  // of the map

// Null when its layout is missing, or is of something else; the log says so.
template <class View>
View* Find(const std::string& layout, UI::PanelType layer = UI::PanelType::Window) {
    // The layer matters only to LoadRes. The component is looked up afterwards, so a layout of the
    // wrong kind has been loaded by the time the log reports it.
    engine::RectTransform* const object = Logic::LoadRes(layout, layer);
    View* const view = object ? object->Get<View>() : nullptr;
    if (object && !view) core::Log::Error("The layout {} is no {}.", layout, View::StaticType().name);
    return view;
}

// For views whose Init takes no arguments. The two input pop-ups need some, so they call Find and
// then Init themselves.
template <class View>
View* Fresh(const std::string& layout) {
    View* const view = Find<View>(layout);
    if (view) view->Init();
    return view;
}

std::string Saved(const std::string& key) { return Extensions::GetValue(Logic::m_data().m_information, key); }

// One that the story has closed is made anew, so that it shows nothing of what it was.
template <class Game>
Game* FindGame(const std::string& layout, const char* progress) {
    engine::SceneObject* const before = Logic::GetStageObject(layout);
    // OpensGame empties the progress when the story closes the game. The old object has to go
    // before Find, which could otherwise come upon it again.
    if (before && Saved(progress).empty()) before->Destroy();
    return Find<Game>(layout);
}

// The saved list of that key, with at least so many fields.
Texts SavedFields(const std::string& key, std::size_t count) {
    Texts fields = Extensions::ToStringList(Saved(key), ',');
    // Only ever lengthens: two saved fields with a count of 5 get three times FALSE, while a
    // longer list keeps its extra fields and SaveFields writes them back.
    if (fields.size() < count) fields.resize(count, ZelUIKey::FALSE);
    return fields;
}

// The counterpart of SavedFields. The comma separates, so no field may contain one.
void SaveFields(const std::string& key, const Texts& fields) {
    Logic::UploadToServer(key, fmt::to_string(fmt::join(fields, ",")));
}

// The reader has finished with it, so the story goes on whatever the stage was doing when it was cleared.
void GoOn() {
    // Takes back what HoldFor has set, and does so before the event, so that whoever handles it
    // finds the stage free.
    ZelGameJLogic::animationPlaying = false;
    ZelGameJLogic::completed = true;
    EventManager::SendEvent(EEvent::Stage_NextAction, {false});
}

// It stays, and a tap goes on, as with a line.
void AwaitTap() {
    // Sets the same flags as GoOn but sends no event: the next action is left to the reader's tap,
    // and the timing of the tip starts over.
    ZelGameJLogic::animationPlaying = false;
    ZelGameJLogic::completed = true;
    Logic::RestartTipTiming();
}

// The story waits from now on. `open` runs when workers have decoded the layout's pictures and the line has left, and
// not over a panel that the reader has opened meanwhile.
void HoldFor(const char* layout, std::function<void()> open) {
    // Set at once and not when the pop-up appears, since decoding and clearing take time in which
    // the story must not move on. GoOn and AwaitTap set both flags back.
    ZelGameJLogic::completed = false;
    ZelGameJLogic::animationPlaying = true;
    const auto show = [open = std::move(open)] { GameLogic::WhenInView(open); };
    // Second of three steps: the pictures are prepared, then the stage finishes its current line,
    // then `show` waits until the story is in view. Without a stage there is no line to finish.
    const auto clear = [show] {
        if (const auto stage = ZelGameJLogic::stageMono) return stage->main->CompleteCurrent(show);
        show();
    };
    // A layout that is not found has no pictures to prepare. The steps still run, and Find then
    // reports the missing layout.
    const auto file = engine::Assets::Get().GetLayout(layout);
    engine::Assets::Get().Prepare(file ? file->Pictures() : Texts{}, GameLogic::WhileOpen(clear));
}

// --- Pop-ups that only have to be opened

Texts LinesOf(const core::Json& list) {
    Texts lines;
    for (const core::Json& line : list.Items()) lines.push_back(line.ToText());
    return lines;
}

void OpenSocial(ZelCommand&) {
    // It goes with the next tap, which must not be one that was meant for the line before.
    constexpr float kUntilSeen = 0.6f;
    Logic::ShowUI(UI::EUIPanel::UIPhoneSocial);
    // Until this runs the flags from HoldFor still stand. This pop-up never calls GoOn, as it has
    // no end of its own that would report back.
    CoroutineManager::WaitForSecondsExec(kUntilSeen, GameLogic::WhileOpen(AwaitTap));
}

// One row of the table below. `open` is a plain function pointer, so the lambdas there cannot
// capture and get what they need from the command.
struct PopUp {
    std::string_view command;
    const char* layout;
    void (*open)(ZelCommand& cmd);
    // When false, ExeCommand passes over a command without parameters: the story is not held and
    // nothing opens.
    bool opensEmpty = true;  // without any parameter
};

// HoldFor prepares the pictures of the layout named here, while the Show function loads a layout
// by its own name. The two must match, or the wrong pictures are decoded beforehand. A new pop-up
// of this kind needs a row here and no branch in ExeCommand.
constexpr PopUp kPopUps[] = {
    {ZelConfig::open_ui_typeText, "BlackTypeWrite", [](ZelCommand& cmd) { Logic::ShowBlackTypeWrite(cmd, GoOn); },
     false},
    {ZelConfig::open_ui_warningText, "WarningText", [](ZelCommand& cmd) { Logic::ShowWarningText(cmd, GoOn); }, false},
    {ZelConfig::open_ui_newpaper, "NewsPaper", [](ZelCommand& cmd) { Logic::ShowNewsPaper(cmd, GoOn); }},
    {ZelConfig::open_ui_punchcard, "PunchCard", [](ZelCommand& cmd) { Logic::ShowPunchCard(cmd, GoOn); }},
    {ZelConfig::open_ui_letter, "Letter", [](ZelCommand& cmd) { Logic::ShowLetter(cmd, GoOn); }},
    {ZelConfig::open_ui_giftBox, "Box", [](ZelCommand&) { Logic::ShowBox(GoOn); }},
    {ZelConfig::open_ui_inputName, "InputChName",
     [](ZelCommand& cmd) { Logic::ShowInputRoleName(cmd.GetText("n"), cmd.GetBoolParam("openInputNameSn"), GoOn); }},
    {ZelConfig::open_ui_inputVar, "InputVar",
     [](ZelCommand& cmd) { Logic::ShowInputVar(cmd.GetCommandStruct<InputVar>(), GoOn); }},
    {ZelConfig::open_ui_phoneSocial, "UIPhoneSocial", OpenSocial},
    {ZelConfig::open_ui_phonedynamic, "PhoneDynamic",
     [](ZelCommand& cmd) { Logic::ShowPhoneDynamic(cmd.param()["arr"].ToJson(), GoOn); }},
    {ZelConfig::open_ui_phonemail, "PhoneMail",
     [](ZelCommand& cmd) {
         Logic::ShowPhoneEmail(cmd.GetText("openPhoneMailName"), cmd.GetText("openPhoneMailMsg"), GoOn);
     }},
    {ZelConfig::open_ui_phonenews, "PhoneNews",
     [](ZelCommand& cmd) {
         // The fields are filled by position, so their order must follow PhoneNewsData.
         Logic::ShowPhoneNews({cmd.GetText("openPhoneNewsTop"), cmd.GetText("openPhoneNewsTopTitle"),
                               cmd.GetText("openPhoneNewsMsgTitle"), cmd.GetText("openPhoneNewsMsg"),
                               cmd.GetText("openPhoneNewsImagePath")},
                              GoOn);
     }},
};

// --- Commands with a state. Each answers whether it marks the reader's place.

bool HangSign(const ZelCommand& cmd) {
    // Read into strings of their own, because the lambda at the end runs later and takes copies of
    // them.
    const std::string kind = cmd.GetText("openAnimType"), image = cmd.GetText("openAnimNamepath"),
                      parameter = cmd.GetText("openAnimParam");
    if (kind != ZelUIKey::ICON && kind != ZelUIKey::PICTURE) {
        core::Log::Warning("无效动画指令:{}{}", kind, ForWriters("\"openAnimType\" may be icon or picture"));
        return true;
    }
    // Nothing changes on the stage, so the story goes on and the node is not marked as the
    // reader's place.
    if (image.empty()) {
        GoOn();
        return false;
    }
    // There is one sign, so whoever returns finds none of the other kind.
    const char* const other = kind == ZelUIKey::ICON ? ZelUIKey::PICTURE : ZelUIKey::ICON;
    // Sent only when something is saved there, which spares the server an empty update for each
    // sign.
    if (!Saved(other).empty()) Logic::UploadToServer(other, "");
    // Closing also empties the saved sign, else it would hang there again for a reader who
    // returns.
    if (image == ZelUIKey::CLOSE) {
        Logic::UploadToServer(kind, "");
        Logic::CloseUI("UISign");
        GoOn();
        return true;
    }
    const bool isOnPhone = ZelGameJLogic::stageMono && ZelGameJLogic::stageMono->curStage == EStage::Phone;
    // An image "rain" with parameter "1" is saved as "rain|1", followed by the ONPHONE mark if the
    // phone is on stage. It is saved before the sign is shown, so leaving while the pictures load
    // does not lose it.
    Logic::UploadToServer(kind, image + "|" + parameter + (isOnPhone ? ZelUIKey::ONPHONE : ""));
    HoldFor("UISign", [=] {
        Logic::ShowUISign(kind, image, parameter);
        // With parameter "1" the story runs on beneath the sign; with any other value it waits for
        // a tap.
        parameter == "1" ? GoOn() : AwaitTap();
    });
    return true;
}

// True when the command opens its game, whose names it then saves; else the game's state is forgotten.
bool OpensGame(const ZelCommand& cmd, const char* progress, const char* names) {
    // Both keys are emptied, and the empty progress is what later makes FindGame build the game
    // anew.
    if (!cmd.GetBoolParam("op")) {
        Logic::UploadToServer(progress, "");
        Logic::UploadToServer(names, "");
        return false;
    }
    // Without paths the names saved earlier stay in use, so a later command can open the same game
    // and leave them out.
    if (const std::string paths = cmd.GetListToString("paths"); !paths.empty()) Logic::UploadToServer(names, paths);
    return true;
}

void PlayMaze(const ZelCommand& cmd) {
    if (!OpensGame(cmd, ZelUIKey::MAZE, ZelUIKey::MAZERES)) {
        Logic::CloseUIMaze();
        return GoOn();
    }
    // A position that is missing or not a number means the first place, 0. A number outside 0 to 3
    // is refused below, before the story is held.
    const int index = core::TryParseInteger<int>(cmd.GetText("position")).value_or(0);
    if (index < 0 || index >= kPlaces) {  // nothing on the map would take a tap
        core::Log::Error("The map has no place {}.", index);
        return GoOn();
    }
    HoldFor("UIMaze", [index] {
        Logic::ShowUIMaze(index, 1, [index] {
            // Saved before the story goes on, so that the next node already finds this choice in
            // the progress.
            Logic::UploadMazeToServer(index);
            GoOn();
        });
    });
}

void PlayEliminate(const ZelCommand& cmd) {
    // Closing only clears the saved state here. The next opening finds the progress empty, and
    // FindGame replaces the object.
    if (!OpensGame(cmd, ZelUIKey::ELIMINATE, ZelUIKey::ELIMINATERES)) return GoOn();
    // The position is copied as text, since the command is only a reference and the lambda runs
    // later. It is split into numbers when the reader has finished.
    HoldFor("UIEliminate", [position = cmd.GetText("position")] {
        Logic::ShowUIEliminate(position, [position] {
            Logic::UploadEliminateToServer(Extensions::ToNumberList(position));
            GoOn();
        });
    });
}

}  // namespace
}  // namespace popups

// Finds the command by name: the colour, signs and games have branches of their own, and
// everything else is looked up in kPopUps. A name that is in neither does nothing. `isAddKey`
// comes from the caller and can only be turned off here.
void ZelGameUILogic::ExeCommand(ZelJDNode& node, bool& isAddKey) {
    const ZelCommandRef cmd = node.cmd();
    const std::string name = cmd->cmd();
    if (name == ZelConfig::ui_set) {
        currentColor = cmd->GetText("n");
        UpdateStageUI();
        // Saved as JSON under the name of the stage's UI and not as a plain text, so that it comes
        // back as a UIEffect record by way of ParseServerToUI.
        UpdateJsonToServer(ZelUIKey::UIStage, core::Json::Object({{"uicolor", currentColor}}));
    } else if (name == ZelConfig::open_ui_sign || name == ZelConfig::open_ui_sign2) {
        // Joined with &= so that a sign which marks no place can clear the flag, while one that
        // does cannot set it against the caller's wish.
        isAddKey &= popups::HangSign(*cmd);
    } else if (name == ZelConfig::open_ui_maze || name == ZelConfig::open_ui_eliminate) {
        name == ZelConfig::open_ui_maze ? popups::PlayMaze(*cmd) : popups::PlayEliminate(*cmd);
    } else if (const auto* const found = std::ranges::find(popups::kPopUps, name, &popups::PopUp::command);
               found != std::end(popups::kPopUps) && (found->opensEmpty || cmd->Count() > 0)) {
        node.instant = false;  // a letter's node is read as one that does not wait
        // `found` points into a constant table that lives as long as the program, so only the
        // command has to be held by the lambda.
        popups::HoldFor(found->layout, [found, cmd] { found->open(*cmd); });
    }
}

// --- Pop-ups

void ZelGameUILogic::ShowBlackTypeWrite(ZelCommand& cmd, Callback done) {
    // Turns the command into a list whose order the other overload relies on: it passes fields 0
    // to 3 to TypeText by position.
    ShowBlackTypeWrite({cmd.GetText("openTypeTextC"), cmd.GetText("openTypeTextFs"), cmd.GetText("openTypeTextOs"),
                        cmd.GetText("openTypeTextDst")},
                       std::move(done));
}

void ZelGameUILogic::ShowBlackTypeWrite(const Texts& list, Callback done) {
    auto* const view = popups::Fresh<BlackTypeWriteMono>("BlackTypeWrite");
    if (!view) return;
    const auto at = [&](int index) { return Extensions::GetValueByIndex(list, index); };
    view->Show();
    view->TypeText(at(0), at(1), at(2), at(3), std::move(done));
}

void ZelGameUILogic::ShowWarningText(ZelCommand& cmd, Callback done) {
    // The list holds texts only, so the switch becomes "show" or an empty text.
    ShowWarningText({cmd.GetText("effectWarningTextC"), cmd.GetBoolParam("effectWarningTextSb") ? "show" : "",
                     cmd.GetText("effectWarningTextFs"), cmd.GetText("effectWarningTextOs")},
                    std::move(done));
}

void ZelGameUILogic::ShowWarningText(const Texts& list, Callback done) {
    auto* const view = popups::Fresh<WarningTextMono>("WarningText");
    if (!view) return;
    const auto at = [&](int index) { return Extensions::GetValueByIndex(list, index); };
    view->Show();
    view->WarningText(at(0), at(1), at(2), at(3), std::move(done));
}

void ZelGameUILogic::ShowNewsPaper(ZelCommand& cmd, Callback done) {
    ShowNewsPaper({cmd.GetText("content"), cmd.GetText("title1"), cmd.GetText("title2")}, std::move(done));
}

void ZelGameUILogic::ShowNewsPaper(const Texts& list, Callback done) {
    if (auto* const view = popups::Fresh<NewsPaperUI>("NewsPaper")) view->Show(list, std::move(done));
}

void ZelGameUILogic::ShowPunchCard(ZelCommand& cmd, Callback done) {
    // Here the time comes from the command as a number; the overload below takes it as a text.
    if (auto* const view = popups::Fresh<PunchCardUI>("PunchCard")) view->Show(cmd.GetIntParam("s"), std::move(done));
}

void ZelGameUILogic::ShowPunchCard(const std::string& time, Callback done) {
    if (auto* const view = popups::Fresh<PunchCardUI>("PunchCard")) view->Show(time, std::move(done));
}

void ZelGameUILogic::ShowLetter(ZelCommand& cmd, Callback done) {
    // The interval is 0 for a letter opened by the story; other callers can choose their own.
    ShowLetter(popups::LinesOf(cmd.param()["c"]), 0, std::move(done));
}

void ZelGameUILogic::ShowLetter(const Texts& lines, float interval, Callback done) {
    if (auto* const view = popups::Fresh<LetterUI>("Letter")) view->Show(lines, interval, std::move(done));
}

void ZelGameUILogic::ShowPhoneNews(const PhoneNewsData& news, Callback done) {
    if (auto* const view = popups::Fresh<PhoneNewsUI>("PhoneNews")) view->Show(news, std::move(done));
}

void ZelGameUILogic::ShowPhoneEmail(const std::string& name, const std::string& message, Callback done) {
    if (auto* const view = popups::Fresh<PhoneMailUI>("PhoneMail")) view->Show(name, message, std::move(done));
}

void ZelGameUILogic::ShowPhoneDynamic(const std::string& json, Callback done) {
    if (auto* const view = popups::Fresh<PhoneDynamicUI>("PhoneDynamic")) view->Show(json, std::move(done));
}

void ZelGameUILogic::ShowBox(Callback done) {
    if (auto* const view = popups::Fresh<BoxUI>("Box")) view->Show(std::move(done));
}

void ZelGameUILogic::ShowInputRoleName(const std::string& bindingName, bool useSystemName, Callback done) {
    auto* const view = popups::Find<InputChNameUI>("InputChName");
    if (!view) return;
    // Init comes before Show, as it tells the view which character is to be named and whether it
    // starts from the system's name.
    view->Init(bindingName, useSystemName ? "name" : "");
    view->Show(std::move(done));
}

void ZelGameUILogic::ShowInputVar(const InputVar& input, Callback done) {
    auto* const view = popups::Find<InputVarUI>("InputVar");
    if (!view) return;
    view->Init(input);
    view->Show(std::move(done));
}

void ZelGameUILogic::ShowUISign(const std::string& kind, const std::string& image, const std::string& parameter) {
    // A sign left on the phone goes back to the Bottom layer first, because that is the layer in
    // which Find asks for it. Without a sign this does nothing.
    HangSignOver(EStage::Main);
    auto* const sign = popups::Find<UISign>("UISign", UI::PanelType::Bottom);
    if (!sign) return;
    // Only now does a sign surely exist, so this second move also reaches one that was just
    // loaded, and puts it on the phone if that is the current stage.
    if (ZelGameJLogic::stageMono) HangSignOver(ZelGameJLogic::stageMono->curStage);
    // A parameter that is not a number counts as 0.
    sign->Show(kind, image, core::TryParseInteger<int>(parameter).value_or(0));
}

void ZelGameUILogic::HangSignOver(EStage stage) {
    engine::SceneObject* const sign = GetStageObject("UISign");
    if (!sign) return;
    const bool isPhone = stage == EStage::Phone;
    // EStage::Phone may be passed only while there is a stage, whose phone is used here without a
    // check. ShowUISign takes the value from that stage itself.
    sign->SetParent(isPhone ? ZelGameJLogic::stageMono->phone->signs.Get()
                            : UI::UIManager::instance->GetParent(UI::PanelType::Bottom));
}

// --- The map and the book of names

void ZelGameUILogic::ShowUIMaze(int index, int type, Callback done) {
    auto* const map = popups::FindGame<UIMaze>("UIMaze", ZelUIKey::MAZE);
    if (!map) return;
    map->Init(index, popups::Saved(ZelUIKey::MAZE), popups::Saved(ZelUIKey::MAZERES), std::move(done));
    // Type 1 is the view in which PlayMaze lets the reader choose, 0 the simple one, and any other
    // number the detailed one. Init has to come first, as it hands over the progress and the
    // names.
    type == 1 ? map->ShowMain() : type == 0 ? map->ShowSimple() : map->ShowDetail();
}

void ZelGameUILogic::CloseUIMaze() {
    // Looks only at what is on the stage. Find would load a map just to close it.
    const engine::SceneObject* const object = GetStageObject("UIMaze");
    if (auto* const map = object ? object->Get<UIMaze>() : nullptr) map->Close();
}

void ZelGameUILogic::UploadMazeToServer(int index) {
    using popups::kPlaces;  // their flags, then the number of the one that was chosen last
    // From five FALSE fields, index 2 gives FALSE, FALSE, TRUE, FALSE, 2. A later index 0 gives
    // TRUE, FALSE, TRUE, FALSE, 0: flags add up, while the last field is replaced.
    Texts fields = popups::SavedFields(ZelUIKey::MAZE, kPlaces + 1);
    // An index outside the map sets no flag, yet is still written as the last choice.
    if (index >= 0 && index < kPlaces) fields[static_cast<std::size_t>(index)] = ZelUIKey::TRUE;
    fields[kPlaces] = std::to_string(index);
    popups::SaveFields(ZelUIKey::MAZE, fields);
}

void ZelGameUILogic::ShowUIEliminate(const std::string& position, Callback done) {
    auto* const book = popups::FindGame<UIEliminate>("UIEliminate", ZelUIKey::ELIMINATE);
    if (!book) return;
    book->Init(std::move(done));
    // The progress is read when the book opens, so it shows the rows finished earlier; the current
    // position is passed beside it and is saved only at the end.
    book->Refresh(popups::Saved(ZelUIKey::ELIMINATE), position, popups::Saved(ZelUIKey::ELIMINATERES));
}

void ZelGameUILogic::UploadEliminateToServer(const std::vector<int>& rows) {
    constexpr int kRows = 6;
    Texts fields = popups::SavedFields(ZelUIKey::ELIMINATE, kRows);
    // Rows 1, 4 and 9 set fields 1 and 4, and 9 is skipped. A row given twice changes nothing
    // more, and rows saved before stay TRUE.
    for (const int row : rows)
        if (row >= 0 && row < kRows) fields[static_cast<std::size_t>(row)] = ZelUIKey::TRUE;
    popups::SaveFields(ZelUIKey::ELIMINATE, fields);
}
