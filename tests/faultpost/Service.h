#pragma once

#include "engine/framework/Socket.h"

#include <cstdlib>
#include <string>
#include <utility>

namespace kivo::tests {

// A crash service on this machine. It keeps each request, and answers it only when it is told what to say.
class Service {
public:
    struct Request {
        std::string head, body;
    };

    Service() {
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

    // Empty when none comes.
    Request Take(std::chrono::seconds patience = std::chrono::seconds(60)) {
        std::vector<sys::Socket> waiting = {listener_};
        if (sys::Select(&waiting, nullptr, nullptr, patience) <= 0) return {};
        sys::CloseSocket(std::exchange(peer_, sys::Accept(listener_)));
        Request request;
        for (char byte; !request.head.ends_with("\r\n\r\n") && sys::Recv(peer_, &byte, 1) == 1;) request.head += byte;
        request.body.resize(std::strtoul(&request.head[request.head.find("Content-Length: ") + 16], nullptr, 10));
        for (size_t at = 0; at < request.body.size();) {
            const int count = sys::Recv(peer_, &request.body[at], request.body.size() - at);
            if (count <= 0) return {};
            at += size_t(count);
        }
        return request;
    }
    void Answer(int status = 200, const std::string &body = "") {
        const std::string text = "HTTP/1.1 " + std::to_string(status) +
                                 " X\r\nConnection: close\r\nContent-Length: " + std::to_string(body.size()) +
                                 "\r\n\r\n" + body;
        sys::Send(peer_, text.data(), text.size());
    }

private:
    sys::Socket listener_ = sys::CreateSocket(sys::SocketType::Stream);
    sys::Socket peer_ = sys::kNoSocket;
    sys::SocketAddress address_{.host = sys::kThisHost};
};

} // namespace kivo::tests
