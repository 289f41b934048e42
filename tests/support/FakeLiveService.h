#pragma once

#include "engine/common/ByteText.h"
#include "engine/common/Json.h"
#include "engine/common/Rc4.h"
#include "tests/support/HttpServer.h"

#include <cstring>
#include <map>
#include <utility>

namespace kivo::tests {

// The server of the live player's video link. Serves one connection at a time, and records each message.
class FakeLinkServer {
public:
    static constexpr int kKeyOffset = 200;
    // Empty answers are not sent.
    struct Script {
        std::string keyAnswer = R"({"cmd": 262, "exchange": "Key"})", identityAnswer = R"({"cmd": 257, "code": 0})";
        bool answersHeartbeats = true;
    };

    FakeLinkServer() {
        sys::Bind(listener_, address_);
        sys::GetSockName(listener_, address_);
        sys::Listen(listener_, 8);
        thread_ = std::thread([this] {
            for (sys::Socket peer; (peer = sys::Accept(listener_)) != sys::kNoSocket;) Serve(peer);
        });
    }
    ~FakeLinkServer() {
        sys::Shutdown(listener_, sys::SocketDirection::Both);
        {
            std::lock_guard lock(mutex_);
            isOver_ = true;
            HangUp();
        }
        thread_.join();
        sys::CloseSocket(listener_);
    }

    uint16_t Port() const { return address_.port; }
    void Follow(Script script) {
        std::lock_guard lock(mutex_);
        script_ = std::move(script);
    }
    std::vector<std::string> Messages() const {
        std::lock_guard lock(mutex_);
        return messages_;
    }
    void Send(const std::string &payload) {
        const auto length = uint32_t(payload.size() + 4);
        if (!payload.empty()) SendBytes(std::string(reinterpret_cast<const char *>(&length), 4) + payload);
    }
    void SendBytes(std::string bytes) {
        std::lock_guard lock(mutex_);
        Cipher(down_, bytes);
        sys::Send(peer_, bytes.data(), bytes.size());
    }
    void HangUp() {
        std::lock_guard lock(mutex_);
        sys::Shutdown(peer_, sys::SocketDirection::Both);
    }

private:
    static void Cipher(common::Rc4 &cipher, std::string &bytes) {
        if (cipher.HasKey()) cipher.Apply({reinterpret_cast<uint8_t *>(bytes.data()), bytes.size()});
    }
    bool Receive(std::string &bytes, size_t size) {
        bytes.resize(size);
        for (size_t done = 0; done < size;) {
            const int count = sys::Recv(peer_, &bytes[done], size - done);
            if (count <= 0) return false;
            done += size_t(count);
        }
        Cipher(up_, bytes);
        return true;
    }
    void Serve(sys::Socket peer) {
        std::unique_lock lock(mutex_);
        peer_ = peer;
        up_ = down_ = {};
        if (isOver_) HangUp();
        lock.unlock();
        for (std::string bytes; Receive(bytes, 4); Answer(bytes)) {
            uint32_t length;
            std::memcpy(&length, bytes.data(), 4);
            if (length < 4 || length > 1 << 20 || !Receive(bytes, length - 4)) break;
        }
        lock.lock();
        sys::CloseSocket(std::exchange(peer_, sys::kNoSocket));
    }
    void Answer(const std::string &message) {
        std::lock_guard lock(mutex_);
        messages_.push_back(message);
        const int command = common::JsonGetInt(common::JsonParse(message).get(), "cmd");
        if (command == 256 && script_.answersHeartbeats) Send(message);
        if (command == 257) Send(script_.identityAnswer);
        if (command != 262) return;
        Send(script_.keyAnswer);
        const uint8_t key[] = {uint8_t('K' + kKeyOffset), uint8_t('e' + kKeyOffset), uint8_t('y' + kKeyOffset)};
        up_.SetKey(key);
        down_.SetKey(key);
    }

    const sys::Socket listener_ = sys::CreateSocket(sys::SocketType::Stream);
    sys::SocketAddress address_{.host = sys::kThisHost};
    mutable std::recursive_mutex mutex_;
    Script script_;
    sys::Socket peer_ = sys::kNoSocket;
    common::Rc4 up_, down_;
    std::vector<std::string> messages_;
    bool isOver_ = false;
    std::thread thread_;
};

// The live service on loopback. By default it returns a session id and the address of its link server, and 404 for
// everything else.
class FakeLiveService {
public:
    FakeLiveService() {
        Set("/sid", {200, "S1"});
        SetLinkFlags("1, 1");
    }

    // Sets the answer to requests whose target contains `text`. If several texts match, the longest one wins.
    void Set(const std::string &text, HttpServer::Answer answer) {
        std::lock_guard lock(mutex_);
        answers_[text] = std::move(answer);
    }
    void SetLinkFlags(const std::string &flags) {
        Set("/appsvrinfo",
            {200, R"({"svrAddrList": [["127.0.0.1", )" + std::to_string(link.Port()) + ", " + flags + "]]}"});
    }
    // Returns the targets so far that contain `text`, in the order of their requests.
    std::vector<std::string> Requests(const std::string &text) const {
        std::lock_guard lock(mutex_);
        std::vector<std::string> found = requests_;
        std::erase_if(found, [&](const std::string &target) { return target.find(text) == target.npos; });
        return found;
    }
    // Returns the texts of the reports so far that contain `text`.
    std::vector<std::string> Reports(const std::string &text) const {
        std::vector<std::string> found;
        for (const std::string &target : Requests("&content=")) {
            std::string report;
            for (size_t i = target.find("&content=") + 9; i < target.size(); i += target[i] == '%' ? 3 : 1)
                report += target[i] == '%' ? common::DecodeHex(target.substr(i + 1, 2)) : target.substr(i, 1);
            if (report.find(text) != report.npos) found.push_back(report);
        }
        return found;
    }

    std::string Host() const { return server_.Host(); }
    std::string Url() const { return server_.Url(); }
    std::string ConfigFile() const {
        return "<talk><live_cgi_server>" + Host() + "</live_cgi_server><querycgi>" + Host() +
               "/query</querycgi></talk>";
    }

    FakeLinkServer link;

private:
    HttpServer::Answer Answer(const std::string &target) {
        std::lock_guard lock(mutex_);
        requests_.push_back(target);
        std::string best;
        for (const auto &[text, answer] : answers_)
            if (target.find(text) != target.npos && text.size() > best.size()) best = text;
        return answers_.at(best);
    }

    mutable std::mutex mutex_;
    std::map<std::string, HttpServer::Answer> answers_{{"", {404}}};
    std::vector<std::string> requests_;
    HttpServer server_{[this](const std::string &target) { return Answer(target); }};
};

} // namespace kivo::tests
