#include "app/EventManager.h"

#include <algorithm>

#include "core/Log.h"

void EventManager::Handlers::Add(const GlobalEventHandler& handler) {
    // Handlers whose objects are gone would stay for ever: nobody can name them any more.
    std::erase_if(list, [](const GlobalEventHandler& other) { return !other; });
    list.push_back(handler);
    ++changes;
}

void EventManager::Handlers::Remove(const GlobalEventHandler& handler) {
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
    const std::uint32_t before = changes;
    for (std::size_t i = 0; i < list.size(); ++i) {
        const GlobalEventHandler handler = list[i];
        handler(event, args);
        if (changes != before)
            throw std::logic_error(fmt::format("the handlers of event {} were changed while it was being sent", event));
    }
}

EventManager::Handlers* EventManager::Find(Table& table, int event) {
    const auto found = table.find(event);
    return found == table.end() ? nullptr : &found->second;
}

void EventManager::AddStaticHandler(const GlobalEventHandler& handler, const std::vector<EventId>& events) {
    for (const int event : events) eventStaticDict[event].Add(handler);
}
void EventManager::DelStaticHandler(EventId event, const GlobalEventHandler& handler) {
    if (Handlers* handlers = Find(eventStaticDict, event)) handlers->Remove(handler);
}
void EventManager::ClearStaticHandler(EventId event) {
    if (Handlers* handlers = Find(eventStaticDict, event)) handlers->Clear();
}
void EventManager::SendEvent(EventId event, const EventArgs& args) {
    if (Handlers* handlers = Find(eventStaticDict, event)) handlers->Send(event, args);
}

EventManager::EventManager() {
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
    if (Handlers* handlers = Find(eventDict, event)) handlers->Send(event, args);
    SendEvent(event, args);
}

namespace {
template <class Event>
void Send(Event event, const EventArgs& args) {
    EventManager::SendEvent(event, args);
}
template <class Event>
void Clear(Event event) {
    EventManager::ClearStaticHandler(event);
}
}  // namespace

CLASS_MEMBERS(EventManager, core::Object, PROPERTY(instance), NAMED(SendEvent, &Send<EEvent>),
              NAMED(SendEvent, &Send<int>), NAMED(ClearStaticHandler, &Clear<EEvent>),
              NAMED(ClearStaticHandler, &Clear<int>), NAMED(SendEv, &EventManager::SendEvBy<EEvent>),
              NAMED(SendEv, &EventManager::SendEvBy<int>), NAMED(ClearHandler, &EventManager::ClearHandlerBy<EEvent>),
              NAMED(ClearHandler, &EventManager::ClearHandlerBy<int>), ClearAllHandler)
