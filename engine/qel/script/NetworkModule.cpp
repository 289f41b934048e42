// The script module `network`.

#include "engine/qel/NetworkLayer.h"
#include "engine/qel/script/ScriptModules.h"
#include "engine/script/Module.h"

namespace kivo::qel {

using namespace python;
using namespace network;

namespace {

using Text = const char *;

NetworkLayer &Layer() { return NetworkLayer::Instance(); }

// Raise has to leave the function, since a null client would be dereferenced next. The caller is
// the script function's name, which begins the error text.
NetClient &Net(Text caller, Text name) {
    NetClient *client = Layer().FindNetwork(name);
    if (!client) Raise(PyExc_RuntimeError, "%s, no net found, name=%s", caller, name);
    return *client;
}

// A missing parser is a TypeError by default; only set_protocol_parser asks for a RuntimeError.
MessageParser &Parser(Text caller, Text name, PyObject *exception = PyExc_TypeError) {
    MessageParser *parser = Layer().FindParser(name);
    if (!parser) Raise(exception, "%s, no parser found, name=%s", caller, name);
    return *parser;
}

// --- declarations

constexpr Literal kTableArguments = "args must be (string, tuple)";
constexpr Literal kMakeArguments = "args must be (string, int, string, tuple, function, int)";
constexpr Literal kUpdateArguments = "args must be (string, int, function)";
constexpr Literal kCallArguments = "args must be (string, int, string, int, int, tuple, int)";

// A PyObject parameter does not say which type the object has, so tuples, functions and callables
// are checked here before use.
void Require(bool isRight, Text error) {
    if (!isRight) Raise(PyExc_TypeError, "%s", error);
}

void InitMessageParser(Text name, Text moduleName) {
    // Checked first, because parsers[name] below would otherwise find the old parser and swap its
    // module.
    if (Layer().FindParser(name)) Raise(PyExc_TypeError, "duplicate message parser, name=%s", name);
    // PyImport_AddModule only lends its reference, so Share takes one of our own. A module of that
    // name that is already loaded is used again. The parser is added only after this has
    // succeeded.
    Ref module = Ref::Share(PyImport_AddModule(moduleName));
    if (!module) RaisePending();
    Layer().parsers[name].module = std::move(module);
}

// Table types belong to the layer and not to a parser, so the messages of all parsers draw on the
// same ones.
void RegistOneTable(Text name, PyObject *entries) {
    Require(PyTuple_Check(entries), kTableArguments.text);
    Layer().types.RegisterTableType(name, entries);
}

// Serves both directions: makes and calls are separate maps, so an id may be declared once in
// each. The callers cut the script's number to 16 bits, so 65537 arrives as 1 and conflicts if 1
// is taken. The returned reference stays valid when the map grows, because unordered_map does not
// move its elements.
Protocol &Declare(std::unordered_map<uint16_t, Protocol> &protocols, uint16_t id, Text name, PyObject *fields,
                  int quiet) {
    if (protocols.contains(id)) Raise(PyExc_RuntimeError, "protoid overflow or conflict, proto_id=%d", id);
    return protocols.emplace(id, Protocol::Declare(id, name, fields, Layer().types, quiet)).first->second;
}

// The handler must be a plain Python function: PyFunction_Check rejects bound methods, built-ins
// and other callables. The protocol holds its own reference to it.
void RegistOneMake(Text parser, int id, Text name, PyObject *fields, PyObject *handler, int quiet) {
    Require(PyTuple_Check(fields) && PyFunction_Check(handler), kMakeArguments.text);
    Declare(Parser("regist_one_make", parser).makes, uint16_t(id), name, fields, quiet).callback = Ref::Share(handler);
}

// Replaces only the callback; the fields and quiet stay as regist_one_make set them. An id that
// was not declared raises rather than adding a message.
void UpdateOneMake(Text parser, int id, PyObject *handler) {
    Require(PyFunction_Check(handler), kUpdateArguments.text);
    auto &makes = Parser("update_one_make", parser).makes;
    const auto found = makes.find(uint16_t(id));
    if (found == makes.end()) Raise(PyExc_RuntimeError, "protoid no exist when update make, proto_id=%d", uint16_t(id));
    found->second.callback = Ref::Share(handler);
}

// `bound` is the protocol's id and its parser's name: the function may outlive the parser.
PyObject *CallProtocolFunction(PyObject *bound, PyObject *arguments) {
    // RegistOneCall made this tuple from an int and a string, which is why the unchecked macros
    // are enough. If its layout changes, these two reads must change with it.
    const auto id = uint16_t(PyInt_AS_LONG(PyTuple_GET_ITEM(bound, 0)));
    const MessageParser *parser = Layer().FindParser(PyString_AS_STRING(PyTuple_GET_ITEM(bound, 1)));
    // The interpreter calls this function directly, so errors go back the C way: PyErr_Format sets
    // the exception and returns null.
    if (!parser) return PyErr_Format(PyExc_RuntimeError, "send protocol call fail");
    if (!parser->network) return PyErr_Format(PyExc_RuntimeError, "send protocol, nc miss, proto=%d", id);
    return PyBool_FromLong(parser->network->SendProtocol(id, arguments));
}

// Never freed, because the interpreter keeps using the description of a function.
PyMethodDef &DescribeCall(Text name) {
    // A std::map never moves its nodes, so the name and description given to the interpreter keep
    // their addresses as more calls are added.
    static auto &known = *new std::map<std::string, PyMethodDef>;
    // A name seen before gets its old entry back. Two parsers can share it, since the id and
    // parser name that tell their functions apart are in the bound tuple.
    auto &[kept, description] = *known.try_emplace(name).first;
    return description = {kept.c_str(), CallProtocolFunction, METH_VARARGS};
}

// Makes a message callable as a function of the parser's module. With parser game, id 300 and name
// move, the module gets a function move bound to (300, game), and calling it reaches SendProtocol
// with id 300.
void RegistOneCall(Text parserName, int id, Text name, int keep, int gate, PyObject *fields, int quiet) {
    Require(PyTuple_Check(fields), kCallArguments.text);
    MessageParser &parser = Parser("regist_one_call", parserName);
    Protocol &protocol = Declare(parser.calls, uint16_t(id), name, fields, quiet);
    // The tuple becomes the bound argument of CallProtocolFunction. PyCFunction_New takes its own
    // reference to it, so the temporary may go at the end of this statement.
    const Ref function = Ref::Take(PyCFunction_New(&DescribeCall(name), MakeTuple(int(protocol.id), parserName).Get()));
    // The module gets its own reference here, and ours is dropped on return. An attribute that
    // already has this name is replaced.
    if (!function || PyObject_SetAttrString(parser.module.Get(), name, function.Get()) != 0)
        Raise(PyExc_RuntimeError, "create call fail, proto_id=%d", protocol.id);
    // The script's flags are stored inverted: keep 0 sets isNeverKept, and gate 0 sets
    // isAlwaysSent. With 1, the message obeys enable_save_proto or enable_send_proto.
    protocol.isNeverKept = !keep;
    protocol.isAlwaysSent = !gate;
}

// A client takes over these ids when its parser is set, so an id named later does not reach it
// until set_protocol_parser is called again.
void AddSpecialProtoId(Text parser, int key, int id) {
    Parser("add_special_proto_id", parser).AddSpecialProtoId(uint16_t(key), uint16_t(id));
}

// --- networks

constexpr Literal kTextAndTwoInts = "args must be (string, int, int)";

void NewNet(Text name, int connectTimeout, int maxPacketSize) {
    // Has to come before the cast: -1 would become 4294967295 and then pass as the largest size.
    Require(maxPacketSize >= 0, kTextAndTwoInts.text);
    // A length field holds 21 bits, so 5000000 is lowered to 2097151, the most a packet header can
    // state.
    const size_t largest = std::min(uint32_t(maxPacketSize), kMaxHeaderField);
    // The first name is the key, and the second goes to the constructor. If the name is taken,
    // try_emplace leaves the existing client untouched.
    if (!Layer().networks.try_emplace(name, name, connectTimeout, largest).second)
        Raise(PyExc_TypeError, "duplicate network, name=%s", name);
}

void SetProtocolParser(Text name, Text parser) {
    NetClient &client = Net("set_protocol_parser", name);
    client.SetProtocolParser(Parser("set_protocol_parser", parser, PyExc_RuntimeError));
}

// Reaches the same method as the functions made by regist_one_call, but finds the connection by
// its name rather than through the message's parser.
bool SendProtocol(Text name, int id, PyObject *arguments) {
    return Net("send_protocol", name).SendProtocol(uint16_t(id), arguments);
}

void SetDisconnectFunc(Text name, PyObject *function) {
    // Unlike a message handler, this may be any callable, such as a bound method.
    Require(PyCallable_Check(function), "second arg must be callable");
    Net("set_disconnect_func", name).SetDisconnectFunc(Ref::Share(function));
}

int SetRc4Seed(Text name, Text seed, Opt<bool, false> isSalted) {
    // One key restarts both directions, so the server has to change keys at the same point of each
    // stream, or the two sides cannot read each other. The key is a temporary that dies with this
    // statement, so the span is valid only during the call.
    Net("set_rc4_seed", name).SetRc4Key(Layer().scramble.MakeKey(seed, isSalted));
    return 1;
}

std::string RsaEncrypt(Text text) {
    // Text is a C string, so only what comes before the first zero byte is encrypted. The result
    // can hold zero bytes, and so is passed on with its length.
    const auto bytes = Layer().rsaKey.RsaEncrypt(text);
    if (!bytes) Raise(PyExc_SystemError, "error return without exception set");
    return *bytes;
}

std::string RsaDecrypt(PyObject *bytes) {
    if (!PyString_Check(bytes)) Raise(PyExc_TypeError, "must be string, not %s", Py_TYPE(bytes)->tp_name);
    // Encrypted bytes may contain zeros, so the length comes from the object and not from a
    // terminator. The type check above must come first, because these macros do not look at the
    // type.
    const auto text = Layer().rsaKey.RsaDecrypt({PyString_AS_STRING(bytes), size_t(PyString_GET_SIZE(bytes))});
    if (!text) Raise(PyExc_RuntimeError, "[QEL_ERROR]:rsa decrypt failed!");
    return *text;
}

// Calls a function of the network whose name is the first argument. The other arguments are read as `As`.
template <Literal caller, auto operation, class... As>
auto Forward(Text name, As... values) {
    // An unknown network raises before the operation runs. C++ allows returning the result of a
    // void call, so one template serves Disconnect as well as IsConnected.
    return (Net(caller.text, name).*operation)(values...);
}
// Builds the table entry for a NetClient method. As lists the script arguments after the network's
// name, so Connect with Text, Text takes three strings. Where As has int for a bool parameter, the
// call in Forward converts it, and any flag other than 0 means on. The name also begins the error
// for an unknown network, so the two cannot differ.
template <Literal name, auto operation, Literal error, class... As>
consteval PyMethodDef OfNet(const char *doc) {
    return Function<Forward<name, operation, As...>, BadArguments<error>>(name.text, doc);
}

constexpr Literal kText = "args must be (string)";
constexpr Literal kTextAndInt = "args must be (string, int)";
constexpr Literal kTwoTexts = "args must be (string, string)";
constexpr Literal kThreeTexts = "args must be (string, string, string)";
using OneInt = BadArguments<"args must be (int)">;

// The parser and the network must both exist before set_protocol_parser. The end of a connection
// switches encryption off, so enable_crypto is needed again after each connect or reconnect before
// anything is sent.
constexpr PyMethodDef kFunctions[] = {
    Function<InitMessageParser, BadArguments<kTwoTexts>>(
        "init_message_parser",
        "init_message_parser(parser, module)\n"
        "Makes a parser of messages, and a Python module that gets a function for each message to the server."),
    Function<RegistOneTable, BadArguments<kTableArguments>>("regist_one_table",
                                                            "regist_one_table(type, entries)\n"
                                                            "Describes a table, which messages can contain: a tuple of "
                                                            "(name, type) for each field. In scripts it is a dict."),
    Function<RegistOneMake, BadArguments<kMakeArguments>>(
        "regist_one_make", "regist_one_make(parser, id, name, fields, handler, quiet)\n"
                           "Describes a message from the server. The handler, a plain function, is called with the "
                           "values of its fields. If quiet is 1, set_log_message does not log the message."),
    Function<UpdateOneMake, BadArguments<kUpdateArguments>>("update_one_make", "update_one_make(parser, id, handler)\n"
                                                                               "Replaces the handler of a message."),
    Function<RegistOneCall, BadArguments<kCallArguments>>(
        "regist_one_call", "regist_one_call(parser, id, name, keep, gate, fields, quiet)\n"
                           "Describes a message to the server. If keep is 1, enable_save_proto keeps it until the "
                           "server confirms it. If gate is 1, it is not sent before enable_send_proto."),
    OfNet<"is_crypto", &NetClient::IsCrypto, kText>("is_crypto(net) -> bool\n"
                                                    "Returns whether the connection is encrypted."),
    OfNet<"can_reconnect", &NetClient::CanReconnect, kText>(
        "can_reconnect(net) -> bool\n"
        "Returns whether reconnect is possible. It is after the first connect, even if that has failed, but not after "
        "DISCONNECT_REASON_C_PROTO_BUFFER_FULL."),
    Function<SetProtocolParser, BadArguments<kTwoTexts>>("set_protocol_parser", "set_protocol_parser(net, parser)\n"
                                                                                "Sets the parser of a connection."),
    Function<SendProtocol, BadArguments<"args must be (string, int, tuple)">>(
        "send_protocol", "send_protocol(net, id, values) -> bool\n"
                         "Sends a message with a tuple of values. Returns False if it was neither sent nor kept."),
    Function<NewNet, BadArguments<kTextAndTwoInts>>(
        "new_net", "new_net(net, timeout_microseconds, max_packet_size)\n"
                   "Makes a connection with a name. The timeout is for connecting, and the size is that of the longest "
                   "message from the server, in bytes."),
    OfNet<"connect", &NetClient::Connect, kThreeTexts, Text, Text>(
        "connect(net, host, port) -> bool\n"
        "Connects to a server, and begins a new session. The port is a string. Returns False if the connection is in "
        "use. Otherwise, the function of set_disconnect_func is called if it fails."),
    OfNet<"reconnect", &NetClient::Reconnect, kThreeTexts, Text, Text>(
        "reconnect(net, host, port) -> bool\n"
        "Connects to a server again, and continues the session. Returns False if can_reconnect does, or if the "
        "connection is in use."),
    OfNet<"is_connected", &NetClient::IsConnected, kText>("is_connected(net) -> bool\n"
                                                          "Returns whether there is a connection."),
    OfNet<"disconnect", &NetClient::Disconnect, kTextAndInt, DisconnectReason>(
        "disconnect(net, reason)\n"
        "Ends a connection. What was sent before still arrives. The function of set_disconnect_func gets the reason: a "
        "DISCONNECT_REASON_ constant, or a number of your own."),
    OfNet<"pause_net", &NetClient::Pause, kTextAndInt, int>(
        "pause_net(net, flag)\n"
        "Holds back the messages from the server, or delivers them again. Messages to the server are still sent. Call "
        "it only while there is a connection."),
    OfNet<"is_pause", &NetClient::IsPaused, kText>(
        "is_pause(net) -> bool\n"
        "Returns whether pause_net holds back the messages from the server."),
    OfNet<"enable_compress", &NetClient::EnableCompress, kTextAndInt, int>("enable_compress(net, flag)\n"
                                                                           "Has no effect."),
    OfNet<"set_batch_size", &NetClient::SetBatchSize, kTextAndTwoInts, int, int>(
        "set_batch_size(net, count, milliseconds)\n"
        "Sets how many messages each frame delivers at least, and for how many milliseconds it continues if there are "
        "more."),
    Function<SetDisconnectFunc, BadArguments<"args must be (string, func)">>(
        "set_disconnect_func",
        "set_disconnect_func(net, f)\n"
        "Sets the function that is called as f(reason, since_receive, since_send, peer, text) when a connection ends, "
        "or cannot be made. The times are in seconds, or -1 if nothing was received or sent."),
    OfNet<"enable_crypto", &NetClient::EnableCrypto, kTextAndInt, int>(
        "enable_crypto(net, flag)\n"
        "Switches the encryption on or off. Nothing is sent before it is on."),
    OfNet<"send_all_save_protocols", &NetClient::SendAllSaveProtocols, kText>(
        "send_all_save_protocols(net)\n"
        "Sends the kept messages again that the server has not confirmed. Call it after reconnect, when the encryption "
        "is on."),
    OfNet<"enable_save_proto", &NetClient::EnableSaveProtocol, kTextAndInt, int>(
        "enable_save_proto(net, flag)\n"
        "Sets whether messages whose keep is 1 are kept until the server confirms them."),
    OfNet<"enable_send_proto", &NetClient::EnableSendProtocol, kTextAndInt, int>(
        "enable_send_proto(net, flag)\n"
        "Sets whether messages are sent whose gate is 1."),
    Function<AddSpecialProtoId, BadArguments<kTextAndTwoInts>>(
        "add_special_proto_id", "add_special_proto_id(parser, key, id)\n"
                                "Names the message that confirms others. The key is a PROTO_KEY_ constant. Call it "
                                "before set_protocol_parser."),
    Function<SetRc4Seed>("set_rc4_seed", "set_rc4_seed(net, seed, salted = 0) -> 1\n"
                                         "Sets the key of the encryption, in both directions. If salted is 1, the "
                                         "setting network/Rc4Suffix is added to the seed."),
    Function<RsaEncrypt>("rsa_encrypt",
                         "rsa_encrypt(text) -> str\n"
                         "Encrypts a text with the server's public key, which the setting network/RsaPublicKey names. "
                         "Raises SystemError if there is no key, or if the text is too long."),
    Function<RsaDecrypt>(
        "rsa_decrypt",
        "rsa_decrypt(bytes) -> str\n"
        "Decrypts a text that the server has encrypted with its private key. Raises RuntimeError if this fails."),
    Function<[](int on) { g_netDebug = on; }, OneInt>("enable_network_debug", "enable_network_debug(flag)\n"
                                                                              "Logs more about connections."),
    Function<[](int on) { g_logMessage = on; }, OneInt>("set_log_message", "set_log_message(flag)\n"
                                                                           "Logs all messages that are not quiet."),
};

// The values come straight from the enums, so DISCONNECT_REASON_ERROR is -1 and
// DISCONNECT_REASON_C_PROTO_BUFFER_FULL is 3. Renumbering an enum changes what scripts pass to
// disconnect and add_special_proto_id.
constexpr Constant kConstants[] = {
    {"PROTO_KEY_S2C_CONFIRM", SpecialProtocol::ServerConfirm},
    {"PROTO_KEY_C2S_CONFIRM", SpecialProtocol::ClientConfirm},
    {"DISCONNECT_REASON_ERROR", DisconnectReason::Error},
    {"DISCONNECT_REASON_S_CLOSE", DisconnectReason::ServerClose},
    {"DISCONNECT_REASON_C_LOGOUT", DisconnectReason::Logout},
    {"DISCONNECT_REASON_C_HEARTBEAT", DisconnectReason::Heartbeat},
    {"DISCONNECT_REASON_C_PROTO_BUFFER_FULL", DisconnectReason::ProtoBufferFull},
};

} // namespace

// The one function here with a name outside this source; the rest sits in the anonymous namespace
// and is reached from scripts.
void RegisterNetworkModule() { CreateModule({.name = "network", .functions = kFunctions, .constants = kConstants}); }

} // namespace kivo::qel
