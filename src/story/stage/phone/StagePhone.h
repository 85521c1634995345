#pragma once

// The second stage: the story as a call, a video call, a chat or a feed between the reader's side ("self") and another
// ("target"). It is the block `stage-phone`.
//
// Nothing is typed here but the question of a choice: a line stands whole at once. In a chat or a feed, what the other
// side writes is followed by the next row without a tap. Only their last message stays until there was one
// (ZelGameJLogic).

#include <memory>
#include <string>
#include <vector>

#include "app/EventManager.h"
#include "engine/ui/InputField.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/stage/StageBase.h"
#include "story/stage/frames/OviCharacterDialog.h"
#include "story/stage/frames/OviNarrative.h"
#include "story/stage/phone/PhoneRows.h"
#include "story/stage/phone/RoundPortrait.h"

class StagePhone : public StageBase {
    CLASS_TYPE(StagePhone)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, telPanel, videoPanel, smsPanel, twitterPanel, signs, chapterFree),
                 (engine::Ref<engine::SceneObject>, veil, chatVeil, videoDefaultHead),
                 (engine::Ref<engine::SceneObject>, dialogPanel, dialogFrame, dialogTransform, narractivePanel,
                  DialogThinkSelf, DialogThinkTarget),
                 (engine::Ref<RoundPortrait>, dialogPortrait, telPortrait, smsPortrait, twitterPortrait),
                 (engine::Ref<OviCharacterArt>, videoCharacter), (engine::Ref<engine::Image>, videoRawImage),
                 (engine::Ref<engine::Label>, dialogCharacterNameText, dialogCharacterDialogText, narractiveText,
                  DialogThinkSelfText, DialogThinkTargetText),
                 (engine::Ref<engine::Label>, telCharacterNameText, smsCharacterNameText, twitterCharacterNameText,
                  telCharacterTimeText, videoCharacterTimeText),
                 (engine::Ref<PhoneList>, smsList, twitterList), (engine::Ref<engine::InputField>, inputField),
                 (engine::Ref<OviNarrative>, narrative), (engine::Ref<OviCharacterDialog>, question, thoughtQuestion))

public:
    using EPhoneType = ZelPhoneStage::EPhoneType;

    EPhoneType eType = EPhoneType::Tel;
    std::string selfCharacterName, targetCharacterName;
    bool completed = true;
    int countTime = 0;                              // seconds of a voice call
    engine::Ref<SelectBranchMono> m_CurrentBranch;  // the list that is open
    ZelJDNodeRef m_currentNode;
    bool nextIsExit = false;  // the row was the last one, and stays until a tap

    // --- Set by the layout
    engine::Vec2 telTargetThinkPos{-70, 268}, videoTargetThinkPos{108, 128};
    engine::Color selfNameColor, targetNameColor;

    void Init() override;
    void Show(ZelStage* stage) override;  // only of a phone
    void Hide(Callback callback) override;
    void Clear();  // of all that was said

    // --- A node
    void RunNode(ZelJDNode& node) override;
    float Foot() const override;  // the phone stands in the middle of a taller screen
    bool IsCall() const { return eType == EPhoneType::Tel || eType == EPhoneType::Video; }
    bool GetCompleted() override { return completed && !HidesWords(); }
    bool HidesWords() const override;  // in a call
    void FastForward() override;
    void SyncInfo(ZelJDNode& node) {}
    void ExitSelectMono(Callback callback);  // without an open list, not even the callback runs
    void SetMesType(ZelJDNode& node, ZelCharacter* speaker, const std::string& message);  // the line of a call
    void ShowFace(const ZelCharacter& speaker);                                           // in a call
    void PlayNarrative(const std::string& text, Callback callback);
    void AddMessage(const std::string& message, bool isSelf, bool isThink, bool isNarractive);
    void AddMessageTwitter(const std::string& message, bool isSelf, bool isThink, bool isNarractive);
    core::Json Rows() const { return IsCall() ? core::Json() : List().Rows(); }
    void Refill(const core::Json& rows) { List().Refill(rows); }
    void InvokeExecNext();  // in a second
    void ExecNext();
    bool isExecNext() const { return execNext != 0; }

    // --- A message that waits in the chat's field until the reader taps
    std::string messageTemp;
    void AddSendMessage(const std::string& message);
    void SendMessageCompleted();
    void OnClick(int event, const EventArgs& args);

    // --- Parts of its portraits and lists
    OviCharacterArt* dialogCharacter() const { return dialogPortrait->art.Get(); }
    OviCharacterArt* telCharacter() const { return telPortrait->art.Get(); }
    OviCharacterArt* smsCharacter() const { return smsPortrait->art.Get(); }
    OviCharacterArt* twitterCharacter() const { return twitterPortrait->art.Get(); }
    engine::SceneObject* m_HeadFrame() const { return IsCall() ? &dialogPortrait->Owner() : nullptr; }
    engine::SceneObject* telDefaultHead() const { return telPortrait->defaultHead.Get(); }
    engine::SceneObject* smsDefaultHead() const { return smsPortrait->defaultHead.Get(); }
    engine::SceneObject* twitterDefaultHead() const { return twitterPortrait->defaultHead.Get(); }
    engine::SceneObject* smsContent() const { return smsList->content.Get(); }
    engine::SceneObject* twitterContent() const { return twitterList->content.Get(); }
    OverflowView* smsScroll() const { return smsList->scroll.Get(); }
    OverflowView* twitterScroll() const { return twitterList->scroll.Get(); }
    engine::Template smsMessageBox() const { return smsList->messageBox; }
    engine::Template twitterMessageBox() const { return twitterList->messageBox; }

    // --- Looks
    std::vector<std::string> GetCurrentCharacter() const;  // whose portraits are in use
    void BlurVideoBg(bool blur);
    void ChangeFrameColor();
    void SetFont(ZelJDNode* node);
    void RefreshGameFont(int event, const EventArgs& args);
    void SetChapterFreeState(int event, const EventArgs& args);

protected:
    void OnCreate() override;
    void OnDestroy() override;
    void OnFrame(float dt) override;

private:
    engine::SceneObject& Panel() const;
    std::vector<OviCharacterArt*> Portraits() const;
    PhoneList& List() const { return eType == EPhoneType::Sms ? *smsList : *twitterList; }

    void ShowCall(const ZelPhoneStage& call);
    void ShowCallTime();
    void NameTarget();
    void ShowLine(ZelJDNode& node, const std::string& message);
    void WriteLine(engine::Label& label, const std::string& text);
    void PlaceLine();
    void ShowRow(ZelJDNode& node, const std::string& message);
    // In a call, whoever asks the question of a choice keeps their name; null for the story itself, and elsewhere.
    OviCharacterDialog* FrameOfAsker(ZelJDNode& node) const;
    void Ask(OviCharacterDialog& frame, const std::string& name, const std::string& text, Callback callback);
    void PutQuestion(StoryFrame& frame, const std::string& text);
    void MakeWay(const StoryFrame& frame);  // for as much of it as there is by now
    void ShowCaller(float from);            // the name and the time of a voice call, where they lie above this height
    void ShowKeys(bool shown);              // those that are painted where a choice stands
    void CancelExecNext();
    void ApplyFonts();

    engine::Ref<engine::Label> line;  // of a call, the one that was written last
    float tempTime = 0;
    bool isListenSendClick = false;
    engine::RoutineId execNext = 0;
};
