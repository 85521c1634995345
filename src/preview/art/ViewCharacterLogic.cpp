/*
 * Keeps the chosen character, steps through the variants of its parts and draws them on the
 * character node. ReLoad is the usual way in: it looks for the art on the device and draws, or
 * else starts a download and leaves the drawing to the event that follows it. The pictures of each
 * part are checked in the same way just before they are drawn. Name and node are static; the name
 * is also kept in the settings, and without a node nothing is drawn.
 */
#include "preview/art/ViewCharacterLogic.h"

#include <optional>

#include "core/Files.h"
#include "core/Utf.h"
#include "engine/Engine.h"
#include "preview/art/GamePreView.h"
#include "preview/art/NameLists.h"
#include "preview/art/ViewDownloadLogic.h"
#include "resource/downloads/ImageDownload.h"
#include "story/data/book/ZelResourceManager.h"

namespace {

using Characters = ZelGameCharacterLogic;
constexpr const char* kCharacterSetting = "CurrentCharName";

// Each once, though it may have several layers. Nothing when the art has no such list.
std::optional<std::vector<std::string>> VariantsOf(const OviCharacterArtDef& art, const ZelCharacter& look,
                                                   const std::string& part) {
    // An unknown part gives an empty list, not nothing: the caller then finds no neighbour but
    // still draws the part.
    std::vector<std::string> names;
    if (part == "body") {
        for (const BodyArtDefRef& each : art.bodies)
            if (each && each->body) names.push_back(each->body->name);
    } else if (part == "face") {
        // Faces belong to a body, so the choice depends on the one that is worn now.
        const BodyArtDefRef body = art.GetBodyByString(look.body());
        if (!body) return std::nullopt;
        for (const PartArtDefRef& each : body->faces)
            if (each) names.push_back(each->name);
    } else if (part == "hair" || part == "clothes") {
        const PartCollectionRef collection = art.GetPartCollections(part == "hair" ? "Hair" : "Clothes");
        if (!collection) return std::nullopt;
        names = collection->GetOviCharacterPartArtDefSetString();
    }
    return names;
}

}  // namespace

void ViewCharacterLogic::Init() {
    // The name has two overloads; the cast picks the one that takes an event. It serves both
    // events and tells the direction by their number.
    const auto step = static_cast<void (*)(int, const EventArgs&)>(&FrontOrNextCharacter);
    EventManager::AddStaticHandler(step, {EEvent::PreView_FrontChar, EEvent::PreView_NextChar});
    EventManager::AddStaticHandler(&DownloadCharcterInfoComplate, {EEvent::PreView_DownloadCharcterInfoComplate});
    EventManager::AddStaticHandler(&DownloadCharcterTexComplate, {EEvent::PreView_DownloadCharacterTexComplate});
    // Read before LoadDefault, which takes the first character of the book only when no name was
    // stored.
    m_CurrentCharName = engine::Engine::Get().settings.GetText(kCharacterSetting);
    LoadDefault();
}

std::vector<std::string> ViewCharacterLogic::characterNameList() {
    // Paths, not names: SetCurrentCharName expects one of these.
    return DistinctNames(ZelResourceManager::characters(), &CharacterDef::path);
}

void ViewCharacterLogic::LoadDefault() {
    if (!m_CurrentCharName.empty()) return ReLoad();
    // With no characters loaded nothing is chosen, and the name stays empty.
    if (const std::vector<std::string> paths = characterNameList(); !paths.empty()) SetCurrentCharName(paths.front());
}

void ViewCharacterLogic::SetCurrentCharName(const std::string& charName) {
    for (const CharacterDefRef& each : ZelResourceManager::characters()) {
        // An unknown path changes nothing and sends no event. The first record with the path wins.
        if (!each || each->path.empty() || each->path != charName) continue;
        engine::Engine::Get().settings.SetText(kCharacterSetting, m_CurrentCharName = each->name);
        return EventManager::SendEvent(EEvent::PreView_SelectCharacter);
    }
}

void ViewCharacterLogic::SetCharacterNode(CharacterNode* cn) {
    characterNode = cn;
    // Draws at once, as the character may have been chosen before there was a node to show it.
    ReLoad();
}

void ViewCharacterLogic::ReLoad() {
    // The check answers true when drawing has to wait, so only false leads on.
    if (!m_CurrentCharName.empty() && !CheckDownloadCharacterInfo()) RefreshCharacter();
}

void ViewCharacterLogic::FrontOrNextCharacter(int event, const EventArgs& args) {
    if (!args.empty()) FrontOrNextCharacter(args[0].ToText(), event != static_cast<int>(EEvent::PreView_FrontChar));
}

void ViewCharacterLogic::FrontOrNextCharacter(const std::string& part, bool isNext) {
    const ArtDefRef art = Characters::GetCharacterArtDef(m_CurrentCharName);
    const ZelCharacterRef look = art && !part.empty() ? Characters::GetZelCharacter(m_CurrentCharName) : nullptr;
    const auto names = look ? VariantsOf(*art, *look, part) : std::nullopt;
    // Stops when the character, its art or the list for this part is missing.
    if (!names) return;

    // Goes round the ends: from the first of three names, back gives (0 + 3 - 1) % 3 = 2, the
    // last. If the present value is not in the list, nothing is changed.
    if (const auto beside = NameBeside(*names, part == "body" ? look->body() : look->GetPartValue(part), isNext)) {
        if (part == "body") look->SetBodyExt({});  // the list has whole names
        look->SetPartValue(part, *beside);
        Characters::SetCharacter(*look);
        // The new body brings its own faces, so the face has to be drawn again with it.
        if (part == "body") ShowCharacterPart(*look, "face");
    }
    ShowCharacterPart(*look, part);
    if (GamePreView::instance) GamePreView::instance->CharacterUpdate();
}

// --- Drawing

void ViewCharacterLogic::RefreshCharacter() {
    if (!ZelResourceManager::bookInfoObject) return;
    Characters::LoadCharacterExt(m_CurrentCharName, 1);
    // If no such character is found the picture stays as it was, but the menus are still updated.
    if (const ZelCharacterRef look = Characters::GetZelCharacter(m_CurrentCharName, true)) ShowCharacter(*look);
    if (GamePreView::instance) GamePreView::instance->CharacterUpdate();
}

void ViewCharacterLogic::ShowCharacter(const ZelCharacter& look) {
    if (!characterNode) return;
    for (const char* part : kParts) ShowCharacterPart(look, part);
    // Shown after its parts are set. A part whose pictures are still missing keeps its old layers
    // until they arrive.
    characterNode->Show();
}

void ViewCharacterLogic::ShowCharacterPart(const ZelCharacter& look, const std::string& part) {
    const auto layers = Characters::GetCharacterPartData(look, part);
    // The check comes last because it may start a download, which would be for nothing without
    // layers or a node.
    if (layers && characterNode && !CheckDownloadCharacterTex(layers)) characterNode->ChangeAny(*layers, 0);
}

// --- Fetching

bool ViewCharacterLogic::CheckDownloadCharacterInfo() {
    // False although nothing was checked: RefreshCharacter makes the same test and stops there.
    if (!ZelResourceManager::bookInfoObject) return false;
    const std::string art = core::ToLower(ZelResourceManager::GetArtPath(m_CurrentCharName));
    // True although nothing is fetched, which keeps the caller from drawing a character without
    // art.
    if (art.empty()) return true;
    const std::string path = ViewDownloadLogic::OfBook("character/" + art + ".ab");
    const std::string file = ViewDownloadLogic::Local(path);
    if (core::Files::Exists(file)) return false;
    // The name is copied, since another character may be chosen while this one loads; the handler
    // compares the two.
    ViewDownloadLogic::Fetch(path, file, [name = m_CurrentCharName] {
        EventManager::SendEvent(EEvent::PreView_DownloadCharcterInfoComplate, {name});
    });
    return true;
}

// The server's folder is named after the character, the device's after its art.
bool ViewCharacterLogic::CheckDownloadCharacterTex(const std::shared_ptr<CharacterPartData>& cpd) {
    using Files = ViewDownloadLogic;
    const std::string art = core::ToLower(ZelResourceManager::GetArtPath(m_CurrentCharName));
    if (art.empty() || !cpd) return true;
    // Only the first missing picture is fetched. Its event leads to ReLoad, which comes back here
    // and finds the next, so three missing pictures of one part arrive one after the other.
    for (const auto& layer : cpd->characterSpritePosition) {
        if (!layer) continue;
        const std::string picture = layer->pathName + ".png";
        const std::string file = Files::Local(Files::OfBook("character/" + art + "_texture/" + picture));
        if (core::Files::Exists(file)) continue;
        // The callback holds the part's data, which stays alive until the picture is there.
        Resource::ImageDownload::DownloadSaveImage(
            Files::Address(Files::OfBook("character/textures/" + m_CurrentCharName + "/" + picture)), file,
            [cpd] { EventManager::SendEvent(EEvent::PreView_DownloadCharacterTexComplate, {cpd}); });
        return true;
    }
    return false;
}

void ViewCharacterLogic::DownloadCharcterInfoComplate(int, const EventArgs& args) {
    // Art that arrives for a character no longer chosen stays on the device but is not drawn.
    if (!args.empty() && args[0].ToText() == m_CurrentCharName) RefreshCharacter();
}

// By now another character may be chosen, whose art is still on its way.
void ViewCharacterLogic::DownloadCharcterTexComplate(int, const EventArgs& args) {
    // The data only shows that the event is of the right kind. What is drawn is the character
    // chosen now, with all its parts.
    if (!args.empty() && core::As<CharacterPartData>(args[0].Object())) ReLoad();
}

CLASS_MEMBERS(ViewCharacterLogic, core::Object, characterNode, m_CurrentCharName, PROPERTY(currentCharName),
              PROPERTY(characterNameList), Init, LoadDefault, SetCurrentCharName, SetCharacterNode, ReLoad,
              OVERLOAD(FrontOrNextCharacter, void(int, const EventArgs&)),
              OVERLOAD(FrontOrNextCharacter, void(const std::string&, bool)), RefreshCharacter, ShowCharacter,
              ShowCharacterPart, CheckDownloadCharacterInfo, CheckDownloadCharacterTex, DownloadCharcterInfoComplate,
              DownloadCharcterTexComplate)
