#pragma once

// The picture of a character: a stack of layers, of which each fades over to its next sprite. The stage, the phone, the
// outfit chooser and the reader's own head all show one. ZelGameCharacterLogic::SetCharacterArt puts a whole look on
// it.
//
// A duration of -1 is the usual one. A change to something that the art lacks is logged, once.

#include <map>
#include <string>
#include <vector>

#include "engine/scene/SceneObject.h"
#include "story/stage/characters/OviCharacterArtDef.h"

class OviCrossfadeImage;

class OviCharacterPartArt : public engine::Component {
    CLASS_TYPE(OviCharacterPartArt)

public:
    std::string characterName, partName;
    PartArtDefRef curDef;
    int order() const { return curDef ? curDef->order : -1; }

    void Init();
    void Change(const PartArtDefRef& definition, float duration = -1);  // without one, the picture stays
    void Refresh(float duration);
    void SetActive(bool active) { Owner().SetActive(active); }

private:
    engine::Ref<OviCrossfadeImage> picture;
};

class OviCharacterArt : public engine::Component {
    CLASS_TYPE(OviCharacterArt)

public:
    using Layers = std::vector<engine::Ref<OviCharacterPartArt>>;

    std::string characterName, body;
    std::map<std::string, Layers> m_PartDict;
    engine::Ref<engine::SceneObject> m_effect;
    bool m_Inited = false;  // every change before is ignored
    engine::RectTransform& m_rect() const { return Transform(); }

    void Initialize(const std::string& name);  // without any layer yet
    // Its middle lies at `position` of the parent, 0 to 1 from the lower left corner.
    void Modify(engine::Vec2 size, engine::Vec2 position, engine::Vec2 scale);
    void SetActive(bool active) { Owner().SetActive(active); }

    // --- One part. New layers lie on top until PartOrder. A body or face that is lacking leaves the one that is shown.
    void ChangeBody(const std::string& name, float duration = -1);
    void ChangeFace(const std::string& name, float duration = -1);  // on the body of now
    void ChangeAny(const std::string& part, const std::string& name, float duration = -1);
    void ChangeAll(const std::string& part, const std::vector<std::string>& names, float duration = -1);  // together
    void ChangeAnyPart(const std::string& part, const std::string& name) {}
    bool LacksFace(const std::string& name) const;

    void PartOrder();
    void PartReset();
    OviCharacterPartArt& PartCreate(const std::string& name);
    void SetEffect(int type);  // takes an effect away; the app has none to put on
    std::vector<PartArtDefRef> GetCharPartArtDefs(const std::string& character, const std::string& part,
                                                  const std::string& name) const;

private:
    void ShowLayers(const std::string& part, const std::vector<PartArtDefRef>& definitions, float duration);
    void ReportLack(const std::string& part, const std::string& name) const;
};
