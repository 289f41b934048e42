#pragma once

#include "ruvoipc/xmlrpc/XmlRpcServer.h"

namespace XmlRpc {

// The connection of one client. Reads a request, sends the server's response, and waits for the next request, unless
// the client has asked to close the connection. Owned by the server's dispatcher.
class XmlRpcServerConnection final : public XmlRpcSource {
public:
    XmlRpcServerConnection(std::unique_ptr<XmlRpcSocket> socket, const XmlRpcServer &server);
    ~XmlRpcServerConnection() override;

    int handleEvent(int event) override;

private:
    enum class State { Header = 3, Request, Answering };

    Step handleConnectionStates();
    Step readHeader();
    Step readRequest();
    Step writeResponse();

    const XmlRpcServer &server_;
    State state_ = State::Header;
    std::string request_, response_;
    size_t contentLength_ = 0, written_ = 0;
    bool keepsAlive_ = true;
};

} // namespace XmlRpc
