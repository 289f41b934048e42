#include "netbase/net/TcpStream.h"

#include "netbase/Inside.h"
#include "netbase/net/Link.h"
#include "platform/Socket.h"

#include <cerrno>
#include <climits>

namespace kivo::netbase {

namespace {

constexpr int kPageSize = 1024, kDefaultBufferSize = 16384;

int Break(TcpStream *stream) {
    netbase_tcp_close(stream);
    return stream->error = -1;
}

bool Reset(TcpStream *stream) {
    netbase_tcp_close(stream);
    stream->unlimited = 0;
    stream->received = 0;
    return stream->recv_buffer || netbase_tcp_set_buffer(stream, kDefaultBufferSize) == 0;
}

// Replaces `copy` by a copy of `text`, which may be null. Returns false if there is not enough memory.
bool KeepCopy(char *&copy, const char *text) {
    char *made = text ? static_cast<char *>(netbase_kmem_malloc(TextOf(text).size() + 1)) : nullptr;
    if (made) WriteText(made, text);
    Free(netbase_kmem_allocator(), std::exchange(copy, made));
    return made || !text;
}

} // namespace

TcpStream *netbase_tcp_create(NodePool *pages) {
    auto *stream = New<TcpStream>();
    if (!stream) return nullptr;
    stream->socket = -1;
    stream->limit = -1;
    netbase_pq_init(&stream->send_queue, pages, kPageSize, kPageSize);
    netbase_pq_init(&stream->recv_queue, pages, kPageSize, kPageSize);
    return stream;
}

void netbase_tcp_destroy(TcpStream *stream) {
    if (!stream) return;
    netbase_tcp_close(stream);
    netbase_pq_destroy(&stream->send_queue);
    netbase_pq_destroy(&stream->recv_queue);
    for (char *block : {stream->recv_buffer, stream->proxy_user, stream->proxy_password})
        Free(netbase_kmem_allocator(), block);
    Delete(stream);
}

int netbase_tcp_set_proxy(TcpStream *stream, int type, const NetAddress *address, const char *user,
                          const char *password) {
    const bool isSet = type != kNoProxy && address;
    stream->proxy_type = isSet ? type : kNoProxy;
    stream->proxy_address = isSet ? *address : NetAddress();
    if (!KeepCopy(stream->proxy_user, isSet ? user : nullptr)) return -1;
    return KeepCopy(stream->proxy_password, isSet ? password : nullptr) ? 0 : -2;
}

int netbase_tcp_set_buffer(TcpStream *stream, int size) {
    char *buffer = size > 0 ? static_cast<char *>(netbase_kmem_malloc(size_t(size) + 2)) : nullptr;
    if (!buffer) return -1;
    Free(netbase_kmem_allocator(), std::exchange(stream->recv_buffer, buffer));
    stream->recv_buffer_size = size;
    return 0;
}

int netbase_tcp_connect(TcpStream *stream, const NetAddress *target) {
    if (!Reset(stream)) return -1;
    const int socket = platform::CreateSocket(platform::SocketType::Stream);
    if (socket < 0) return -2;
    Adopt(*stream, socket, kConnecting);
    stream->peer_address = *target;
    return netbase_proxy_init(&stream->proxy, socket, stream->proxy_type, target, &stream->proxy_address,
                              stream->proxy_user, stream->proxy_password);
}

int netbase_tcp_attach(TcpStream *stream, int socket) {
    if (!Reset(stream)) return -1;
    if (socket < 0) return -2;
    Adopt(*stream, socket, kConnected);
    netbase_sock_peer_name(socket, &stream->peer_address);
    stream->connected_at = netbase_clock_ms();
    return 0;
}

void netbase_tcp_close(TcpStream *stream) {
    netbase_sock_close(std::exchange(stream->socket, -1));
    stream->state = kClosed;
}

int netbase_tcp_socket(const TcpStream *stream) { return stream->socket; }

int netbase_tcp_step(TcpStream *stream) {
    const int result = stream->state == kConnecting ? netbase_proxy_step(&stream->proxy) : 0;
    if (result < 0) return netbase_tcp_close(stream), -1;
    if (result > 0) {
        stream->state = kConnected;
        stream->connected_at = netbase_clock_ms();
    }
    return 0;
}

int netbase_tcp_flush(TcpStream *stream) {
    return stream->state != kConnected || SendQueued(stream->socket, stream->send_queue) ? 0 : Break(stream);
}

int netbase_tcp_pull(TcpStream *stream) {
    if (stream->state != kConnected) return 0;
    const int count = netbase_sock_recv(stream->socket, stream->recv_buffer, stream->recv_buffer_size, 0);
    if (count < 0 && errno == EWOULDBLOCK) return 0;
    return count > 0 && netbase_pq_write(&stream->recv_queue, stream->recv_buffer, count) == count ? 0 : Break(stream);
}

int netbase_tcp_update(TcpStream *stream) {
    return stream->state == kClosed       ? -2
           : stream->state == kConnecting ? netbase_tcp_step(stream)
                                          : netbase_tcp_flush(stream);
}
int netbase_tcp_poll(TcpStream *stream, int events, int milliseconds) {
    return stream->socket < 0 ? 0 : netbase_sock_select_one(stream->socket, events, milliseconds);
}

int netbase_tcp_send(TcpStream *stream, const void *data, int length) {
    if (stream->state == kClosed) return netbase_pq_clear(&stream->send_queue), -1;
    return netbase_pq_write(&stream->send_queue, data, length) >= length ? 0 : Break(stream);
}

int netbase_tcp_pending(const TcpStream *stream) { return netbase_pq_size(&stream->send_queue); }

int netbase_tcp_recv(TcpStream *stream, void *buffer, int length) {
    int done = 0;
    do {
        done += netbase_pq_read(&stream->recv_queue, static_cast<char *>(buffer) + done, length - done);
        if (done >= length) break;
        netbase_tcp_pull(stream);
    } while (stream->recv_queue.queued > 0);
    stream->received += done;
    return done == 0 && stream->state == kClosed ? -1 : done;
}

int netbase_tcp_read_byte(TcpStream *stream) {
    uint8_t byte;
    const int count = netbase_tcp_recv(stream, &byte, 1);
    return count > 0 ? byte : count == 0 ? -1 : -3;
}

int ReadLine(TcpStream *stream, Value *line, int maxSize) {
    std::string piece;
    int byte = -1;
    while (byte != '\n' && int(piece.size()) < maxSize - line->size && (byte = netbase_tcp_read_byte(stream)) >= 0)
        piece += char(byte);
    AppendText(line, piece);
    return byte == '\n' ? -2 : std::min(byte, -1);
}

int netbase_tcp_read_line(TcpStream *stream, Value *line) { return ReadLine(stream, line, INT_MAX - 1); }

void netbase_tcp_set_limit(TcpStream *stream, int64_t limit) {
    stream->limit = limit;
    stream->unlimited = limit < 0;
}

int netbase_tcp_read_limited(TcpStream *stream, void *buffer, int length) {
    if (!stream->unlimited && stream->limit <= 0)
        return std::exchange(stream->limit, -1) == 0 || stream->state != kClosed ? -2 : -3;
    if (length <= 0) return -1;
    const int count =
        netbase_tcp_recv(stream, buffer, stream->unlimited ? length : int(std::min<int64_t>(length, stream->limit)));
    if (count < 0) {
        stream->limit = -1;
        return stream->unlimited = 0;
    }
    if (!stream->unlimited) stream->limit -= count;
    return count ? count : -1;
}

} // namespace kivo::netbase
