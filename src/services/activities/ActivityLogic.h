#pragma once

// What the reader can take part in: surveys, the daily sign-in, invitations, codes; and the pop-ups that the app opens
// by itself. A reply changes the records and then sends an event (Refresh_Activity…), on which the screens read them.

#include <functional>
#include <map>

#include "hotfix/ScriptBase.h"
#include "services/SingleRequest.h"
#include "services/activities/ActivityInformation.h"
#include "ui/EUIPanel.h"

class NetProtocol;

class ActivityLogic : public HotFix::ScriptBase {
    CLASS_TYPE(ActivityLogic)

public:
    static inline ActivityLogic* Instance = nullptr;
    static inline int ToBottom = 999;  // the order of the sign-in's row while it has nothing to give

    void Init() { Register(); }
    void Register();
    void First();    // what a login needs
    void Dispose();  // the screen of activities has closed
    // A claim waits for its reply, and further ones are ignored.
    bool Requesting() const { return claim.Waiting(); }

    // --- The list
    std::vector<ActivityRef> activities;
    int count = 0;      // as of the last reply
    bool mode = false;  // the server has some
    void RequestActivity();
    void RequestSurveyOpen(const std::string& questionID);
    void RequestSurveyAward(const std::string& questionID);
    void RequestAdvertisementAward(int ID);

    // --- The daily sign-in
    std::shared_ptr<ActivitySignInInformation> signIn;  // null until the server has answered
    void RequestActivitySignIn();
    void TakeSignIn(const core::Json& state);
    void RequestActivitySignInAward();

    // --- Invitations
    std::shared_ptr<ActivityInviteInformation> invite;  // null until the server has answered
    void RequestActivityInvite();
    void RequestActivityInviteRedddot();
    void RequestActivityInvitedCode(const std::string& code);
    void RequestActivityInvitedTaskAward(int ID);
    void RequestActivityInviterTaskAward(int ID);
    void RequestActivityInviterProgressAward(int ID);

    // --- Pop-ups, each once in a run. True when it opened.
    void Popup();                          // the first that is due
    void PopupAfter(UI::EUIPanel closed);  // for one of them, which the reader may also have opened themselves
    bool PopSignIn();
    bool PopTimeLimitFreeDiamond();
    bool PopUIDayTicketFree();
    std::map<std::string, bool> initial;  // those that were shown

    void DisplayOfNotification(const std::string& message);
    void DisplayOfReward(const PropList& props);

    // --- Replies
    void OnReceive_Activity(NetProtocol& protocol);
    void OnReceive_ActivitySurveyOpen(NetProtocol& protocol);
    void OnReceive_ActivitySurveyAward(NetProtocol& protocol);
    void OnReceive_ActivityAdvertisementAward(NetProtocol& protocol);
    void OnReceive_ActivitySignIn(NetProtocol& protocol);
    void OnReceive_ActivitySignInAward(NetProtocol& protocol);
    void OnReceive_ActivityInvite(NetProtocol& protocol);
    void OnReceive_ActivityInviteReddot(NetProtocol& protocol);
    void OnReceive_ActivityInvitedCode(NetProtocol& protocol);
    void OnReceive_ActivityInvitedTaskAward(NetProtocol& protocol);
    void OnReceive_ActivityInviterTaskAward(NetProtocol& protocol);
    void OnReceive_ActivityInviterProgressAward(NetProtocol& protocol);

private:
    using Tasks = InviteTasks ActivityInviteInformation::*;

    void SetRequesting(bool waiting) { claim.SetWaiting(waiting); }
    // Whether what was claimed is the reader's now.
    bool TakeClaim(const NetProtocol& protocol);
    // What is claimed gives what the reader saw. Its row may be gone, or newer, when the answer comes.
    using OnClaimed = void (ActivityLogic::*)(const NetProtocol& protocol, const RewardRef& gift);
    void Claim(ENetProtocolId id, const core::Json& body, OnClaimed answered, const RewardRef& gift);
    // Refused after an answer was lost, which may have done it: then the newest list tells, and `show` what it gave.
    // Null for every other reply.
    QuestionRef AskWhetherDone(const NetProtocol& protocol, ENetProtocolId list, const std::function<bool()>& isDone,
                               const std::function<void()>& show);
    bool AsksWhetherGiven(const NetProtocol& protocol, ActivityType type, const std::string& deputyID,
                          const RewardRef& gift);
    void OnSurveyClaimed(const NetProtocol& protocol, const RewardRef& gift);
    void OnFilmClaimed(const NetProtocol& protocol, const RewardRef& gift);
    void OnSignInClaimed(const NetProtocol& protocol, const RewardRef& gift);
    RewardRef GiftOf(ActivityType type, const std::string& deputyID = {}) const;
    RewardRef GiftOfSignIn() const;
    ActivityInformation* FirstOf(ActivityType type, const std::string& deputyID = {}) const;
    void AddOwnRow(ActivityType type, int order);
    void Sort();
    TaskInformation* FindTask(Tasks list, int ID) const;
    void ClaimTask(ENetProtocolId id, Tasks list, int ID);
    void OnTaskClaimed(const NetProtocol& protocol, Tasks list);
    void OnTaskClaimed(const NetProtocol& protocol, Tasks list, int ID, const PropList& gift);
    bool PopOnce(const char* key, UI::EUIPanel panel);

    SingleRequest claim, friendsCode;
    UI::EUIPanel justClosed{};
};
