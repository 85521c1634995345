#pragma once

// The event bus for scripts.

#include "app/EventManager.h"

// As EventManager::SendEvent and SendEv, but the sender gets the error of a handler that fails. What the app itself
// sends only logs it, and the app goes on with what it was doing: nearly every step of the start and of a book's
// opening sends an event, and whoever listens may have come after the release.
void SendOrFail(EventId event, const EventArgs& args = {});
void SendEvOrFail(EventId event, const EventArgs& args = {});

// What a handler has been given, to be kept. All handlers of one event have the same arguments, and each finds what
// those before it have changed.
std::shared_ptr<EventArgs> ShareArguments(const EventArgs& args);
