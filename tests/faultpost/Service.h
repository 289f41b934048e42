#pragma once

#include "engine/framework/Socket.h"

#include <cstdlib>
#include <string>
#include <utility>

namespace kivo::tests {

// A crash service on loopback. It reads a request only in Serve. Its receive buffer is small, so that hardly anything
// arrives before that.
class Service {
public:
    struct Request {
        std::string head, body;
    };

    Service() {
        sys::SetSockOpt(listener_, sys::SocketOption::ReceiveBufferSize, 8192);
        sys::Bind(listener_, address_);
        sys::GetSockName(listener_, address_);
        sys::Listen(listener_, 4);
    }
    ~Service() {
        sys::CloseSocket(peer_);
        sys::CloseSocket(listener_);
    }
    std::string Url(const std::string &path = "/up") const {
        return "http://127.0.0.1:" + std::to_string(address_.port) + path;
    }

    // Reads a request and answers it. Returns an empty request if none arrives. The status line is sent before the
    // request is complete, because the real crash reporter waits only one second for it after the last byte.
    Request Serve(int status = 200, const std::string &answer = "", const std::string &headers = "") {
        std::vector<sys::Socket> waiting = {listener_};
        if (sys::Select(&waiting, nullptr, nullptr, std::chrono::seconds(60)) <= 0) return {};
        sys::CloseSocket(std::exchange(peer_, sys::Accept(listener_)));
        Request request;
        for (char byte; !request.head.ends_with("\r\n\r\n") && sys::Recv(peer_, &byte, 1) == 1;) request.head += byte;
        SendText("HTTP/1.1 " + std::to_string(status) + " X\r\n");
        request.body.resize(std::strtoul(&request.head[request.head.find("Content-Length: ") + 16], nullptr, 10));
        for (size_t at = 0; at < request.body.size();) {
            const int count = sys::Recv(peer_, &request.body[at], request.body.size() - at);
            if (count <= 0) return {};
            at += size_t(count);
        }
        SendText(headers + "Connection: close\r\nContent-Length: " + std::to_string(answer.size()) + "\r\n\r\n" +
                 answer);
        return request;
    }

private:
    void SendText(const std::string &text) { sys::Send(peer_, text.data(), text.size()); }

    sys::Socket listener_ = sys::CreateSocket(sys::SocketType::Stream);
    sys::Socket peer_ = sys::kNoSocket;
    sys::SocketAddress address_{.host = sys::kThisHost};
};

} // namespace kivo::tests
