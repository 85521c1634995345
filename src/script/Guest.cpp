/*
 * Runs the scripts of a guest and stands between them and the globals. LoadString executes a text
 * as the guest's; Read and Write then resolve its names through `own`, which maps each name to a
 * slot of the global table. A value from elsewhere passes through Own, and MayCall and MayChange
 * refuse calls and changes. Leave ends it all, after which FailIfStopped throws.
 */
#include "script/Guest.h"

#include <algorithm>

#include "script/Error.h"
#include "script/Script.h"
#include "script/Serializer.h"
#include "script/values/Function.h"
#include "script/values/Map.h"
#include "script/values/Type.h"

namespace Quelba {

Guest::Guest(Script& script, std::string_view shared) : script(script), shared(ScriptText::Intern(shared)) {
    // The other guest leaves first, because Leave sets Global->guest to null.
    if (script.Global->guest) script.Global->guest->Leave();
    script.Global->guest = this;
    // Not marked as shown, so GiveWay never moves it.
    own.Set(*this->shared, {script.Global->GetIndex(*this->shared), false});
    Heap::BeginShare();
}

Guest::~Guest() { Leave(); }

ScriptValue Guest::LoadString(std::string_view breviary, std::string_view buffer) {
    if (buffer.empty()) return {};
    // The guest must be held by a shared_ptr, or shared_from_this throws.
    return script.Execute(breviary, Serializer::Serialize(breviary, buffer), shared_from_this());
}

void Guest::Leave() {
    if (hasLeft) return;
    const std::shared_ptr<Guest> untilAllIsGone = weak_from_this().lock();  // only its functions may still hold it
    // Set before functions are dropped, so that a call from the destructor returns at once.
    hasLeft = true;
    script.Global->guest = nullptr;
    for (const HeapRef<Container>& each : Heap::Containers(ClassMark::Function)) {
        auto& function = static_cast<ScriptFunction&>(*each);
        function.TakeBack();  // others may have been given members
        const auto* const ofScript = ScriptValue(&function).Get<ScriptScriptFunction>();
        // Whoever has kept one of the guest's can do nothing with what it holds.
        if (ofScript && ofScript->context->loaded.guest.get() == this) function.DropReferences();
    }
    // The shared global is spared and keeps its value.
    for (int i = 0; i < own.Count(); ++i)
        if (&own.KeyAt(i) != shared.Get()) script.Global->SetValueByIndex(own.ValueAt(i).slot, {});
}

void Guest::FailIfStopped() const {
    if (hasLeft) throw HostException("This book is gone, and its scripts with it");
    if (!MayRun()) throw HostException("The scripts of this book have taken too long, and run no more");
}

void Guest::CountTime(double seconds) {
    // What this frame has already added to `taken`. Two calls of 0.2 s in a frame add nothing and
    // then 0.4, as only the sum exceeds `noticed`; a third of 0.1 adds just 0.1.
    const double counted = takenInFrame > noticed ? takenInFrame : 0;
    takenInFrame += seconds;
    if (takenInFrame > noticed) taken += takenInFrame - counted;
}

// --- Globals

ScriptValue Guest::Read(ScriptText& name) {
    FailIfStopped();
    const Place* const place = own.Find(ScriptText::FindInterned(name));
    const ScriptValue value = place ? script.Global->GetValueByIndex(place->slot) : script.Global->GetValue(name);
    if (!place && !value.IsNull() && !script.Global->IsOffered(name)) {
        if (script.Global->IsClaimed(name)) return {};
        Refuse(name.ToUtf8());
    }
    auto* const table = value.Get<ScriptMap>();
    if (&name == shared.Get() && table) table->marks |= ClassMark::Guest;  // its variables, whoever has made the table
    if (place || !table || !script.Global->IsLibrary(name)) return Own(value);
    // The copy must be made as the guest's, or MayChange would refuse to change it later. Write
    // gives it a place in `own`, where the next Read finds it.
    const Turn turn(true);
    const ScriptValue copy = table->NewCopy();
    Write(name, copy);
    return copy;
}

void Guest::Write(ScriptText& name, const ScriptValue& value) {
    if (&name == shared.Get()) MayChange(value);  // since others will
    FailIfStopped();                              // what runs may have closed its own book
    ScriptGlobal& globals = *script.Global;
    if (!own.Find(ScriptText::FindInterned(name))) {
        // A name that is unclaimed and null is taken itself, and everybody sees the value.
        // Otherwise the value lies in a slot beside it. The choice is made once, at the first
        // write.
        const bool isFree = !globals.IsClaimed(name) && globals.GetValue(name).IsNull();
        own.Set(name, {isFree ? globals.GetIndex(name) : SlotBeside(name), isFree});
    }
    globals.SetValueByIndex(own.Find(ScriptText::FindInterned(name))->slot, value);
}

void Guest::GiveWay(ScriptText& name) {
    Place* const place = own.Find(ScriptText::FindInterned(name));
    if (!place || !place->isShown) return;
    // The value is copied to its new slot before the old one is cleared for the app's scripts.
    const int32_t beside = SlotBeside(name);
    script.Global->SetValueByIndex(beside, script.Global->GetValueByIndex(place->slot));
    script.Global->SetValueByIndex(place->slot, {});
    *place = {beside, false};
}

// No script can spell such a name.
int32_t Guest::SlotBeside(ScriptText& name) {
    return script.Global->GetIndex(*ScriptText::Intern(name.ToUtf8() + " of a guest"));
}

// --- What it may do

bool Guest::IsForeignFunction(const ScriptValue& function) {
    if (const auto* callback = function.Get<ScriptHandleFunction>())
        return !(callback->marks & ClassMark::Guest) || callback->handle->effect == QuelbaHandle::Effect::Any;
    const auto* const ofScript = function.Get<ScriptScriptFunction>();
    // A function of neither kind is foreign too.
    return !ofScript || !ofScript->context->loaded.guest;
}

ScriptValue Guest::Own(const ScriptValue& value) {
    if (!IsForeign(value)) return value;
    const auto* const callback = value.Get<ScriptHandleFunction>();
    const auto* const ofScript = value.Get<ScriptScriptFunction>();
    const bool isOpen = callback ? callback->handle->effect != QuelbaHandle::Effect::Any
                                 : ofScript && ofScript->context->loaded.isOffered;
    return isOpen ? value.Get<ScriptFunction>()->Lent() : ScriptValue();
}

Guest::Arguments::Arguments(const ScriptValue* given, int length) : first(given) {
    // Mostly the given array is used as it is, so it must outlive this object.
    if (std::none_of(given, given + length, &Guest::IsForeign)) return;
    std::transform(given, given + length, std::back_inserter(changed), &Guest::Own);
    // Only now, as the vector may move while it grows.
    first = changed.data();
}

void Guest::Refuse(const std::string& what) {
    throw ExecutionException("\"" + what + "\" is the app's own, and not for the scripts of a book");
}

void Guest::MayChange(const ScriptValue& value) {
    // Lent functions are shared by all of them.
    constexpr uint16_t marks = ClassMark::Guest | ClassMark::HandleFunction;
    // Both marks are compared at once: the guest's mark passes only without that of a host
    // callback.
    if (!value.IsScriptObject() || (value.Cell()->marks & marks) == ClassMark::Guest) return;
    if (const auto* type = value.Get<ScriptType>())
        throw ExecutionException("The scripts of a book cannot change the class " + type->TypeName() +
                                 ": write a function of your own, which takes the value");
    throw ExecutionException(
        "The scripts of a book change only what they have made: of a list or a map change a copy, clone(…)");
}

void Guest::MayCall(const ScriptHandleFunction& function, const ScriptValue& thisObject, const ScriptValue* args,
                    int length) {
    const QuelbaHandle::Effect effect = function.handle->effect;
    if (effect == QuelbaHandle::Effect::Any) {
        const std::string name = function.FunctionName();
        // Drops what stands before a '+'. Without one, find gives npos, and npos + 1 is 0, so the
        // whole name stays.
        Refuse(name.substr(name.find('+') + 1));
    }
    if (effect == QuelbaHandle::Effect::OnThis) MayChange(thisObject);
    if (effect == QuelbaHandle::Effect::OnFirst) MayChange(Arg(args, length, 0));
}

}  // namespace Quelba
