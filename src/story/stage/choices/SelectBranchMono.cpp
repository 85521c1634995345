#include "story/stage/choices/SelectBranchMono.h"

void SelectBranchMono::Init() {}
void SelectBranchMono::ShowNodeBranchSelect(ZelJDNode& node, float scale) {}
void SelectBranchMono::Show() {}
void SelectBranchMono::Hide(Callback action) {}
OviBranchOptionWidget* SelectBranchMono::CreateItem(engine::SceneObject& parent, bool isImage) { return {}; }
void SelectBranchMono::ShowPayDiamond(engine::SceneObject& parent, int diamond) {}
void SelectBranchMono::OnClickSelectIndex(int index) {}
void SelectBranchMono::ClickAtOnce(int index) {}
void SelectBranchMono::ExecSelectIndex(int index) {}
bool SelectBranchMono::AwaitsAnswerBesides(const OviBranchOptionWidget& button) const { return {}; }
void SelectBranchMono::ShowEffectExecute(float time, int index) {}
void SelectBranchMono::CountTimeFinish() {}
void SelectBranchMono::StopCountTimeFinish() {}
void SelectBranchMono::OnFrame(float dt) {}
void SelectBranchMono::StopCountdown() {}
void SelectBranchMono::Report(int index) {}
CLASS_MEMBERS(SelectBranchMono, engine::Component)
void TextSelectBranchMono::ShowNodeBranchSelect(ZelJDNode& node, float scale) {}
void TextSelectBranchMono::Hide(Callback action) {}
void TextSelectBranchMono::HideComplate() {}
void TextSelectBranchMono::ClearOptions() {}
void TextSelectBranchMono::ClickAtOnce(int index) {}
void TextSelectBranchMono::ChangeFrameColor() {}
void TextSelectBranchMono::ReplaceFont() {}
void TextSelectBranchMono::Arrange() {}
CLASS_MEMBERS(TextSelectBranchMono, SelectBranchMono)
void ImageSelectBranchMono::Init() {}
void ImageSelectBranchMono::ShowNodeBranchSelect(ZelJDNode& node, float scale) {}
void ImageSelectBranchMono::ShowQuestion(const std::string& text, const engine::SceneObject& group) {}
CLASS_MEMBERS(ImageSelectBranchMono, SelectBranchMono)
