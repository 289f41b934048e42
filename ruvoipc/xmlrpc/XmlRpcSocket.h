#pragma once

#include "platform/Socket.h"

#include <memory>
#include <string>

namespace XmlRpc {

// What a step on a socket that does not wait has come to.
enum class Step { Finished, Done, WantsRead, WantsWrite, Failed };

// A TCP socket, closed with the object. One thread at a time.
class XmlRpcSocket {
public:
    static std::unique_ptr<XmlRpcSocket> create(); // null when the system has none
    static std::string errorText();                // of this thread's last call

    explicit XmlRpcSocket(platform::Socket handle) : handle_(handle) {}
    ~XmlRpcSocket();
    XmlRpcSocket(const XmlRpcSocket &) = delete;

    platform::Socket handle() const { return handle_; }
    bool setNonBlocking();
    bool setReuseAddress();

    bool bind(int port); // on loopback; 0 lets the system choose
    int boundPort() const;
    bool listen(int backlog);
    std::unique_ptr<XmlRpcSocket> accept();
    Step connect(const std::string &host, int port);

    // Appends what has come, until the text has `enough` bytes or a few more. Done when the peer has closed.
    Step nbRead(std::string &text, size_t enough, bool &isAtEnd);
    Step nbWrite(const std::string &text, size_t &written);

private:
    const platform::Socket handle_;
};

} // namespace XmlRpc
