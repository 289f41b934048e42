/*
 * Reads HTTP responses from bytes put straight into a channel's receive queue, one after another,
 * until one is not complete.
 */
#include "tests/netbase/Helpers.h"
#include "tests/support/Fuzz.h"

using namespace kivo::netbase;
using namespace std::literals;

std::vector<std::string> FuzzSeeds() {
    return {"HTTP/1.1 206 OK\r\nContent-Length: 2\r\nContent-Range: bytes 0-1/2\r\nConnection: Keep-Alive\r\n\r\nab",
            "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n2\r\nab\r\n0\r\n\r\nHTTP/1.0 302\nLocation: a\n\n"};
}

void FuzzOne(std::span<const uint8_t> input) {
    HttpChannel *channel = netbase_http_create();
    Feed(channel->stream->recv_queue, input);
    // A stream has this error after a disconnect, so nothing more is expected.
    channel->stream->error = -1;
    for (Text body; netbase_http_read_all(channel, &body, 0) == kComplete;) {
    }
    netbase_http_destroy(channel);
}
