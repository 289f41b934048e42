#include "netbase/net/Proxy.h"

#include "engine/common/ByteText.h"
#include "netbase/Inside.h"
#include "netbase/net/Sockets.h"

#include <cerrno>

namespace kivo::netbase {

namespace {

using namespace std::literals;
using State = ProxyState;

constexpr size_t kMaxHttpLogin = 381;

void Fail(State &state, int error) {
    state.stage = State::kFailed;
    state.error = error;
}

void Enter(State &state, State::Stage stage, std::string_view message = {}) {
    state.stage = stage;
    state.offset = 0;
    state.length = WriteText(state.buffer, message);
}

template <class Field>
std::string BytesOf(const Field &field) {
    return {reinterpret_cast<const char *>(&field), sizeof field};
}

std::string Counted(std::string_view text) { return char(text.size()) + std::string(text); }

std::string TargetText(const State &state) {
    char text[22];
    return netbase_addr_format(&state.target, text);
}

void EnterTarget(State &state) {
    const std::string target = TargetText(state);
    Enter(state, State::kSendingTarget,
          "\5\1\0\3"s + Counted(target.substr(0, target.find(':'))) + BytesOf(state.target.port));
}

void Send(State &state, State::Stage next, int error) {
    if (!netbase_sock_select_one(state.socket, kWritable, 0)) return;
    const int count = netbase_sock_send_all(state.socket, state.buffer + state.offset, state.length - state.offset);
    if (count < 0) return Fail(state, error);
    if ((state.offset += count) == state.length) Enter(state, next);
}

// Returns the reply after `size` bytes of it have been received. Until then, returns an empty string.
std::string_view Receive(State &state, int size, int error) {
    if (!netbase_sock_select_one(state.socket, kReadable, 0)) return {};
    const int count = netbase_sock_recv(state.socket, state.buffer + state.offset, size - state.offset, 0);
    if (count == 0 || (count < 0 && errno != EWOULDBLOCK)) Fail(state, error);
    state.buffer[state.offset += std::max(count, 0)] = 0;
    return state.offset == size ? std::string_view(state.buffer, size) : std::string_view();
}

// The reply ends with an address that the proxy chooses. It has 4 or 16 bytes, or is a name after its length.
std::string_view ReceiveTargetReply(State &state) {
    constexpr int kUpToNameLength = 5, kName = 3, kLongAddress = 4;
    if (state.offset < kUpToNameLength && Receive(state, kUpToNameLength, 51).empty()) return {};
    const int kind = state.buffer[3], nameLength = uint8_t(state.buffer[4]);
    return Receive(state, kind == kName ? 7 + nameLength : kind == kLongAddress ? 22 : 10, 51);
}

void Conclude(State &state, bool isGranted, int error) {
    isGranted ? void(state.stage = State::kReady) : Fail(state, error);
}

void ReadHttpReply(State &state) {
    for (std::string_view reply; !(reply = Receive(state, state.offset + 1, 10)).empty();) {
        if (reply.size() > 4 && reply.ends_with("\r\n\r\n"))
            return Conclude(state, reply.starts_with("HTTP/1.0 200") || reply.starts_with("HTTP/1.1 200"), 11);
        if (reply.size() == sizeof state.buffer - 1) return Fail(state, 10);
    }
}

void ReadReply(State &state) {
    std::string_view reply;
    switch (state.type) {
    case kHttpTunnel:
        return ReadHttpReply(state);
    case kSocks4:
        if (!(reply = Receive(state, 8, 20)).empty()) Conclude(state, reply.starts_with("\0\x5A"sv), 21);
        return;
    case kSocks5:
        if ((reply = Receive(state, 2, 31)).empty()) return;
        if (reply == "\5\0"sv) return EnterTarget(state);
        if (reply == "\5\2" && state.with_login)
            return Enter(state, State::kSendingLogin, TextOf(state.login, state.login_length));
        return Fail(state, state.with_login ? 33 : 32);
    default:
        return Fail(state, 100);
    }
}

void Advance(State &state) {
    std::string_view reply;
    switch (state.stage) {
    case State::kUnconnected:
        state.stage = State::kConnecting;
        if (netbase_sock_connect(state.socket, state.type == kNoProxy ? &state.target : &state.proxy) != 0 &&
            errno != EINPROGRESS)
            Fail(state, 1);
        return;
    case State::kConnecting:
        if (const int events = netbase_sock_select_one(state.socket, kWritable | kFailed, 0); events & kFailed)
            Fail(state, 2);
        else if (events)
            state.stage = state.type == kNoProxy ? State::kReady : State::kSendingRequest;
        return;
    case State::kSendingRequest:
        return Send(state, State::kReadingReply, 3);
    case State::kReadingReply:
        return ReadReply(state);
    case State::kSendingLogin:
        return Send(state, State::kReadingLoginReply, 40);
    case State::kReadingLoginReply:
        if (!(reply = Receive(state, 2, 41)).empty()) reply[1] == 0 ? EnterTarget(state) : Fail(state, 42);
        return;
    case State::kSendingTarget:
        return Send(state, State::kReadingTargetReply, 50);
    case State::kReadingTargetReply:
        if (!(reply = ReceiveTargetReply(state)).empty()) Conclude(state, reply.starts_with("\5\0"sv), 52);
        return;
    }
}

} // namespace

int netbase_proxy_init(ProxyState *state, int socket, int type, const NetAddress *target, const NetAddress *proxy,
                       const char *user, const char *password) {
    *state = {.type = type,
              .socket = socket,
              .with_login = user != nullptr,
              .target = *target,
              .proxy = proxy ? *proxy : NetAddress()};
    const std::string name(TextOf(user)), secret(TextOf(user ? password : nullptr));
    std::string request;
    if (type == kHttpTunnel) {
        const std::string login = name + ":" + secret;
        if (login.size() > kMaxHttpLogin) return Fail(*state, 3), 0;
        request = "CONNECT " + TargetText(*state) + " HTTP/1.0\r\n" +
                  (user ? "Proxy-Authorization: Basic " + common::EncodeBase64(login) + "\r\n" : "") + "\r\n";
    } else if (type == kSocks4) {
        request = "\4\1" + BytesOf(target->port) + BytesOf(target->ip) + '\0';
    } else if (type == kSocks5) {
        const std::string login = "\1" + Counted(name) + Counted(secret);
        if (name.size() > 255 || secret.size() > 255 || login.size() > sizeof state->login) return Fail(*state, 40), 0;
        state->login_length = int(login.copy(state->login, login.size()));
        request = user ? "\5\2\0\2"s : "\5\1\0"s;
    }
    Enter(*state, State::kUnconnected, request);
    return 0;
}

int netbase_proxy_step(ProxyState *state) {
    for (int before = State::kFailed; before != state->stage; Advance(*state)) before = state->stage;
    return state->stage == State::kReady ? 1 : state->stage == State::kFailed ? -1 : 0;
}

} // namespace kivo::netbase
