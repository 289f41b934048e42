#include "netbase/net/FramedConn.h"

#include "netbase/Inside.h"
#include "netbase/net/Link.h"
#include "netbase/text/Coders.h"
#include "platform/Socket.h"

#include <cerrno>
#include <climits>

namespace kivo::netbase {

namespace {

constexpr int kMaxLength = 64 << 20, kWorkSize = 65536;

struct Layout {
    int header, lengthBytes;
    bool isHighestFirst, countsHeader;

    int Shift(int byte) const { return 8 * (isHighestFirst ? lengthBytes - 1 - byte : byte); }
};

Layout LayoutOf(const FramedConn *conn) {
    if (conn->layout == 12) return {4, 3, false, true};
    constexpr int kSizes[] = {2, 4, 1};
    const int size = kSizes[conn->layout % 6 / 2];
    return {size, size, conn->layout % 2 == 1, conn->layout < 6};
}

int Break(FramedConn *conn) {
    netbase_conn_close(conn);
    return conn->error = -1;
}

int SetKey(FramedConn::Cipher &cipher, const void *key, int length) {
    netbase_rc4_setup(cipher.box, &cipher.i, &cipher.j, key, length);
    return 0;
}

bool Queue(PageQueue &queue, FramedConn::Cipher &cipher, const void *data, int length) {
    char piece[4096];
    for (int done = 0, count; done < length; done += count) {
        count = std::min<int>(length - done, sizeof piece);
        netbase_rc4_crypt(cipher.box, &cipher.i, &cipher.j, static_cast<const char *>(data) + done, piece, count);
        if (netbase_pq_write(&queue, piece, count) != count) return false;
    }
    return true;
}

} // namespace

int netbase_conn_init(FramedConn *conn, NodePool *pages, int layout) {
    *conn = {.socket = -1, .id = -1, .tag = -1, .layout = layout >= 0 && layout <= 12 ? layout : 0};
    netbase_pq_init(&conn->send_queue, pages, 0, 0);
    netbase_pq_init(&conn->recv_queue, pages, 0, 0);
    return netbase_conn_close(conn);
}

int netbase_conn_destroy(FramedConn *conn) {
    netbase_conn_close(conn);
    netbase_pq_destroy(&conn->send_queue);
    netbase_pq_destroy(&conn->recv_queue);
    return netbase_conn_init(conn, conn->send_queue.pool, conn->layout);
}

int netbase_conn_attach(FramedConn *conn, int socket) {
    netbase_conn_close(conn);
    Adopt(*conn, socket, kConnected);
    netbase_sock_local_name(socket, &conn->local);
    return 0;
}

int netbase_conn_connect(FramedConn *conn, const NetAddress *address) {
    netbase_conn_close(conn);
    const int socket = platform::CreateSocket(platform::SocketType::Stream);
    if (socket < 0) return -2;
    Adopt(*conn, socket, kConnecting);
    if (netbase_sock_connect(socket, address) != 0 && errno != EINPROGRESS) return Break(conn), 0;
    netbase_sock_local_name(socket, &conn->local);
    return 0;
}

int netbase_conn_close(FramedConn *conn) {
    netbase_sock_close(std::exchange(conn->socket, -1));
    conn->state = kClosed;
    SetKey(conn->send_cipher, nullptr, 0);
    return SetKey(conn->recv_cipher, nullptr, 0);
}

int netbase_conn_state(const FramedConn *conn) { return conn->state; }
int netbase_conn_nodelay(FramedConn *conn, int on) {
    return (on ? netbase_sock_option_on : netbase_sock_option_off)(conn->socket, kNoDelay);
}
int netbase_conn_set_send_key(FramedConn *conn, const void *key, int length) {
    return SetKey(conn->send_cipher, key, length);
}
int netbase_conn_set_recv_key(FramedConn *conn, const void *key, int length) {
    return SetKey(conn->recv_cipher, key, length);
}

int netbase_conn_process(FramedConn *conn) {
    if (conn->state == kConnecting) return netbase_conn_poll_connect(conn);
    netbase_conn_flush(conn);
    return netbase_conn_receive(conn);
}

int netbase_conn_poll_connect(FramedConn *conn) {
    const int events = conn->state == kConnecting ? netbase_sock_select_one(conn->socket, kWritable | kFailed, 0) : 0;
    if (events & kFailed)
        Break(conn);
    else if (events)
        conn->state = kConnected;
    return 0;
}

int netbase_conn_flush(FramedConn *conn) {
    if (conn->state == kConnected && !SendQueued(conn->socket, conn->send_queue)) Break(conn);
    return 0;
}

int netbase_conn_receive(FramedConn *conn) {
    char work[kWorkSize];
    // Leave data beyond the largest frame in the socket. Otherwise a fast sender could keep this loop running forever.
    while (conn->state == kConnected && conn->recv_queue.queued < kMaxLength + kWorkSize) {
        const int count = netbase_sock_recv(conn->socket, work, sizeof work, 0);
        if (count < 0 && errno == EWOULDBLOCK) break;
        if (count <= 0 || !Queue(conn->recv_queue, conn->recv_cipher, work, count)) Break(conn);
        netbase_conn_frame_size(conn); // closes the connection if the length is invalid
    }
    return 0;
}

int netbase_conn_wait_frame(FramedConn *conn, int milliseconds) {
    const int64_t deadline = netbase_clock_ms() + milliseconds;
    for (;;) {
        netbase_conn_process(conn);
        if (netbase_conn_frame_size(conn) > 0) return 1;
        if (conn->state == kClosed) return 4;
        const int64_t left = deadline - netbase_clock_ms();
        if (milliseconds > 0 && left <= 0) return 0;
        // Also wait until data can be sent, because the frame may be the reply to a request that is still queued.
        const bool wantsToWrite = conn->state == kConnecting || conn->send_queue.queued > 0;
        netbase_sock_select_one(conn->socket, kReadable | kFailed | (wantsToWrite ? kWritable : 0),
                                milliseconds > 0 ? int(left) : -1);
    }
}

int netbase_conn_frame_size(FramedConn *conn) {
    const Layout layout = LayoutOf(conn);
    uint8_t header[4];
    if (netbase_pq_peek(&conn->recv_queue, header, layout.header) < layout.header) return 0;
    int64_t length = 0;
    for (int i = 0; i < layout.lengthBytes; ++i) length |= int64_t(header[i]) << layout.Shift(i);
    const int64_t size = layout.countsHeader ? length : length + layout.header;
    if (length > kMaxLength || size < layout.header) {
        Break(conn);
        netbase_pq_clear(&conn->recv_queue);
    }
    return conn->recv_queue.queued >= size ? int(size) : 0;
}

int netbase_conn_recv_frame(FramedConn *conn, void *buffer, int size) {
    const int frame = netbase_conn_frame_size(conn);
    if (frame == 0) return -1;
    const int payload = frame - netbase_pq_drop(&conn->recv_queue, LayoutOf(conn).header);
    const int count = netbase_pq_read(&conn->recv_queue, buffer, std::min(payload, size));
    netbase_pq_drop(&conn->recv_queue, payload - count);
    return count;
}

int netbase_conn_send_frame(FramedConn *conn, const void *data, int length, int mark) {
    return netbase_conn_send_frames(conn, &data, &length, 1, mark);
}

int netbase_conn_send_frames(FramedConn *conn, const void *const *buffers, const int *lengths, int count, int mark) {
    const Layout layout = LayoutOf(conn);
    int64_t payload = 0;
    for (int i = 0; i < count; ++i) payload += std::max(lengths[i], 0);
    const int64_t length = layout.countsHeader ? payload + layout.header : payload;
    if (length >> 8 * layout.lengthBytes || payload + layout.header > INT_MAX - conn->send_queue.queued) return -1;

    uint8_t header[4] = {0, 0, 0, uint8_t(mark)};
    for (int i = 0; i < layout.lengthBytes; ++i) header[i] = uint8_t(length >> layout.Shift(i));
    bool isQueued = Queue(conn->send_queue, conn->send_cipher, header, layout.header);
    for (int i = 0; isQueued && i < count; ++i)
        isQueued = Queue(conn->send_queue, conn->send_cipher, buffers[i], lengths[i]);
    return isQueued ? 0 : Break(conn); // the peer could not read anything after an incomplete frame
}

} // namespace kivo::netbase
