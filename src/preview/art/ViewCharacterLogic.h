#pragma once

// The character of the preview: fetches its art as it is needed, draws its look, and steps through what the art has of
// each part.

#include <memory>
#include <string>
#include <vector>

#include "app/EventManager.h"
#include "preview/art/PreviewNodes.h"
#include "story/data/state/ZelCharacter.h"

class ViewCharacterLogic : public core::Object {
    CLASS_TYPE(ViewCharacterLogic)

public:
    static constexpr const char* kParts[] = {"body", "face", "hair", "clothes"};

    static inline engine::Ref<CharacterNode> characterNode;
    static inline std::string m_CurrentCharName;
    static const std::string& currentCharName() { return m_CurrentCharName; }
    static std::vector<std::string> characterNameList();  // the paths of the book's art, each once

    static void Init();
    static void LoadDefault();
    static void SetCurrentCharName(const std::string& charName);  // the first character with that path
    static void SetCharacterNode(CharacterNode* cn);
    static void ReLoad();
    static void FrontOrNextCharacter(int event, const EventArgs& args);
    static void FrontOrNextCharacter(const std::string& part, bool isNext);

    // --- Drawing
    static void RefreshCharacter();
    static void ShowCharacter(const ZelCharacter& look);
    static void ShowCharacterPart(const ZelCharacter& look, const std::string& part);

    // --- True while something is missing, which is then fetched.
    static bool CheckDownloadCharacterInfo();
    static bool CheckDownloadCharacterTex(const std::shared_ptr<CharacterPartData>& cpd);
    static void DownloadCharcterInfoComplate(int event, const EventArgs& args);
    static void DownloadCharcterTexComplate(int event, const EventArgs& args);
};
