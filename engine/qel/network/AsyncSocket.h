#pragma once

#include "engine/qel/network/NetBuffer.h"

#include <ctime>
#include <memory>
#include <string>

namespace kivo::qel::network {

// These values appear in the log.
enum class SocketStatus { Connected, Closed, Connecting, Failed, ClosedByServer, Disconnecting };

// Information about a connection, which is also available when the connection has ended.
struct ConnectionRecord {
    std::string peerAddress;          // kept until the next connection
    std::string reason;               // why it ended
    std::time_t lastReceiveTime = -1; // -1: not on this connection
    std::time_t lastSendTime = -1;
};

// The TCP connection of a network. Transfers bytes and does not know about packets. Main thread only. Only
// WaitForClosingConnections blocks.
class AsyncSocket {
public:
    // Passes the results of name look-ups and connection attempts to the sockets of all networks.
    static void Poll();
    // Waits until everything that was sent before a Disconnect has arrived, but not longer than a second.
    static void WaitForClosingConnections();

    // `connectTimeout` is in microseconds. It starts with the name look-up, and again with the connection. Only the
    // connection fails when the time is up. A slow look-up is only logged.
    // `receiveCapacity` is the number of bytes that can wait to be read.
    AsyncSocket(std::string name, int connectTimeout, size_t receiveCapacity);
    ~AsyncSocket();

    // Drops everything from the last connection. `port` is a number or the name of a service.
    void Connect(const char *host, const char *port);
    // Still sends what is in the queue.
    void Disconnect(std::string reason);
    // Ends the connection with the status Failed, and drops the unread bytes.
    void Abandon(const char *why);

    // Reads what has arrived, as far as there is room for it.
    void StartReceive();
    // Whether there was not enough room the last time.
    bool HasMore() const { return hasMore_; }
    // Passes as much of the queue to the system as it accepts, with one call.
    void FlushSend();

    // The bytes that have arrived. They can still be read after the connection has been lost.
    std::span<uint8_t> Unread() { return received_.Unread(); }
    void Consume(size_t count) { received_.Consume(count); }
    void DropUnread() { received_.Reset(); }
    // Copies the bytes to the queue, and returns the copy, which the caller may still change. While the socket is not
    // connected, drops the bytes and returns an empty span.
    std::span<uint8_t> Send(std::string_view bytes);

    bool IsConnected() const { return status_ == SocketStatus::Connected; }
    SocketStatus GetStatus() const { return status_; }
    const ConnectionRecord &GetRecord() const { return record_; }
    const char *GetName() const { return name_.c_str(); }
    // Puts the peer's address and the time before the text.
    [[gnu::format(printf, 2, 3)]] void NetLog(const char *format, ...) const;

private:
    class Attempt;

    void SetSocketStatus(SocketStatus status);
    void Close();
    void OnConnectionLost(SocketStatus status);
    void Fail(const std::string &why, SocketStatus status = SocketStatus::Failed);
    void OnConnected(std::string peerAddress);
    void SendRestAndClose();

    const std::string name_;
    const int connectTimeout_;
    SocketStatus status_ = SocketStatus::Closed;
    ConnectionRecord record_;
    std::shared_ptr<Attempt> attempt_; // handlers only have weak references, so those of an earlier attempt do nothing
    NetBuffer received_;
    bool hasMore_ = false;
    std::vector<uint8_t> queue_;
    size_t sent_ = 0; // bytes at the front of the queue
    int queuedRecords_ = 0;
};

} // namespace kivo::qel::network
