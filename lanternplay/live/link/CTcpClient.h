#pragma once

#include "lanternplay/live/link/LinkFraming.h"
#include "platform/Socket.h"

#include <mutex>
#include <stop_token>

namespace kivo::lanternplay {

// The video link's connection. Its owner's thread connects, pumps and closes it; any thread may send and ask.
class CTcpClient {
public:
    enum class State { Closed, Connecting, Connected };
    enum class ErrorKind { PeerClosed, Socket, Send, Receive, Connect };
    struct Error {
        ErrorKind kind = ErrorKind::PeerClosed;
        int number = 0; // the system's
    };
    static constexpr int kNoSuchHost = -1, kNotConnected = -4;
    static constexpr int kNothing = -1, kTooLong = -2, kMalformed = -3; // of Recv

    ~CTcpClient() { Close(); }

    // Begins anew, without keys. Waits only for a host's name to be looked up, or for a stop.
    int Connect(const std::string &host, uint16_t port, std::stop_token stop = {});
    // Until Process may have something to do.
    void Wait(std::chrono::milliseconds longest);
    // One step, which never waits. A failure closes.
    void Process();
    // What has been received can still be taken.
    void Close();
    State GetState() const;
    Error GetLastError() const;

    // It leaves with the next steps.
    int Send(std::string_view payload);
    int PeekSize(); // as LinkReader's
    // Answers the payload's size. A malformed frame closes; one that is too long stays.
    int Recv(std::string &payload, size_t longest = LinkReader::kLargestFrame);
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
