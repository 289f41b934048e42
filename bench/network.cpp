// Messages, compared with Python code that makes the same bytes and objects, and a stream of packets, compared with
// plain sockets.

#include "engine/framework/Socket.h"
#include "engine/qel/NetworkLayer.h"
#include "engine/qel/script/ScriptModules.h"
#include "engine/scriptmodules/MathValues.h"

#include <benchmark/benchmark.h>

using namespace kivo;
using namespace kivo::qel::network;
using python::Ref;

// Times a round trip of one small message through the engine's parser and through Python
// functions, then an encrypted stream through a NetClient and through bare sockets. Global runs
// the script once, and the script registers the parser and the network that the C++ side later
// looks up by name. Both stream benchmarks talk to an Echo on their own thread, so sending,
// echoing and reading back take turns.
constexpr char kScript[] = R"(
import imp, sys
from math3d import vector
from network import *
Struct = imp.load_dynamic('_struct', MODULES + '/_struct.so').Struct
head, tail = Struct('>BbHiQf'), Struct('>3f')
def pack(a, b, c, d, e, text, blob, v):
    return ''.join((head.pack(1, a, b, c, d, e), chr(len(text) + 1), text, '\0', chr(len(blob)), blob, tail.pack(v.x, v.y, v.z)))
def unpack(data):
    id, a, b, c, d, e = head.unpack_from(data)
    middle = 21 + ord(data[20])
    end = middle + 1 + ord(data[middle])
    return a, b, c, d, e, data[21:middle - 1], data[middle + 1:end], vector(*tail.unpack_from(data, end))
values = -3, 500, 70000, 2 ** 40, 1.5, 'a short text', 'some bytes', vector(1, 2, 3)
fields = tuple(('f', type) for type in 'int8 uint16 int32 uint64 float string bytes vector3'.split())

init_message_parser('parser', '__main__')
regist_one_call('parser', 1, 'mixed', 0, 0, fields, 0)
regist_one_make('parser', 1, 'mixed', fields, lambda *values: 0, 0)
regist_one_call('parser', 2, 'large', 0, 0, (('f', 'bytes'),), 0)
regist_one_make('parser', 2, 'large', (('f', 'bytes'),), lambda bytes: 0, 0)
block = 'x' * 16381,
new_net('net', 1000000, 65536)
set_protocol_parser('net', 'parser')
)";

// Starts the interpreter on the first call and not again, though the library may enter a benchmark
// function several times. The two modules are created before the script runs, because it imports
// them. The script runs in __main__, so that module's dictionary holds its names. The result is a
// borrowed reference.
static PyObject *Global(const char *name) {
    static PyObject *const globals = [] {
        Py_NoSiteFlag = 1;
        Py_InitializeEx(0);
        python::CreateMath3dModule();
        qel::RegisterNetworkModule();
        PyRun_SimpleString((std::string("MODULES = '" KIVO_PYTHON_MODULES "'") + kScript).c_str());
        return PyModule_GetDict(PyImport_AddModule("__main__"));
    }();
    return PyDict_GetItemString(globals, name);
}

static std::span<uint8_t> Bytes(std::string &text) { return {reinterpret_cast<uint8_t *>(text.data()), text.size()}; }

static void Message(benchmark::State &state) {
    // Must come before FindParser, because the script that Global runs registers the parser.
    PyObject *values = Global("values");
    const MessageParser &parser = *qel::NetworkLayer::Instance().FindParser("parser");
    WriteBuffer out;
    for (auto _ : state) {
        out.Clear();
        parser.FindCall(1)->Pack(values, out);
        if (!parser.Unpack({reinterpret_cast<const uint8_t *>(out.Bytes().data()), out.Size()}))
            state.SkipWithError("lost");
    }
}
BENCHMARK(Message);

static void MessageInPython(benchmark::State &state) {
    PyObject *values = Global("values"), *pack = Global("pack"), *unpack = Global("unpack");
    for (auto _ : state) {
        // The tuple serves as the argument list of pack, which makes 57 bytes: 20 for the head, 1
        // + 13 for the text with its zero byte, 1 + 10 for the blob, 12 for the vector. So unpack
        // finds middle = 21 + 13 = 34 and end = 34 + 1 + 10 = 45.
        const Ref bytes = Ref::Take(PyObject_Call(pack, values, nullptr));
        if (!Ref::Take(PyObject_CallFunctionObjArgs(unpack, bytes.Get(), nullptr))) state.SkipWithError("lost");
    }
}
BENCHMARK(MessageInPython);

// Sends back all data. Both directions use the same key, so the data is a valid packet again.
struct Echo {
    Echo() {
        sys::Bind(listener, address);
        sys::GetSockName(listener, address);
        sys::Listen(listener, 1);
    }
    void Run() {
        // Recv may return part of a packet, so the loop counts up to 4 + 16384 bytes. A shorter
        // packet would leave it waiting.
        for (size_t done = 0; done < packet.size();)
            done += size_t(sys::Recv(peer, &packet[done], packet.size() - done));
        sys::Send(peer, packet.data(), packet.size());
    }
    sys::Socket listener = sys::CreateSocket(sys::SocketType::Stream), peer = sys::kNoSocket;
    sys::SocketAddress address{.host = sys::kThisHost};
    std::string packet = std::string(4 + 16384, 'x');
};

constexpr int kPackets = 6400; // 100 MB
constexpr uint8_t kKey[] = {1, 2, 3};

static void Stream(benchmark::State &state) {
    PyObject *block = Global("block");
    NetClient &client = *qel::NetworkLayer::Instance().FindNetwork("net");
    Echo echo;
    client.Connect("127.0.0.1", std::to_string(echo.address.port).c_str());
    while (!client.IsConnected()) qel::NetworkLayer::Instance().UpdateAllNetworks();
    echo.peer = sys::Accept(echo.listener);
    client.SetRc4Key(kKey);
    client.EnableCrypto(true);
    for (auto _ : state) {
        client.SendProtocol(2, block);
        qel::NetworkLayer::Instance().UpdateAllNetworks();
        // The reply leaves after this round's update, so the client can read it in the next round
        // at the earliest.
        echo.Run();
    }
    client.Disconnect(DisconnectReason::Logout);
}
BENCHMARK(Stream)->Iterations(kPackets);

static void StreamBare(benchmark::State &state) {
    Echo echo;
    const sys::Socket socket = sys::CreateSocket(sys::SocketType::Stream);
    sys::Connect(socket, echo.address);
    echo.peer = sys::Accept(echo.listener);
    // RC4 keeps a running state, so each direction has its own cipher. Both start from the same
    // key and advance 16384 bytes a round, so down cancels up and the packet is plain again for
    // the next round.
    common::Rc4 up, down;
    up.SetKey(kKey);
    down.SetKey(kKey);
    std::string packet = echo.packet;
    for (auto _ : state) {
        up.Apply(Bytes(packet).subspan(4));
        sys::Send(socket, packet.data(), packet.size());
        echo.Run();
        for (size_t done = 0; done < packet.size();)
            done += size_t(sys::Recv(socket, &packet[done], packet.size() - done));
        down.Apply(Bytes(packet).subspan(4));
    }
}
BENCHMARK(StreamBare)->Iterations(kPackets);
