/*
 * Builds a runtime with its built-in types and libraries, turns source text or compiled bytes into
 * running scripts, and ends runs that go on too long. The load functions come down to Execute,
 * which claims the globals that an app's script sets and then runs its main context. The limits
 * hang on bits in Heap::attention: while it is set the machines call Attend, which counts steps,
 * checks the time and lets the heap do its work.
 */
#include "script/Script.h"

#include <time.h>

#include <algorithm>
#include <filesystem>

#include "core/Files.h"
#include "script/Error.h"
#include "script/Guest.h"
#include "script/HostBridge.h"
#include "script/Serializer.h"
#include "script/library/LibraryBasis.h"
#include "script/library/LibraryIO.h"
#include "script/library/LibraryJson.h"
#include "script/library/LibraryMath.h"
#include "script/library/LibraryUserdata.h"
#include "script/library/ProtoArray.h"
#include "script/library/ProtoBoolean.h"
#include "script/library/ProtoFunction.h"
#include "script/library/ProtoMap.h"
#include "script/library/ProtoNumber.h"
#include "script/library/ProtoObject.h"
#include "script/library/ProtoString.h"
#include "script/machine/LongRuns.h"
#include "script/values/Array.h"
#include "script/values/Function.h"
#include "script/values/Map.h"
#include "script/values/Type.h"

namespace Quelba {

// The order in which names become globals is the order in which scripts list them.
Script::Script(const Options& options)
    : Global(new ScriptGlobal),
      plain(options.plain),
      files(options.files),
      texts(options.texts),
      stepLimit(options.stepLimit) {
    Heap::SetLimit(options.byteLimit);
    // With this bit set the machines call Attend, where the steps are counted. A limit of 0 leaves
    // the bit alone.
    if (stepLimit) Heap::attention |= Heap::StepLimit;

    // Object comes first because AddBasicType hands TypeObjectValue to the other types as their
    // parent.
    TypeObject = new ScriptTypeObject(ScriptText::Intern("Object"));
    TypeObjectValue = TypeObject;
    OfferGlobal(TypeObject->TypeName(), TypeObjectValue);
    TypeBoolean = AddBasicType("Bool", TypeBooleanValue);
    TypeNumber = AddBasicType("Number", TypeNumberValue);
    TypeString = AddBasicType("String", TypeStringValue);
    TypeArray = AddBasicType("Array", TypeArrayValue);
    TypeMap = AddBasicType("Map", TypeMapValue);
    TypeFunction = AddBasicType("Function", TypeFunctionValue);

    SetGlobal(GLOBAL_NAME, Global);
    SetGlobal(GLOBAL_SCRIPT, HostBridge::Current().RuntimeValue(*this));
    SetGlobal(GLOBAL_VERSION, HostBridge::Current().VersionValue(*this));

    ProtoObject::Load(*this, *TypeObject);
    ProtoBoolean::Load(*this, *TypeBoolean);
    ProtoNumber::Load(*this, *TypeNumber);
    ProtoString::Load(*this, *TypeString);
    ProtoArray::Load(*this, *TypeArray);
    ProtoMap::Load(*this, *TypeMap);
    ProtoFunction::Load(*this, *TypeFunction);
    LoadLibrary();
}

// Types, globals and functions refer to each other in circles.
Script::~Script() {
    if (Global->guest) Global->guest->Leave();
    // Dropping the references cuts the circles, so it has to come before CollectCycles, which
    // could not free objects that are still reached from here.
    for (ScriptType* type : {TypeObject, TypeBoolean, TypeNumber, TypeString, TypeArray, TypeMap, TypeFunction}) {
        type->DropReferences();
    }
    Global->DropReferences();
    Heap::CollectCycles();
    Heap::Trim();
    if (stepLimit) Heap::attention &= ~Heap::StepLimit;
}

ScriptType* Script::AddBasicType(const char* name, ScriptValue& value) {
    auto* type = new ScriptBasicType(ScriptText::Intern(name), TypeObjectValue);
    value = type;
    OfferGlobal(name, value);
    return type;
}

void Script::LoadLibrary() {
    LibraryBasis::Load(*this);
    LibraryJson::Load(*this);
    LibraryMath::Load(*this);
    LibraryUserdata::Load(*this);
    if (files) LibraryIO::Load(*this);
}

ScriptValue Script::LoadString(std::string_view breviary, std::string_view buffer) {
    if (buffer.empty()) return {};
    return Execute(breviary, Serializer::Serialize(breviary, buffer));
}

ScriptValue Script::LoadOffered(std::string_view breviary, std::string_view buffer) {
    SerializeData data = Serializer::Serialize(breviary, buffer);
    // The offers are made before the run, and Execute then claims the same names. Claim leaves an
    // existing record as it is, so the offers survive.
    for (const auto& each : data.GlobalUses())
        if (each.isSet) Global->Offer(*ScriptText::Intern(each.name));
    return Execute(breviary, std::move(data), nullptr, true);
}

ScriptValue Script::LoadBuffer(std::string_view breviary, std::string_view buffer) {
    if (!SerializeData::IsCompiledForm(buffer)) return LoadString(breviary, buffer);
    return Execute(breviary, Deserializer::Deserialize(buffer));
}

// A missing file gives an empty result and a failed read a std::runtime_error; both leave here as
// a HostException.
std::string Script::ReadFile(const std::string& fileName) {
    try {
        if (auto bytes = core::Files::Read(fileName)) return std::move(*bytes);
    } catch (const std::runtime_error& error) {
        throw HostException(error.what());
    }
    throw HostException("There is no such file: " + fileName);
}

ScriptValue Script::LoadFile(const std::string& fileName) { return LoadBuffer(fileName, ReadFile(fileName)); }

ScriptValue Script::Execute(std::string_view breviary, SerializeData data, std::shared_ptr<Guest> guest,
                            bool isOffered) {
    // No guest means the app's own script: the names it sets are claimed before its first
    // instruction runs. This has to precede the construction below, which moves data and guest
    // away.
    if (!guest) {
        for (const auto& each : data.GlobalUses())
            if (each.isSet) Global->Claim(*ScriptText::Intern(each.name));
    }
    const ContextRef main(
        (new LoadedScript(*this, std::string(breviary), std::move(data), std::move(guest), isOffered))->main);
    if (ScriptContext::depth == 0) LongRuns::Begin(*main, nullptr);
    return main->Execute(ScriptValue::Null, nullptr, 0, nullptr);
}

// A path keeps its first position: pushing a, b, a leaves a, b. Paths are compared as plain
// strings, so "a" and "a/" are two.
void Script::PushSearchPath(std::string_view path) {
    if (std::find(searchPath.begin(), searchPath.end(), path) == searchPath.end()) searchPath.emplace_back(path);
}

ScriptValue Script::LoadSearchPathFile(std::string_view fileName) {
    for (const std::string& path : searchPath) {
        const std::string candidate = path + "/" + std::string(fileName);
        if (texts) {
            if (const std::string text = texts(path, std::string(fileName)); !text.empty())
                return LoadBuffer(candidate, text);
            // Once texts is given, folders are not looked at. An empty text only sends the search
            // on to the next place.
            continue;
        }
        std::error_code error;
        if (std::filesystem::exists(candidate, error) && !std::filesystem::is_directory(candidate, error)) {
            return LoadFile(candidate);
        }
    }
    throw ExecutionException("require 找不到文件 : " + std::string(fileName));
}

// Copies the value: the old name stays, and a later assignment to one is not seen under the other.
// An offer goes along to the new name, but isLibrary stays false there.
void Script::NewNameGlobal(std::string_view name, std::string_view newName) {
    SetGlobal(newName, GetGlobal(name));
    if (Global->IsOffered(*ScriptText::Intern(name))) Global->Offer(*ScriptText::Intern(newName));
}

void Script::OfferGlobal(std::string_view key, const ScriptValue& value) {
    SetGlobal(key, value);
    Global->Offer(*ScriptText::Intern(key), true);
}

// Claiming first makes a guest on Global give way before the value is read, and the claim stays
// afterwards.
ScriptValue Script::GetOwnGlobal(std::string_view key) {
    Global->Claim(*ScriptText::Intern(key));
    return GetGlobal(key);
}

ScriptValue Script::Call(std::string_view name, const ScriptValue* args, int length) {
    return GetGlobal(name).Call(ScriptValue::Null, args, length);
}

HeapRef<ScriptArray> Script::CreateArray() { return new ScriptArray(*this); }
HeapRef<ScriptMap> Script::CreateMap() { return new ScriptMap(*this); }

HeapRef<ScriptType> Script::CreateType(std::string_view typeName, const ScriptValue& parentType) {
    return new ScriptType(ScriptText::Intern(typeName), parentType);
}

ScriptValue Script::CreateFunction(std::unique_ptr<QuelbaHandle> value) {
    return new ScriptHandleFunction(*this, std::move(value));
}

namespace {

[[noreturn]] void FailForLength() { throw ExecutionException("The script ran longer than it may."); }

double Seconds(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

}  // namespace

void Script::CheckTime() {
    if (guestCall) guestCall->Check();
    if (Heap::attention & Heap::LongRun && LongRuns::MustEnd()) FailForLength();
}

// With a limit of 3, steps 1 to 3 pass and the fourth throws; BeginRun sets the count back to 0.
// The limits come before Heap::Attend, so a run that has to end does no heap work here.
void Script::Attend() {
    if (stepLimit && ++steps > stepLimit) FailForLength();
    KeepTime();
    const Guest::Turn turn(false);  // destructors of the host are nobody's doing
    Heap::Attend();
}

Script::GuestCall::GuestCall(Script& script, double seconds) : script(script), seconds(seconds) {
    // guestCall is static, so one object at a time keeps the clock. A nested one leaves end and
    // next unset, which is why the destructor and Taken compare guestCall with this first.
    if (guestCall) return;
    end = Seconds(CLOCK_THREAD_CPUTIME_ID) + seconds;
    next = Seconds(CLOCK_MONOTONIC) + seconds;
    guestCall = this;
    Heap::attention |= Heap::GuestCall;
}

Script::GuestCall::~GuestCall() {
    if (guestCall != this) return;
    // Counted before guestCall is cleared, since Taken gives 0 after that.
    if (script.Global->guest) script.Global->guest->CountTime(Taken());
    guestCall = nullptr;
    Heap::attention &= ~Heap::GuestCall;
}

// The starting time is end minus seconds. Started at 10 with 2 seconds, end is 12; at 10.5 this
// gives 2 - 12 + 10.5 = 0.5.
double Script::GuestCall::Taken() const {
    return guestCall == this ? seconds - end + Seconds(CLOCK_THREAD_CPUTIME_ID) : 0;
}

// The thread's own time is slow to ask for, and never passes faster than that of the world.
void Script::GuestCall::Check() {
    const double now = Seconds(CLOCK_MONOTONIC);
    if (now < next) return;
    // With 1.5 processor seconds left at moment 102, the limit cannot be reached before 103.5, so
    // until then Check asks only the monotonic clock.
    const double left = end - Seconds(CLOCK_THREAD_CPUTIME_ID);
    if (left <= 0) FailForLength();
    next = now + left;
}

}  // namespace Quelba
