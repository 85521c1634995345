/*
 * Fetches files by key, keeps them on the device and hands the decoded result to all who asked.
 * Get puts one task per key into m_task, Next starts the most urgent ones, and a worker job in
 * Decode turns bytes into a Body, either from the kept file or from what Download brought. Deliver
 * or GiveUp then tells the askers and calls Next for the freed place. A kept file that proves
 * outdated is delivered first and then fetched anew, so an asker may be called twice. The list of
 * versions decides what is outdated; Init asks for it first and lets other fetches run side by
 * side once it is in or has failed.
 */
#include "resource/renewable/RenewableResource.h"

#include <algorithm>
#include <filesystem>
#include <stdexcept>

#include "app/Config.h"
#include "app/helpers/Extensions.h"
#include "core/Disk.h"
#include "core/Files.h"
#include "core/Log.h"
#include "engine/io/Workers.h"
#include "engine/scene/SceneObject.h"
#include "hotfix/ForScripts.h"
#include "net/NetManager.h"
#include "net/transport/HttpClient.h"
#include "resource/ResourceManager.h"
#include "resource/downloads/ContentAddress.h"
#include "resource/renewable/RenewalDigest.h"

namespace {

// The first number is the limit that Done sets; until then Init allows one fetch at a time.
constexpr int kFetchesAtATime = 3, kPartial = 206, kNotFound = 404;
constexpr std::size_t kWorthAsking = 32 << 10;  // bytes; a server that breaks off earlier waits for the next poll

bool StaysInDataFolder(const std::string& key) {
    try {
        // The joined path is not used; what counts is whether JoinPath refuses the key.
        core::Files::JoinPath("data", key);
        return true;
    } catch (const std::invalid_argument&) {
        return false;
    }
}

std::string StampFor(const std::string& key) {
    constexpr std::int64_t kTicksBefore1970 = 621355968000000000;  // of 100 ns, since the year 1
    engine::Engine& engine = engine::Engine::Get();
    // The factor 10 fits a clock that counts microseconds: one second, 1000000, gives 10000000
    // ticks. The random number below helps to tell apart two deliveries of the same tick.
    const std::int64_t ticks = kTicksBefore1970 + engine.clock.Now().time_since_epoch().count() * 10;
    return fmt::format("{}+{}+{}", key, ticks, engine.random.Between(0, 100));
}

}  // namespace

std::string RenewableRequest::Url() const {
    return Resource::VersionedAddress(Config::abServerPath + key, RenewableResourceUpdate::VersionOf(key));
}

std::string RenewableRequest::Path() const {
    return StaysInDataFolder(key) ? Resource::ResourceManager::PersistentPath(key) : std::string();
}

// --- The tasks

struct RenewableResource::Body {
    // What a worker job hands back. The digest stays empty unless a kept file has to be compared
    // with the list.
    std::string bytes, digest;
    engine::TextureRef texture;
    engine::SoundRef sound;
    Resource::BundleRef bundle;
};

// Stricter than Listens: who is off the screen still wants the answer, but no repeated tries.
bool RenewableResource::Task::Asker::Waits() const { return Listens() && (!view || view->Active()); }

bool RenewableResource::Task::Abandoned() const {
    // A task without askers was started for the file alone and counts as wanted.
    return !askers.empty() && std::ranges::none_of(askers, &Asker::Listens);
}

void RenewableResource::Init() {
    // Has to come before Load, so that the list is fetched by itself and later requests queue
    // behind it until Done.
    Instance()->DownloadLimit = 1;
    RenewableResourceUpdate::Load(std::string());
    if (Resource::ResourceManager::PersistentPath().empty()) return;
    try {
        // The slash at the end matters: FolderCheck makes the parent of the path, which is then
        // the android folder itself.
        RenewableFile::FolderCheck(Resource::ResourceManager::PersistentPath() + "/android/");
    } catch (const std::exception& error) {
        core::Log::Warning("Pictures are shown, but not kept: {}", error.what());
    }
}

void RenewableResource::Get(const RenewableRequest& request, Success success, Failure fail) {
    if (request.key.empty()) return;
    if (!StaysInDataFolder(request.key)) {
        core::Log::Warning("\"{}\" is not fetched: the name leads out of the data folder.", request.key);
        // Put off to the end of the frame, so that the caller does not get its failure while still
        // inside Get.
        return engine::Engine::Get().AtFrameEnd(fail);
    }
    RenewableResource& self = *Instance();
    // A reference into the map, good only until Next below, which may erase tasks.
    TaskRef& task = self.m_task[request.key];
    const bool made = !task;
    if (made) {
        // Made from the first request. Whoever joins later shares its order, type and store; just
        // the callbacks and the view are added.
        task = std::make_shared<Task>(
            Task{.request = request, .local = RenewableFile::Exists(request.Path()), .number = ++self.tasksMade});
    }
    // Before Next, which may start the task. An asker that joins a running fetch gets the same
    // delivery.
    if (success || fail) task->askers.push_back({std::move(success), std::move(fail), request.view});
    // Who asks now does not wait for the next poll, and what comes is for all.
    const bool failed = task->status == TaskStatus::Fail && NetworkConnection();
    if (failed) task->status = TaskStatus::Ready;
    // Not needed for a task that runs or is queued already: each end of a task calls Next.
    if (made || failed) Next();
}

void RenewableResource::SetOrder(const std::string& key, int order) {
    // Counts from the next call of Next on; a fetch that runs is not interrupted.
    if (const TaskRef task = Extensions::GetValue(Instance()->m_task, key)) task->request.order = order;
}

void RenewableResource::Next() {
    RenewableResource& self = *Instance();
    // What nobody listens to any more is forgotten while it waits. A running one is left to
    // finish, and its result is still kept.
    std::erase_if(self.m_task, [](const auto& each) {
        return each.second->status != TaskStatus::Downloading && each.second->Abandoned();
    });
    int running = 0;
    std::vector<TaskRef> ready;
    for (const auto& [key, task] : self.m_task) {
        running += task->status == TaskStatus::Downloading;
        if (task->status == TaskStatus::Ready) ready.push_back(task);
    }
    // By order, then by age: order 0 with number 5 comes before order 1 with number 2.
    std::ranges::sort(ready, {}, [](const TaskRef& task) { return std::pair(task->request.order, task->number); });
    for (const TaskRef& task : ready) {
        // With a limit of 3 and two running, one more starts and the next one ends the loop.
        // Reading a kept file takes a place as well.
        if (running++ >= self.DownloadLimit) return;
        // Set before the start, so that another call of Next does not start it again.
        task->status = TaskStatus::Downloading;
        task->local ? self.Decode(task, std::nullopt) : self.Download(task);
    }
}

void RenewableResource::TryAgainDownload() {
    for (const auto& [key, task] : Instance()->m_task) {
        // A failed task whose askers are all off the screen rests until one is back or Get asks
        // for it anew.
        const bool awaited = task->askers.empty() || std::ranges::any_of(task->askers, &Task::Asker::Waits);
        if (task->status == TaskStatus::Fail && awaited) task->status = TaskStatus::Ready;
    }
    Next();
}

bool RenewableResource::NetworkConnection() { return NetManager::isReachable; }

void RenewableResource::OnFrame(float dt) {
    timer += dt;
    if (timer <= PollingTime) return;
    // Reset without a connection too, so a poll that was skipped is made up for no sooner than the
    // next interval.
    timer = 0;
    if (!m_task.empty() && NetworkConnection()) TryAgainDownload();
}

void RenewableResource::Download(const TaskRef& task) {
    const bool isSound = task->request.type == DownloadFileType::Audio;
    // The bytes of a broken attempt are not asked for again: with none begun resumeAt is 0 and the
    // whole file comes.
    HttpClient::Send(this,
                     {.url = task->request.Url(),
                      .resumeAt = std::ssize(task->begun),
                      .tag = task->tag,
                      .limit = isSound ? kLargestRenewedSound : kLargestRenewed},
                     [this, task](HttpResponse& response) { Arrived(task, response); });
}

void RenewableResource::Arrived(const TaskRef& task, HttpResponse& response) {
    // Taken before the parts are joined, to measure how far this answer got.
    const std::size_t before = task->begun.size();
    // A part that continues is put behind what is there; one from byte 0 stands for itself. With
    // 100 bytes begun, "bytes 100-299/300" brings 200 more, and the joined 300 match the "/300"
    // checked below.
    if (response.status == kPartial && !response.Header("content-range").starts_with("bytes 0-"))
        response.body = std::exchange(task->begun, {}).append(response.body);
    // A server may send a shorter part than it was asked for.
    const bool isWhole = response.status != kPartial ||
                         response.Header("content-range").ends_with(fmt::format("/{}", response.body.size()));
    if (response.Ok() && isWhole) {
        task->begun.clear();
        return Decode(task, std::move(response.body));
    }
    const std::string_view tag = response.Header("etag");
    // In HTTP a tag that starts with a quote is a strong one, which promises the same bytes; a
    // weak one starts with W/. Without that promise two halves might not fit together, so nothing
    // is kept to resume from.
    if (response.status < 300 && !response.isTooLong && tag.starts_with('"')) {
        task->begun = std::move(response.body);
        task->tag = tag;
        // A line that breaks says nothing of the next one.
        if (task->begun.size() >= before + kWorthAsking) return Download(task);
    }
    const std::string reason = response.error.empty() ? fmt::format("HTTP {}", response.status) : response.error;
    // A file that is not there or too large will not get better by polling, so GiveUp lets its
    // askers go.
    GiveUp(task, reason, response.status == kNotFound || response.isTooLong);
}

// Without bytes the kept file is read, otherwise these came from the server.
void RenewableResource::Decode(const TaskRef& task, std::optional<std::string> bytes) {
    const RenewableRequest& request = task->request;
    // A file just read need not be written again, and the bytes of a Bundle are moved away below.
    const bool keep = bytes && request.store == StorageClass::Write && request.type != DownloadFileType::Bundle;
    // Bytes from the server are current by themselves, so just a listed file is hashed. Looked up
    // here, so the job leaves the list alone.
    const bool compare = !bytes && RenewableResourceUpdate::Listed(request.key);
    auto job = [request, path = request.Path(), bytes = std::move(bytes), keep, compare]() mutable {
        if (!bytes) bytes = core::Files::Read(path);
        // Whatever throws in the job ends in GiveUp, which turns to the server when a kept file
        // was the source.
        if (!bytes) throw std::runtime_error("the file is gone");
        Body body;
        body.bytes = std::move(*bytes);
        // Only a check, whose result is dropped; a wrong kind of answer is stopped here and does
        // not reach the disk.
        if (request.isBundle) Resource::BundleFile::FromBytes(body.bytes);
        if (compare) body.digest = RenewableResourceUpdate::ComputeMD5(body.bytes);
        if (request.type == DownloadFileType::Image) body.texture = engine::Texture::Decode(body.bytes, request.key);
        if (request.type == DownloadFileType::Audio) body.sound = engine::SoundClip::Decode(body.bytes, request.key);
        if (request.type == DownloadFileType::Bundle)
            body.bundle = Resource::BundleFile::FromBytes(std::move(body.bytes));
        // After the decoding, so that bytes which made a step above throw do not replace the file.
        if (keep && !path.empty()) RenewableFile::Write(path, body.bytes);
        return body;
    };
    engine::Engine::Get().workers->Run<Body>(
        this, std::move(job), [this, task](Body body) { Deliver(task, std::move(body)); },
        [this, task](const std::string& reason) { GiveUp(task, reason); });
}

void RenewableResource::Deliver(const TaskRef& task, Body body) {
    const RenewableRequest& request = task->request;
    RenewableDownloadHandler handle{
        .key = request.key, .parameter = request.parameter, .secret = StampFor(request.key)};
    // Before the check below: once the key is off the list, the empty digest of a download passes
    // as current.
    if (!task->local) RenewableResourceUpdate::Remove(request.key);
    handle.recent = RenewableResourceUpdate::ValidationOfDigest(request.key, body.digest);
    if (body.texture) handle.source = Resource::ResourceManager::CreateSprite(body.texture);
    if (body.sound) handle.source = body.sound;
    if (body.bundle)
        handle.source = body.bundle;
    else
        handle.bytes = std::make_shared<const std::string>(std::move(body.bytes));

    // Before the callbacks, which may ask for this key again.
    task->local = false;
    // An outdated file puts the task back in the queue with its askers, and the Next at the end
    // can start its download.
    task->status = handle.recent ? TaskStatus::Complete : TaskStatus::Ready;
    // The caller's reference keeps the task, and with it request, alive to the end of this method.
    // A callback that asks again starts a new task.
    if (handle.recent) m_task.erase(request.key);
    // The callbacks are gathered first, because one of them may call Get and so lengthen the list
    // of askers in mid-loop.
    core::Signal<const RenewableDownloadHandler&> delivery{"the delivery of a picture or sound"};
    for (const Task::Asker& each : task->askers) delivery.Add(each.success);
    delivery(handle);
    Next();
}

void RenewableResource::GiveUp(const TaskRef& task, const std::string& reason, bool isMissing) {
    const RenewableRequest& request = task->request;
    core::Log::Warning("{}, url:{}", reason, task->local ? request.Path() : request.Url());
    // Gathered before askers are removed below, so those who are let go still hear of the failure.
    core::Signal<> failure{"the failure of a picture or sound"};
    for (const Task::Asker& each : task->askers) failure.Add(each.fail);
    const bool wasLocal = std::exchange(task->local, false);
    // A file that cannot be used would be trusted for ever.
    if (wasLocal) RenewableFile::Delete(request.Path());
    // After a bad file the server is tried without waiting for a poll; after a failed download the
    // task waits for one.
    task->status = wasLocal ? TaskStatus::Ready : TaskStatus::Fail;
    // While there is no connection nobody is let go, and all wait for its return. Otherwise only
    // askers with a view stay for another try, and none when the file is missing.
    if (wasLocal || NetworkConnection()) {
        std::erase_if(task->askers, [&](const Task::Asker& each) { return isMissing || !each.view; });
        if (task->askers.empty()) m_task.erase(request.key);
    }
    // After the task has its new state, so a callback that calls Get finds it settled.
    failure();
    Next();
}

// --- The list of versions

void RenewableResourceUpdate::Load(const std::string& path) {
    // Asked for without a store, so the list is not kept on the device. A failure calls Done too,
    // or the limit would stay at one.
    RenewableResource::Get(
        {.key = path.empty() ? Md5Path : path}, [](const RenewableDownloadHandler& handle) { Load(handle); }, &Done);
}

void RenewableResourceUpdate::Load(const RenewableDownloadHandler& handle) {
    for (std::string_view rest = handle.bytes ? std::string_view(*handle.bytes) : ""; !rest.empty();) {
        // One record a line, name and digest with a bar between. Of "a.png|12" and "b.png|34" the
        // first is 8 characters long, and 10 are taken off with the line end.
        const std::string_view record = rest.substr(0, rest.find("\r\n"));
        // The last record may lack its line end, so no more is removed than is left.
        rest.remove_prefix(std::min(record.size() + 2, rest.size()));
        const std::size_t bar = record.find('|');
        // Lines with no bar, with several or with an empty name are skipped.
        if (bar != 0 && bar != record.npos && bar == record.rfind('|'))
            Instance()->m_secret[std::string(record.substr(0, bar))] = record.substr(bar + 1);
    }
    Done();
}

// Starts nothing itself; Deliver and GiveUp call Next after the callbacks, and that uses the new
// limit.
void RenewableResourceUpdate::Done() { RenewableResource::Instance()->DownloadLimit = kFetchesAtATime; }

bool RenewableResourceUpdate::Validation(const std::string& key, const std::string& buffer) {
    // An unlisted key passes without hashing the buffer.
    return !Listed(key) || ValidationOfDigest(key, ComputeMD5(buffer));
}

bool RenewableResourceUpdate::ValidationOfDigest(const std::string& key, const std::string& digest) {
    // The list names what has changed; a key that is not on it is current, whatever the digest.
    if (Listed(key) && Instance()->m_secret[key] != digest) return false;
    // A match settles the matter, so the key is struck off and later checks pass at once.
    Remove(key);
    return true;
}

std::string RenewableResourceUpdate::ComputeMD5(const std::string& buffer) { return RenewalDigest(buffer); }

// --- Files

static core::Any BytesOrNull(std::optional<std::string> bytes) {
    // Keeps a missing file, null, apart from an empty one, which gives Bytes of length 0.
    return bytes ? core::Any(Quelba::Bytes(*std::move(bytes))) : core::Any();
}

void RenewableFile::FolderCheck(const std::string& path) {
    const std::string folder = std::filesystem::path(path).parent_path();
    if (folder.empty()) return;
    // Clears away a plain file that stands where the folder belongs. Delete leaves folders alone,
    // so an existing one keeps its content.
    Delete(folder);
    core::Files::MakeFolders(folder);
}

bool RenewableFile::Exists(const std::string& path) {
    // With an error code nothing is thrown; an unreadable or empty path, like a folder, counts as
    // no file.
    std::error_code none;
    return std::filesystem::is_regular_file(path, none);
}

std::optional<std::string> RenewableFile::Read(const std::string& path) {
    return Exists(path) ? core::Files::Read(path) : std::nullopt;
}

void RenewableFile::ReadAysnc(const std::string& path, core::Delegate<void(const core::Any&)> callBack) {
    engine::Engine::Get().workers->Run<std::optional<std::string>>(
        RenewableResource::Instance(), [path] { return Read(path); },
        [callBack](std::optional<std::string> bytes) { callBack(BytesOrNull(std::move(bytes))); },
        [callBack](const std::string&) { callBack({}); });
}

void RenewableFile::Write(const std::string& path, const std::string& buffer) {
    // A failed write is logged and goes no further, so the picture is still delivered.
    try {
        FolderCheck(path);
        core::Disk::WriteFetched(path, buffer);
    } catch (const std::exception& error) {
        core::Log::Error("RenewableResource Write Error: {}", error.what());
    }
}

void RenewableFile::Delete(const std::string& path) {
    std::error_code none;
    if (Exists(path)) std::filesystem::remove(path, none);
}

// --- As scripts call them

namespace {

using Quelba::Bytes;

core::Any BufferOf(RenewableDownloadHandler& handle) {  // null for a bundle
    return BytesOrNull(handle.bytes ? std::optional(*handle.bytes) : std::nullopt);
}
core::Any ReadNow(const std::string& path) { return BytesOrNull(RenewableFile::Read(path)); }
// Null when it is none of that type.
core::Any SourceAs(RenewableDownloadHandler& handle, const core::Type* wanted) {
    if (!handle.source || !wanted) return {};
    const core::Type& type = *handle.source.GetType();
    // For a reference the object it points to is compared, not the reference, so that a script may
    // also ask by a base type.
    const bool isReference = type.kind == core::Kind::Reference;
    return wanted->AssignableFrom(isReference ? type.TargetType(handle.source.Data()) : type) ? handle.source
                                                                                              : core::Any();
}
core::Any SourceOf(RenewableDownloadHandler& handle) { return handle.source; }

}  // namespace

CLASS_MEMBERS(RenewableRequest, void, CONSTRUCTOR(), key, parameter, order, store, type, PROPERTY(Url), PROPERTY(Path))
CLASS_MEMBERS(RenewableDownloadHandler, void, key, parameter, secret, recent, EXTENSION_PROPERTY(buffer, &BufferOf),
              source, EXTENSION(Get, &SourceAs), EXTENSION(Get, &SourceOf))
CLASS_MEMBERS(RenewableResource, engine::Component, PROPERTY(Instance), DownloadLimit, Init, Get, SetOrder, Next,
              TryAgainDownload, PROPERTY(NetworkConnection), PROPERTY(Count))
CLASS_MEMBERS(RenewableResourceUpdate, core::Object, PROPERTY(Instance), PROPERTY(Md5Path),
              OVERLOAD(Load, void(const std::string&)), OVERLOAD(Load, void(const RenewableDownloadHandler&)), Done,
              RETYPED(Validation, bool(const std::string&, const Bytes&)),
              RETYPED(ComputeMD5, std::string(const Bytes&)), Remove)
CLASS_MEMBERS(RenewableFile, core::Object, FolderCheck, Exists, NAMED(Read, &ReadNow), ReadAysnc,
              RETYPED(Write, void(const std::string&, const Bytes&)), Delete)
