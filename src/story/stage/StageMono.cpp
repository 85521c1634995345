#include "story/stage/StageMono.h"

void StageMono::Init() {}
void StageMono::ShowStage(ZelStage* nodeStage, bool execNext) {}
void StageMono::RunNode(ZelJDNode& node) {}
bool StageMono::GetCompleted() { return {}; }
void StageMono::CompleteCurrent(Callback callback) {}
void StageMono::FastForward() {}
void StageMono::ExitSelectMono(Callback callback) {}
void StageMono::SyncInfo(ZelJDNode& node) {}
std::vector<std::string> StageMono::GetCurrentCharacter() { return {}; }
void StageMono::RemoveCharacterObject(const std::string& name) {}
void StageMono::ChangeFrameColor() {}
void StageMono::ChangeUIMatchToHeight(int event, const EventArgs& args) {}
void StageMono::OnDestroy() {}
StageBase* StageMono::Current() const { return {}; }
CLASS_MEMBERS(StageMono, engine::Component)
