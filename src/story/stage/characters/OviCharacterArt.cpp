/*
 * Dresses a figure as a stack of child objects, each fading to its next sprite. A name is looked
 * up in the character's art, becomes a list of layer definitions, and ShowLayers puts that list on
 * the children kept in m_PartDict, making, reusing or switching them off. Initialize must come
 * first, and a body before a face, since faces are searched on the body remembered in the body
 * field. None of the changes sorts the stack, so PartOrder has to follow them.
 */
#include "story/stage/characters/OviCharacterArt.h"

#include <algorithm>

#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/stage/OviAnimationSettings.h"
#include "story/stage/characters/OviCrossfadeImage.h"

// --- A layer

void OviCharacterPartArt::Init() {
    if (picture) return;
    // For a face, haste 10 leaves 0.5^10, about 0.001, of the old picture halfway through the
    // fade. partName must therefore be set before this runs.
    picture = Owner().GetOrAdd<OviCrossfadeImage>();
    // Brows and mouths seldom lie on each other, and half of each is two of them.
    if (partName == "face") picture->haste = 10;
    curDef = nullptr;
}

// The definition is kept even when Refresh cannot show it yet, so order() already answers for it
// and a later Refresh can catch up.
void OviCharacterPartArt::Change(const PartArtDefRef& definition, float duration) {
    curDef = definition;
    Refresh(duration == -1 ? OviAnimationSettings::instance().ccharacterPartChangeDuration() : duration);
}

// By its own switch: a portrait is dressed before its screen is shown.
void OviCharacterPartArt::Refresh(float duration) {
    if (!Owner().ActiveSelf() || !curDef || !picture) return;
    Transform().SetAnchoredPosition(curDef->position);
    picture->Play(ZelGameCharacterLogic::GetCharacterPartSprite(characterName, *curDef), duration);
    Owner().name = partName + ": " + curDef->name;
}

// --- The stack

void OviCharacterArt::Initialize(const std::string& name) {
    characterName = name;
    m_Inited = true;
    PartReset();
}

// With both anchors on one point the size delta is the size itself, whatever the parent measures.
void OviCharacterArt::Modify(engine::Vec2 size, engine::Vec2 position, engine::Vec2 scale) {
    engine::RectTransform& rect = Transform();
    rect.SetAnchors(position, position);
    rect.SetSizeDelta(size);
    rect.SetAnchoredPosition({});
    rect.SetLocalScale({scale, 1});
}

void OviCharacterArt::ChangeBody(const std::string& name, float duration) {
    const ArtDefRef art = m_Inited ? ZelGameCharacterLogic::GetCharacterArtDef(characterName) : nullptr;
    if (!art) return;
    std::vector<PartArtDefRef> layer = art->LayersOf("body", name);
    if (layer.empty()) {
        ReportLack("body", name);
        // The first body stands in only while none is worn yet.
        if (!body.empty() || art->bodies.empty() || !art->bodies[0] || !art->bodies[0]->body) return;
        layer = {art->bodies[0]->body};  // any body is better than none
    }
    // Kept for ChangeFace and LacksFace, which search this body. The face layer is not touched
    // here, so a new body needs a ChangeFace after it.
    body = layer[0]->name;
    ShowLayers("body", layer, duration);
}

void OviCharacterArt::ChangeFace(const std::string& name, float duration) {
    const ArtDefRef art = m_Inited ? ZelGameCharacterLogic::GetCharacterArtDef(characterName) : nullptr;
    const BodyArtDefRef wearer = art ? art->GetBodyByString(body) : nullptr;
    if (!wearer) return;
    PartArtDefRef face = wearer->GetFaceByString(name);
    if (!face) {
        if (!name.empty()) ReportLack("face", name);
        // A face layer made since the last reset stays as it is; the first face is for a figure
        // that has none.
        if (m_PartDict.contains("face") || wearer->faces.empty()) return;
        face = wearer->faces[0];
    }
    ShowLayers("face", {face}, duration);
}

// Without art the answer is false, while an unknown body counts as lacking the face.
bool OviCharacterArt::LacksFace(const std::string& name) const {
    const ArtDefRef art = m_Inited ? ZelGameCharacterLogic::GetCharacterArtDef(characterName) : nullptr;
    return art && art->LayersOf("face", name, body).empty();
}

void OviCharacterArt::ChangeAny(const std::string& part, const std::string& name, float duration) {
    if (part == "body") return ChangeBody(name, duration);
    if (part == "face") return ChangeFace(name, duration);
    ChangeAll(part, {name}, duration);
}

// Gathers the layers of all names before showing them: going name by name would let each replace
// the one before.
void OviCharacterArt::ChangeAll(const std::string& part, const std::vector<std::string>& names, float duration) {
    if (!m_Inited) return;
    std::vector<PartArtDefRef> layers;
    for (const std::string& name : names) {
        const std::vector<PartArtDefRef> found = GetCharPartArtDefs(characterName, part, name);
        if (found.empty()) ReportLack(part, name);
        layers.insert(layers.end(), found.begin(), found.end());
    }
    // A slip of the pen undresses nobody: they keep what they wear, or come in what they usually do.
    const bool isNeeded = part == "hair" || part == "clothes";
    const bool isSlip = std::ranges::any_of(names, [](const std::string& name) { return !name.empty(); });
    // Say a hat is changed: an empty name that finds no layer is no slip, and the hat comes off; a
    // misspelt one is, and the hat stays. Hair and clothes do not come off either way: they stay,
    // or the character's default is put on if there were none.
    if (layers.empty() && (isNeeded || isSlip)) {
        if (m_PartDict.contains(part) || !isNeeded) return;
        ZelCharacter usual;
        usual.name = characterName;
        ZelGameCharacterLogic::SetCharacterDefault(usual);
        layers = GetCharPartArtDefs(characterName, part, usual.GetPartValue(part));
    }
    ShowLayers(part, layers, duration);
}

std::vector<PartArtDefRef> OviCharacterArt::GetCharPartArtDefs(const std::string& character, const std::string& part,
                                                               const std::string& name) const {
    const ArtDefRef art = ZelGameCharacterLogic::GetCharacterArtDef(character);
    return art ? art->LayersOf(part, name) : std::vector<PartArtDefRef>();
}

// Layer i takes definition i. With three layers and one definition, the first changes and the
// other two are switched off but kept for a later look.
void OviCharacterArt::ShowLayers(const std::string& part, const std::vector<PartArtDefRef>& definitions,
                                 float duration) {
    Layers& layers = m_PartDict[part];
    std::erase(layers, nullptr);
    while (layers.size() < definitions.size()) layers.push_back(PartCreate(part));
    for (std::size_t i = 0; i < layers.size(); ++i) {
        // Switched on before Change, because Refresh does nothing on a layer that is off.
        layers[i]->SetActive(i < definitions.size());
        if (i < definitions.size()) layers[i]->Change(definitions[i], duration);
    }
}

void OviCharacterArt::ReportLack(const std::string& part, const std::string& name) const {
    ZelGameCharacterLogic::WarnOnce("The character \"" + characterName + "\" has no " + part + " \"" + name + "\".");
}

// Of equal layers the one lies on top that is put on later.
void OviCharacterArt::PartOrder() {
    // Hair of order 0 gives (0, 2) and clothes of order 0 give (0, 3), so the clothes lie on top.
    // A part missing from the list gets 4 and lies above both; order 1 beats them all.
    const auto place = [](const OviCharacterPartArt* layer) {
        constexpr std::string_view kPutOnFirst[] = {"body", "face", "hair", "clothes"};
        return std::pair(layer->order(), std::ranges::find(kPutOnFirst, layer->partName) - kPutOnFirst);
    };
    std::vector<OviCharacterPartArt*> layers;
    for (const auto& child : Owner().Children())
        if (auto* const layer = child->Get<OviCharacterPartArt>()) layers.push_back(layer);
    if (std::ranges::is_sorted(layers, {}, place)) return;
    std::ranges::stable_sort(layers, {}, place);
    // Moving them to the end in turn, lowest first, leaves them sorted, behind any children that
    // are no layers.
    for (OviCharacterPartArt* each : layers) each->Owner().SetAsLastSibling();
}

// The dictionary and the body name must go together with the children: the fallbacks above ask
// them whether something is worn already.
void OviCharacterArt::PartReset() {
    Owner().DestroyChildren();
    m_effect = nullptr;
    m_PartDict.clear();
    body.clear();
}

// Both names go in before Init, which reads partName. The caller has to enter the layer into
// m_PartDict, as ShowLayers does.
OviCharacterPartArt& OviCharacterArt::PartCreate(const std::string& name) {
    auto& layer = engine::SceneObject::Create(name, &Owner()).Add<OviCharacterPartArt>();
    layer.characterName = characterName;
    layer.partName = name;
    layer.Init();
    return layer;
}

void OviCharacterArt::SetEffect(int) {
    if (m_Inited && m_effect) m_effect->Destroy();
}

CLASS_MEMBERS(OviCharacterPartArt, engine::Component, characterName, partName, curDef, PROPERTY(order), Init, Change,
              Refresh, SetActive)
CLASS_MEMBERS(OviCharacterArt, engine::Component, characterName, body, m_PartDict, m_effect, m_Inited, PROPERTY(m_rect),
              Initialize, Modify, SetActive, ChangeBody, ChangeFace, ChangeAny, ChangeAnyPart, PartOrder, PartReset,
              PartCreate, SetEffect, GetCharPartArtDefs)
