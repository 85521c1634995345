#include "story/player/ZelGameFontLogic.h"

auto ZelGameFontLogic::Init() -> void {}
auto ZelGameFontLogic::SetDataByServer(const std::string& fontName, int lineSpace, int fontSpeed) -> void {}
auto ZelGameFontLogic::SetFontsDataByPos(engine::Label* text, FontSettingPos position, bool isTemp) -> void {}
auto ZelGameFontLogic::ChangeFontsDataByNode(const std::string& fontDisplayName) -> void {}
auto ZelGameFontLogic::typeWriterCharInterval() -> float { return {}; }
auto ZelGameFontLogic::tempWriterCharInterval() -> float { return {}; }
auto ZelGameFontLogic::_typeWriterCharInterval() -> float { return {}; }
auto ZelGameFontLogic::isShowTips() -> bool { return {}; }
auto ZelGameFontLogic::OpenChoiceFontPanel() -> void {}
auto ZelGameFontLogic::CheckHaveChange() -> bool { return {}; }
auto ZelGameFontLogic::SaveChoiceFontChange() -> void {}
auto ZelGameFontLogic::CancelFontChange() -> void {}
auto ZelGameFontLogic::ChangeFontsDataByChoice() -> void {}
auto ZelGameFontLogic::GetFontDisplayNameByIndex(int index) -> std::string { return {}; }
auto ZelGameFontLogic::GetFontDataByIndex(int index) -> Font { return {}; }
CLASS_MEMBERS(ZelGameFontLogic, core::Object, PROPERTY(instance))
