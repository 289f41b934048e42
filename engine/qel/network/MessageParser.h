#pragma once

#include "engine/qel/network/FieldTypes.h"

#include <unordered_map>

namespace kivo::qel::network {

class NetClient;

// Whether every message that is not quiet is written to the log.
inline bool g_logMessage = false;

struct Protocol {
    // Raises if a descriptor is invalid.
    static Protocol Declare(uint16_t id, const char *name, PyObject *descriptors, FieldTypes &types, bool isQuiet);

    // Writes the payload. False with the interpreter's error set if that fails.
    bool Pack(PyObject *arguments, WriteBuffer &out) const;
    // Returns a tuple of the values that follow the id. If the bytes are invalid, logs that and returns an empty
    // reference.
    python::Ref Unpack(ReadBuffer &in) const;
    // Calls the handler. Empty if it raises.
    python::Ref Call(PyObject *arguments) const;

    uint16_t id;
    std::string name;
    std::vector<const CBaseField *> fields;
    bool isQuiet;
    python::Ref callback{};    // only for incoming messages
    bool isNeverKept = false;  // only for outgoing messages: not sent again after a reconnection
    bool isAlwaysSent = false; // even while sending is turned off
};

struct ReceivedMessage {
    const Protocol *protocol;
    python::Ref arguments;
};

// Scripts use these values.
enum class SpecialProtocol : uint16_t { ServerConfirm = 1, ClientConfirm = 2 };

// The protocols of a network: `calls` are outgoing, `makes` are incoming. They are never removed.
struct MessageParser {
    const Protocol *FindCall(uint16_t id) const;
    // Empty unless the payload is exactly one message. If the result is empty, the interpreter's error may be set.
    std::optional<ReceivedMessage> Unpack(std::span<const uint8_t> payload) const;
    // Only the first id for each key counts.
    void AddSpecialProtoId(uint16_t key, uint16_t id) { specialIds.emplace(key, id); }
    uint16_t GetSpecialProtoId(SpecialProtocol key) const; // 0 for none

    python::Ref module; // gets a function for each call
    std::unordered_map<uint16_t, Protocol> calls;
    std::unordered_map<uint16_t, Protocol> makes;
    std::map<uint16_t, uint16_t> specialIds;
    NetClient *network = nullptr; // through which those functions send
};

} // namespace kivo::qel::network
