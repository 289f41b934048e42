#pragma once

#include "engine/qel/network/NetBuffer.h"

#include <ctime>
#include <memory>
#include <string>

namespace kivo::qel::network {

// The log has the numbers.
enum class SocketStatus { Connected, Closed, Connecting, Failed, ClosedByServer, Disconnecting };

// What there is to tell of a connection, also when it has ended.
struct ConnectionRecord {
    std::string peerAddress;          // outlasts the connection, until there is another
    std::string reason;               // why it ended
    std::time_t lastReceiveTime = -1; // -1: not on this connection
    std::time_t lastSendTime = -1;
};

// The TCP connection of one network; it knows nothing of packets. Main thread only, which it never holds up but in
// AwaitFarewells.
class AsyncSocket {
public:
    // Lets the sockets of all networks hear how their names resolved and their connections were taken.
    static void Poll();
    // Until all that was sent before a Disconnect has arrived: a second at most.
    static void AwaitFarewells();

    // The time-out is in microseconds, and holds once for the name and once for the connection. So many bytes may wait
    // to be read.
    AsyncSocket(std::string name, int connectTimeout, size_t receiveCapacity);
    ~AsyncSocket();

    // Drops whatever the last connection had. The port is a number or a service's name.
    void Connect(const char *host, const char *port);
    // What is queued still leaves.
    void Disconnect(std::string reason);
    // Ends it as Failed, with nothing left to read.
    void Abandon(const char *why);

    // Takes what has arrived, as far as there is room for it.
    void StartReceive();
    // Whether there was too little the last time.
    bool HasMore() const { return hasMore_; }
    // One call, which gives the system all that it takes of the queue.
    void FlushSend();

    // What has arrived outlasts a connection that is lost.
    std::span<uint8_t> Unread() { return received_.Unread(); }
    void Consume(size_t count) { received_.Consume(count); }
    void DropUnread() { received_.Reset(); }
    // A copy goes into the queue, where the caller may still change it. Empty, and dropped, while it is not connected.
    std::span<uint8_t> Send(std::string_view bytes);

    bool IsConnected() const { return status_ == SocketStatus::Connected; }
    SocketStatus GetStatus() const { return status_; }
    const ConnectionRecord &GetRecord() const { return record_; }
    const char *GetName() const { return name_.c_str(); }
    // With the peer's address and the time before it.
    [[gnu::format(printf, 2, 3)]] void NetLog(const char *format, ...) const;

private:
    class Attempt;

    void SetSocketStatus(SocketStatus status);
    void Close();
    void Lose(SocketStatus status);
    void Fail(const std::string &why, SocketStatus status = SocketStatus::Failed);
    void OnConnected(std::string peerAddress);
    void TakeLeave();

    const std::string name_;
    const int connectTimeout_;
    SocketStatus status_ = SocketStatus::Closed;
    ConnectionRecord record_;
    std::shared_ptr<Attempt> attempt_; // its completions hold it weakly: those of an earlier one do nothing
    NetBuffer received_;
    bool hasMore_ = false;
    std::vector<uint8_t> queue_;
    size_t sent_ = 0; // bytes at the queue's front
    int queuedRecords_ = 0;
};

} // namespace kivo::qel::network
