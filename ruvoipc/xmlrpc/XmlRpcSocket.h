#pragma once

#include "platform/Socket.h"

#include <memory>
#include <string>

namespace XmlRpc {

// The result of an operation on a non-blocking socket.
enum class Step { Finished, Done, WantsRead, WantsWrite, Failed };

// A TCP socket. The destructor closes it. Not thread-safe.
class XmlRpcSocket {
public:
    static std::unique_ptr<XmlRpcSocket> create(); // null if the system cannot create a socket
    static std::string errorText();                // for the last error on this thread

    explicit XmlRpcSocket(platform::Socket handle) : handle_(handle) {}
    ~XmlRpcSocket();
    XmlRpcSocket(const XmlRpcSocket &) = delete;

    platform::Socket handle() const { return handle_; }
    bool setNonBlocking();
    bool setReuseAddress();

    bool bind(int port); // on the loopback address; 0: the system chooses a port
    int boundPort() const;
    bool listen(int backlog);
    std::unique_ptr<XmlRpcSocket> accept();
    Step connect(const std::string &host, int port);

    // Appends received data until `text` has at least `enough` bytes. Returns Step::Done if the peer has closed the
    // connection.
    Step nbRead(std::string &text, size_t enough, bool &isAtEnd);
    Step nbWrite(const std::string &text, size_t &written);

private:
    const platform::Socket handle_;
};

} // namespace XmlRpc
