/*
 * Turns a script's argument tuple into a payload, and a payload back into a tuple for its handler.
 * Declare resolves the type names once, so Pack and Unpack just walk through the codecs in order.
 * A payload is the protocol id followed by the field values. For incoming data, MessageParser
 * picks the protocol by id and returns it with the arguments, and the caller decides whether to
 * run Call.
 */
#include "engine/qel/network/MessageParser.h"

#include "engine/common/log/LogPrint.h"
#include "engine/script/ScriptCall.h"

namespace kivo::qel::network {

using common::LogPrint;
using python::Ref;

namespace {

void LogMessage(const char *direction, const Protocol &protocol, PyObject *arguments) {
    if (!g_logMessage || protocol.isQuiet) return;
    const Ref text = Ref::Take(PyObject_Repr(arguments));
    // The repr may run script code that raises. Logging must not leave that error for the next
    // interpreter call.
    if (!text) PyErr_Clear();
    LogPrint(0, "%s, proto=%s, args=%s", direction, protocol.name.c_str(), text ? PyString_AS_STRING(text.Get()) : "?");
}

} // namespace

Protocol Protocol::Declare(uint16_t id, const char *name, PyObject *descriptors, FieldTypes &types, bool isQuiet) {
    Protocol protocol{id, name, {}, isQuiet};
    for (const Field &field : types.ReadFields(descriptors, name)) protocol.fields.push_back(&field.codec);
    return protocol;
}

// On failure `out` may already contain the id and some fields, so the caller must discard it.
bool Protocol::Pack(PyObject *arguments, WriteBuffer &out) const {
    auto refuse = [this](const char *format) {
        PyErr_Format(PyExc_TypeError, format, name.c_str());
        return false;
    };
    if (!PyTuple_Check(arguments)) return refuse("[QEL_ERROR]:protocol field must be tuple type, proto=%s");
    if (size_t(PyTuple_GET_SIZE(arguments)) != fields.size())
        return refuse("[QEL_ERROR]:protocol field count not match declaration, proto=%s");
    if (!out.WriteProtoId(id)) return refuse("[QEL_ERROR]:append protoid failed, proto=%s");
    for (size_t i = 0; i < fields.size(); ++i) {
        if (fields[i]->Encode(PyTuple_GET_ITEM(arguments, i), out)) continue;
        LogPrint(kErrorLevel, "[QEL_ERROR]:append field failed, proto=%s, index=%lu", name.c_str(), i);
        return false;
    }
    LogMessage("send data", *this, arguments);
    return true;
}

Ref Protocol::Unpack(ReadBuffer &in) const {
    Ref arguments = Ref::Take(PyTuple_New(Py_ssize_t(fields.size())));
    for (size_t i = 0; arguments && i < fields.size(); ++i) {
        // The tuple takes over the reference, hence the Release. Slots not filled yet are null,
        // which the tuple's destruction allows.
        if (Ref value = fields[i]->Decode(in))
            PyTuple_SET_ITEM(arguments.Get(), i, value.Release());
        else
            arguments = {};
    }
    // Leftover bytes also make the message invalid, as when the sender declares one field more.
    if (arguments && in.Ok() && !in.Remaining()) return arguments;
    LogPrint(kErrorLevel, "protocol unpack fail, proto_id=%d", id);
    return {};
}

Ref Protocol::Call(PyObject *arguments) const {
    LogMessage("rece data", *this, arguments);
    return python::CallScript(callback, arguments);
}

const Protocol *MessageParser::FindCall(uint16_t id) const {
    const auto found = calls.find(id);
    return found == calls.end() ? nullptr : &found->second;
}

std::optional<ReceivedMessage> MessageParser::Unpack(std::span<const uint8_t> payload) const {
    ReadBuffer in(payload);
    const uint16_t id = in.ReadProtoId();
    const auto found = makes.find(id);
    if (found == makes.end()) {
        PyErr_Format(PyExc_RuntimeError, "[QEL_ERROR]:unpack failed, invalid proto_id=%d", id);
        return std::nullopt;
    }
    const Protocol &protocol = found->second;
    Ref arguments = protocol.Unpack(in);
    if (!arguments) return std::nullopt;
    // The pointer refers into `makes`, whose elements keep their addresses when others are added.
    return ReceivedMessage{&protocol, std::move(arguments)};
}

uint16_t MessageParser::GetSpecialProtoId(SpecialProtocol key) const {
    const auto found = specialIds.find(uint16_t(key));
    return found == specialIds.end() ? 0 : found->second;
}

} // namespace kivo::qel::network
