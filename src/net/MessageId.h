#pragma once

// Enough to hand a message's name on. Whoever writes one includes ENetProtocolId.h, which changes with every message.

enum class ENetProtocolId : int;

// A message by its name or its number.
struct MessageId {
    int value;
    MessageId(int value) : value(value) {}
    MessageId(ENetProtocolId id) : value(static_cast<int>(id)) {}
    operator int() const { return value; }
};
