#pragma once

#include "lanternplay/live/link/LinkFraming.h"
#include "platform/Socket.h"

#include <mutex>
#include <stop_token>

namespace kivo::lanternplay {

// The connection of the video link. One thread connects, processes, and closes it. The other functions are thread-safe.
class CTcpClient {
public:
    enum class State { Closed, Connecting, Connected };
    enum class ErrorKind { PeerClosed, Socket, Send, Receive, Connect };
    struct Error {
        ErrorKind kind = ErrorKind::PeerClosed;
        int number = 0; // error code of the system
    };
    static constexpr int kNoSuchHost = -1, kNotConnected = -4;
    static constexpr int kNothing = -1, kTooLong = -2, kMalformed = -3; // returned by Recv

    ~CTcpClient() { Close(); }

    // Starts a new connection without keys. Only waits while it looks up the host's name.
    int Connect(const std::string &host, uint16_t port, std::stop_token stop = {});
    // Waits until Process may have something to do.
    void Wait(std::chrono::milliseconds longest);
    // Sends and receives data without waiting. Closes the connection after an error.
    void Process();
    // Data that was already received can still be read.
    void Close();
    State GetState() const;
    Error GetLastError() const;

    // Queues the data for the next calls of Process.
    int Send(std::string_view payload);
    int PeekSize(); // same as LinkReader::PeekSize
    // Returns the size of the payload. If the frame is malformed, closes the connection. If it is longer than
    // `longest`, leaves it in the queue.
    int Recv(std::string &payload, size_t longest = LinkReader::kMaxFrameSize);
    void SetSendKey(std::span<const uint8_t> key);
    void SetRecvKey(std::span<const uint8_t> key);

private:
    void OpenSocket(const platform::SocketAddress &address);
    void StepConnection();
    void FlushSend();
    void PullRecv();
    void Fail(ErrorKind kind, int number);

    mutable std::recursive_mutex mutex_;
    platform::Socket socket_ = platform::kNoSocket;
    State state_ = State::Closed;
    Error error_;
    LinkWriter writer_;
    LinkReader reader_;
    std::vector<uint8_t> scratch_ = std::vector<uint8_t>(64 << 10);
};

} // namespace kivo::lanternplay
