/*
 * Keeps each kind of mail in a JSON file of its own and separates expired letters from those to be
 * shown. Load divides a file between the caller's list and `expired`, HideExpired moves over those
 * that end later, and Save writes both parts back. Load therefore has to come before Save for a
 * kind, or the hidden letters in the file would be overwritten.
 */
#include "services/mail/LocalMailLogic.h"

#include <set>

#include "app/helpers/StoredFields.h"
#include "app/time/TimeUtils.h"
#include "core/Files.h"
#include "core/Log.h"
#include "resource/ResourceManager.h"
#include "services/ReaderFile.h"

using core::Json;

// Type and status are not taken from the row, so a letter from the server starts as unopened Mail.
MailInformation::MailInformation(const Json& row)
    : ID(row.GetInt("inId")),
      title(row.GetText("mailTitle")),
      sender(row.GetText("creatorName")),
      content(row.GetText("content1")),
      rcvTime(row.GetLong("rcvTime")),
      endTime(row.GetLong("expireTime")),
      props(PropInformation::ListOf(row["propsToList"])) {}

std::string LocalMailLogic::path() const {
    const std::string data = Resource::ResourceManager::PersistentPath();
    // Without a storage folder the path stays empty instead of becoming "/mail/" at the root.
    return data.empty() ? data : data + "/mail/";
}

std::string LocalMailLogic::FileOf(MailKind kind) const {
    if (kind == MailKind::Mail) return ReaderFile("mail/" + mail);
    return kind == MailKind::Notice ? ReaderFile("mail/" + notice) : "";
}

bool LocalMailLogic::Load(MailKind key, MailList& value) {
    // Cleared even if the load then fails, so that a later Save cannot write hidden letters of an
    // earlier load.
    expired[key].clear();
    const std::string file = FileOf(key);
    if (file.empty()) return false;
    try {
        const std::string text = core::Files::Read(file).value_or("");
        if (text.empty()) return false;
        const Json mails = Json::Parse(text);
        // Thrown so that valid JSON of the wrong shape is put aside just like a broken file.
        if (!mails.IsArray()) throw std::runtime_error("it is no list of letters");
        for (const Json& each : mails.Items()) {
            const auto read = std::make_shared<MailInformation>();
            // The end time restored here decides on the next line whether the letter is shown or
            // hidden.
            RestoreFields(*read, each);
            (Utils::TimeUtils::Remaining(read->endTime) > 0 ? value : expired[key]).push_back(read);
        }
        return true;
    } catch (const std::exception& error) {
        // Letters read before the error stay in the caller's list, although the result is false.
        core::Log::Warning("The mail in {} is damaged, and is put aside: {}", file, error.what());
        PutAside(file);
        return false;
    }
}

void LocalMailLogic::HideExpired(MailKind key, MailList& value) {
    // One without an end is there until the next start.
    std::erase_if(value, [&](const MailRef& mail) {
        const bool isOver = mail && mail->endTime != 0 && Utils::TimeUtils::Remaining(mail->endTime) <= 0;
        if (isOver) expired[key].push_back(mail);
        return isOver;
    });
}

bool LocalMailLogic::Save(MailKind key, const MailList& value) const {
    const std::string file = FileOf(key);
    if (file.empty()) return false;
    Json mails = Json::Array();
    // The visible copy of a letter wins over a hidden one with the same ID: visible 7 and 8 with
    // hidden 7 and 9 are written as 7, 8 and 9.
    std::set<int> shown;
    for (const MailRef& each : value) {
        if (!each) continue;
        shown.insert(each->ID);
        mails.Add(StoredFields(*each));
    }
    if (const auto hidden = expired.find(key); hidden != expired.end())
        for (const MailRef& each : hidden->second)
            if (!shown.contains(each->ID)) mails.Add(StoredFields(*each));  // else the server has sent it once more
    try {
        core::Files::Write(file, mails.ToJson());
        return true;
    } catch (const std::exception& error) {
        core::Log::Error("The mail could not be kept: {}", error.what());
        return false;
    }
}

void LocalMailLogic::Forget(MailKind key) const {
    if (const std::string file = FileOf(key); core::Files::Exists(file)) PutAside(file);
}

CLASS_MEMBERS(MailInformation, core::Object, CONSTRUCTOR(), CONSTRUCTOR(const core::Json&), ID, type, title, sender,
              content, rcvTime, endTime, status, props)
CLASS_MEMBERS(LocalMailLogic, core::Object, PROPERTY(path), mail, notice, PROPERTY(MailFile), PROPERTY(NoticeFile),
              Load, Save)
