#include "netbase/net/ConnHost.h"

#include "engine/common/ByteReader.h"
#include "netbase/Inside.h"
#include "netbase/text/Numbers.h"
#include "platform/Socket.h"

#include <climits>

namespace kivo::netbase {

namespace {

// Layout of an event in the queue: total size (32 bits), kind (16), id (32), tag (32), and data.
constexpr int kEventHeader = 14;
constexpr int kMaxFrameData = 65536, kMaxConnections = 65536, kLastGeneration = 32766;
constexpr int kPageSize = 2048, kGrowLimit = 64, kBacklog = 10000;

int IndexOf(int32_t id) { return id & 0xFFFF; }

int32_t IdAt(const ConnHost *host, int index) {
    const auto *conn = static_cast<const FramedConn *>(NodeInUse(host->conns, index));
    return conn ? conn->id : -1;
}

void AcceptAll(ConnHost *host, uint32_t now) {
    NetAddress peer;
    for (int socket; (socket = netbase_sock_accept(host->listener, &peer)) >= 0;) {
        const int index = host->count < kMaxConnections ? netbase_pool_alloc(host->conns) : -1;
        if (index < 0) {
            netbase_sock_close(socket);
            continue;
        }
        auto *conn = static_cast<FramedConn *>(netbase_pool_node(host->conns, index));
        netbase_conn_init(conn, host->pages, host->layout);
        netbase_conn_attach(conn, socket);
        conn->id = host->generation << 16 | index;
        conn->active_at = now;
        host->generation = host->generation % kLastGeneration + 1;
        ++host->count;
        netbase_host_post(host, kNewConnection, conn->id, -1, &peer, sizeof peer);
    }
}

void PostFrames(ConnHost *host, FramedConn *conn, uint32_t now) {
    char payload[kMaxFrameData];
    for (int size; (size = netbase_conn_recv_frame(conn, payload, sizeof payload)) >= 0;) {
        conn->active_at = now;
        if (size > 0) netbase_host_post(host, kFrame, conn->id, conn->tag, payload, size);
    }
}

} // namespace

int netbase_host_init(ConnHost *host, NodePool *pages, int layout) {
    *host = {.conns = netbase_pool_create(sizeof(FramedConn), kGrowLimit),
             .pages = pages ? pages : netbase_pool_create(kPageSize, kGrowLimit),
             .listener = -1,
             .port = -1,
             .generation = 1,
             .event_limit = 64 << 20,
             .layout = layout,
             .idle_limit = 60000,
             .owns_pages = !pages};
    netbase_pq_init(&host->events, host->pages, kPageSize, kPageSize);
    return host->conns && host->pages ? 0 : (netbase_host_destroy(host), -1);
}

int netbase_host_destroy(ConnHost *host) {
    netbase_host_stop(host);
    netbase_pq_destroy(&host->events);
    netbase_pool_delete(std::exchange(host->conns, nullptr));
    if (host->owns_pages) netbase_pool_delete(std::exchange(host->pages, nullptr));
    return 0;
}

int netbase_host_listen(ConnHost *host, int port) {
    netbase_host_stop(host);
    const int socket = platform::CreateSocket(platform::SocketType::Stream);
    if (socket < 0) return -1;
    NetAddress address;
    netbase_sock_option_on(socket, kReuseAddress);
    netbase_sock_option_on(socket, kNonBlocking);
    if (netbase_sock_bind(socket, netbase_addr_make_ip(&address, platform::kAnyHost, port)) != 0)
        return netbase_sock_close(socket), -2;
    if (netbase_sock_listen(socket, kBacklog) != 0) return netbase_sock_close(socket), -3;
    netbase_sock_local_name(socket, &address);
    host->listener = socket;
    host->port = netbase_addr_port(&address);
    host->listening = 1;
    return 0;
}

int netbase_host_stop(ConnHost *host) {
    while (host->count > 0) netbase_host_close(host, netbase_host_first(host), 0);
    netbase_pq_clear(&host->events);
    netbase_sock_close(std::exchange(host->listener, -1));
    host->port = -1;
    host->listening = 0;
    host->generation = 1;
    return 0;
}

int netbase_host_process(ConnHost *host) {
    if (!host->listening) return 0;
    const uint32_t now = netbase_clock_ms32();
    AcceptAll(host, now);
    for (int32_t id = netbase_host_first(host), next; id >= 0; id = next) {
        next = netbase_host_next(host, id);
        FramedConn *conn = netbase_host_conn(host, id);
        netbase_conn_flush(conn);
        if (host->events.queued <= host->event_limit) {
            netbase_conn_receive(conn);
            PostFrames(host, conn, now);
        }
        if (conn->state != kConnected || int32_t(now - conn->active_at) >= host->idle_limit)
            netbase_host_close(host, id, 0);
    }
    return 0;
}

int netbase_host_read_event(ConnHost *host, int *kind, int32_t *id, int32_t *tag, void *buffer, int size) {
    if (host->events.queued < kEventHeader) return StoreResult(kind, -1), -1;
    char bytes[kEventHeader];
    common::ByteReader header(bytes, netbase_pq_read(&host->events, bytes, kEventHeader));
    const int length = header.Read<int32_t>() - kEventHeader, itsKind = header.Read<uint16_t>();
    const int32_t itsId = header.Read<int32_t>(), storedTag = header.Read<int32_t>();
    const FramedConn *conn =
        itsKind == kFrame || itsKind == kConnectionClosed ? netbase_host_conn(host, itsId) : nullptr;
    StoreResult(kind, itsKind);
    StoreResult(id, itsId);
    StoreResult(tag, conn ? conn->tag : storedTag);
    const int count = netbase_pq_read(&host->events, buffer, std::min(length, size));
    netbase_pq_drop(&host->events, length - count);
    return count;
}

int netbase_host_post(ConnHost *host, int kind, int32_t id, int32_t tag, const void *data, int length) {
    length = data ? std::max(length, 0) : 0;
    if (length > INT_MAX - kEventHeader - host->events.queued) return -1;
    char header[kEventHeader];
    netbase_put_u32(
        netbase_put_u32(netbase_put_u16(netbase_put_u32(header, kEventHeader + length), uint16_t(kind)), id), tag);
    if (netbase_pq_write(&host->events, header, kEventHeader) == kEventHeader &&
        netbase_pq_write(&host->events, data, length) == length)
        return 0;
    netbase_pq_clear(&host->events); // after an incomplete event, all following ones would be misread
    return -1;
}

int netbase_host_send(ConnHost *host, int32_t id, const void *data, int length) {
    FramedConn *conn = netbase_host_conn(host, id);
    return conn ? netbase_conn_send_frame(conn, data, length, 0) : -1;
}

int netbase_host_close(ConnHost *host, int32_t id, int32_t code) {
    FramedConn *conn = netbase_host_conn(host, id);
    if (!conn) return -1;
    netbase_host_post(host, kConnectionClosed, id, conn->tag, &code, sizeof code);
    netbase_conn_destroy(conn);
    netbase_pool_free(host->conns, IndexOf(id));
    --host->count;
    return 0;
}

int32_t netbase_host_get_tag(const ConnHost *host, int32_t id) {
    const FramedConn *conn = netbase_host_conn(host, id);
    return conn ? conn->tag : -1;
}

int netbase_host_set_tag(ConnHost *host, int32_t id, int32_t tag) {
    FramedConn *conn = netbase_host_conn(host, id);
    if (conn) conn->tag = tag;
    return conn ? 0 : -1;
}

int netbase_host_nodelay(ConnHost *host, int32_t id, int on) {
    FramedConn *conn = netbase_host_conn(host, id);
    return conn ? netbase_conn_nodelay(conn, on) : -1;
}

FramedConn *netbase_host_conn(const ConnHost *host, int32_t id) {
    auto *conn = static_cast<FramedConn *>(NodeInUse(host->conns, IndexOf(id)));
    return conn && conn->id == id ? conn : nullptr;
}

int32_t netbase_host_first(const ConnHost *host) { return IdAt(host, netbase_pool_head(host->conns)); }
int32_t netbase_host_next(const ConnHost *host, int32_t id) {
    return netbase_host_conn(host, id) ? IdAt(host, netbase_pool_next(host->conns, IndexOf(id))) : -1;
}

} // namespace kivo::netbase
