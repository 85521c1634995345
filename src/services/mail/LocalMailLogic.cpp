#include "services/mail/LocalMailLogic.h"

#include "app/helpers/StoredFields.h"
#include "app/time/TimeUtils.h"
#include "core/Files.h"
#include "core/Log.h"
#include "resource/ResourceManager.h"
#include "services/ReaderFile.h"

using core::Json;

namespace {

Json ReadMailFile(const std::string& file) {
    const std::string text = core::Files::Read(file).value_or("");
    const Json mails = text.empty() ? Json::Array() : Json::Parse(text);
    if (!mails.IsArray()) throw std::runtime_error("it is no list of letters");
    return mails;
}

void PutAside(const std::string& file) {
    try {
        core::Files::Move(file, file + ".broken");
    } catch (const std::exception& error) {
        core::Log::Warning("{}", error.what());
    }
}

}  // namespace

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
    return data.empty() ? data : data + "/mail/";
}

std::string LocalMailLogic::FileOf(MailKind kind) const {
    if (kind == MailKind::Mail) return ReaderFile("mail/" + mail);
    return kind == MailKind::Notice ? ReaderFile("mail/" + notice) : "";
}

void LocalMailLogic::Load(MailKind key, MailList& value) const {
    const std::string file = FileOf(key);
    if (file.empty()) return;
    try {
        for (const Json mails = ReadMailFile(file); const Json& each : mails.Items()) {
            const auto read = std::make_shared<MailInformation>();
            RestoreFields(*read, each);
            if (Utils::TimeUtils::Remaining(read->endTime) > 0) value.push_back(read);
        }
    } catch (const std::exception& error) {
        core::Log::Warning("The mail in {} is damaged, and is put aside: {}", file, error.what());
        PutAside(file);
    }
}

bool LocalMailLogic::Save(MailKind key, const MailList& value) const {
    const std::string file = FileOf(key);
    if (file.empty()) return false;
    Json mails = Json::Array();
    for (const MailRef& each : value)
        if (each) mails.Add(StoredFields(*each));
    try {
        core::Files::Write(file, mails.ToJson());
        return true;
    } catch (const std::exception& error) {
        core::Log::Error("The mail could not be kept: {}", error.what());
        return false;
    }
}

CLASS_MEMBERS(MailInformation, core::Object, CONSTRUCTOR(), CONSTRUCTOR(const core::Json&), ID, type, title, sender,
              content, rcvTime, endTime, status, props)
CLASS_MEMBERS(LocalMailLogic, core::Object, PROPERTY(path), mail, notice, PROPERTY(MailFile), PROPERTY(NoticeFile),
              Load, Save)
