#include "ruvoipc/xmlrpc/XmlRpcServer.h"
#include "tests/support/Fuzz.h"

using namespace XmlRpc;

std::vector<std::string> FuzzSeeds() {
    return {"<methodName>system.multicall</methodName><params><param><value><array><data><value><struct>"
            "<member><name>methodName</name><value>echo</value></member>"
            "<member><name>params</name><value><i4>1</i4></value></member></struct></value></data></array></value>",
            "<methodName>echo</methodName><params><param><value><double>1e3</double></value></param>"
            "<param><value><base64>QQ==</base64></value></param><param><value><boolean>1</boolean></value></param>"
            "<param><value><dateTime.iso8601>20160630T07:42:08</dateTime.iso8601></value></param>"
            "<param><value><string>&lt;</string></value></param></params>"};
}

void FuzzOne(std::span<const uint8_t> input) {
    XmlRpcServer server({});
    server.setIntrospection(true);
    server.registerMethod("echo", {[](XmlRpcValue &parameters) { return parameters; }});
    server.executeRequest({input.begin(), input.end()});
}
