#pragma once

// The reader's mail and its gifts. The server sends a letter until it is told that it arrived, and it is told only once
// the letter is on the device. Every change sends the event Book_Refresh_Mail.
//
// Notices have a list and a file, but nothing that sends any: requests of that kind do nothing.

#include "hotfix/ScriptBase.h"
#include "services/SingleRequest.h"
#include "services/mail/LocalMailLogic.h"

class NetProtocol;

class MailLogic : public HotFix::ScriptBase {
    CLASS_TYPE(MailLogic)

public:
    static inline MailLogic* Instance = nullptr;

    void Init() { Register(); }
    void Register();
    void Reload();  // from the reader's files, and asks for what is new

    // Unopened first, then those with gifts to claim, then the rest; the older before the newer.
    MailList mails, notices;
    MailRef Get(MailKind kind, int ID) const;  // null when there is none
    const std::shared_ptr<LocalMailLogic> local = std::make_shared<LocalMailLogic>();

    void RequestMail();  // asks for new mail, and opens the mailbox
    void RequestMail(MailKind kind);
    void RequestRead(MailKind kind, int ID, TaskStatus status);
    void RequestStatus(MailKind kind, TaskStatus status, const std::string& list);  // "5,7"
    void UpdateStatus(MailKind kind, TaskStatus status, int ID);                    // ID 0: of all

    // --- One at a time
    void RequestAward(MailKind kind, int ID);
    void RequestAwardAll(MailKind kind);  // letters without gifts stay as they are
    void RequestDelete(MailKind kind, int ID);
    void RequestDeleteAll(MailKind kind);  // that have nothing left to claim
    bool Requesting() const { return request.Waiting(); }

    // --- Replies
    void OnReceive_Mail(NetProtocol& protocol);
    void OnReceive_Award(NetProtocol& protocol);
    void OnReceive_Delete(NetProtocol& protocol);
    void OnReceive_Status(NetProtocol& protocol);

private:
    void SetRequesting(bool waiting) { request.SetWaiting(waiting); }
    void Request(MailKind kind, ENetProtocolId id, const core::Json& body, const HandleProtocol& then = {});
    // `letters`: those that were asked about. Others may have come, or been read, since.
    void OnAwarded(const NetProtocol& protocol, const MailList& letters);
    void OnDeleted(const NetProtocol& protocol, const MailList& letters);
    MailList Named(int ID) const;                  // 0 names all
    MailList Done() const;                         // with nothing left to claim
    MailList WithGifts() const;                    // that wait
    MailList Held(const MailList& letters) const;  // as they are now: they may have come or been read anew
    bool SetStatus(TaskStatus status, const MailList& letters);
    void Sort();  // without those that have run out
    void Tidy();  // also what the screens show of them
    bool SaveMail() const { return local->Save(MailKind::Mail, mails); }
    void Reddot() const;

    SingleRequest request;
};
