/*
 * Shows a bubble picture chosen by face and fades from one to the next. The table of faces is read
 * from JSON on the first call of instance and kept until Destroy. Prepare may run earlier to have
 * the pictures decoded; it does not build the table. The component remembers the last face shown,
 * so that ChangeEmotion does not start a repeated one again.
 */
#include "story/stage/characters/OviCharacterEmotion.h"

#include "app/helpers/Singleton.h"
#include "core/Json.h"
#include "core/Log.h"
#include "engine/anim/Animator.h"
#include "engine/io/Assets.h"
#include "story/stage/OviAnimationSettings.h"
#include "story/stage/characters/OviCrossfadeImage.h"

std::unique_ptr<OviCharacterEmotionLibrary> OviCharacterEmotionLibrary::loaded;

// A missing file reads as {}, an empty table, and a face then ends in the error of Show.
static core::Json ReadEmotionLibrary() {
    return core::Json::Parse(engine::Assets::Get().Read("assetdata/CharacterEmotionLibrary.json").value_or("{}"));
}

void OviCharacterEmotionLibrary::Prepare() {
    if (loaded) return;
    const core::Json file = ReadEmotionLibrary();
    std::vector<std::string> pictures;
    for (const core::Json& each : file["emotions"].Items()) pictures.push_back(each.GetText("emotion"));
    engine::Assets::Get().Prepare(pictures, [] {});
}

OviCharacterEmotionLibrary& OviCharacterEmotionLibrary::instance() {
    if (loaded) return *loaded;
    loaded = std::make_unique<OviCharacterEmotionLibrary>();
    // Registered at each load, since Destroy empties the pointer and the next call builds the
    // table anew. References handed out here end with Destroy.
    Singletons::OnEnd(&Destroy);
    engine::Assets& assets = engine::Assets::Get();
    const core::Json file = ReadEmotionLibrary();
    for (const core::Json& each : file["emotions"].Items())
        loaded->emotions.push_back(
            {each.GetText("name"), each.GetText("face"), assets.GetSprite(each.GetText("emotion"))});
    return *loaded;
}

engine::SpriteRef OviCharacterEmotionLibrary::GetEmotion(const std::string& face) const {
    for (const FaceEmotion& each : emotions)
        if (each.face == face) return each.emotion;
    return nullptr;
}

// An empty face goes through even when it equals _oldFace, which starts out empty.
void OviCharacterEmotion::ChangeEmotion(const std::string& face) {
    if (face != _oldFace || face.empty()) Show(face, OviAnimationSettings::instance().cemotionChangeDuration());
}

void OviCharacterEmotion::Show(const std::string& face, float duration) {
    const engine::SpriteRef bubble = OviCharacterEmotionLibrary::instance().GetEmotion(face);
    // Leaves before _oldFace is set: the old bubble stays, and the same unknown face is tried and
    // logged again next time.
    if (!bubble) return core::Log::Error("Cannot find emotion for face '{}' in CharacterEmotionLibrary.", face);
    if (!image) image = Owner().GetOrAdd<OviCrossfadeImage>();
    image->Play(bubble, duration);
    Owner().SetActive(true);
    _oldFace = face;
    if (auto* const animator = Get<engine::Animator>()) animator->Play("Sway");
}

CLASS_MEMBERS(FaceEmotion, void, name, face, emotion)
CLASS_MEMBERS(OviCharacterEmotionLibrary, core::Object, PROPERTY(instance), Destroy, emotions, GetEmotion)
CLASS_MEMBERS(OviCharacterEmotion, engine::Component, _oldFace, image, ShowEmotion, ChangeEmotion, Hide)
