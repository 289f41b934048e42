/*
 * Feeds arbitrary bytes to the frame reader of a connection without a socket, under a layout from
 * 0 to 13.
 */
#include "tests/netbase/Helpers.h"
#include "tests/support/Fuzz.h"

using namespace kivo::netbase;
using namespace std::literals;

// The first byte chooses the layout of the frames.
std::vector<std::string> FuzzSeeds() { return {"\1\0\5abc\0\2"s, "\x08\1\0\0\0a"s, "\x0C\5\0\0\x7Fz"s}; }

void FuzzOne(std::span<const uint8_t> input) {
    if (input.empty()) return;
    FramedConn conn;
    netbase_conn_init(&conn, nullptr, input[0] % 14);
    Feed(conn.recv_queue, input.subspan(1));
    // Two bytes of room also test frames that are longer than the caller's buffer.
    for (char payload[2]; netbase_conn_recv_frame(&conn, payload, sizeof payload) >= 0;) {
    }
    netbase_conn_destroy(&conn);
}
