#pragma once

#include "ruvoipc/xmlrpc/Framing.h"
#include "ruvoipc/xmlrpc/XmlRpcDispatch.h"
#include "ruvoipc/xmlrpc/XmlRpcValue.h"

#include <functional>

namespace XmlRpc {

struct XmlRpcServerMethod {
    // Gets the parameters as an array, or an invalid value if there are none. If the result is invalid, the response is
    // "". An XmlRpcException is sent as a fault.
    std::function<XmlRpcValue(XmlRpcValue &parameters)> execute;
    std::string help;
};

// Provides methods on the loopback address. Handles one call at a time, on the thread that calls `work`. Set it up
// before that. Not thread-safe, except for `exit`.
class XmlRpcServer final : XmlRpcSource {
public:
    explicit XmlRpcServer(const BodyKey &key, std::string path = kDefaultPath) : key(key), path(std::move(path)) {}

    void registerMethod(const std::string &name, XmlRpcServerMethod method) { methods_[name] = std::move(method); }
    void unregisterMethod(const std::string &name) { methods_.erase(name); }
    const XmlRpcServerMethod *lookUpMethod(const std::string &name) const;
    XmlRpcValue listMethodNames() const;
    // Turns "system.listMethods" and "system.methodHelp" on or off. "system.multicall" is always available.
    void setIntrospection(bool isOn);

    bool bindAndListen(int port, int backlog); // 0: the system chooses a port
    int port() const { return socket_ ? socket_->boundPort() : -1; }
    void work(double seconds); // negative: no time limit
    void exit();               // cannot be undone

    // Handles the decrypted body of a request. Returns the complete response, including its header.
    std::string executeRequest(const std::string &request) const;

    const BodyKey key;
    const std::string path;
    // Called if a connection ends, unless the client has requested this and got its response.
    std::function<void()> onConnectionLost;

private:
    int handleEvent(int event) override;
    void acceptConnection();
    XmlRpcValue runMethod(const std::string &name, XmlRpcValue &parameters) const;
    XmlRpcValue runMulticall(XmlRpcValue &parameters) const;

    std::map<std::string, XmlRpcServerMethod> methods_;
    XmlRpcDispatch dispatch_{1000};
};

} // namespace XmlRpc
