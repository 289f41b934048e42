/*
 * Tests addresses, socket helpers, streams, the poll device, framed connections and the connection
 * host on real sockets of this machine. Many tests take a connected pair from the fixture and
 * drive both ends from one thread, so one end has to send before the other waits. The near socket
 * is closed by the test or handed to a stream or connection that the test destroys. The fixture
 * keeps the far one until the end, when it also compares the kmem usage with that at the start.
 */
#include "tests/netbase/Helpers.h"

#include <gmock/gmock.h>

#include <fcntl.h>
#include <netinet/tcp.h>
#include <sys/ioctl.h>
#include <sys/resource.h>

using namespace kivo::netbase;
using namespace std::literals;
using testing::ElementsAre;

namespace {

// Opens many files first, so that the descriptors of all test sockets are too large for an fd_set, if the system allows
// that many.
class Sockets : public testing::Test {
protected:
    Sockets() {
        rlimit limit;
        getrlimit(RLIMIT_NOFILE, &limit);
        limit.rlim_cur = std::min<rlim_t>(limit.rlim_max, 4096);
        setrlimit(RLIMIT_NOFILE, &limit);
        // The loop ends once a descriptor reaches 1024, the usual size of an fd_set. A limit above
        // 2000 leaves more than 900 descriptors for the test itself.
        while (limit.rlim_cur > 2000 && fillers_.emplace_back(open("/dev/null", O_RDONLY)) < 1024) {
        }
    }
    ~Sockets() override {
        for (int filler : fillers_) close(filler);
        EXPECT_EQ(netbase_kmem_usage(nullptr, nullptr), memory_);
    }

    // Returns a connected pair. The caller closes the first socket, the fixture the second.
    std::pair<int, int> Pair() {
        int ends[2];
        EXPECT_EQ(netbase_sock_pair(ends), 0);
        // A test must not close the second socket itself. Its number could then belong to another
        // file, which the destructor would close.
        return {ends[0], fillers_.emplace_back(ends[1])};
    }
    static void Send(int socket, std::string_view bytes) {
        netbase_sock_send_all(socket, bytes.data(), int(bytes.size()));
    }

private:
    std::vector<int> fillers_;
    const size_t memory_ = netbase_kmem_usage(nullptr, nullptr);
};

TEST_F(Sockets, AddressesHaveTheFormatOfTheSystem) {
    NetAddress a, b;
    netbase_addr_make(&a, "10.0.0.200", 0x1234);
    // The family 2 has the byte order of a little-endian machine. Port and IP are in network
    // order, so 0x1234 becomes \x12\x34 and 200 is the last byte of the IP, \xC8.
    EXPECT_EQ(std::string_view(reinterpret_cast<char *>(&a), sizeof a), "\2\0\x12\x34\x0A\0\0\xC8\0\0\0\0\0\0\0\0"sv);
    EXPECT_STREQ(netbase_addr_format(&a, nullptr), "10.0.0.200:4660");
    EXPECT_EQ(netbase_addr_compare(&a, netbase_addr_make(&b, "localhost", 1)), -10);
    EXPECT_EQ(netbase_addr_ip(&b), 0x7F000001u);
    EXPECT_EQ(netbase_addr_compare(&a, netbase_addr_make_ip(&b, netbase_addr_ip(&a), 1)), 1);
}

TEST_F(Sockets, HostTableContainsTheAddressesOfThisMachine) {
    char name[256] = "";
    // The last byte stays zero, because gethostname may cut off a long name without ending it.
    gethostname(name, sizeof name - 1);
    uint32_t addresses[64];
    const int count = netbase_sock_local_addresses(addresses, 64); // 0 if the machine cannot resolve its own name
    EXPECT_EQ(netbase_net_host_addresses(0), 0);
    const HostAddresses &host = *netbase_net_host_table();
    EXPECT_STREQ(host.name, name);
    ASSERT_EQ(host.count, std::max(count, 0));
    for (int i = 0; i < count; ++i) {
        NetAddress address;
        EXPECT_EQ(netbase_addr_make(&address, host.texts[i], 0)->ip, host.addresses[i]);
        // Two lookups may return the addresses in a different order, so an address just has to
        // occur somewhere.
        EXPECT_THAT(std::vector(addresses, addresses + count), testing::Contains(host.addresses[i]));
    }
}

TEST_F(Sockets, SetsOptionsOfTheSystem) {
    auto [near, far] = Pair();
    const auto sizeOf = [socket = near](int option) {
        int size = 0, length = sizeof size;
        netbase_sock_getopt(socket, SOL_SOCKET, option, &size, &length);
        return size;
    };
    // The first number is the receive size, the second the send size. One that is not positive
    // leaves its buffer as it is.
    const int sendSize = sizeOf(SO_SNDBUF), onlyReceiving[] = {5000, 0}, onlySending[] = {-1, 7000};
    EXPECT_EQ(netbase_sock_set_buffers(near, onlyReceiving), 0);
    EXPECT_EQ(sizeOf(SO_SNDBUF), sendSize);
    EXPECT_EQ(netbase_sock_set_buffers(near, onlySending), 0);
    EXPECT_LT(sizeOf(SO_RCVBUF), sizeOf(SO_SNDBUF)); // the system adds extra space to both
    // Linux doubles the size asked for, so 7000 becomes at most 14000.
    EXPECT_LE(sizeOf(SO_SNDBUF), 14000);
    EXPECT_EQ(netbase_sock_set_buffers(-1, onlySending), -1);

    int waiting = 0;
    Send(far, "abc");
    // Sent bytes need not have arrived when the send returns, so the test waits before it counts
    // them.
    netbase_sock_wait(near, kReadable, -1);
    EXPECT_EQ(netbase_sock_ioctl(near, FIONREAD, &waiting), 0);
    EXPECT_EQ(waiting, 3);
    netbase_sock_close(near);
}

TEST_F(Sockets, HelpersTransferReadyData) {
    auto [near, far] = Pair();
    char bytes[10];
    EXPECT_EQ(netbase_sock_option_on(near, kNoPush), -1000);
    netbase_sock_option_on(near, kNonBlocking);
    Send(far, "abc");
    EXPECT_EQ(netbase_sock_wait(near, kReadable | kFailed, -1), kReadable);
    // The socket does not block, so the call returns the 3 bytes that are there instead of waiting
    // for 10.
    EXPECT_EQ(netbase_sock_recv_all(near, bytes, 10), 3);
    netbase_sock_shutdown(far, 1);
    netbase_sock_wait(near, kReadable, -1);
    EXPECT_EQ(netbase_sock_recv_all(near, bytes, 10), -1);
    // The shutdown above has ended sending on this side. The system's EPIPE must come back as
    // -(1000 + errno), and not as a SIGPIPE, which would end the program.
    EXPECT_EQ(netbase_sock_send_all(far, "x", 1), -(1000 + EPIPE));

    int seconds = 0, length = sizeof seconds;
    EXPECT_EQ(netbase_sock_keepalive(near, 1, 30, 5), 0);
    netbase_sock_getopt(near, SOL_TCP, TCP_KEEPIDLE, &seconds, &length);
    EXPECT_EQ(seconds, 30);
    netbase_sock_close(near);

    // Port 0 lets the system choose a free port, which the local name then tells. The socket also
    // sends to itself, so the sender must equal its own address.
    const int udp = netbase_sock_udp_open(0, 0x7F000001, 0);
    NetAddress own, sender;
    netbase_sock_local_name(udp, &own);
    EXPECT_EQ(netbase_sock_udp_open(netbase_addr_port(&own), 0x7F000001, 0), -2);
    netbase_sock_sendto(udp, "hi", 2, 0, &own);
    EXPECT_EQ(netbase_sock_recvfrom(udp, bytes, 10, 0, &sender), 2);
    EXPECT_EQ(netbase_addr_compare(&own, &sender), 0);
    netbase_sock_close(udp);
}

TEST_F(Sockets, StreamsLimitTheirReadsAndReportDisconnects) {
    auto [near, far] = Pair();
    TcpStream *stream = netbase_tcp_create(nullptr);
    netbase_tcp_attach(stream, near);
    char bytes[20];
    const auto read = [&] { return netbase_tcp_read_limited(stream, bytes, sizeof bytes); };
    netbase_tcp_set_limit(stream, 10);
    EXPECT_EQ(read(), -1);
    Send(far, "0123456789ab\ncd");
    netbase_tcp_poll(stream, kReadable, -1);
    // There is room for 20 bytes and 15 are waiting, but the limit ends the first read after 10.
    // Further reads give -2.
    EXPECT_THAT((std::array{read(), read(), read()}), ElementsAre(10, -2, -2));
    Text line;
    // The limit is used up, hence -2, but the line still comes out whole and "cd" stays for later.
    EXPECT_EQ(netbase_tcp_read_line(stream, &line), -2);
    EXPECT_EQ(line.Get(), "ab\n");
    netbase_sock_shutdown(far, 1);
    netbase_tcp_poll(stream, kReadable, -1);
    netbase_tcp_set_limit(stream, -1);
    // A braced list is evaluated from left to right, so the error is looked at after the reads.
    // They return "cd", then 0 for the disconnect, then -3.
    EXPECT_THAT((std::array{read(), read(), read(), stream->error, netbase_tcp_send(stream, "x", 1)}),
                ElementsAre(2, 0, -3, -1, -1));
    netbase_tcp_destroy(stream);
}

TEST_F(Sockets, PollDeviceReturnsEachReadySocketOnce) {
    PollDevice *device;
    // The order in the braces matters: a device cannot be created until netbase_poll_init(0) has
    // succeeded, and a further init returns 1.
    EXPECT_THAT((std::array{netbase_poll_create(&device, 0), netbase_poll_init(2), netbase_poll_init(0),
                            netbase_poll_init(1), netbase_poll_create(&device, 0)}),
                ElementsAre(-1, -1, 0, 1, 0));
    auto [near, far] = Pair();
    Send(far, "x");
    Send(near, "x");
    for (int socket : {near, far}) netbase_sock_wait(socket, kReadable, -1);
    netbase_poll_add(device, far, kWritable, nullptr);
    netbase_poll_add(device, near, kReadable | kWritable, device);
    // The result counts events and not sockets: far is writable, near is readable and writable,
    // which makes 3.
    EXPECT_EQ(netbase_poll_wait(device, -1), 3);
    int socket, events;
    void *user;
    EXPECT_EQ(netbase_poll_event(device, &socket, &events, &user), 0);
    EXPECT_EQ(std::tuple(socket, events, user), std::tuple(near, kReadable | kWritable, device));
    // A change of what far waits for drops its pending event, so none is left to return.
    netbase_poll_set(device, far, kReadable);
    EXPECT_EQ(netbase_poll_event(device, &socket, &events, &user), -1);
    // A second removal gives -2, while far + 1, which was never added, gives -1.
    EXPECT_THAT((std::array{netbase_poll_del(device, far), netbase_poll_del(device, far),
                            netbase_poll_del(device, far + 1), netbase_poll_set(device, far, 1)}),
                ElementsAre(0, -2, -1, -1));
    // The device has 64 places. near still holds one and far has given its own back, so 63 more
    // fit. The numbers lie above the file limit of at most 4096, so none of them can be open.
    for (int i = 1; i <= 64; ++i) EXPECT_EQ(netbase_poll_add(device, 5000 + i, kReadable, nullptr), i < 64 ? 0 : -1);
    EXPECT_EQ(netbase_poll_wait(device, 0), -1) << "they are not open";
    EXPECT_EQ(netbase_poll_destroy(device), 0);
    netbase_poll_quit();
    netbase_sock_close(near);
}

TEST_F(Sockets, FramesHaveTheHeaderOfTheirLayout) {
    // The index is the layout, for a payload of 3 bytes. Layouts 0 to 5 and 13 count the header in
    // the length, so a header of 2, 4 or 1 bytes gives 5, 7 or 4. Layouts 6 to 11 count the
    // payload alone. Layout 12 counts both and carries the 0x7F of the send call in its top byte.
    const std::string headers[] = {"\5\0"s, "\0\5"s,     "\7\0\0\0"s, "\0\0\0\7"s, "\4", "\4",          "\3\0"s,
                                   "\0\3"s, "\3\0\0\0"s, "\0\0\0\3"s, "\3",        "\3", "\7\0\0\x7F"s, "\5\0"s};
    for (int layout = 0; const std::string &header : headers) {
        SCOPED_TRACE(layout);
        auto [near, far] = Pair();
        FramedConn conn;
        netbase_conn_init(&conn, nullptr, layout++);
        netbase_conn_attach(&conn, near);
        const void *pieces[] = {"a", "bc"};
        const int lengths[] = {1, 2};
        netbase_conn_send_frames(&conn, pieces, lengths, 2, 0x7F);
        netbase_conn_process(&conn);
        std::string sent(header.size() + 3, 0);
        netbase_sock_recv_all(far, sent.data(), int(sent.size()));
        EXPECT_EQ(sent, header + "abc");

        // The last byte is held back, so the wait has to time out on an incomplete frame. The next
        // send completes it and adds a second frame.
        Send(far, sent.substr(0, sent.size() - 1));
        EXPECT_EQ(netbase_conn_wait_frame(&conn, 1), 0);
        Send(far, "c" + sent);
        char payload[3];
        // The first read has room for 2 of the 3 bytes. The rest of that frame must be dropped, or
        // the second read would not begin at a header.
        for (int size : {2, 3}) {
            ASSERT_EQ(netbase_conn_wait_frame(&conn, 0), 1);
            EXPECT_EQ(std::string(payload, netbase_conn_recv_frame(&conn, payload, size)), "abc"s.substr(0, size));
        }
        netbase_conn_destroy(&conn);
    }
}

TEST_F(Sockets, RefusesInvalidFrameLengths) {
    FramedConn conn;
    const std::string bytes(65536, 'x');
    // The limits follow from the header: one byte that counts itself leaves 255 - 1 = 254, two
    // such bytes 65535 - 2 = 65533. Layouts 10 and 7 do not count the header and reach 255 and
    // 65535.
    for (auto [layout, largest] : {std::pair(4, 254), {10, 255}, {0, 65533}, {7, 65535}}) {
        netbase_conn_init(&conn, nullptr, layout);
        EXPECT_EQ(netbase_conn_send_frame(&conn, bytes.data(), largest + 1, 0), -1);
        // A refused frame must not leave a header behind, which would spoil the frames after it.
        EXPECT_EQ(netbase_pq_size(&conn.send_queue), 0);
        EXPECT_EQ(netbase_conn_send_frame(&conn, bytes.data(), largest, 0), 0);
        netbase_conn_destroy(&conn);
    }
    // Layout 0 counts its 2 header bytes, so a length of 1 is impossible. In layout 9 the header
    // announces 67108865 bytes, one more than 64 MiB. Both are refused before any payload has
    // come.
    for (auto [layout, header] : {std::pair(0, "\1\0"sv), {9, "\4\0\0\1"sv}}) {
        auto [near, far] = Pair();
        netbase_conn_init(&conn, nullptr, layout);
        netbase_conn_attach(&conn, near);
        Send(far, header);
        EXPECT_EQ(netbase_conn_wait_frame(&conn, 0), 4);
        EXPECT_EQ(conn.error, -1);
        netbase_conn_destroy(&conn);
    }
}

TEST_F(Sockets, HostReportsConnectionEvents) {
    ConnHost host;
    ASSERT_EQ(netbase_host_init(&host, nullptr, 2), 0);
    ASSERT_EQ(netbase_host_listen(&host, 0), 0);
    FramedConn conn;
    netbase_conn_init(&conn, nullptr, 2);
    NetAddress address;
    // Returns the next event of the host. Both ends run in this thread, so they take turns until
    // an event is there.
    const auto next = [&] {
        int kind, size;
        int32_t id, tag;
        std::string data(70000, 0);
        while ((size = netbase_host_read_event(&host, &kind, &id, &tag, data.data(), int(data.size()))) < 0)
            netbase_conn_process(&conn), netbase_host_process(&host);
        return std::tuple(kind, id, tag, data.substr(0, size));
    };

    // The generation forms the upper half of an id. After 32766 << 16, the second connection below
    // gets 1 << 16, which shows where the count starts again.
    host.generation = 32766;
    host.idle_limit = INT32_MAX;
    netbase_conn_connect(&conn, netbase_addr_make(&address, "127.0.0.1", host.port));
    const int32_t id = 32766 << 16;
    EXPECT_EQ(next(), std::tuple(kNewConnection, id, -1, std::string(reinterpret_cast<char *>(&conn.local), 16)));
    netbase_host_set_tag(&host, id, 7);
    netbase_conn_set_send_key(&conn, "key", 3);
    netbase_conn_set_recv_key(netbase_host_conn(&host, id), "key", 3);
    const std::string large(200000, 'x');
    for (const std::string &payload : {large, ""s, "after"s})
        netbase_conn_send_frame(&conn, payload.data(), int(payload.size()), 0);
    char first[8];
    // The header of layout 2 takes 4 bytes. The payload behind it must already be changed by the
    // key while it is in the queue.
    EXPECT_NE(std::string(first, netbase_pq_peek(&conn.send_queue, first, 8)).substr(4), "xxxx");
    // The frame of 200000 bytes is cut to 65536, and the empty one after it makes no event, so
    // "after" comes next.
    EXPECT_EQ(next(), std::tuple(kFrame, id, 7, large.substr(0, 65536)));
    EXPECT_EQ(next(), std::tuple(kFrame, id, 7, "after"));
    for (const char *payload : {"a", "", "b"}) netbase_conn_send_frame(&conn, payload, int(strlen(payload)), 0);
    EXPECT_EQ(next(), std::tuple(kFrame, id, 7, "a"));
    EXPECT_GT(host.events.queued, 0) << "what follows an empty frame has come with it";
    EXPECT_EQ(next(), std::tuple(kFrame, id, 7, "b"));
    netbase_host_send(&host, id, "back", 4);
    netbase_host_process(&host);
    EXPECT_EQ(netbase_conn_wait_frame(&conn, 0), 1);

    netbase_host_post(&host, 40, 1, 2, "own", 3);
    EXPECT_EQ(next(), std::tuple(40, 1, 2, "own"));
    netbase_conn_close(&conn);
    EXPECT_EQ(next(), std::tuple(kConnectionClosed, id, 7, "\0\0\0\0"s));
    // The id of a closed connection must not reach a later one.
    EXPECT_EQ(netbase_host_send(&host, id, "late", 4), -1);

    // Nothing is sent on the second connection, so this limit makes the host close it.
    host.idle_limit = 5;
    netbase_conn_connect(&conn, &address);
    EXPECT_EQ(std::get<1>(next()), 1 << 16);
    EXPECT_EQ(next(), std::tuple(kConnectionClosed, 1 << 16, -1, "\0\0\0\0"s));
    EXPECT_EQ(netbase_host_first(&host), -1);
    netbase_conn_destroy(&conn);
    netbase_host_destroy(&host);
}

} // namespace
