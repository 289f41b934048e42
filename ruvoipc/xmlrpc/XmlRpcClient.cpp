#include "ruvoipc/xmlrpc/XmlRpcClient.h"

#include "ruvoipc/xmlrpc/Log.h"
#include "ruvoipc/xmlrpc/Tags.h"

#include <utility>

namespace XmlRpc {

// Formats errno before any other function can change it.
template <class... Arguments>
static Step Fail(const char *format, Arguments... arguments) {
    Error(format, XmlRpcSocket::errorText().c_str(), arguments...);
    return Step::Failed;
}

static int EventsFor(Step step) {
    Log(4, step == Step::WantsRead ? "Want Read." : step == Step::WantsWrite ? "Want Write." : "Want Nothing.");
    return step == Step::WantsRead ? platform::kReadable : step == Step::WantsWrite ? platform::kWritable : 0;
}

XmlRpcClient::XmlRpcClient(std::string host, int port, const BodyKey &key, const char *path)
    : host_(std::move(host)), path_(path ? path : kDefaultPath), port_(port), key_(key) {
    Log(1, "XmlRpcClient new client: host %s, port %d.", host_.c_str(), port);
}

bool XmlRpcClient::execute(const std::string &method, const XmlRpcValue &parameters, XmlRpcValue &result) {
    Log(1, "XmlRpcClient::execute: method %s (_connectionState %d).", method.c_str(), state_);
    if (std::exchange(isExecuting_, true)) return false;
    isFault_ = false;
    generateRequest(method, parameters);
    result = {};
    setupConnection();
    dispatch_.work(-1);
    dispatch_.clear();
    const bool isAnswered = state_ == IDLE && parseResponse(result);
    if (isAnswered) Log(1, "XmlRpcClient::execute: method %s completed.", method.c_str());
    response_ = {};
    isExecuting_ = false;
    return isAnswered;
}

void XmlRpcClient::close() {
    Log(4, "XmlRpcClient::close: fd %d.", handle());
    state_ = NO_CONNECTION;
    XmlRpcSource::close();
}

void XmlRpcClient::generateRequest(const std::string &method, const XmlRpcValue &parameters) {
    std::string body = "<?xml version=\"1.0\"?>\r\n<methodCall><methodName>" + method + "</methodName>\r\n";
    if (parameters.valid()) {
        const bool isList = parameters.is<XmlRpcValue::Array>();
        body += "<params>";
        for (size_t i = 0; i < (isList ? parameters.size() : 1); ++i)
            body += "<param>" + (isList ? parameters[i] : parameters).toXml() + "</param>";
        body += "</params>";
    }
    body += "</methodCall>\r\n";
    const std::string header = generateHeader(body);
    Log(4, "XmlRpcClient::generateRequest: header is %d bytes, content-length is %d.", int(header.size()),
        int(body.size()));
    encipher(body, key_);
    request_ = header + body;
}

std::string XmlRpcClient::generateHeader(const std::string &body) const {
    return "POST " + path_ + " HTTP/1.1\r\nUser-Agent: " + kVersion + "\r\nHost: " + host_ + ":" +
           std::to_string(port_) + "\r\nContent-Type: text/xml\r\nContent-length: " + std::to_string(body.size()) +
           "\r\n\r\n";
}

void XmlRpcClient::setupConnection() {
    Log(4, "setupConnection().");
    // If there is something to read on a kept connection, the server has closed it since the last response.
    platform::WatchedSocket kept = {handle(), platform::kReadable};
    if (state_ == IDLE && !isAtEnd_ && platform::Poll({&kept, 1}, 0) == 0)
        state_ = WRITE_REQUEST;
    else if (socket_)
        close();
    isAtEnd_ = false;
    written_ = 0;
    if (const int events = EventsFor(handleConnectionStates())) dispatch_.addSource(*this, events | platform::kFailed);
}

int XmlRpcClient::handleEvent(int event) {
    Log(4, "Handle event.");
    if (event != platform::kFailed) return EventsFor(handleConnectionStates());
    if (state_ == WRITE_REQUEST && written_ == 0)
        Fail("Error in XmlRpcClient::handleEvent: could not connect to server (%s).");
    else
        Error("Error in XmlRpcClient::handleEvent (state %d): %s.", state_, XmlRpcSocket::errorText().c_str());
    Log(4, "Handle event exception.");
    return 0;
}

Step XmlRpcClient::handleConnectionStates() {
    Log(4, "Handle connection states without ssl.");
    Step step;
    switch (state_) {
    case NO_CONNECTION:
        state_ = CONNECTING;
        if ((step = doConnect()) == Step::Failed) close();
        if (step != Step::Done) return step;
        [[fallthrough]];
    case CONNECTING:
        state_ = WRITE_REQUEST;
        [[fallthrough]];
    case WRITE_REQUEST:
        if ((step = writeRequest()) != Step::Done) return step;
        state_ = READ_HEADER;
        [[fallthrough]];
    case READ_HEADER:
        if ((step = readHeader()) != Step::Done) return step;
        state_ = READ_RESPONSE;
        [[fallthrough]];
    case READ_RESPONSE:
        if ((step = readResponse()) != Step::Done) return step;
        state_ = IDLE;
        [[fallthrough]];
    default:
        return Step::Finished;
    }
}

Step XmlRpcClient::doConnect() {
    if (!(socket_ = XmlRpcSocket::create())) return Fail("XmlRpcClient::doConnect: Could not create socket (%s).");
    Log(3, "XmlRpcClient::doConnect: fd %d.", handle());
    if (!socket_->setNonBlocking())
        return Fail("Error in XmlRpcClient::doConnect: Could not set socket to non-blocking IO mode (%s).");
    const Step step = socket_->connect(host_, port_);
    return step == Step::Failed ? Fail("Error in XmlRpcClient::doConnect: Could not connect to server (%s).") : step;
}

Step XmlRpcClient::writeRequest() {
    if (written_ == 0) Log(5, "XmlRpcClient::writeRequest (attempt %d):\n%s\n", 1, request_.c_str());
    const Step step = socket_->nbWrite(request_, written_);
    if (step == Step::Failed) return Fail("Error in XmlRpcClient::writeRequest: write error (%s).");
    if (step == Step::Done)
        Log(3, "XmlRpcClient::writeRequest: wrote %d of %d bytes.", int(written_), int(request_.size()));
    return step;
}

Step XmlRpcClient::readHeader() {
    if (socket_->nbRead(response_, kMaxHeaderSize, isAtEnd_) == Step::Failed)
        return Fail("Error in XmlRpcClient::readHeader: error while reading header (%s) on fd %d.", handle());
    if (isAtEnd_ && response_.empty()) {
        Log(4, "XmlRpcClient::readHeader: re-trying connection"); // connects again with the next call
        return Step::Failed;
    }
    Log(4, "XmlRpcClient::readHeader: client has read %d bytes", int(response_.size()));
    const std::optional<Header> header = Header::scan(response_);
    if (header && header->hasValidLength()) {
        Log(4, "client read content length: %d", *header->contentLength);
        contentLength_ = size_t(*header->contentLength);
        response_.erase(0, header->size);
        return Step::Done;
    }
    if (header && header->contentLength)
        Error("Error in XmlRpcClient::readHeader: Invalid Content-length specified (%d).", *header->contentLength);
    else if (header)
        Error("Error XmlRpcClient::readHeader: No Content-length specified");
    else if (response_.size() >= kMaxHeaderSize)
        Error("Error in XmlRpcClient::readHeader: header too long");
    else if (isAtEnd_)
        Error("Error in XmlRpcClient::readHeader: EOF while reading header");
    else
        return Step::WantsRead;
    return Step::Failed;
}

Step XmlRpcClient::readResponse() {
    const Step step = socket_->nbRead(response_, contentLength_, isAtEnd_);
    if (response_.size() < contentLength_) {
        if (step == Step::WantsRead) return step;
        Error("Error in XmlRpcClient::readResponse: EOF while reading response");
        return Step::Failed;
    }
    Log(3, "XmlRpcClient::readResponse (read %d bytes)", int(response_.size()));
    Log(5, "response:\n%s", response_.c_str());
    encipher(response_, key_);
    return Step::Done;
}

bool XmlRpcClient::parseResponse(XmlRpcValue &result) {
    size_t position = 0;
    const auto next = [&](const char *tag) { return nextTagIs(tag, response_, position); };
    if (!findTag("<methodResponse>", response_, position))
        Error("Error in XmlRpcClient::parseResponse: Invalid response - no methodResponse. Response:\n%s",
              response_.c_str());
    else if (!(next("<params>") && next("<param>")) && !(isFault_ = next("<fault>")))
        Error("Error in XmlRpcClient::parseResponse: Invalid response - no param or fault tag. Response:\n%s",
              response_.c_str());
    else if (!(result = XmlRpcValue(response_, position)).valid())
        Error("Error in XmlRpcClient::parseResponse: Invalid response value. Response:\n%s", response_.c_str());
    return result.valid();
}

} // namespace XmlRpc
