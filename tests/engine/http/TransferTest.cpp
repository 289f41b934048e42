#include "engine/http/Transfer.h"

#include "tests/support/HttpServer.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

#include <sys/stat.h>

#include <future>

namespace kivo::http {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;
using tests::HttpServer;

TEST(Transfer, SendsRequestsAndReturnsAnyStatus) {
    const HttpServer server(404, "lost");
    const std::string body(2 << 20, '\0');
    const Response response = Transfer({.url = server.Url() + "/a?b", .headers = {"Name: value"}, .body = body});
    EXPECT_EQ(std::tie(response.error, response.status, response.body), std::tuple("", 404, "lost"));
    const std::string request = server.Request();
    EXPECT_TRUE(request.starts_with("POST /a?b ") && request.ends_with("\r\n\r\n" + body));
    EXPECT_THAT(request.substr(0, 300), AllOf(HasSubstr("\r\nName: value\r\n"), Not(HasSubstr("Expect"))));
    EXPECT_NE(Transfer({.url = server.Url(), .headers = {"Name: value\r\nOther: too"}}).error, "");
}

TEST(Transfer, EnforcesItsSizeLimit) {
    const HttpServer server(200, std::string(1000, 'x'));
    EXPECT_EQ(Transfer({.url = server.Url(), .sizeLimit = 1000}).body.size(), 1000u);
    const Response beyond = Transfer({.url = server.Url(), .sizeLimit = 999});
    EXPECT_TRUE(beyond.error == "The answer is too large" && beyond.body.empty());
}

TEST(Transfer, CancelsAStalledServerAfterATimeoutOrAStop) {
    const HttpServer server(0);
    std::stop_source stop;
    auto stopped = std::async([&] { return Transfer({.url = server.Url(), .timeLimit = 1h}, stop.get_token()); });
    while (server.Request().empty()) std::this_thread::sleep_for(1ms);
    stop.request_stop();
    EXPECT_NE(stopped.get().error, "");
    EXPECT_THAT(Transfer({.url = server.Url(), .timeLimit = 50ms}).error, HasSubstr("Timeout"));
}

TEST(Transfer, ReadsRegularFilesOnly) {
    const tests::TempFolder folder;
    folder.Write("a b", "bytes");
    mkfifo("pipe", 0600);
    const std::string root = "file://" + folder.Path().string();
    EXPECT_EQ(Transfer({.url = root + "/a%20b"}).body, "bytes");
    for (const std::string &url : {root, root + "/pipe", root + "/none", std::string("gopher://127.0.0.1/")})
        EXPECT_NE(Transfer({.url = url}).error, "") << url;
}

} // namespace
} // namespace kivo::http
