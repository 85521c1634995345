#pragma once

// The story screen's stage: passes the runner's nodes to the main stage or to the phone, whichever is up.
//
// The runner hears back in four ways only: it asks GetCompleted; its flag `animationPlaying` is set while a tap must do
// nothing; Stage_NextAction is sent where the story goes on by itself; and a chat marks what came so as `isUnread`.

#include <string>
#include <vector>

#include "app/EventManager.h"
#include "story/stage/StageMain.h"
#include "story/stage/phone/StagePhone.h"

enum class EStage : int;

class StageMono : public engine::Component {
    CLASS_TYPE(StageMono)
    CLASS_FIELDS((engine::Ref<StageMain>, main), (engine::Ref<StagePhone>, phone))

public:
    using Callback = StageBase::Callback;

    EStage curStage{};  // none until the first ShowStage

    void Init();
    // execNext: the story goes on as soon as the phone is there, also if it was up already.
    void ShowStage(const std::shared_ptr<ZelStage>& nodeStage, bool execNext);
    bool IsUp(const ZelStage& stage) const;
    void BeginNextChapter();  // nothing that was said is left of the last one
    void Show() { Owner().SetActive(true); }
    void Hide() { Owner().SetActive(false); }
    void Remove() {}

    // --- Of the stage that is up
    void RunNode(ZelJDNode& node);
    bool GetCompleted();
    bool HidesWords() const;  // of a long line; FastForward shows its next page
    void CompleteCurrent(Callback callback = {});
    void FastForward();
    void ExitSelectMono(Callback callback = {});
    void SyncInfo(ZelJDNode& node);
    std::vector<std::string> GetCurrentCharacter();
    void RemoveCharacterObject(const std::string& name);

    void ChangeFrameColor();
    void ChangeUIMatchToHeight(int event, const EventArgs& args);

protected:
    void OnDestroy() override;
    void OnResize() override;

private:
    StageBase* StageOf(EStage kind) const;
    void PutUp(const std::shared_ptr<ZelStage>& stage, bool execNext);
    void GoOn(bool execNext);
    std::shared_ptr<ZelStage> shown;
    bool hasScreen = false;  // the loading screen has left
};
