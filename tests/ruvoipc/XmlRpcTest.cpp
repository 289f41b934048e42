#include "ruvoipc/IdText.h"
#include "ruvoipc/xmlrpc/Log.h"
#include "ruvoipc/xmlrpc/XmlRpcClient.h"
#include "ruvoipc/xmlrpc/XmlRpcServer.h"

#include <gmock/gmock.h>

#include <sys/resource.h>

#include <thread>

using namespace XmlRpc;
using testing::HasSubstr;

namespace {

constexpr BodyKey kKey = {1, 2, 3};

std::string Enciphered(std::string text) { return encipher(text, kKey), text; }
std::string Value(const std::string &content) { return "<value>" + content + "</value>"; }
std::string Array(const std::string &elements) { return Value("<array><data>" + elements + "</data></array>"); }
std::string Member(const std::string &name, const std::string &value) {
    return "<member><name>" + name + "</name>" + value + "</member>";
}
std::string Struct(const std::string &members) { return Value("<struct>" + members + "</struct>"); }
std::string Fault(const std::string &text) {
    return Struct(Member("faultCode", Value("<int>-1</int>")) + Member("faultString", Value(text)));
}

std::string Repeated(const std::string &text, int count) {
    std::string all;
    while (count-- > 0) all += text;
    return all;
}

TEST(XmlRpcValue, KeepsItsXmlOrWritesTheStandardForm) {
    const std::string same = "=",
                      deepest = Repeated("<value><array><data>", 64) + Repeated("</data></array></value>", 64);
    for (auto [xml, written] : std::vector<std::pair<std::string, std::string>>{
             {Value("<boolean>1</boolean>"), same},
             {Value("<boolean>2</boolean>"), ""},
             {" \n" + Value(" <i4> -5</i4>"), Value("<int>-5</int>")},
             {Value("<int>99999999999</int>"), Value("<int>2147483647</int>")},
             {Value("<int></int>"), ""},
             {Value("<double>1.5</double>"), Value("<double>1.500000</double>")},
             {Value(""), same},
             {Value(" &lt;&gt;&amp;&apos;&quot;"), same},
             {Value("<string>x&y</string>"), Value("x&amp;y")},
             {"<value>cut", ""},
             {Value("<nil/>"), ""},
             {Value("<dateTime.iso8601>20160630T07:42:08</dateTime.iso8601>"), same},
             {Value("<dateTime.iso8601>20160630</dateTime.iso8601>"), ""},
             {Value("<base64>" + Repeated("QUJD", 18) + "\nQQ==</base64>"), same},
             {Array(Value("a") + Array("")), same},
             {Struct(Member("b&lt;", Value("1")) + Member("a", Value("2")) + Member("a", Value("3"))),
              Struct(Member("a", Value("2")) + Member("b&lt;", Value("1")))},
             {Struct(Member("a", "")), ""},
             {deepest, same},
             {Array(deepest), ""}}) {
        size_t position = 0;
        EXPECT_EQ(XmlRpcValue(xml, position).toXml(), written == same ? xml : written) << xml;
        EXPECT_EQ(position, written.empty() ? 0 : xml.size()) << xml;
    }
}

TEST(XmlRpcValue, HasTheTypeOfItsFirstUse) {
    XmlRpcValue values = XmlRpcValue::arrayOf(1, "a");
    EXPECT_EQ(values[3].as<int>(), 0);
    EXPECT_EQ(values.size(), 4u);
    EXPECT_THROW(values[3].as<std::string>(), XmlRpcException);
    EXPECT_THROW(std::as_const(values)[4], XmlRpcException);
    EXPECT_THROW(values.member("a"), XmlRpcException);
}

TEST(XmlRpcServer, EncryptsResultsButNotFaults) {
    XmlRpcServer server(kKey);
    server.registerMethod("twice", {[](XmlRpcValue &parameters) { return XmlRpcValue(2 * parameters[0].as<int>()); }});
    server.setIntrospection(true);
    const auto call = [](std::string name, std::string parameters) {
        return Struct(Member("methodName", Value(name)) + Member("params", Array(parameters)));
    };
    const std::string two = Value("<int>2</int>"), four = Value("<int>4</int>"),
                      tooDeep = "twice: Invalid argument (nested too deeply or malformed)";
    for (auto [method, parameter, answer] : std::vector<std::array<std::string, 3>>{
             {"twice", two, four},
             {"twice", "<value><what>", Value("<int>0</int>")},
             {"twice", Value("a"), Fault("type error")},
             {"", "", Fault(": unknown method name")},
             {"twice", Repeated("<value><array><data>", 100000), Fault(tooDeep)},
             {"twice", Repeated("<value><int>1<param>", 100000), Fault(tooDeep)},
             {"system.listMethods", "",
              Array(Value("system.listMethods") + Value("system.methodHelp") + Value("twice") +
                    Value("system.multicall"))},
             {"system.methodHelp", Value("system.methodHelp"), Value("Retrieve the help string for a named method")},
             {"system.methodHelp", Value("a"), Fault("system.methodHelp: Unknown method name")},
             {"system.multicall", two, Fault("system.multicall: Invalid argument (expected an array)")},
             {"system.multicall", Array(two + call("a", "") + call("system.multicall", Array(call("twice", two)))),
              Array(Fault("system.multicall: Invalid argument (expected a struct with members methodName and params)") +
                    Fault("a: unknown method name") + Array(Array(Array(four))))}}) {
        const std::string start = "<?xml version=\"1.0\"?>\r\n<methodResponse>";
        const std::string body =
            answer.starts_with("<value><struct>")
                ? start + "<fault>\r\n\t" + answer + "\r\n</fault></methodResponse>\r\n"
                : Enciphered(start + "<params><param>\r\n\t" + answer + "\r\n</param></params></methodResponse>\r\n");
        EXPECT_EQ(server.executeRequest("<methodName>" + method + "</methodName><params><param>" + parameter +
                                        "</param></params>"),
                  "HTTP/1.1 200 OK\r\nServer: XMLRPC++ 0.7\r\nCache-Control: no-cache\r\nPragma: "
                  "no-cache\r\nContent-Type: text/xml\r\nConnection: close\r\nContent-Length: " +
                      std::to_string(body.size()) + "\r\n\r\n" + body)
            << method << " " << answer;
    }
}

TEST(XmlRpcServer, ContinuesAfterKeptAndClosedConnections) {
    XmlRpcServer server(kKey);
    int lost = 0;
    server.onConnectionLost = [&] { ++lost; };
    ASSERT_TRUE(server.bindAndListen(0, 5));
    enum Ending { Kept, Closed, Lost };
    const std::string post = "POST /RPC2 HTTP/1.1\r\n", length = "content-LENGTH: 3\r\n\r\n";
    for (auto [header, fate] : std::vector<std::pair<std::string, Ending>>{
             {"POST /RPC2x HTTP/1.1\r\n" + length, Lost},
             {"GET /RPC2 HTTP/1.1\r\n" + length, Lost},
             {post + "\r\n", Lost},
             {post + "Content-length: 0\r\n\r\n", Lost},
             {post + "Content-length: 16777217\r\n\r\n", Lost},
             {post + std::string(kMaxHeaderSize, 'x'), Lost},
             {"post /rpc2 HTTP/1.1\nContent-length: 3\n\n", Kept},
             {post + "Connection: Close\r\n" + length, Closed},
             {"POST /RPC2 HTTP/1.0\r\n" + length, Closed},
             {"POST /RPC2 HTTP/1.0\r\nConnection: Keep-Alive\r\n" + length, Kept}}) {
        SCOPED_TRACE(header.substr(0, 80));
        auto caller = XmlRpcSocket::create();
        ASSERT_EQ(caller->connect("127.0.0.1", server.port()), Step::Done);
        caller->setNonBlocking();
        std::string answers;
        Step state = Step::WantsRead;
        const auto runUntil = [&](auto condition) {
            for (bool isAtEnd; state == Step::WantsRead && !condition();
                 state = caller->nbRead(answers, SIZE_MAX, isAtEnd))
                server.work(0.001);
        };
        for (int round = 0; round < (fate == Kept ? 2 : 1); ++round) {
            answers.clear();
            for (const std::string &piece : {header, std::string("a"), std::string("bc")}) {
                size_t written = 0;
                do server.work(0);
                while (caller->nbWrite(piece, written) == Step::WantsWrite);
            }
            runUntil([&] { return fate == Kept && answers.ends_with("</methodResponse>\r\n"); });
            EXPECT_EQ(answers.empty(), fate == Lost);
        }
        EXPECT_EQ(std::exchange(lost, 0), fate == Lost);
        caller.reset();
        while (fate == Kept && std::exchange(lost, 0) == 0) server.work(0.001);
    }
}

TEST(XmlRpcServer, LogsLittleWhileNoFileDescriptorIsFree) {
    struct Counter final : XmlRpcErrorHandler {
        void error(const char *) override { ++errors; }
        int errors = 0;
    } counter;
    XmlRpcErrorHandler &usual = getErrorHandler();
    XmlRpcServer server(kKey);
    int lost = 0;
    server.onConnectionLost = [&] { ++lost; };
    ASSERT_TRUE(server.bindAndListen(0, 5));
    const auto connect = [&] {
        auto caller = XmlRpcSocket::create();
        EXPECT_EQ(caller->connect("127.0.0.1", server.port()), Step::Done);
        return caller;
    };
    const auto workUntilLost = [&](int count) {
        while (lost < count) server.work(0.001);
    };
    setErrorHandler(counter);
    // The sanitizer checks the first call of each class, and needs file descriptors for that. So make those calls now.
    Error("%s", "");
    connect().reset();
    workUntilLost(1);
    counter.errors = 0;

    auto caller = connect();
    rlimit usualLimit;
    getrlimit(RLIMIT_NOFILE, &usualLimit);
    const rlimit none = {1, usualLimit.rlim_max};
    setrlimit(RLIMIT_NOFILE, &none);
    const auto begin = std::chrono::steady_clock::now();
    while (counter.errors < 3) server.work(0.05);
    const auto time = std::chrono::steady_clock::now() - begin;
    setrlimit(RLIMIT_NOFILE, &usualLimit);
    setErrorHandler(usual);
    EXPECT_LE(counter.errors * std::chrono::milliseconds(100), time);

    caller.reset();
    workUntilLost(2);
}

TEST(XmlRpcClient, ReconnectsAfterEachFailure) {
    const auto listener = XmlRpcSocket::create();
    ASSERT_TRUE(listener->bind(0) && listener->listen(5));
    XmlRpcClient client("localhost", listener->boundPort(), kKey);
    const std::string body = "<?xml "
                             "version=\"1.0\"?>\r\n<methodCall><methodName>m</methodName>\r\n<params><param><value>a</"
                             "value></param></params></methodCall>\r\n";
    const std::string request =
        "POST /RPC2 HTTP/1.1\r\nUser-Agent: XMLRPC++ 0.7\r\nHost: localhost:" + std::to_string(listener->boundPort()) +
        "\r\nContent-Type: text/xml\r\nContent-length: " + std::to_string(body.size()) + "\r\n\r\n" + Enciphered(body);
    const auto framed = [](std::string xml) {
        return "HTTP/1.1 200 OK\nContent-Length: " + std::to_string(xml.size()) + "\n\n" + Enciphered(xml);
    };
    const std::string good = framed("<methodResponse><params> <param>" + Value(std::string(9000, 'x')));
    for (auto [answer, error] : std::vector<std::pair<std::string, const char *>>{
             {"", ""},
             {good.substr(0, 100), "EOF while reading response"},
             {"HTTP/1.1 200 OK\r\n", "EOF while reading header"},
             {"HTTP/1.1 200 OK\r\n\r\n", "No Content-length specified"},
             {"Content-length: 0\r\n\r\n", "Invalid Content-length specified (0)."},
             {std::string(kMaxHeaderSize, 'x'), "header too long"},
             {framed("<methodResponse><what>"), "no param or fault tag"},
             {framed("<methodResponse><fault><value><what>"), "Invalid response value"},
             {good, nullptr}}) {
        std::jthread peer([&, answer = answer] {
            const auto socket = listener->accept();
            std::string received;
            bool isAtEnd;
            socket->nbRead(received, request.size(), isAtEnd);
            EXPECT_EQ(received, request);
            size_t written = 0;
            socket->nbWrite(answer, written);
        });
        XmlRpcValue result;
        testing::internal::CaptureStderr();
        EXPECT_EQ(client.execute("m", "a", result), !error);
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(error ? error : ""));
        EXPECT_EQ(result.as<std::string>().size(), error ? 0u : 9000u);
        if (answer.starts_with("HTTP/1.1 200 OK\n")) client.close(); // it may not have noticed yet that the peer closed
    }
}

TEST(BridgeTexts, ParsesChannelIds) {
    using namespace kivo::ruvoipc;
    EXPECT_EQ(IntToIdText(INT_MIN), "T2147483648");
    for (auto [text, number, first, second] : {std::tuple("T15", -15, -15, 0),
                                               {"12-34", 0, 12, 34},
                                               {"t7-3", 0, -7, 0},
                                               {"0-5", 0, 0, 0},
                                               {"-7", 0, 0, 0},
                                               {"T", 0, 0, 0}}) {
        int room, channel;
        EXPECT_EQ(ParseIdPair(text, room, channel), first == 0) << text;
        EXPECT_EQ(std::tuple(IdTextToInt(text), room, channel), std::tuple(number, first, second)) << text;
    }
}

} // namespace
