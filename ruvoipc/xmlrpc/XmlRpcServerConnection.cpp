#include "ruvoipc/xmlrpc/XmlRpcServerConnection.h"

#include "ruvoipc/xmlrpc/Log.h"

#include <utility>

namespace XmlRpc {

XmlRpcServerConnection::XmlRpcServerConnection(std::unique_ptr<XmlRpcSocket> socket, const XmlRpcServer &server)
    : server_(server) {
    socket_ = std::move(socket);
    Log(2, "XmlRpcServerConnection: new socket ******************");
}

XmlRpcServerConnection::~XmlRpcServerConnection() { Log(4, "XmlRpcServerConnection: destructor."); }

int XmlRpcServerConnection::handleEvent(int) {
    const Step step = handleConnectionStates();
    if (step == Step::Failed && server_.onConnectionLost) server_.onConnectionLost();
    Log(4, step == Step::WantsRead ? "Want Read." : step == Step::WantsWrite ? "Want Write" : "Want Nothing");
    return step == Step::WantsRead ? platform::kReadable : step == Step::WantsWrite ? platform::kWritable : 0;
}

Step XmlRpcServerConnection::handleConnectionStates() {
    Log(4, "Handle connection states without ssl.");
    Step step;
    if (state_ == State::Header) {
        if ((step = readHeader()) != Step::Done) return step;
        state_ = State::Request;
    }
    if (state_ == State::Request) {
        if ((step = readRequest()) != Step::Done) return step;
        response_ = server_.executeRequest(std::exchange(request_, {}));
        written_ = 0;
        state_ = State::Answering;
    }
    if ((step = writeResponse()) != Step::Done) return step;
    state_ = State::Header;
    return keepsAlive_ ? Step::WantsRead : Step::Finished;
}

Step XmlRpcServerConnection::readHeader() {
    bool isAtEnd;
    if (socket_->nbRead(request_, kMaxHeaderSize, isAtEnd) == Step::Failed) return Step::Failed;
    Log(4, "XmlRpcServerConnection::readHeader: read %d bytes.", int(request_.size()));
    const std::optional<Header> header = Header::scan(request_);
    if (!header) {
        if (request_.size() >= kMaxHeaderSize)
            return Error("XmlRpcServerConnection::readHeader: header too long"), Step::Failed;
        if (!isAtEnd) return Step::WantsRead;
        Log(4, "XmlRpcServerConnection::readHeader: EOF");
        if (!request_.empty()) Error("XmlRpcServerConnection::readHeader: EOF while reading header");
        return Step::Failed;
    }
    if (!header->postsTo(server_.path)) return Step::Failed;
    if (!header->contentLength)
        return Error("XmlRpcServerConnection::readHeader: No Content-length specified"), Step::Failed;
    if (!header->hasValidLength())
        return Error("XmlRpcServerConnection::readHeader: Invalid Content-length specified (%d).",
                     *header->contentLength),
               Step::Failed;
    Log(3, "XmlRpcServerConnection::readHeader: specified content length is %d.", *header->contentLength);
    Log(3, "XmlRpcServerConnection::KeepAlive: %d", header->keepsAlive);
    contentLength_ = size_t(*header->contentLength);
    keepsAlive_ = header->keepsAlive;
    request_.erase(0, header->size);
    return Step::Done;
}

Step XmlRpcServerConnection::readRequest() {
    bool isAtEnd;
    const Step step = socket_->nbRead(request_, contentLength_, isAtEnd);
    if (isAtEnd) return Error("XmlRpcServerConnection::readRequest: EOF while reading request"), Step::Failed;
    if (request_.size() < contentLength_) return step;
    Log(3, "XmlRpcServerConnection::readRequest read %d bytes.", int(request_.size()));
    encipher(request_, server_.key);
    return Step::Done;
}

Step XmlRpcServerConnection::writeResponse() {
    const Step step = socket_->nbWrite(response_, written_);
    if (step == Step::Failed)
        Error("Error in XmlRpcServerConnection::writeResponse: write error (%s).", XmlRpcSocket::errorText().c_str());
    if (step != Step::Done) return step;
    Log(3, "XmlRpcServerConnection::writeResponse: wrote %d of %d bytes.", int(written_), int(response_.size()));
    response_ = {};
    return step;
}

} // namespace XmlRpc
