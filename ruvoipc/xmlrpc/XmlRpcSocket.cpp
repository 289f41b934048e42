#include "ruvoipc/xmlrpc/XmlRpcSocket.h"

#include "ruvoipc/xmlrpc/Log.h"

#include <cerrno>

namespace XmlRpc {

static Step WaitOrFail(Step wait) {
    return errno == EINPROGRESS || errno == EAGAIN || errno == EINTR ? wait : Step::Failed;
}

static std::unique_ptr<XmlRpcSocket> Own(platform::Socket handle) {
    return handle < 0 ? nullptr : std::make_unique<XmlRpcSocket>(handle);
}

std::unique_ptr<XmlRpcSocket> XmlRpcSocket::create() {
    return Own(platform::CreateSocket(platform::SocketType::Stream));
}
std::string XmlRpcSocket::errorText() { return "error " + std::to_string(errno); }

XmlRpcSocket::~XmlRpcSocket() {
    Log(4, "XmlRpcSocket::close: _hSocket %d.", handle_);
    platform::CloseSocket(handle_);
}

bool XmlRpcSocket::setNonBlocking() { return platform::SetNonBlocking(handle_, true) == 0; }
bool XmlRpcSocket::setReuseAddress() {
    return platform::SetSockOpt(handle_, platform::SocketOption::ReuseAddress, 1) == 0;
}
bool XmlRpcSocket::bind(int port) { return platform::Bind(handle_, {platform::kThisHost, uint16_t(port)}) == 0; }

int XmlRpcSocket::boundPort() const {
    platform::SocketAddress address;
    return platform::GetSockName(handle_, address) == 0 ? address.port : -1;
}

bool XmlRpcSocket::listen(int backlog) { return platform::Listen(handle_, backlog) == 0; }
std::unique_ptr<XmlRpcSocket> XmlRpcSocket::accept() { return Own(platform::Accept(handle_)); }

Step XmlRpcSocket::connect(const std::string &host, int port) {
    const std::vector<uint32_t> addresses = platform::LookUpHost(host);
    if (addresses.empty()) return Step::Failed;
    return platform::Connect(handle_, {addresses.front(), uint16_t(port)}) == 0 ? Step::Done
                                                                                : WaitOrFail(Step::WantsWrite);
}

Step XmlRpcSocket::nbRead(std::string &text, size_t enough, bool &isAtEnd) {
    isAtEnd = false;
    for (char piece[4095]; text.size() < enough;) {
        const int count = platform::Recv(handle_, piece, sizeof piece);
        const Step step = count < 0 ? WaitOrFail(Step::WantsRead) : Step::Done;
        Log(5, "XmlRpcSocket::nbRead: read/recv returned %d.", count);
        isAtEnd = count == 0;
        if (count <= 0) return step;
        text.append(piece, count);
    }
    return Step::WantsRead;
}

Step XmlRpcSocket::nbWrite(const std::string &text, size_t &written) {
    while (written < text.size()) {
        const int count = platform::Send(handle_, text.data() + written, text.size() - written);
        const Step step = WaitOrFail(Step::WantsWrite);
        Log(5, "XmlRpcSocket::nbWrite: send/write returned %d.", count);
        if (count < 0) return step;
        written += count;
    }
    return Step::Done;
}

} // namespace XmlRpc
