#pragma once

// The bubble beside a character's head. Which face has which bubble stands in assetdata/CharacterEmotionLibrary.json.

#include <memory>
#include <string>
#include <vector>

#include "engine/render/Sprite.h"
#include "engine/scene/SceneObject.h"

class OviCrossfadeImage;

struct FaceEmotion {
    STRUCT_TYPE(FaceEmotion)

    std::string name, face;
    engine::SpriteRef emotion;
};

class OviCharacterEmotionLibrary : public core::Object {
    CLASS_TYPE(OviCharacterEmotionLibrary)

public:
    static OviCharacterEmotionLibrary& instance();
    static void Prepare();                     // has workers decode its pictures
    static void Destroy() { loaded.reset(); }  // the next `instance` reads it again

    std::vector<FaceEmotion> emotions;
    engine::SpriteRef GetEmotion(const std::string& face) const;  // null when it has none

private:
    static std::unique_ptr<OviCharacterEmotionLibrary> loaded;
};

class OviCharacterEmotion : public engine::Component {
    CLASS_TYPE(OviCharacterEmotion)

public:
    std::string _oldFace;  // whose bubble was shown last
    engine::Ref<OviCrossfadeImage> image;

    void ShowEmotion(const std::string& face) { Show(face, 0); }
    void ChangeEmotion(const std::string& face);  // fades over; the same face again changes nothing
    void Hide() { Owner().SetActive(false); }

private:
    void Show(const std::string& face, float duration);
};
