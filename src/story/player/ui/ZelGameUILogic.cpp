#include "story/player/ui/ZelGameUILogic.h"

ZelGameUILogic& ZelGameUILogic::instance() { throw 0; }
void ZelGameUILogic::Init() {}
void ZelGameUILogic::ParseServerToUI(const std::string& key, const core::Json& json) {}
void ZelGameUILogic::LoadInit() {}
void ZelGameUILogic::PreLoadABFile() {}
void ZelGameUILogic::PreLoadUIMemRes(Callback action) {}
void ZelGameUILogic::LoadStateCallback(Callback action) {}
void ZelGameUILogic::RunPre() {}
void ZelGameUILogic::UpdateCurrentUI() {}
void ZelGameUILogic::Run(ZelJDNode& node) {}
void ZelGameUILogic::Reset(bool inGame) {}
void ZelGameUILogic::Exit() {}
void ZelGameUILogic::UnLoadABFile() {}
void ZelGameUILogic::ShowUI(UI::EUIPanel panel) {}
void ZelGameUILogic::HideUI(UI::EUIPanel panel) {}
void ZelGameUILogic::RemoveUI(UI::EUIPanel panel) {}
void ZelGameUILogic::ShowFrontFrame() {}
void ZelGameUILogic::ShowSelectMode(ZelCommand& cmd) {}
void ZelGameUILogic::ShowChapterCompleted(bool isHasAchievement, bool isNextChapter, int bookTicketNum, bool purchased,
                                          std::int64_t time, int chapterId) {}
void ZelGameUILogic::ShowBookCompleted(bool isMaxBookChapter, bool isHasAchievement,
                                       const std::string& recommentBookId) {}
void ZelGameUILogic::ResetTipTiming() {}
void ZelGameUILogic::TipsPause(bool pause) {}
void ZelGameUILogic::ForceShowOnClickUI() {}
void ZelGameUILogic::HideOnClickUI() {}
engine::RectTransform* ZelGameUILogic::LoadRes(const std::string& name, UI::PanelType layer) { return {}; }
void ZelGameUILogic::CloseUI(const std::string& key) {}
engine::SceneObject* ZelGameUILogic::GetStageObject(const std::string& name) { return {}; }
void ZelGameUILogic::ExeCommand(ZelJDNode& node, bool& isAddKey) {}
void ZelGameUILogic::ShowUISign(const std::string& kind, const std::string& image, const std::string& parameter) {}
ZelGameUIData& ZelGameUILogic::m_data() { throw 0; }
void ZelGameUILogic::UploadToServer(const std::string& key, const std::string& value) {}
void ZelGameUILogic::UpdateJsonToServer(const std::string& key, const core::Json& json) {}
void ZelGameUILogic::UpdateStageUI() {}
void ZelGameUILogic::DestroyStageObjects() {}
void ZelGameUILogic::ForgetBook() {}
CLASS_MEMBERS(ZelGameUILogic, core::Object)
