#pragma once

#include "ruvoipc/xmlrpc/Framing.h"
#include "ruvoipc/xmlrpc/XmlRpcDispatch.h"
#include "ruvoipc/xmlrpc/XmlRpcValue.h"

namespace XmlRpc {

// Calls methods of one server. Connects on the first call, keeps the connection, and connects again after an error.
// Never sends a call twice. Not thread-safe, except for `abort`.
class XmlRpcClient final : XmlRpcSource {
public:
    XmlRpcClient(std::string host, int port, const BodyKey &key, const char *path = nullptr);

    // Waits for the response without a time limit. If `parameters` is an array, its elements are the parameters. Any
    // other value is the only parameter, and an invalid value means no parameters. Returns true if there is a result or
    // a fault. Otherwise returns false and logs an error.
    bool execute(const std::string &method, const XmlRpcValue &parameters, XmlRpcValue &result);
    bool isFault() const { return isFault_; }
    void close() override;
    // Cancels the current call, and all later ones that would have to wait.
    void abort() { dispatch_.exit(); }

private:
    enum State { NO_CONNECTION = 0, CONNECTING = 1, WRITE_REQUEST = 4, READ_HEADER, READ_RESPONSE, IDLE = 8 };

    void generateRequest(const std::string &method, const XmlRpcValue &parameters);
    std::string generateHeader(const std::string &body) const;
    void setupConnection();
    int handleEvent(int event) override;
    Step handleConnectionStates();
    Step doConnect();
    Step writeRequest();
    Step readHeader();
    Step readResponse();
    bool parseResponse(XmlRpcValue &result);

    const std::string host_, path_;
    const int port_;
    const BodyKey key_;
    XmlRpcDispatch dispatch_{100};
    State state_ = NO_CONNECTION;
    bool isExecuting_ = false, isAtEnd_ = false, isFault_ = false;
    std::string request_, response_;
    size_t written_ = 0, contentLength_ = 0;
};

} // namespace XmlRpc
