// Splits any data from a server into packets, and reads each body as a message.
#include "engine/qel/network/MessageParser.h"
#include "engine/scriptmodules/MathValues.h"
#include "tests/support/Fuzz.h"

using namespace kivo;
using namespace kivo::qel::network;
using namespace std::literals;

// Builds the parser on the first call and returns the same one afterwards. The parser and its
// field types are allocated with new and never deleted, so nothing is torn down at exit.
static const MessageParser &GetParser() {
    static const MessageParser &parser = []() -> MessageParser & {
        // Must be set before Py_InitializeEx, which reads it. The 0 below leaves Python's signal
        // handlers uninstalled.
        Py_NoSiteFlag = 1;
        Py_InitializeEx(0);
        python::CreateMath3dModule();
        PyObject *globals = PyModule_GetDict(PyImport_AddModule("__main__"));
        auto fields = [=](const char *text) { return PyRun_String(text, Py_eval_input, globals, globals); };
        static FieldTypes &types = *new FieldTypes;
        types.RegisterTableType("empty", fields("()"));
        types.RegisterTableType("item", fields("('a', 'uint8'), ('b', 'empty', 1), ('c', 'string', 1)"));
        MessageParser &made = *new MessageParser;
        made.makes.emplace(
            1,
            Protocol::Declare(1, "plain", fields("('a', 'int16'), ('b', 'string'), ('c', 'bytes'), ('d', 'vector2')"),
                              types, true));
        made.makes.emplace(
            300, Protocol::Declare(300, "nested", fields("('a', 'item', 1), ('b', 'double', 1)"), types, true));
        return made;
    }();
    return parser;
}

// The s suffix keeps the whole seed: a plain literal would end at its first zero byte.
std::vector<std::string> FuzzSeeds() { return {"\1\x11\1ab\2c\0\2dexxxxzzzz\0\x0B\0\1\x2C\1\7\3\1\2x\0\0"s}; }

void FuzzOne(std::span<const uint8_t> input) {
    std::vector<uint8_t> bytes(input.begin(), input.end());
    // Each pass drops packet.size bytes from the front, until what is left no longer starts with a
    // whole packet.
    for (std::span<uint8_t> rest = bytes;;) {
        const Packet packet = Packet::Extract(rest, 1000);
        if (packet.state != Packet::State::Whole) return;
        GetParser().Unpack(packet.body);
        // An error from one body must not still be set when the next is unpacked.
        PyErr_Clear();
        rest = rest.subspan(packet.size);
    }
}
