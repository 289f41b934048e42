#pragma once

#include "platform/Worker.h"
#include "ruvoipc/xmlrpc/XmlRpcClient.h"
#include "ruvoipc/xmlrpc/XmlRpcServer.h"

#include <mutex>

namespace kivo::ruvoipc {

// The setting `BodyKey` when it is 32 hexadecimal digits, else the key that the clients are built with.
XmlRpc::BodyKey ReadBodyKey();

// Both directions between the bridge and one client: the server that the client calls, on a thread of its own, and the
// connection to the port that the client has told. No lock is held during a call, so neither an export nor a call in
// the other direction waits for it.
class RpcLink {
public:
    // These are the worker's.
    // The port that it serves on, or -1. A server that runs already is kept, unless the key has changed; a new one goes
    // to `setUp` first.
    int Serve(int port, const std::function<void(XmlRpc::XmlRpcServer &)> &setUp);
    bool IsServing() const { return server_ != nullptr; }
    void Stop(); // both directions
    // False without a connection, and when the call fails.
    bool Call(const char *method, const XmlRpc::XmlRpcValue &parameters, XmlRpc::XmlRpcValue *result = nullptr);

    // The server thread's. Replaces the connection.
    void Connect(int port);

    // Any thread's.
    int Connection() const;          // a number that each one has for itself; 0 without one
    void Disconnect(int connection); // unless it has been replaced since
    void Abort();                    // fails the call that is under way, and all later ones

private:
    std::unique_ptr<XmlRpc::XmlRpcServer> server_;
    platform::Worker serverThread_;

    mutable std::mutex mutex_;
    std::shared_ptr<XmlRpc::XmlRpcClient> client_;
    std::weak_ptr<XmlRpc::XmlRpcClient> calling_; // may have been replaced meanwhile
    int connections_ = 0;
    bool isAborted_ = false;
};

} // namespace kivo::ruvoipc
