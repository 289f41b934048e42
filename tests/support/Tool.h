#pragma once

#include "engine/framework/Socket.h"
#include "tests/support/Eventually.h"

#include <atomic>
#include <string>
#include <string_view>
#include <utility>

namespace kivo::tests {

// A port of this machine that nobody listens on.
inline uint16_t FindFreePort() {
    sys::Socket socket = sys::CreateSocket(sys::SocketType::Stream);
    sys::SocketAddress address{.host = sys::kThisHost};
    EXPECT_EQ(sys::Bind(socket, address), 0);
    EXPECT_EQ(sys::GetSockName(socket, address), 0);
    sys::CloseSocket(socket);
    return address.port;
}

// The other end of a remote tool's link.
class Tool {
public:
    // Waits for the port to open.
    explicit Tool(uint16_t port) {
        EXPECT_TRUE(Eventually([&] {
            socket_ = sys::CreateSocket(sys::SocketType::Stream);
            if (sys::Connect(socket_, {sys::kThisHost, port}) == 0) return true;
            sys::CloseSocket(std::exchange(socket_, sys::kNoSocket));
            return false;
        })) << "nobody listens on port "
            << port;
    }
    ~Tool() { sys::CloseSocket(socket_); }
    Tool(const Tool &) = delete;
    Tool &operator=(const Tool &) = delete;

    void Send(std::string_view bytes) { EXPECT_EQ(sys::Send(socket_, bytes.data(), bytes.size()), int(bytes.size())); }
    // Waits for all of them; "closed" when the link ends before.
    std::string Receive(size_t size) {
        std::string bytes(size, '\0');
        for (size_t at = 0; at < size;) {
            int count = sys::Recv(socket_, bytes.data() + at, size - at);
            if (count <= 0) return "closed";
            at += size_t(count);
        }
        return bytes;
    }

private:
    sys::Socket socket_ = sys::kNoSocket;
};

// A tool that does its part on a thread of its own. A link waits two seconds for one when it starts, which may be too
// short on a busy machine: what needs the tool comes after Await, and a poll of the link.
class ToolThread {
public:
    ToolThread(uint16_t port, std::function<void(Tool &)> run)
        : thread_([=, this] {
              Tool tool(port);
              isThere_ = true;
              run(tool);
          }) {}

    void Await() const {
        EXPECT_TRUE(Eventually([this] { return isThere_.load(); }));
    }
    void Join() { thread_.join(); }

private:
    std::atomic<bool> isThere_ = false;
    std::jthread thread_; // last
};

} // namespace kivo::tests
