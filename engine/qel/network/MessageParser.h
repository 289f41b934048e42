#pragma once

#include "engine/qel/network/FieldTypes.h"

#include <unordered_map>

namespace kivo::qel::network {

class NetClient;

// Whether every message that is not quiet is written to the log.
inline bool g_logMessage = false;

struct Protocol {
    // Raises for a bad descriptor.
    static Protocol Declare(uint16_t id, const char *name, PyObject *descriptors, FieldTypes &types, bool isQuiet);

    // The payload. False, with the interpreter's error set.
    bool Pack(PyObject *arguments, WriteBuffer &out) const;
    // The tuple of what follows the id; empty, with a line in the log, when the bytes are none.
    python::Ref Unpack(ReadBuffer &in) const;
    // Empty when the handler raised.
    python::Ref Call(PyObject *arguments) const;

    uint16_t id;
    std::string name;
    std::vector<const CBaseField *> fields;
    bool isQuiet;
    python::Ref callback{};    // of one that comes in
    bool isNeverKept = false;  // of one that goes out: it is not sent again after a reconnection
    bool isAlwaysSent = false; // also while sending is switched off
};

struct ReceivedMessage {
    const Protocol *protocol;
    python::Ref arguments;
};

// Scripts know the numbers.
enum class SpecialProtocol : uint16_t { ServerConfirm = 1, ClientConfirm = 2 };

// The protocols that a network speaks: `calls` go out, `makes` come in. None is ever taken away.
struct MessageParser {
    const Protocol *FindCall(uint16_t id) const;
    // Nothing, and perhaps an error of the interpreter's, unless the payload is exactly one message.
    std::optional<ReceivedMessage> Unpack(std::span<const uint8_t> payload) const;
    // The first id that a key is given stays.
    void AddSpecialProtoId(uint16_t key, uint16_t id) { specialIds.emplace(key, id); }
    uint16_t GetSpecialProtoId(SpecialProtocol key) const; // 0 for none

    python::Ref module; // gets a function for each call
    std::unordered_map<uint16_t, Protocol> calls;
    std::unordered_map<uint16_t, Protocol> makes;
    std::map<uint16_t, uint16_t> specialIds;
    NetClient *network = nullptr; // through which those functions send
};

} // namespace kivo::qel::network
