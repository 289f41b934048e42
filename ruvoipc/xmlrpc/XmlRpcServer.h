#pragma once

#include "ruvoipc/xmlrpc/Framing.h"
#include "ruvoipc/xmlrpc/XmlRpcDispatch.h"
#include "ruvoipc/xmlrpc/XmlRpcValue.h"

#include <functional>

namespace XmlRpc {

struct XmlRpcServerMethod {
    // Gets the parameters as an array, or an invalid value when none came. An invalid result is answered as "", and an
    // XmlRpcException as a fault.
    std::function<XmlRpcValue(XmlRpcValue &parameters)> execute;
    std::string help;
};

// Serves methods on loopback, one call at a time, on the thread that calls `work`. It is set up before that; only
// `exit` is for other threads.
class XmlRpcServer final : XmlRpcSource {
public:
    explicit XmlRpcServer(const BodyKey &key, std::string path = kDefaultPath) : key(key), path(std::move(path)) {}

    void registerMethod(const std::string &name, XmlRpcServerMethod method) { methods_[name] = std::move(method); }
    void unregisterMethod(const std::string &name) { methods_.erase(name); }
    const XmlRpcServerMethod *lookUpMethod(const std::string &name) const;
    XmlRpcValue listMethodNames() const;
    // "system.listMethods" and "system.methodHelp". "system.multicall" is always served.
    void setIntrospection(bool isOn);

    bool bindAndListen(int port, int backlog); // 0 lets the system choose
    int port() const { return socket_ ? socket_->boundPort() : -1; }
    void work(double seconds); // a negative time is no limit
    void exit();               // for good

    // The whole answer, with its header, to the deciphered body of a request.
    std::string executeRequest(const std::string &request) const;

    const BodyKey key;
    const std::string path;
    // A connection has ended otherwise than by an answered request that asked for it.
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
