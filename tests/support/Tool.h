#pragma once

#include "engine/framework/Clock.h"
#include "engine/framework/Socket.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>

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
        for (int tries = 0; tries < 500; ++tries, sys::Sleep(10)) {
            socket_ = sys::CreateSocket(sys::SocketType::Stream);
            if (sys::Connect(socket_, {sys::kThisHost, port}) == 0) return;
            sys::CloseSocket(socket_);
        }
        ADD_FAILURE() << "nobody listens on port " << port;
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
    sys::Socket socket_;
};

} // namespace kivo::tests
