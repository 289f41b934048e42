#pragma once

#include "engine/framework/Socket.h"
#include "tests/support/Eventually.h"

#include <atomic>
#include <string>
#include <string_view>
#include <utility>

namespace kivo::tests {

// Returns a free port of this machine.
inline uint16_t FindFreePort() {
    sys::Socket socket = sys::CreateSocket(sys::SocketType::Stream);
    sys::SocketAddress address{.host = sys::kThisHost};
    EXPECT_EQ(sys::Bind(socket, address), 0);
    EXPECT_EQ(sys::GetSockName(socket, address), 0);
    sys::CloseSocket(socket);
    return address.port;
}

// A remote tool that connects to the engine.
class Tool {
public:
    // Waits until the port accepts connections.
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
    // Waits for `size` bytes. Returns "closed" if the connection ends before that.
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

// A tool that runs on its own thread. When a link starts, it waits only two seconds for the tool, which can be too
// short on a busy machine. So call Await, and then poll the link, before you rely on the tool.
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
    std::jthread thread_; // last member, because the thread uses the others
};

} // namespace kivo::tests
