#pragma once

// Mail as the device keeps it. The server sends a device each letter once, so these files are all that it has:
// mail/mail and mail/notice, each followed by the reader's id. What has expired stays in them unseen, because the
// device's clock may be wrong.

#include <map>

#include "services/books/records/BookAchievement.h"

ENUM_TYPE(MailKind, Mail = 0, Notice = 1)

class MailInformation : public core::Object {
    CLASS_TYPE(MailInformation)

public:
    MailInformation() = default;
    explicit MailInformation(const core::Json& row);  // the server's

    int ID = 0;
    MailKind type = MailKind::Mail;
    std::string title, sender, content;
    std::int64_t rcvTime = 0, endTime = 0;
    TaskStatus status = TaskStatus::Undone;  // not opened, opened with gifts to claim, nothing left to claim
    PropList props;
    bool GiftsWait() const { return status != TaskStatus::Received && !props.empty(); }
};
using MailRef = std::shared_ptr<MailInformation>;
using MailList = std::vector<MailRef>;

class LocalMailLogic : public core::Object {
    CLASS_TYPE(LocalMailLogic)

public:
    static inline const std::string mail = "mail", notice = "notice";

    std::string path() const;
    // Empty when the reader's id cannot be part of a file's name.
    std::string MailFile() const { return FileOf(MailKind::Mail); }
    std::string NoticeFile() const { return FileOf(MailKind::Notice); }

    // Adds those that have not expired. False when there is no file, or a damaged one, which is put aside with
    // ".broken" at its name.
    bool Load(MailKind key, MailList& value);
    // Those whose time has run out since leave the list, and stay in the file.
    void HideExpired(MailKind key, MailList& value);
    // With those that had expired. False when they are not on the device now; the log says why.
    bool Save(MailKind key, const MailList& value) const;
    // Puts the file aside: it would offer once more what has been claimed or deleted. Needs no room.
    void Forget(MailKind key) const;

private:
    std::map<MailKind, MailList> expired;
    std::string FileOf(MailKind kind) const;
};
