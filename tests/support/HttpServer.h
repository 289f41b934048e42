#pragma once

#include "engine/framework/Socket.h"

#include <mutex>
#include <string>
#include <thread>
#include <vector>

namespace kivo::tests {

// A server on loopback that gives every request the same answer, or with a status of 0 none, and keeps it waiting.
class HttpServer {
public:
    explicit HttpServer(int status, std::string body = {}) : status_(status), body_(std::move(body)) {
        setenv("no_proxy", "127.0.0.1", 1);
        sys::Bind(listener_, address_);
        sys::GetSockName(listener_, address_);
        sys::Listen(listener_, 8);
        thread_ = std::thread([this] {
            for (sys::Socket peer; (peer = sys::Accept(listener_)) != sys::kNoSocket;) Serve(peers_.emplace_back(peer));
        });
    }
    ~HttpServer() {
        sys::Shutdown(listener_, sys::SocketDirection::Both);
        thread_.join();
        for (sys::Socket peer : peers_) sys::CloseSocket(peer);
        sys::CloseSocket(listener_);
    }

    std::string Url() const { return "http://127.0.0.1:" + std::to_string(address_.port); }
    // The last one, with its head and its body; empty before the first.
    std::string Request() const {
        std::lock_guard lock(mutex_);
        return request_;
    }

private:
    static bool IsWhole(const std::string &request) {
        const size_t head = request.find("\r\n\r\n"), length = request.find("Content-Length: ");
        return head != request.npos &&
               request.size() >= head + 4 + (length < head ? std::atol(&request[length + 16]) : 0);
    }
    void Serve(sys::Socket peer) {
        std::string request;
        char bytes[4096];
        for (int count; !IsWhole(request) && (count = sys::Recv(peer, bytes, sizeof bytes)) > 0;)
            request.append(bytes, count);
        {
            std::lock_guard lock(mutex_);
            request_ = request;
        }
        if (status_ == 0) return;
        const std::string answer = "HTTP/1.0 " + std::to_string(status_) + " So\r\n\r\n" + body_;
        sys::Send(peer, answer.data(), answer.size());
        sys::Shutdown(peer, sys::SocketDirection::Send);
    }

    const int status_;
    const std::string body_;
    const sys::Socket listener_ = sys::CreateSocket(sys::SocketType::Stream);
    sys::SocketAddress address_{.host = sys::kThisHost};
    std::vector<sys::Socket> peers_;
    mutable std::mutex mutex_;
    std::string request_;
    std::thread thread_;
};

} // namespace kivo::tests
