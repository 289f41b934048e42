#pragma once

#include "platform/Worker.h"
#include "ruvoipc/xmlrpc/XmlRpcClient.h"
#include "ruvoipc/xmlrpc/XmlRpcServer.h"

#include <mutex>

namespace kivo::ruvoipc {

// Returns the key from the setting `BodyKey` if it has 32 hexadecimal digits. Otherwise returns the built-in key of the
// clients.
XmlRpc::BodyKey ReadBodyKey();

// Both directions of the connection between the bridge and a client: the server that the client calls, which has its
// own thread, and the connection to the port that the client has reported. No lock is held during a call. So exported
// functions and calls in the other direction never wait for it.
class RpcLink {
public:
    // Serve, IsServing, Stop, and Call may only be called on the worker thread.
    //
    // Returns the server's port, or -1 if it fails. If the server is already running, keeps it, unless the key has
    // changed. A new server is first passed to `setUp`.
    int Serve(int port, const std::function<void(XmlRpc::XmlRpcServer &)> &setUp);
    bool IsServing() const { return server_ != nullptr; }
    void Stop(); // both directions
    // Returns false if there is no connection, or if the call fails.
    bool Call(const char *method, const XmlRpc::XmlRpcValue &parameters, XmlRpc::XmlRpcValue *result = nullptr);

    // Only called on the server thread. Replaces the connection.
    void Connect(int port);

    // Thread-safe.
    int Connection() const;          // a different number for each connection; 0: not connected
    void Disconnect(int connection); // does nothing if the connection was replaced
    void Abort();                    // cancels the current call and all later ones

private:
    std::unique_ptr<XmlRpc::XmlRpcServer> server_;
    platform::Worker serverThread_;

    mutable std::mutex mutex_;
    std::shared_ptr<XmlRpc::XmlRpcClient> client_;
    std::weak_ptr<XmlRpc::XmlRpcClient> calling_; // may have been replaced in client_
    int connections_ = 0;
    bool isAborted_ = false;
};

} // namespace kivo::ruvoipc
