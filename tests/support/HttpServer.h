#pragma once

#include "engine/framework/Socket.h"

#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

namespace kivo::tests {

// An HTTP server on loopback. Handles one request at a time.
class HttpServer {
public:
    struct Answer {
        int status = 0; // 0: never answers, and keeps the connection open
        std::string body;
        bool isEndless = false; // never ends the body, and keeps the connection open
        size_t missing = 0;     // bytes that Content-Length promises beyond the body
        std::string later{};    // sent after the body, once waitForLater returns
        std::function<void()> waitForLater{};
    };
    // Called on the server's thread. The target is the path with its query.
    using Handler = std::function<Answer(const std::string &target)>;

    // Gives the same answer to every request.
    explicit HttpServer(int status, std::string body = {})
        : HttpServer([answer = Answer{status, std::move(body)}](const std::string &) { return answer; }) {}
    explicit HttpServer(Handler handler) : handler_(std::move(handler)) {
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

    std::string Host() const { return "127.0.0.1:" + std::to_string(address_.port); }
    std::string Url() const { return "http://" + Host(); }
    // Returns the last request, with its head and body. Empty before the first.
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
    static void Send(sys::Socket peer, std::string_view bytes) {
        for (int count; !bytes.empty() && (count = sys::Send(peer, bytes.data(), bytes.size())) > 0;)
            bytes.remove_prefix(size_t(count));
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
        const size_t target = request.find(' ') + 1;
        const Answer answer = handler_(request.substr(target, request.find(' ', target) - target));
        if (answer.status == 0) return;
        std::string text = "HTTP/1.0 " + std::to_string(answer.status) + " So\r\n";
        if (answer.missing) text += "Content-Length: " + std::to_string(answer.body.size() + answer.missing) + "\r\n";
        text += "\r\n" + answer.body;
        Send(peer, text);
        if (!answer.later.empty()) {
            answer.waitForLater();
            Send(peer, answer.later);
        }
        if (!answer.isEndless) sys::Shutdown(peer, sys::SocketDirection::Send);
    }

    const Handler handler_;
    const sys::Socket listener_ = sys::CreateSocket(sys::SocketType::Stream);
    sys::SocketAddress address_{.host = sys::kThisHost};
    std::vector<sys::Socket> peers_;
    mutable std::mutex mutex_;
    std::string request_;
    std::thread thread_;
};

} // namespace kivo::tests
