#include "story/stage/StageMain.h"

void StageMain::Init() {}
void StageMain::Show(ZelStage* stage) {}
void StageMain::Hide(Callback callback) {}
void StageMain::RunNode(ZelJDNode& node) {}
bool StageMain::GetCompleted() { return {}; }
void StageMain::FastForward() {}
void StageMain::CompleteCurrent(Callback callback) {}
void StageMain::ExitSelectMono(Callback callback) {}
void StageMain::PlayZelNode(OviCharacter& character, ZelJDNode& node) {}
void StageMain::PlayNarrative(const std::string& text, const std::string& delay, Callback callback) {}
void StageMain::DelayWait(const std::string& delay, Callback callback) {}
void StageMain::HideCharacter(Callback callback) {}
void StageMain::HideNarrative() {}
std::string StageMain::GetCurrentCharacter() const { return {}; }
void StageMain::SetCurrentCharacter(OviCharacter* character) {}
std::vector<std::string> StageMain::GetCharacterListName() const { return {}; }
OviCharacter* StageMain::GetCharacterByName(const std::string& name) const { return {}; }
OviCharacter* StageMain::GetCharacterAndCreateByName(const std::string& name) { return {}; }
OviCharacter* StageMain::CreateCharacterByName(const std::string& name) { return {}; }
void StageMain::RemoveCharacterByName(const std::string& name) {}
void StageMain::SetCharacterPosByScreenHeight() {}
void StageMain::ReplaceFont() {}
void StageMain::RefreshUIFrame() {}
void StageMain::ChangeFrameColor() {}
void StageMain::RefreshGameFont(int event, const EventArgs& args) {}
void StageMain::SetChapterFreeState(int event, const EventArgs& args) {}
void StageMain::OnCreate() {}
void StageMain::OnDestroy() {}
void StageMain::Clear(Callback then) {}
void StageMain::PlayWithoutSpeaker(ZelJDNode& node) {}
void StageMain::Open(SelectBranchMono& list, ZelJDNode& node, float scale) {}
void StageMain::EndLine() {}
CLASS_MEMBERS(StageMain, StageBase)
