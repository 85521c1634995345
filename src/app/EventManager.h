#pragma once

// The bus between services, screens and the story: a sender names an event, and every handler of it runs at once, in
// the order in which they were added.
//
//     EventManager::AddStaticHandler({this, &UITitle::OnCoins}, {EEvent::CoinChanged});
//     EventManager::SendEvent(EEvent::CTRL_LogicInit, {"books"});
//
// A handler that fails ends the sending, and so does one that changes the list of the very event that is being sent;
// what registers for the event that created it does so at the end of the frame. The app logs that and goes on with what
// it was doing: nearly every step of the start and of a book's opening sends an event, and whoever listens may have
// come after the release.

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <stdexcept>
#include <unordered_map>
#include <vector>

#include "app/EEvent.h"
#include "core/Any.h"
#include "core/Delegate.h"

using EventArgs = std::vector<core::Any>;
using GlobalEventHandler = core::Delegate<void(int event, const EventArgs& args)>;

// An event by name or by any number of one's own.
struct EventId {
    int value;
    EventId(int value) : value(value) {}
    EventId(EEvent event) : value(static_cast<int>(event)) {}
    operator int() const { return value; }
};

class EventManager : public core::Object {
    CLASS_TYPE(EventManager)

public:
    static inline EventManager* instance = nullptr;
    static void Init() {}

    static void AddStaticHandler(const GlobalEventHandler& handler, const std::vector<EventId>& events);
    // For the start of a service, which a script may call again: who listens already stays where they are.
    static void AddStaticHandlerOnce(const GlobalEventHandler& handler, const std::vector<EventId>& events);
    static void DelStaticHandler(EventId event, const GlobalEventHandler& handler);
    static void ClearStaticHandler(EventId event);
    // Costs nothing worth counting when nobody listens.
    static void SendEvent(EventId event, const EventArgs& args = {});
    // The sender gets the error of a handler that fails. So does a script.
    static void SendOrFail(EventId event, const EventArgs& args = {});
    // What a handler has been given, to be kept. All handlers of one event have the same arguments, and each finds what
    // those before it have changed.
    static std::shared_ptr<EventArgs> ShareArguments(const EventArgs& args);
    // Scripts write 1800 or 1800L and mean the int, which is what the app's own handlers ask for.
    static void MakeIntegers(EventArgs& args);

    // Handlers of this object, for scripts; only events of EEvent have them.
    EventManager();
    ~EventManager() override { eventStaticDict.clear(); }  // the whole bus ends with the app
    void AddHandler(const GlobalEventHandler& handler, const std::vector<EventId>& events);
    void DelHandler(EventId event, const GlobalEventHandler& handler);
    void ClearHandler(EventId event);
    void ClearAllHandler();
    void SendEv(EventId event, const EventArgs& args = {});
    void SendEvOrFail(EventId event, const EventArgs& args = {});

private:
    struct Handlers {
        std::vector<GlobalEventHandler> list;
        std::uint32_t changes = 0;
        void Add(const GlobalEventHandler& handler);
        void Remove(const GlobalEventHandler& handler);
        void Clear();
        void Send(int event, const EventArgs& args);
    };
    using Table = std::unordered_map<int, Handlers>;
    static Handlers* Find(Table& table, int event);
    static inline Table eventStaticDict;
    Table eventDict;
};
