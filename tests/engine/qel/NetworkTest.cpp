#include "engine/framework/Socket.h"
#include "engine/qel/NetworkLayer.h"
#include "engine/qel/script/ScriptModules.h"
#include "engine/script/Module.h"
#include "engine/scriptmodules/MathValues.h"
#include "engine/utils/xml/XmlDoc.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/Script.h"
#include "tests/support/heap/HeapCalls.h"

#include <dlfcn.h>
#include <netdb.h>

#include <semaphore>

using namespace kivo;
using namespace kivo::tests;
using namespace std::chrono_literals;

// Calls the system's function, except for the name "silent". That one waits, like for a name server that does not
// answer.
static std::binary_semaphore nameServer{0};
extern "C" int getaddrinfo(const char *name, const char *service, const addrinfo *wanted, addrinfo **found) {
    static const auto ask = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    const bool isSilent = name && std::string_view(name) == "silent";
    if (isSilent) nameServer.acquire();
    return ask(isSilent ? "127.0.0.1" : name, service, wanted, found);
}

// The module `server`: the other end of a connection, which sends and receives raw bytes. It also runs the game's
// frames.
namespace server {

sys::Socket listener = sys::kNoSocket, peer = sys::kNoSocket;

bool IsReadable(sys::Socket socket, std::chrono::milliseconds patience) {
    std::vector<sys::Socket> sockets = {socket};
    return sys::Select(&sockets, nullptr, nullptr, patience) > 0;
}
void Pump() { qel::NetworkLayer::Instance().UpdateAllNetworks(); }
void EndFrame() { qel::NetworkLayer::Instance().FlushAllNetworks(); }
void HangUp() { sys::CloseSocket(std::exchange(peer, sys::kNoSocket)); }

std::string Listen() {
    sys::CloseSocket(std::exchange(listener, sys::CreateSocket(sys::SocketType::Stream)));
    sys::SocketAddress address{.host = sys::kThisHost};
    sys::Bind(listener, address);
    sys::GetSockName(listener, address);
    sys::Listen(listener, 8);
    return std::to_string(address.port);
}
void Accept() {
    HangUp();
    for (int tries = 0; tries < 2000 && !IsReadable(listener, 5ms); ++tries) Pump();
    peer = sys::Accept(listener);
    sys::SetSockOpt(peer, sys::SocketOption::NoDelay, 1); // sends immediately, so that the next frame gets the bytes
    Pump();
}
// On loopback, the bytes have arrived when this returns.
void SendText(std::string bytes) { sys::Send(peer, bytes.data(), bytes.size()); }
std::string Take() {
    char chunk[65536];
    const int count = IsReadable(peer, 20ms) ? sys::Recv(peer, chunk, sizeof chunk) : 0;
    return {chunk, size_t(std::max(count, 0))};
}
std::string ReadReceived() {
    std::string bytes;
    for (std::string more; Pump(), !(more = Take()).empty();) bytes += more;
    return bytes;
}
// True if the client has closed the connection.
bool HasLeft() {
    char chunk[65536];
    while (IsReadable(peer, 0ms))
        if (sys::Recv(peer, chunk, sizeof chunk) <= 0) return true;
    return false;
}
// Answers each piece that arrives, until the client has closed the connection.
size_t Chat() {
    size_t size = 0;
    char chunk[65536];
    for (int count; (count = sys::Recv(peer, chunk, sizeof chunk)) > 0; size += size_t(count)) SendText("x");
    return size;
}

constexpr PyMethodDef kFunctions[] = {
    python::Function<Pump>("pump", ""),         python::Function<Listen>("listen", ""),
    python::Function<Accept>("accept", ""),     python::Function<SendText>("say", ""),
    python::Function<ReadReceived>("hear", ""), python::Function<HangUp>("hang_up", ""),
    python::Function<Take>("take", ""),         python::Function<EndFrame>("end_frame", ""),
    python::Function<Chat>("chat", ""),         python::Function<HasLeft>("has_left", ""),
};

} // namespace server

static const bool usesScripts = UseInterpreter([] {
    python::CreateMath3dModule();
    qel::RegisterNetworkModule();
    python::CreateModule({.name = "server", .functions = server::kFunctions});
});

constexpr char kPrelude[] = R"(
from network import *
from server import *
from math3d import vector

def rc4(key):
    s, j = range(256), 0
    for i in range(256):
        j = (j + s[i] + ord(key[i % len(key)])) & 255
        s[i], s[j] = s[j], s[i]
    i = j = 0
    while True:
        i = (i + 1) & 255
        j = (j + s[i]) & 255
        s[i], s[j] = s[j], s[i]
        yield s[(s[i] + s[j]) & 255]
def through(stream, text): return ''.join([chr(ord(c) ^ next(stream)) for c in text])
def varint(n): return chr(n) if n < 128 else chr(n & 127 | 128) + varint(n >> 7)
def packet(id, body): return varint(id) + varint(len(body)) + through(down, body)
def packets():
    data, found = iter(hear()), []
    def number(first):
        return ord(first) if first < '\x80' else ord(first) - 128 + 128 * number(next(data))
    for first in data:
        id, size = number(first), number(next(data))
        found.append((id, through(up, [next(data) for i in range(size)])))
    return found
def frames(count=5):
    for i in range(count): pump()
def log_in(how=connect):
    global up, down
    assert how('net', '127.0.0.1', port)
    accept()
    set_rc4_seed('net', 'seed')
    enable_crypto('net', 1)
    enable_send_proto('net', 1)
    up, down = rc4('dees'), rc4('dees')

heard, losses = [], []
def declare(id, *fields):
    fields = tuple(('f',) + tuple(field.split()) for field in fields)
    regist_one_make('parser', id, 'in%d' % id, fields, lambda *values: heard.append(values[0]), 0)
    regist_one_call('parser', id, 'out%d' % id, 1, 1, fields, 0)
init_message_parser('parser', '__main__')
declare(1, 'uint8')
regist_one_make('parser', 20, 'confirmed', (('id', 'uint32'),), lambda id: 1 / 0, 0)
regist_one_call('parser', 21, 'confirm', 0, 0, (('id', 'uint16'),), 0)
add_special_proto_id('parser', PROTO_KEY_S2C_CONFIRM, 20)
add_special_proto_id('parser', PROTO_KEY_C2S_CONFIRM, 21)
new_net('net', 2000000, 1000)
set_protocol_parser('net', 'parser')
set_disconnect_func('net', lambda *told: losses.append(told[0]))
port = listen()
log_in()
)";

class Network : public testing::Test {
protected:
    void SetUp() override { ASSERT_EQ(Execute(kPrelude), ""); }
    void TearDown() override {
        // Otherwise Shutdown would wait for the server to close the connection.
        server::HangUp();
        sys::CloseSocket(std::exchange(server::listener, sys::kNoSocket));
        qel::NetworkLayer::Instance().Shutdown();
    }
    CapturedLog log_;
};

TEST_F(Network, EncodesAndDecodesEveryFieldType) {
    ASSERT_EQ(Execute(R"(
regist_one_table('item', (('id', 'uint8'), ('tags', 'string', 1)))
regist_one_table(u'size', ((u'gr\xf6\xdfe', u'uint8'),))
id = 299
def both(type, value):
    global id
    id += 1
    declare(id, type)
    assert send_protocol('net', id, (value,))
    (number, body), = packets()
    assert (number, body[:3]) == (0, '\0\1' + chr(id - 256))
    for byte in packet(0, body): say(byte); pump()
    back = heard.pop()
    return ''.join('%02x' % ord(c) for c in body[3:]), (back.x, back.y, back.z) if type[:3] == 'vec' else back)"),
              "");
    ExpectResults({
        {"both('int8', 300), both('uint8', -1), both('int16', -2L), both('uint16', 70000)",
         "(('2c', 44), ('ff', 255), ('fffe', -2), ('1170', 4464))"},
        {"both('uint8', 300L), both('uint32', -1L), both('int16', 2 ** 64 - 2)",
         "(('2c', 44), ('ffffffff', 4294967295L), ('fffe', -2))"},
        {"both('int32', -3), both('uint32', -1)", "(('fffffffd', -3), ('ffffffff', 4294967295L))"},
        {"both('uint64', 2 ** 64 - 2)", "('fffffffffffffffe', 18446744073709551614L)"},
        {"both('float', 10), both('float', 10L), both('double', 0.5)",
         "(('41200000', 10.0), ('41200000', 10.0), ('3fe0000000000000', 0.5))"},
        {"both('string', 'a\\0b'), both('string', u'\\xe4'), both('bytes', 'a\\0b')",
         "(('026100', 'a'), ('03c3a400', '\\xc3\\xa4'), ('03610062', 'a\\x00b'))"},
        {"both('vector3', vector(1, 2, 3))", "('3f8000004000000040400000', (1.0, 2.0, 3.0))"},
        {"both('vector2', vector(1, 2, 3))", "('3f80000040400000', (1.0, 0.0, 3.0))"},
        {"both('uint8 []', xrange(130))[0][:8]", "'82010001'"},
        {"both('item []', ({'id': 7, 'tags': ['x'], 'more': 1},))", "('010701027800', [{'id': 7, 'tags': ['x']}])"},
        {"both('size', {u'gr\\xf6\\xdfe': 7})", "('07', {'gr\\xc3\\xb6\\xc3\\x9fe': 7})"},
    });
}

TEST_F(Network, ReportsMessagesThatCannotBeSent) {
    ASSERT_EQ(
        Execute("import sys\nsys.excepthook = lambda kind, value, trace: heard.append(str(value))\n"
                "regist_one_table('item', (('id', 'uint8'),))\n"
                "for id, type in enumerate(('uint32', 'float', 'item []', 'item', 'bytes'), 2): declare(id, type)\n"
                "def why(sent): return sent, heard.pop()"),
        "");
    ExpectResults({
        {"why(out1())", "(False, '[QEL_ERROR]:protocol field count not match declaration, proto=out1')"},
        {"why(send_protocol('net', 1, [1]))", "(False, '[QEL_ERROR]:protocol field must be tuple type, proto=out1')"},
        {"why(out2(1.0))", "(False, '[QEL_ERROR]:need a PyInt')"},
        {"why(out3('1')), why(out3(10 ** 400))[0]",
         "((False, '[QEL_ERROR]:FloatField need int/float argument'), False)"},
        {"why(out4([{'id': 1}, {}]))", "(False, '[QEL_ERROR]:ArrayField item malformed, index=1')"},
        {"why(out5({}))", "(False, '[QEL_ERROR]:TableField key malformed,index=0, key=id')"},
        {"out6('x' * 131069), packets(), out6('x' * 131068), len(packets()[0][1])", "(False, [], True, 131072)"},
        {"set_rc4_seed('net', ''), out1(1), enable_crypto('net', 0), out1(1), hear()", "(1, False, None, False, '')"},
        {"disconnect('net')", "TypeError: args must be (string, int)"},
        {"is_pause('none')", "RuntimeError: is_pause, no net found, name=none"},
        {"new_net('other', 1, -1)", "TypeError: args must be (string, int, int)"},
        {"declare(65537, 'uint8')", "RuntimeError: protoid overflow or conflict, proto_id=1"},
        {"declare(9, 'int64')", "TypeError: [QEL_ERROR]:unknown protocol field, proto=in9, field=int64"},
        {"regist_one_table('cut', (('a', 'int8'), ('b', 'bool'), ('c', 'int8')))",
         "TypeError: [QEL_ERROR]:unknown protocol field, proto=cut, field=bool"},
        {"declare(9, 'cut')", "TypeError: [QEL_ERROR]:unknown protocol field, proto=in9, field=cut"},
        {"regist_one_table('cut', (('a', 8),))", "TypeError: [QEL_ERROR]:field or name not string, proto=cut"},
        {"rsa_decrypt('x')", "RuntimeError: [QEL_ERROR]:rsa decrypt failed!"},
    });
    EXPECT_EQ(Execute("sys.excepthook = sys.__excepthook__"), "");
    EXPECT_TRUE(log_.Has("NC, \xCD\xF8\xC2\xE7\xB7\xE2\xB0\xFC"));
    server::HangUp();
    qel::NetworkLayer::Instance().Shutdown();
    EXPECT_EQ(Evaluate("losses"), "[1]");
    EXPECT_EQ(Evaluate("out1(1)"), "RuntimeError: send protocol call fail");
}

TEST_F(Network, ASessionOutlastsItsConnection) {
    ExpectResults({
        {"enable_save_proto('net', 1), [out1(n) for n in 5, 6, 7], connect('net', '127.0.0.1', port), confirm(0), "
         "packets()",
         R"((None, [True, True, True], False, True, [(1, '\x01\x05'), (2, '\x01\x06'), (3, '\x01\x07'), (0, '\x15\x00\x00')]))"},
        // The connection is lost in the middle of a packet.
        {R"(say(packet(1, '\1a') + packet(0, '\x14\0\0\0\2') + packet(2, '\1b')[:3]), hang_up(), frames(), heard, losses, is_crypto('net'))",
         "(None, None, None, [97], [0], False)"},
        {"out1(8), confirm(0), log_in(reconnect), send_all_save_protocols('net'), packets()",
         R"((True, False, None, None, [(3, '\x01\x07'), (4, '\x01\x08')]))"},
        {R"(say(packet(1, '\1a') + packet(2, '\1b') + packet(10, '\1c') + packet(4, '\1d')), packets(), heard, losses)",
         R"((None, [(0, '\x15\x00\n')], [97, 98, 99], [0]))"},
        {"len([out1(0) for i in range(998)]), losses, can_reconnect('net'), len(packets())",
         "(998, [0, 3], False, 998)"},
    });
    EXPECT_TRUE(log_.Has("packet miss, name=net, serialize_id=10, last_server_serialize_id=2"));
}

TEST_F(Network, ResumesASessionThatStartedPaused) {
    ExpectResults({
        {"disconnect('net', 1), connect('net', '127.0.0.1', port), pause_net('net', 1), accept(), pause_net('net', 0)",
         "(None, True, None, None, None)"},
        {"hang_up(), frames(), losses, reconnect('net', '127.0.0.1', port)", "(None, None, [1, 0], True)"},
    });
}

TEST_F(Network, SkipsABadMessageAndDeliversTheNext) {
    ASSERT_EQ(Execute("regist_one_table('empty', ())\nfor id, type in enumerate(('string', 'uint8 []', 'empty []'), "
                      "2): declare(id, type)"),
              "");
    for (std::string body :
         {R"('')", R"('\0\1')", R"('\x63')", R"('\1')", R"('\1ab')", R"('\2\2ab')", R"('\2\x80\x80\x80\x80\x80\0')",
          R"('\3\xff\xff\xff\xff\7')", R"('\3\xff\xff\xff\xff\x0f')", R"('\4\xff\xff\xff\xff\7')"})
        EXPECT_EQ(Evaluate("say(packet(0, " + body + ") + packet(0, '\\1z')), frames(), heard.pop(), heard, losses"),
                  "(None, None, 122, [], [])")
            << body;
    log_.Clear();
    EXPECT_EQ(Evaluate(R"(say(packet(0, '\1ab')), frames())"), "(None, None)");
    EXPECT_TRUE(log_.Has("protocol unpack fail, proto_id=1"));
    // A buffer that is full to its last byte works, but a packet that cannot fit ends the connection.
    EXPECT_EQ(Evaluate(R"(say(''.join(packet(0, '\3\xe5\7' + 997 * 'x') for i in range(5))), frames(9), len(heard))"),
              "(None, None, 5)");
    EXPECT_EQ(Evaluate(R"(say('\0\xe9\7'), frames(), losses, log_in(), say('\x80\x80\x80'), frames(), losses)"),
              "(None, None, [-1, -1], None, None, None, [-1, -1])");
}

// `log_in` leaves `enable_send_proto` on, like a game that never turns it off.
TEST_F(Network, SavedMessagesKeepTheirOrder) {
    ASSERT_EQ(Execute(R"(
regist_one_call('parser', 2, 'greet', 1, 0, (('id', 'uint8'),), 0)
def numbers(): return [(id, ord(body[1])) for id, body in packets()])"),
              "");
    ExpectResults({
        // Before the first login of a session, saved messages wait until the script enables sending.
        {"enable_save_proto('net', 1), enable_send_proto('net', 0), out1(1), greet(2), numbers()",
         "(None, None, True, True, [(0, 2)])"},
        {"enable_send_proto('net', 1), out1(3), greet(4), numbers()", "(None, True, True, [(0, 4), (1, 1), (2, 3)])"},
        {"greet(5), out1(6), numbers()", "(True, True, [(3, 5), (4, 6)])"},
        // A script may call send_all_save_protocols too early, before the new connection is encrypted. Nothing is
        // sent then.
        {"hang_up(), frames(), reconnect('net', '127.0.0.1', port), accept(), send_all_save_protocols('net'), hear()",
         "(None, None, True, None, None, '')"},
        {"hang_up(), frames(), out1(7), log_in(reconnect), out1(8), greet(9), numbers()",
         "(None, None, True, None, True, True, [(0, 9)])"},
        {"send_all_save_protocols('net'), out1(10), numbers()",
         "(None, True, [(1, 1), (2, 3), (3, 5), (4, 6), (5, 7), (6, 8), (7, 10)])"},
        // If the server has confirmed all saved messages, new messages are sent without send_all_save_protocols.
        {"hang_up(), frames(), log_in(reconnect), say(packet(0, '\\x14\\0\\0\\0\\7')), frames(), out1(11), numbers()",
         "(None, None, None, None, None, True, [(8, 11)])"},
    });
}

TEST_F(Network, RefusesMessagesThatCannotBeSaved) {
    ExpectResults({
        {"enable_save_proto('net', 1), hang_up(), frames(), losses, [out1(1) for i in range(1002)].index(False)",
         "(None, None, None, [0], 1000)"},
        {"log_in(reconnect), out1(1), send_all_save_protocols('net'), out1(2), len(packets()), losses",
         "(None, False, None, False, 1000, [0])"},
        {"say(packet(0, '\\x14\\0\\0\\3\\xe8')), frames(), [out1(3) for i in range(999)].count(True), losses",
         "(None, None, 999, [0])"},
        {"out1(4), losses, can_reconnect('net')", "(True, [0, 3], False)"},
    });
}

TEST_F(Network, ReadsOneBatchOfMessagesPerFrame) {
    ASSERT_EQ(Execute(R"(
def flood(): say(''.join([packet(0, '\1' + chr(i)) for i in range(200) * 75])))"),
              "");
    // In total, the messages are larger than the limit for one message and than the receive buffer.
    ExpectResults({
        {"set_batch_size('net', 0, -1), flood(), frames(), flood(), frames(), heard",
         "(None, None, None, None, None, [])"},
        {"set_batch_size('net', 7, -1), pump(), heard", "(None, None, [0, 1, 2, 3, 4, 5, 6])"},
        {"set_batch_size('net', 50000, -1), pump(), heard == range(200) * 150", "(None, None, True)"},
    });
}

TEST_F(Network, BadMessagesDoNotDelayOthers) {
    ASSERT_EQ(Execute(R"(
regist_one_make('parser', 2, 'raises', (), lambda: 1 / 0, 0)
say(''.join([packet(0, body) for body in ['\2', '\x63', '\1'] * 20 + ['\1z']]))
pump())"),
              "");
    EXPECT_EQ(Evaluate("heard"), "[122]");
}

TEST_F(Network, SendsMessagesAtTheEndOfTheFrame) {
    // A server that answers sends its acknowledgment late, together with its next answer.
    EXPECT_EQ(Execute(R"(
for i in range(40):
    for j in range(2):
        out1(i)
        end_frame()
        assert len(take()) == 4, (i, j)
    say(packet(0, '\1a'))
    pump())"),
              "");
}

TEST_F(Network, ReceivesAllMessagesWhileItStillSends) {
    // Three times the size of the receive buffer.
    ExpectResults({
        {"set_batch_size('net', 0, -1), say(''.join([packet(0, '\\1a') for i in range(45000)] + [packet(0, '\\1z')]))",
         "(None, None)"},
        {"hang_up(), [(out1(1), pump())[0] for i in 1, 2, 3], heard, losses", "(None, [True, True, True], [], [])"},
        {"set_batch_size('net', 10000, -1), len([(out1(1), pump()) for i in range(9)]), len(heard), heard[-1], losses",
         "(None, 9, 45001, 122, [0])"},
    });
}

TEST_F(Network, CallbacksMayCallAnyFunction) {
    ASSERT_EQ(Execute(R"(
def once(action):
    def handler(value):
        update_one_make('parser', 1, lambda value: heard.append(value))
        action()
    update_one_make('parser', 1, handler)
    say(packet(0, '\1a') + packet(0, '\1b'))
    frames()
def start_over(*told):
    set_disconnect_func('net', lambda *told: losses.append('twice'))
    losses.append((connect('net', '127.0.0.1', port), disconnect('net', 2), connect('net', '127.0.0.1', port)))
class Chatty(list):
    def __getitem__(self, index): return out1(9)
declare(2, 'uint8 []'))"),
              "");
    ExpectResults({
        {"once(lambda: pause_net('net', 1)), heard[:], pause_net('net', 0), frames(), heard.pop()",
         "(None, [], None, None, 98)"},
        {"out2(Chatty([0])), packets()", R"((True, [(0, '\x01\t'), (0, '\x02\x01\x01')]))"},
        {"once(lambda: (out1(3), disconnect('net', 2))), heard, losses.pop(), packets()",
         R"((None, [], 2, [(0, '\x01\x03')]))"},
        {"log_in(), set_disconnect_func('net', start_over), hang_up(), frames(), accept(), is_connected('net'), losses",
         "(None, None, None, None, None, True, [(False, None, True)])"},
    });
}

TEST_F(Network, IgnoresEarlierConnectionAttempts) {
    ASSERT_EQ(Execute("def wait(done):\n    while not done(): pump()\n    return True\n"
                      "disconnect('net', 1)\nconnect('net', '127.0.0.1', 'no such service')\ndisconnect('net', "
                      "1)\nlog_in()\nframes()"),
              "");
    EXPECT_EQ(Evaluate("is_connected('net'), losses"), "(True, [1])");
    EXPECT_EQ(
        Evaluate(
            "disconnect('net', 1), bool(listen()), connect('net', 'localhost', port), wait(lambda: len(losses) > 2), "
            "frames(), pause_net('net', 0), frames(), losses"),
        "(None, True, True, True, None, None, None, [1, 1, -1])");
    EXPECT_TRUE(log_.Has("[NET_ERROR]:AS, connect fail, name=net, error="));
}

TEST_F(Network, ASlowNameServerDoesNotBlockOtherConnections) {
    ASSERT_EQ(Execute("for name in 'chat', 'voice': new_net(name, 100000, 1000); connect(name, 'silent', port)\n"
                      "for host in '127.0.0.1', 'localhost':\n"
                      "    disconnect('net', 1)\n    connect('net', host, port)\n    accept()\n    frames()\n"
                      "    assert is_connected('net') and not is_connected('chat')"),
              "");
    nameServer.release();
    EXPECT_EQ(Execute("accept()\nfor name in 'chat', 'voice':\n    while not is_connected(name): pump()"), "");
}

TEST_F(Network, RefusesInvalidPorts) {
    EXPECT_EQ(Execute("set_disconnect_func('net', lambda *told: losses.append(told[4]))\n"
                      "for number in int(port) + 65536, 2 ** 64 + int(port):\n    disconnect('net', 1)\n"
                      "    losses = []\n    connect('net', '127.0.0.1', str(number))\n    while not losses: pump()\n"
                      "    assert losses == ['Reason=connect failed, msg=Service not found'], losses"),
              "");
}

TEST_F(Network, ReportsTheReasonOfEachLoss) {
    EXPECT_EQ(Execute("set_disconnect_func('net', lambda *told: losses.append(told[4]))\n"
                      "hang_up()\nframes()\nlisten()\nreconnect('net', '127.0.0.1', port)\n"
                      "while len(losses) < 2: pump()"),
              "");
    EXPECT_EQ(Evaluate("losses"), "['Reason=server gracefully close,Error, msg=End of file', "
                                  "'Reason=connect failed, msg=Connection refused']");
}

TEST_F(Network, AServerThatDoesNotReadBlocksNothing) {
    EXPECT_EQ(Execute("declare(2, 'bytes')\nfor i in range(300): out2('x' * 100000); pump()\ndisconnect('net', 1)"),
              "");
    EXPECT_EQ(Evaluate("losses, is_connected('net')"), "([1], False)");
}

TEST_F(Network, DeliversTheLastMessagesBeforeItEnds) {
    // More than the system's send buffer can hold.
    ASSERT_EQ(Execute("declare(2, 'bytes')\ndef save():\n    for i in range(10): assert out2('x' * 100000)"), "");
    EXPECT_EQ(Evaluate("save(), disconnect('net', 1), chat()"), "(None, None, 1000080)");
    // This also applies if the client ends the connection because of an invalid packet.
    EXPECT_EQ(Evaluate("log_in(), save(), say('\\x80\\x80\\x80'), frames(), losses, chat()"),
              "(None, None, None, None, [1, -1], 1000080)");
    EXPECT_EQ(Evaluate("disconnect('net', 1), log_in(), save()"), "(None, None, None)");
    std::atomic<size_t> size = 0;
    std::thread listener([&] {
        size = server::Chat();
        server::HangUp();
    });
    qel::NetworkLayer::Instance().Shutdown();
    EXPECT_EQ(size, 1000080u) << "the game's end waits for it";
    listener.join();
}

TEST_F(Network, DisconnectsBeforeItConnectsAgain) {
    EXPECT_EQ(Execute("for i in range(100):\n    assert out1(i)\n    disconnect('net', 1)\n    assert has_left(), i\n"
                      "    log_in()"),
              "");
}

TEST_F(Network, ShutdownDisconnectsFromAServerInTheSameProcess) {
    ASSERT_EQ(Execute("import socket, thread\nheard, greeted = [], []\n"
                      "listener = socket.socket()\nlistener.bind(('127.0.0.1', 0))\nlistener.listen(1)\n"
                      "def serve():\n"
                      "    player = listener.accept()[0]\n    greeted.append(player)\n"
                      "    heard.append(player.recv(100))\n    greeted.pop().close()\n"
                      "thread.start_new_thread(serve, ())\ndisconnect('net', 1)\n"
                      "connect('net', '127.0.0.1', str(listener.getsockname()[1]))\n"
                      "while not (greeted and is_connected('net')): pump()"),
              "");
    server::HangUp();
    qel::NetworkLayer::Instance().Shutdown();
    EXPECT_EQ(Evaluate("heard"), "['']") << "it has had its turn while the game's end waited for it";
}

TEST_F(Network, AFrameWithoutMessagesAllocatesNothing) {
    const size_t calls = heapCalls;
    for (int i = 0; i < 10; ++i) server::Pump();
    EXPECT_EQ(heapCalls, calls);
}

TEST_F(Network, SettingsChangeTheKeyAndInvalidOnesAreIgnored) {
    auto key = [](const char *settings) {
        utils::XmlDoc config;
        config.LoadFromMemory((std::string("<kivo><network ") + settings + "/></kivo>").c_str());
        qel::NetworkLayer::Instance().Configure(config);
        const auto bytes = qel::NetworkLayer::Instance().scramble.MakeKey("ab", true);
        return std::string(bytes.begin(), bytes.end());
    };
    EXPECT_EQ(key("Rc4Suffix='c' Rc4Rotation='1, 4' Rc4Mask='3'"), "\xB2\x25\xB3");
    EXPECT_FALSE(log_.Has("[ERROR]"));
    EXPECT_EQ(key("Rc4Rotation='1,8' Rc4Mask='256' RsaPublicKey='none.pem'"), "ovikba");
    for (const char *name : {"network/Rc4Rotation", "network/Rc4Mask", "network/RsaPublicKey"})
        EXPECT_TRUE(log_.Has(name));
}
