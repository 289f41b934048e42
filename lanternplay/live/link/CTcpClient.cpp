/*
 * Runs a non-blocking TCP connection that carries frames. After Connect, the owner alternates Wait
 * and Process, which finishes the connection attempt, sends the bytes queued in writer_, and fills
 * reader_. Send and Recv only work on these queues, so they do not wait for the network. The mutex
 * is recursive because Process, Connect and Recv can reach Close while they hold it.
 */
#include "lanternplay/live/link/CTcpClient.h"

#include "platform/Worker.h"

#include <cerrno>
#include <condition_variable>
#include <memory>
#include <optional>
#include <utility>

namespace kivo::lanternplay {

namespace {

// The system's name lookup cannot be canceled. So it runs on its own thread, which continues if a stop is requested.
std::optional<uint32_t> ResolveAddress(const std::string &host, std::stop_token stop) {
    if (host.find_first_not_of("0123456789.") == host.npos) return platform::ParseHost(host);
    struct LookUp {
        std::mutex mutex;
        std::condition_variable_any done;
        std::optional<std::vector<uint32_t>> found;
    };
    // Shared, because this function can return before the lookup ends. The thread then still has a
    // valid place for its result.
    const auto lookUp = std::make_shared<LookUp>();
    platform::StartDetached([lookUp, host] {
        std::vector<uint32_t> found = platform::LookUpHost(host);
        std::lock_guard lock(lookUp->mutex);
        lookUp->found = std::move(found);
        lookUp->done.notify_one();
    });
    std::unique_lock lock(lookUp->mutex);
    // After a stop request, this still returns true if the result is already there.
    if (!lookUp->done.wait(lock, stop, [&] { return lookUp->found.has_value(); }) || lookUp->found->empty())
        return std::nullopt;
    return lookUp->found->front();
}

} // namespace

int CTcpClient::Connect(const std::string &host, uint16_t port, std::stop_token stop) {
    // The lookup can take long, so it runs before the lock is taken. Otherwise Send and GetState
    // would block for that time.
    const std::optional<uint32_t> address = ResolveAddress(host, stop);
    std::lock_guard lock(mutex_);
    // New objects discard the keys and the unsent or unread data of the previous connection.
    writer_ = {};
    reader_ = {};
    if (!address) return kNoSuchHost;
    Close();
    // The result 0 only means that the host was resolved. If opening the socket fails, the state
    // is Closed and GetLastError has the reason.
    OpenSocket({*address, port});
    return 0;
}

void CTcpClient::OpenSocket(const platform::SocketAddress &address) {
    socket_ = platform::CreateSocket(platform::SocketType::Stream);
    if (socket_ == platform::kNoSocket) return Fail(ErrorKind::Socket, errno);
    // Must be set before the first Fail that has a socket to close, because Close does nothing in
    // the state Closed.
    state_ = State::Connecting;
    platform::SetNonBlocking(socket_, true);
    platform::SetSockOpt(socket_, platform::SocketOption::ReuseAddress, 1);
    // EINPROGRESS is the normal result for a non-blocking socket. StepConnection finds out how the
    // attempt ended.
    if (platform::Connect(socket_, address) != 0 && errno != EINPROGRESS) Fail(ErrorKind::Connect, errno);
}

void CTcpClient::Wait(std::chrono::milliseconds longest) {
    std::unique_lock lock(mutex_);
    platform::WatchedSocket watched{socket_};
    // Only asks for events that Process will act on. An idle socket is nearly always writable, and
    // a full reader leaves data in the socket, so Poll would return at once and the owner's loop
    // would spin.
    if (state_ == State::Connecting || writer_.GetBytes().GetUsed() > 0) watched.wanted |= platform::kWritable;
    if (!reader_.IsFull()) watched.wanted |= platform::kReadable;
    const size_t count = state_ != State::Closed && watched.wanted != 0;
    // Polls without the lock, so that other threads can queue data meanwhile. Such data is only
    // considered in the next call.
    lock.unlock();
    platform::Poll({&watched, count}, int(longest.count()));
}

void CTcpClient::Process() {
    std::lock_guard lock(mutex_);
    if (state_ == State::Connecting) return StepConnection();
    if (state_ == State::Connected) FlushSend();
    // Checks the state again, because FlushSend may have closed the connection.
    if (state_ == State::Connected) PullRecv();
}

void CTcpClient::StepConnection() {
    platform::WatchedSocket watched{socket_, platform::kWritable};
    // The socket becomes writable when the attempt has ended, even if it failed. The pending error
    // tells which.
    if (platform::Poll({&watched, 1}, 0) == 0) return;
    int error = 0;
    if (platform::GetSockOpt(socket_, platform::SocketOption::PendingError, error) != 0) error = errno;
    if (error != 0) return Fail(ErrorKind::Connect, error);
    state_ = State::Connected;
}

void CTcpClient::FlushSend() {
    // Repeats because a stretch ends at the end of the ring's memory, and because the system may
    // accept only a part of it.
    for (CRingBuf &bytes = writer_.GetBytes(); bytes.GetUsed() > 0;) {
        const int sent = platform::Send(socket_, bytes.GetStretch().data(), bytes.GetStretch().size());
        if (sent < 0 && errno == EWOULDBLOCK) return;
        if (sent <= 0) return Fail(ErrorKind::Send, errno);
        bytes.Drop(size_t(sent));
    }
}

// If frames are not read fast enough, the peer has to wait.
void CTcpClient::PullRecv() {
    // The limit is checked before each read, so the queue can exceed it by less than the size of
    // scratch_.
    while (!reader_.IsFull()) {
        const int count = platform::Recv(socket_, scratch_.data(), scratch_.size());
        if (count == 0) return Fail(ErrorKind::PeerClosed, 0);
        if (count < 0) return errno == EWOULDBLOCK ? void() : Fail(ErrorKind::Receive, errno);
        reader_.Add(std::span(scratch_).first(size_t(count)));
    }
}

void CTcpClient::Fail(ErrorKind kind, int number) {
    error_ = {kind, number};
    Close();
}

void CTcpClient::Close() {
    std::lock_guard lock(mutex_);
    // The exchange makes repeated calls harmless. The queues are not touched, so complete frames
    // remain readable.
    if (std::exchange(state_, State::Closed) != State::Closed)
        platform::CloseSocket(std::exchange(socket_, platform::kNoSocket));
}

CTcpClient::State CTcpClient::GetState() const {
    std::lock_guard lock(mutex_);
    return state_;
}

CTcpClient::Error CTcpClient::GetLastError() const {
    std::lock_guard lock(mutex_);
    return error_;
}

int CTcpClient::Send(std::string_view payload) {
    std::lock_guard lock(mutex_);
    if (state_ != State::Connected) return kNotConnected;
    writer_.Add(payload);
    return 0;
}

int CTcpClient::PeekSize() {
    std::lock_guard lock(mutex_);
    return reader_.PeekSize();
}

int CTcpClient::Recv(std::string &payload, size_t longest) {
    std::lock_guard lock(mutex_);
    const int size = reader_.PeekSize();
    // The reader's code for this is -1, which means kNothing here, so it has to be translated.
    if (size == LinkReader::kMalformed) {
        Close();
        return kMalformed;
    }
    if (size == 0) return kNothing;
    if (size_t(size) > longest) return kTooLong;
    payload = reader_.Take();
    return size;
}

void CTcpClient::SetSendKey(std::span<const uint8_t> key) {
    std::lock_guard lock(mutex_);
    writer_.SetKey(key);
}

void CTcpClient::SetRecvKey(std::span<const uint8_t> key) {
    std::lock_guard lock(mutex_);
    reader_.SetKey(key);
}

} // namespace kivo::lanternplay
