#pragma once

#include "ruvoipc/xmlrpc/Framing.h"
#include "ruvoipc/xmlrpc/XmlRpcDispatch.h"
#include "ruvoipc/xmlrpc/XmlRpcValue.h"

namespace XmlRpc {

// Calls the methods of one server. It connects at the first call, keeps the connection, and connects anew after a
// failure; no call is ever sent twice. One thread at a time, but for `abort`.
class XmlRpcClient final : XmlRpcSource {
public:
    XmlRpcClient(std::string host, int port, const BodyKey &key, const char *path = nullptr);

    // Waits for the answer without a limit. The elements of an array are the parameters, any other value is the only
    // one, and an invalid one none. False, with the reason in the error log, unless a result or a fault has come.
    bool execute(const std::string &method, const XmlRpcValue &parameters, XmlRpcValue &result);
    bool isFault() const { return isFault_; }
    void close() override;
    // Fails the call that waits, and every later one that would have to.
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
