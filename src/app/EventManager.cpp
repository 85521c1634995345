/*
 * Delivers events to handlers kept in two tables: a static one for the whole app and one that
 * belongs to the EventManager object. SendEvent reaches the static table only, while SendEv runs
 * the object's handlers first and then the static ones. For each delivery the arguments are copied
 * once into a Sending, which all handlers share and which ShareArguments can find again. The
 * OrFail variants let a handler's exception through; the others log it. Scripts come in through
 * BusBy, which uses the OrFail variants and first turns whole numbers into int.
 */
#include "app/EventManager.h"

#include <algorithm>

#include "core/Log.h"
#include "core/Numbers.h"

// The same handler may be added twice and is then called twice; AddStaticHandlerOnce is what
// checks for that.
void EventManager::Handlers::Add(const GlobalEventHandler& handler) {
    // Handlers whose objects are gone would stay for ever: nobody can name them any more.
    std::erase_if(list, [](const GlobalEventHandler& other) { return !other; });
    list.push_back(handler);
    ++changes;
}

void EventManager::Handlers::Remove(const GlobalEventHandler& handler) {
    // Only the first match goes, so a handler added twice still hears the event once. One that is
    // not on the list leaves `changes` alone, so trying to remove it during a send does not end
    // that send.
    const auto found = std::find(list.begin(), list.end(), handler);
    if (found == list.end()) return;
    list.erase(found);
    ++changes;
}

void EventManager::Handlers::Clear() {
    list.clear();
    ++changes;
}

void EventManager::Handlers::Send(int event, const EventArgs& args) {
    // Each edit of the list raises the counter. If it stands at 4 here and a handler removes
    // itself, it is 5 when that handler returns, and the send ends there: those after it are not
    // called.
    const std::uint32_t before = changes;
    for (std::size_t i = 0; i < list.size(); ++i) {
        // A copy, because the handler may change the list and so destroy or move the entry that is
        // being called.
        const GlobalEventHandler handler = list[i];
        handler(event, args);
        if (changes != before)
            throw std::logic_error(fmt::format("the handlers of event {} were changed while it was being sent", event));
    }
}

namespace {

// Arguments on their way.
class Sending {
public:
    // `outer` takes the old `last` before this body replaces it. Sendings started by handlers thus
    // form a chain from the innermost outwards, and the destructor steps back by one even when a
    // handler throws.
    explicit Sending(const EventArgs& given) : args(std::make_shared<EventArgs>(given)) { last = this; }
    ~Sending() { last = outer; }
    Sending(const Sending&) = delete;

    const std::shared_ptr<EventArgs> args;
    Sending* const outer = last;
    static inline Sending* last = nullptr;
};

// Stops exceptions derived from std::exception, so the sender goes on; handlers after the failed
// one have still not been called.
void LogFailure(EventId event, auto send) {
    try {
        send();
    } catch (const std::exception& error) {
        core::Log::Error("Not everybody has heard of the event {}: {}", core::TypeOf<EEvent>().ToText(&event.value),
                         error.what());
    }
}

}  // namespace

// Arguments are recognised by address, not by content. The very vector that a handler was given
// yields the shared one, also from within nested sends; a copy of it, or any other vector, yields
// a new one.
std::shared_ptr<EventArgs> EventManager::ShareArguments(const EventArgs& args) {
    for (const Sending* each = Sending::last; each; each = each->outer)
        if (each->args.get() == &args) return each->args;
    return std::make_shared<EventArgs>(args);
}

void EventManager::MakeIntegers(EventArgs& args) {
    for (core::Any& each : args) {
        if (!each.As<double>() && !each.As<std::int64_t>()) continue;
        // An int64 1800 becomes the int 1800, while 2.5 does not parse as an int and stays a
        // double.
        if (const auto whole = core::TryParseInteger<int>(each.ToText())) each = *whole;
    }
}

// Unlike table[event], this adds no entry for an unknown event. The pointer stays good while other
// events are added, since unordered_map does not move its elements.
EventManager::Handlers* EventManager::Find(Table& table, int event) {
    const auto found = table.find(event);
    return found == table.end() ? nullptr : &found->second;
}

void EventManager::AddStaticHandler(const GlobalEventHandler& handler, const std::vector<EventId>& events) {
    // The entry is made on demand, so static handlers may use numbers outside EEvent.
    for (const int event : events) eventStaticDict[event].Add(handler);
}
void EventManager::AddStaticHandlerOnce(const GlobalEventHandler& handler, const std::vector<EventId>& events) {
    for (const int event : events)
        if (Handlers& handlers = eventStaticDict[event];
            std::ranges::find(handlers.list, handler) == handlers.list.end())
            handlers.Add(handler);
}
void EventManager::DelStaticHandler(EventId event, const GlobalEventHandler& handler) {
    if (Handlers* handlers = Find(eventStaticDict, event)) handlers->Remove(handler);
}
void EventManager::ClearStaticHandler(EventId event) {
    if (Handlers* handlers = Find(eventStaticDict, event)) handlers->Clear();
}
void EventManager::SendEvent(EventId event, const EventArgs& args) {
    LogFailure(event, [&] { SendOrFail(event, args); });
}
void EventManager::SendOrFail(EventId event, const EventArgs& args) {
    Handlers* const handlers = Find(eventStaticDict, event);
    // The temporary Sending lives until the end of the whole statement, so ShareArguments finds it
    // as long as handlers run. With no handlers, the arguments are not even copied.
    if (handlers && !handlers->list.empty()) handlers->Send(event, *Sending(args).args);
}

EventManager::EventManager() {
    // Makes an entry for each value of EEvent. AddHandler only looks entries up, so a handler for
    // another number is silently left out. Names with the same value, such as Res_BookLoaded and
    // Res_BookInitComplete (3001), share one entry.
    for (const core::EnumMember& member : core::TypeOf<EEvent>().EnumMembers())
        eventDict[static_cast<int>(member.value)];
}
void EventManager::AddHandler(const GlobalEventHandler& handler, const std::vector<EventId>& events) {
    for (const int event : events)
        if (Handlers* handlers = Find(eventDict, event)) handlers->Add(handler);
}
void EventManager::DelHandler(EventId event, const GlobalEventHandler& handler) {
    if (Handlers* handlers = Find(eventDict, event)) handlers->Remove(handler);
}
void EventManager::ClearHandler(EventId event) {
    if (Handlers* handlers = Find(eventDict, event)) handlers->Clear();
}
void EventManager::ClearAllHandler() {
    for (auto& [event, handlers] : eventDict) handlers.Clear();
}
void EventManager::SendEv(EventId event, const EventArgs& args) {
    LogFailure(event, [&] { SendEvOrFail(event, args); });
}
void EventManager::SendEvOrFail(EventId event, const EventArgs& args) {
    // One Sending for both tables: static handlers see what the object's handlers changed in the
    // arguments. If one of those throws, the static ones are not reached.
    const Sending sending(args);
    for (Table* const table : {&eventDict, &eventStaticDict})
        if (Handlers* handlers = Find(*table, event)) handlers->Send(event, *sending.args);
}

// Scripts name an event by its value of EEvent or by a number, which are two types to them.
namespace {
// Takes the arguments by value, so the sender's own vector keeps its types.
EventArgs WithIntegers(EventArgs args) {
    EventManager::MakeIntegers(args);
    return args;
}

template <class Event>
struct BusBy {
    using Events = std::vector<Event>;
    static void AddStaticHandler(const GlobalEventHandler& handler, const Events& events) {
        EventManager::AddStaticHandler(handler, {events.begin(), events.end()});
    }
    static void DelStaticHandler(Event event, const GlobalEventHandler& handler) {
        EventManager::DelStaticHandler(event, handler);
    }
    static void ClearStaticHandler(Event event) { EventManager::ClearStaticHandler(event); }
    // Under the name SendEvent a script gets SendOrFail, so a handler's error comes back to it.
    static void SendEvent(Event event, const EventArgs& args) { EventManager::SendOrFail(event, WithIntegers(args)); }

    static void AddHandler(const GlobalEventHandler& handler, const Events& events) {
        EventManager::instance->AddHandler(handler, {events.begin(), events.end()});
    }
    static void DelHandler(Event event, const GlobalEventHandler& handler) {
        EventManager::instance->DelHandler(event, handler);
    }
    static void ClearHandler(Event event) { EventManager::instance->ClearHandler(event); }
    static void SendEv(Event event, const EventArgs& args) {
        EventManager::instance->SendEvOrFail(event, WithIntegers(args));
    }
};
}  // namespace

// Registers each method twice under one name, once for EEvent and once for int.
#define BY_BOTH(name) NAMED(name, &BusBy<EEvent>::name), NAMED(name, &BusBy<int>::name)
CLASS_MEMBERS(EventManager, core::Object, PROPERTY(instance), Init, BY_BOTH(AddStaticHandler),
              BY_BOTH(DelStaticHandler), BY_BOTH(ClearStaticHandler), BY_BOTH(SendEvent), BY_BOTH(AddHandler),
              BY_BOTH(DelHandler), BY_BOTH(ClearHandler), BY_BOTH(SendEv), ClearAllHandler)
#undef BY_BOTH
