#include "engine/qel/network/AsyncSocket.h"

#include "engine/common/log/LogPrint.h"
#include "engine/framework/Clock.h"
#include "engine/framework/Format.h"
#include "engine/framework/Socket.h"
#include "platform/Descriptor.h"
#include "platform/Worker.h"

#include <atomic>
#include <cerrno>
#include <charconv>
#include <cstdarg>
#include <map>
#include <utility>

// The only file that includes Boost.Asio, which takes long to compile.
#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/steady_timer.hpp>

namespace kivo::qel::network {

namespace asio = boost::asio;
using asio::ip::tcp;
using Error = boost::system::error_code;

namespace {

// Never destroyed, because a thread that is still looking up a name will post its result here.
asio::io_context &Service() {
    static auto &service = *new asio::io_context;
    return service;
}

using Endpoints = std::vector<tcp::endpoint>;
using Callback = std::function<void(const Error &, const Endpoints &)>;

bool IsTooLarge(const std::string &port) {
    uint64_t number = 0;
    const auto [end, error] = std::from_chars(port.data(), port.data() + port.size(), number);
    return error == std::errc::result_out_of_range || number > UINT16_MAX;
}

Endpoints ResolveHost(const std::string &host, const std::string &port, tcp::resolver::flags flags, Error &error) {
    const auto found = tcp::resolver(Service()).resolve(host, port, flags, error);
    return {found.begin(), found.end()};
}

// Calls `callback` in a later Poll. Each name has its own thread, because the system's look-up cannot be canceled. So a
// name server that does not reply only delays requests for the same name. An address does not need a look-up.
void Resolve(const std::string &host, const std::string &port, Callback callback) {
    Error error;
    if (IsTooLarge(port)) { // the system would truncate it
        error = asio::error::service_not_found;
        return asio::post(Service(), [=] { callback(error, {}); });
    }
    if (asio::ip::make_address(host, error); !error) {
        const Endpoints found = ResolveHost(host, port, tcp::resolver::numeric_host, error);
        return asio::post(Service(), [=] { callback(error, found); });
    }

    using Name = std::pair<std::string, std::string>;
    static auto &pending = *new std::map<Name, std::vector<Callback>>;
    const Name name(host, port);
    pending[name].push_back(std::move(callback));
    if (pending[name].size() > 1) return;
    const auto notifyAll = [name](const Error &result, const Endpoints &found) {
        const auto callbacks = pending.extract(name);
        for (const Callback &each : callbacks.mapped()) each(result, found);
    };
    const bool isStarted = platform::StartDetached([=] {
        Error result;
        // Only the kinds of address that this machine has.
        const Endpoints found = ResolveHost(name.first, name.second, tcp::resolver::address_configured, result);
        asio::post(Service(), [=] { notifyAll(result, found); });
    });
    if (!isStarted) asio::post(Service(), [=] { notifyAll(asio::error::host_not_found_try_again, {}); });
}

// Sends the rest, and then reads what the server still sends until the server has closed the connection, too. If the
// socket were closed earlier, it would answer the next data with a reset, and what is still on its way would be lost.
void DoSyncWriteAndDisconnect(sys::Socket socket, std::span<const uint8_t> rest) {
    constexpr double kTimeoutMs = 1000;
    const auto hasFailed = [](int count) { return count < 0 && errno != EWOULDBLOCK; };
    const double end = sys::GetTimeMs() + kTimeoutMs;
    int open = platform::kReadable | (rest.empty() ? 0 : platform::kWritable);
    for (double left; open && (left = end - sys::GetTimeMs()) > 0;) {
        platform::WatchedSocket watched{socket, open};
        platform::Poll({&watched, 1}, int(left) + 1);
        if (watched.found & platform::kReadable) {
            char dropped[65536];
            const int count = sys::Recv(socket, dropped, sizeof dropped);
            if (count == 0 || hasFailed(count)) open &= ~platform::kReadable;
        }
        if (watched.found & platform::kWritable) {
            const int count = sys::Send(socket, rest.data(), rest.size());
            rest = rest.subspan(size_t(std::max(count, 0)));
            if (!rest.empty() && !hasFailed(count)) continue;
            sys::Shutdown(socket, sys::SocketDirection::Send);
            open &= ~platform::kWritable;
        }
    }
    sys::CloseSocket(socket);
}

std::atomic<int> g_closingConnections; // connections that have ended for the game, and are not closed yet

} // namespace

void AsyncSocket::WaitForClosingConnections() {
    for (int count; (count = g_closingConnections) > 0;) g_closingConnections.wait(count);
}

void AsyncSocket::Poll() {
    Service().poll();
    Service().restart();
}

// An attempt to connect, and the connection that results from it.
class AsyncSocket::Attempt : public std::enable_shared_from_this<Attempt> {
public:
    explicit Attempt(AsyncSocket &owner) : owner_(owner) {}

    void Start(const char *host, const char *port) {
        ArmTimer();
        Resolve(host, port, Weakly(&Attempt::HandleResolve));
    }

    tcp::socket socket{Service()};

private:
    template <class... Results>
    std::function<void(Results...)> Weakly(void (Attempt::*handler)(Results...)) {
        return [handler, weak = weak_from_this()](Results... results) {
            if (const auto self = weak.lock()) ((*self).*handler)(results...);
        };
    }

    void ArmTimer() {
        timer_.expires_after(std::chrono::microseconds(owner_.connectTimeout_));
        timer_.async_wait(Weakly(&Attempt::HandleConnectTimeout));
    }

    // Makes the current connection attempt fail. If the name is still being resolved, the connection is attempted all
    // the same.
    void HandleConnectTimeout(const Error &error) {
        if (error || owner_.status_ != SocketStatus::Connecting || timer_.expiry() > std::chrono::steady_clock::now())
            return;
        owner_.NetLog("[NET_ERROR]:AS, connect timeout, name=%s, status=%d", owner_.GetName(), int(owner_.status_));
        Error ignored;
        socket.close(ignored);
    }

    void HandleResolve(const Error &error, const Endpoints &endpoints) {
        if (error) {
            owner_.NetLog("[NET_ERROR]:AS, connect fail, name=%s, msg=%s", owner_.GetName(), error.message().c_str());
            return owner_.Fail("connect failed, msg=" + error.message());
        }
        ArmTimer();
        owner_.NetLog("[NET_TRACE]:AS, _HandleResolve, name=%s, socket_is_open=%d", owner_.GetName(), socket.is_open());
        untried_ = endpoints;
        TryNext(asio::error::host_not_found);
    }

    void TryNext(Error error) {
        for (Error ignored; !untried_.empty();) {
            endpoint_ = untried_.front();
            untried_.erase(untried_.begin());
            socket.close(ignored);
            if (socket.open(endpoint_.protocol(), error) || socket.non_blocking(true, error)) continue;
            platform::SetCloseOnExec(socket.native_handle());
            return socket.async_connect(endpoint_, Weakly(&Attempt::HandleConnect));
        }
        owner_.NetLog("[NET_ERROR]:AS, connect fail, name=%s, error=%s", owner_.GetName(), error.message().c_str());
        owner_.Fail("connect failed, msg=" + error.message());
    }

    void HandleConnect(const Error &error) {
        if (!socket.is_open()) { // the time-out has closed it
            untried_.clear();
            return TryNext(asio::error::timed_out);
        }
        if (error) return TryNext(error);
        timer_.cancel();
        // A frame sends with one write, which must not wait until the server has acknowledged the previous one.
        Error ignored;
        socket.set_option(tcp::no_delay(true), ignored);
        owner_.OnConnected(endpoint_.address().to_string());
    }

    AsyncSocket &owner_;
    asio::steady_timer timer_{Service()};
    Endpoints untried_;
    tcp::endpoint endpoint_;
};

AsyncSocket::AsyncSocket(std::string name, int connectTimeout, size_t receiveCapacity)
    : name_(std::move(name)), connectTimeout_(connectTimeout), received_(receiveCapacity) {}

AsyncSocket::~AsyncSocket() = default;

void AsyncSocket::NetLog(const char *format, ...) const {
    char message[4096];
    va_list arguments;
    va_start(arguments, format);
    sys::FormatInto(message, sizeof message, format, arguments);
    va_end(arguments);
    sys::LocalTime now;
    sys::GetLocalTime(now);
    common::LogPrint(0, "[NET %s][%04d-%02d-%02d %02d:%02d:%02d] %s", record_.peerAddress.c_str(), now.year, now.month,
                     now.day, now.hour, now.minute, now.second, message);
}

// --- beginning and end

void AsyncSocket::SetSocketStatus(SocketStatus status) {
    NetLog("[NET_TRACE]:AS, SetSocketStatus, name=%s, old_status=%d, new_status=%d", GetName(), int(status_),
           int(status));
    status_ = status;
}

void AsyncSocket::OnConnectionLost(SocketStatus status) {
    attempt_.reset();
    queue_ = {};
    sent_ = 0;
    queuedRecords_ = 0;
    SetSocketStatus(status);
}

void AsyncSocket::Fail(const std::string &why, SocketStatus status) {
    record_.reason = "Reason=" + why;
    OnConnectionLost(status);
}

void AsyncSocket::Close() {
    received_.Reset();
    OnConnectionLost(SocketStatus::Closed);
}

void AsyncSocket::Abandon(const char *why) {
    received_.Reset();
    if (!IsConnected()) return;
    SendRestAndClose();
    Fail(std::string("recv failed,, msg=") + why);
}

void AsyncSocket::Connect(const char *host, const char *port) {
    Close();
    attempt_ = std::make_shared<Attempt>(*this);
    NetLog("[NET_TRACE]:AS, Connect, name=%s, socket_is_open=%d", GetName(), attempt_->socket.is_open());
    attempt_->Start(host, port);
    SetSocketStatus(SocketStatus::Connecting);
}

void AsyncSocket::OnConnected(std::string peerAddress) {
    SetSocketStatus(SocketStatus::Connected);
    record_ = {.peerAddress = std::move(peerAddress), .reason = {}};
}

void AsyncSocket::Disconnect(std::string reason) {
    record_.reason = std::move(reason);
    NetLog("[NET_TRACE]:AS, Disconnect, name=%s, status=%d", GetName(), int(status_));
    if (IsConnected()) {
        SetSocketStatus(SocketStatus::Disconnecting);
        SendRestAndClose();
    }
    if (status_ != SocketStatus::Closed) Close();
}

// Sends the rest of the queue. What the system does not accept immediately is sent by a thread, because the game may be
// about to load for seconds. The server must learn of the end before anything that follows: it may refuse a player who
// still seems to be connected.
void AsyncSocket::SendRestAndClose() {
    if (!queue_.empty())
        NetLog("[NET_TRACE]:AS, DoSyncWriteAndDisconnect, name=%s, in_write_process=%d, send_buffer_size=%d", GetName(),
               sent_ > 0, queuedRecords_);
    Error ignored;
    sent_ += attempt_->socket.write_some(asio::buffer(queue_) + sent_, ignored);
    if (sent_ == queue_.size()) attempt_->socket.shutdown(tcp::socket::shutdown_send, ignored);
    const auto closeConnection = [socket = attempt_->socket.release(), queue = std::move(queue_), sent = sent_] {
        DoSyncWriteAndDisconnect(socket, std::span(queue).subspan(sent));
        --g_closingConnections;
        g_closingConnections.notify_all();
    };
    ++g_closingConnections;
    if (!platform::StartDetached(closeConnection)) closeConnection();
}

// --- bytes

void AsyncSocket::StartReceive() {
    Error error;
    while (IsConnected() && !error) {
        const std::span<uint8_t> room = received_.MakeRoom();
        hasMore_ = room.empty();
        if (hasMore_) return;
        received_.Commit(attempt_->socket.read_some(asio::buffer(room.data(), room.size()), error));
        if (!error) record_.lastReceiveTime = std::time(nullptr);
    }
    if (!error || error == asio::error::would_block) return;
    const std::string message = error.message();
    if (error == asio::error::eof) {
        NetLog("[NET_TRACE]:AS, connection closed by server, name=%s, msg=%s", GetName(), message.c_str());
        return Fail("server gracefully close,Error, msg=" + message, SocketStatus::ClosedByServer);
    }
    NetLog("[NET_TRACE]:AS, connection has been reset, name=%s, error=%s", GetName(), message.c_str());
    Fail("recv failed,, msg=" + message);
}

std::span<uint8_t> AsyncSocket::Send(std::string_view bytes) {
    if (!IsConnected()) return {};
    const auto *first = reinterpret_cast<const uint8_t *>(bytes.data());
    queue_.insert(queue_.end(), first, first + bytes.size());
    ++queuedRecords_;
    return std::span(queue_).last(bytes.size());
}

void AsyncSocket::FlushSend() {
    if (!IsConnected() || queue_.empty()) return;
    Error error;
    sent_ += attempt_->socket.write_some(asio::buffer(queue_) + sent_, error);
    if (error == asio::error::would_block) return;
    if (error) {
        NetLog("[NET_ERROR]:AS, send fail, name=%s, error=%s", GetName(), error.message().c_str());
        // First read what the server has sent before it disconnected. After that comes the notice that it has closed
        // the connection.
        StartReceive();
        if (hasMore_ || (error == asio::error::broken_pipe && !IsConnected())) return;
        return Fail("send failed, msg=" + error.message());
    }
    record_.lastSendTime = std::time(nullptr);
    if (sent_ == queue_.size()) queuedRecords_ = 0;
    // Only move the rest when half of the queue has been sent. So each byte is moved once at most, even if the server
    // is slow.
    if (sent_ >= queue_.size() / 2) queue_.erase(queue_.begin(), queue_.begin() + long(std::exchange(sent_, 0)));
}

} // namespace kivo::qel::network
