#include "ruvoipc/xmlrpc/XmlRpcServer.h"

#include "engine/framework/Clock.h"
#include "ruvoipc/xmlrpc/Log.h"
#include "ruvoipc/xmlrpc/Tags.h"
#include "ruvoipc/xmlrpc/XmlRpcServerConnection.h"

namespace XmlRpc {

namespace {

constexpr char kListMethods[] = "system.listMethods", kMethodHelp[] = "system.methodHelp",
               kMulticall[] = "system.multicall";

[[noreturn]] void Refuse(std::string method, const char *reason) { throw XmlRpcException{method + reason}; }

XmlRpcValue FaultOf(const XmlRpcException &error) {
    XmlRpcValue fault;
    fault.member("faultCode") = error.code;
    fault.member("faultString") = error.message;
    return fault;
}

std::string parseMethodCall(const std::string &request, XmlRpcValue &parameters) {
    size_t position = 0;
    std::string name(parseTag("<methodName>", request, position));
    if (name.empty() || !findTag("<params>", request, position)) return name;
    for (ValueReader reader(request, position); nextTagIs("<param>", request, position);
         nextTagIs("</param>", request, position)) {
        parameters.as<XmlRpcValue::Array>().push_back(reader.read());
        if (reader.hasFailed()) Refuse(name, ": Invalid argument (nested too deeply or malformed)");
    }
    return name;
}

std::string buildHeader(const std::string &body) {
    return std::string("HTTP/1.1 200 OK\r\nServer: ") + kVersion +
           "\r\nCache-Control: no-cache\r\nPragma: no-cache\r\nContent-Type: text/xml\r\nConnection: "
           "close\r\nContent-Length: " +
           std::to_string(body.size()) + "\r\n\r\n";
}

std::string generateResponse(const XmlRpcValue &result, const BodyKey &key) {
    std::string body = "<?xml version=\"1.0\"?>\r\n<methodResponse><params><param>\r\n\t" + result.toXml() +
                       "\r\n</param></params></methodResponse>\r\n";
    encipher(body, key);
    body.insert(0, buildHeader(body));
    Log(5, "XmlRpcServerConnection::generateResponse:\n%s\n", body.c_str());
    return body;
}

// Faults are not encrypted, so that a client with the wrong key can read them.
std::string generateFault(const XmlRpcException &error) {
    const std::string body = "<?xml version=\"1.0\"?>\r\n<methodResponse><fault>\r\n\t" + FaultOf(error).toXml() +
                             "\r\n</fault></methodResponse>\r\n";
    return buildHeader(body) + body;
}

} // namespace

const XmlRpcServerMethod *XmlRpcServer::lookUpMethod(const std::string &name) const {
    const auto found = methods_.find(name);
    return found == methods_.end() ? nullptr : &found->second;
}

XmlRpcValue XmlRpcServer::listMethodNames() const {
    XmlRpcValue names;
    for (const auto &[name, method] : methods_) names.as<XmlRpcValue::Array>().push_back(name);
    names[methods_.size()] = kMulticall;
    return names;
}

void XmlRpcServer::setIntrospection(bool isOn) {
    if (!isOn) {
        for (const char *name : {kListMethods, kMethodHelp}) unregisterMethod(name);
        return;
    }
    const auto tellHelp = [this](XmlRpcValue &parameters) {
        if (!parameters[0].is<std::string>()) Refuse(kMethodHelp, ": Invalid argument type");
        const XmlRpcServerMethod *method = lookUpMethod(parameters[0].as<std::string>());
        if (!method) Refuse(kMethodHelp, ": Unknown method name");
        return XmlRpcValue(method->help);
    };
    registerMethod(kListMethods, {[this](XmlRpcValue &) { return listMethodNames(); },
                                  "List all methods available on a server as an array of strings"});
    registerMethod(kMethodHelp, {tellHelp, "Retrieve the help string for a named method"});
}

bool XmlRpcServer::bindAndListen(int wantedPort, int backlog) {
    const auto fail = [&](const char *format) {
        Error(format, XmlRpcSocket::errorText().c_str());
        close();
        return false;
    };
    if (!socket_ && !(socket_ = XmlRpcSocket::create()))
        return fail("XmlRpcServer::bindAndListen: Could not create socket (%s).");
    if (!socket_->setNonBlocking())
        return fail("XmlRpcServer::bindAndListen: Could not set socket to non-blocking input mode (%s).");
    if (!socket_->setReuseAddress())
        return fail("XmlRpcServer::bindAndListen: Could not set SO_REUSEADDR socket option (%s).");
    if (!socket_->bind(wantedPort)) return fail("XmlRpcServer::bindAndListen: Could not bind to specified port (%s).");
    if (!socket_->listen(backlog))
        return fail("XmlRpcServer::bindAndListen: Could not set socket in listening mode (%s).");
    Log(2, "XmlRpcServer::bindAndListen: server listening on port %d fd %d", wantedPort, handle());
    dispatch_.addSource(*this, platform::kReadable);
    return true;
}

void XmlRpcServer::work(double seconds) {
    Log(2, "XmlRpcServer::work: waiting for a connection");
    dispatch_.work(seconds);
}

void XmlRpcServer::exit() {
    dispatch_.exit();
    platform::Shutdown(handle(), platform::SocketDirection::Both); // ends the current wait
}

int XmlRpcServer::handleEvent(int) {
    acceptConnection();
    return platform::kReadable;
}

void XmlRpcServer::acceptConnection() {
    std::unique_ptr<XmlRpcSocket> socket = socket_->accept();
    Log(2, "XmlRpcServer::acceptConnection.");
    if (!socket) {
        Error("XmlRpcServer::acceptConnection: Could not accept connection (%s).", XmlRpcSocket::errorText().c_str());
        // If there are no free file descriptors, the client stays in the queue, and the next wait would return
        // immediately.
        return kivo::sys::Sleep(100);
    }
    if (!socket->setNonBlocking())
        return Error("XmlRpcServer::acceptConnection: Could not set socket to non-blocking input mode (%s).",
                     XmlRpcSocket::errorText().c_str());
    Log(2, "XmlRpcServer::acceptConnection: creating a connection");
    dispatch_.addSource(std::make_unique<XmlRpcServerConnection>(std::move(socket), *this), platform::kReadable);
}

std::string XmlRpcServer::executeRequest(const std::string &request) const {
    try {
        XmlRpcValue parameters;
        const std::string name = parseMethodCall(request, parameters);
        Log(2, "XmlRpcServerConnection::executeRequest: server calling method '%s'", name.c_str());
        return generateResponse(runMethod(name, parameters), key);
    } catch (const XmlRpcException &error) {
        Log(2, "XmlRpcServerConnection::executeRequest: fault %s.", error.message.c_str());
        return generateFault(error);
    }
}

XmlRpcValue XmlRpcServer::runMethod(const std::string &name, XmlRpcValue &parameters) const {
    const XmlRpcServerMethod *method = lookUpMethod(name);
    if (!method && name != kMulticall) Refuse(name, ": unknown method name");
    const XmlRpcValue result = method ? method->execute(parameters) : runMulticall(parameters);
    return result.valid() ? result : XmlRpcValue("");
}

XmlRpcValue XmlRpcServer::runMulticall(XmlRpcValue &parameters) const {
    using Array = XmlRpcValue::Array;
    if (!parameters.is<Array>() || parameters.size() != 1 || !parameters[0].is<Array>())
        Refuse(kMulticall, ": Invalid argument (expected an array)");
    XmlRpcValue response;
    Array &results = response.as<Array>();
    for (XmlRpcValue &call : parameters[0].as<Array>()) {
        try {
            if (!call.hasMember("methodName") || !call.hasMember("params"))
                Refuse(kMulticall, ": Invalid argument (expected a struct with members methodName and params)");
            results.push_back(
                XmlRpcValue::arrayOf(runMethod(call.member("methodName").as<std::string>(), call.member("params"))));
        } catch (const XmlRpcException &error) {
            results.push_back(FaultOf(error));
        }
    }
    return response;
}

} // namespace XmlRpc
