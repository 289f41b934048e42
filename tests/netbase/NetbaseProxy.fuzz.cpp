/*
 * Runs the proxy handshake on one end of a socket pair, with replies that were written to the
 * other end beforehand.
 */
#include "tests/netbase/Helpers.h"
#include "tests/support/Fuzz.h"

#include <sys/socket.h>

using namespace kivo::netbase;
using namespace std::literals;

// The first byte chooses the kind of proxy. The others are the proxy's replies.
std::vector<std::string> FuzzSeeds() {
    return {"\1HTTP/1.0 200 OK\r\n\r\n", "\2\0\x5A......"s, "\7\5\2\1\0\5\0........"s, "\3\5\0\5\0\0\3\1a\0\0"s};
}

void FuzzOne(std::span<const uint8_t> input) {
    int ends[2];
    if (input.empty() || socketpair(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK, 0, ends) != 0) return;
    netbase_sock_send_all(ends[1], input.data() + 1, int(input.size() - 1));
    // The handshake then meets the end of the stream instead of waiting for more replies.
    netbase_sock_shutdown(ends[1], SHUT_WR);
    const NetAddress nowhere = {};
    ProxyState state;
    // A first byte of 7 gives kind 3 with the user name "me".
    netbase_proxy_init(&state, ends[0], input[0] & 3, &nowhere, &nowhere, input[0] & 4 ? "me" : nullptr, "pw");
    state.stage = ProxyState::kSendingRequest;
    while (netbase_proxy_step(&state) == 0) {
    }
    for (int end : ends) netbase_sock_close(end);
}
