#pragma once

// How a reader wants story text to look: font, line spacing and typing speed. The settings screen changes a preview
// (temp…), which is then saved or cancelled.

#include <map>
#include <memory>
#include <string>

#include "core/Type.h"
#include "story/player/OpenBook.h"

class FontData;
class FontSettingsData;
enum class FontSettingPos : int;
namespace engine {
class Label;
}

class ZelGameFontLogic : public core::Object {
    CLASS_TYPE(ZelGameFontLogic)

public:
    using Font = std::shared_ptr<FontData>;
    static inline ZelGameFontLogic* instance = nullptr;

    // Spacing and speed: 0 is normal, all else narrow and slow. The font's index is -1 when there is no such font.
    static inline int currentFontIndex = 0, currentLineSpaceIndex = 0, currentFontSpeedIndex = 0;
    static inline int tempFontIndex = 0, tempLineSpaceIndex = 0, tempFontSpeedIndex = 0;
    static inline Font m_CurrentFontData, m_TempFontData;
    static inline Font& node_FontData = openBook.node_FontData;  // that the line on the stage asks for
    static inline bool& isNodeFont = openBook.isNodeFont;
    // The styles that were used so far, by font and place: "Serif_MainDialogText".
    static inline std::map<std::string, std::shared_ptr<FontSettingsData>> fontSetDic;
    static inline float normalSpeed = 1, slowSpeed = 0.8f;
    static inline std::string lastTipBook;

    static void Init();
    // The reader's choice on another device, unless the server has not heard the one made here.
    static void SetDataByServer(const std::string& fontName, int lineSpace, int fontSpeed);

    // --- For the stage
    static void SetFontsDataByPos(engine::Label* text, FontSettingPos position, bool isTemp = false);
    static void ChangeFontsDataByNode(const std::string& fontDisplayName);  // empty: the reader's own
    // Seconds from one step of the typewriter to the next.
    static float typeWriterCharInterval();
    static float tempWriterCharInterval();
    static float _typeWriterCharInterval();  // whatever the reader chose
    static bool isShowTips();                // once in each of the first three books

    // --- For the settings screen
    static void OpenChoiceFontPanel();
    static bool CheckHaveChange();
    static void SaveChoiceFontChange();
    static void CancelFontChange();
    static void ChangeFontsDataByChoice();
    static void ChangeFontsLineSpace() { currentLineSpaceIndex = tempLineSpaceIndex; }
    static void ChangeFontsSpeed() { currentFontSpeedIndex = tempFontSpeedIndex; }
    static std::string GetFontDisplayNameByIndex(int index);
    static Font GetFontDataByIndex(int index);
};
