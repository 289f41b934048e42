/*
 * Tests the HTTP client, its proxy handshakes and its URL helpers against scripted servers on
 * loopback. A test gives a Peer the expected end of each request and the reply to it, and the Peer
 * plays them on its own thread while the client runs on the test thread. Finish stops that thread
 * and returns all received bytes, which many tests compare with the exact request text. Scripts
 * must cover every connection that the client makes.
 */
#include "tests/netbase/Helpers.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

using namespace kivo::netbase;
using namespace std::literals;

namespace {

struct Exchange {
    std::string requestEnd, reply; // `requestEnd` is how the request ends, `reply` is the answer
};

// A server that answers each connection with its exchanges, and then closes it. Without exchanges it stays silent until
// the caller closes the connection.
class Peer : public Listener {
public:
    // Joins the thread before the base class closes the socket that the thread uses.
    ~Peer() { Finish(); }
    // The lists are copied into the thread, so callers may pass temporaries. With `repeatsLast`
    // the index stops at the last connection. Without it, a connection beyond the list makes `at`
    // throw on the thread, which ends the program.
    void Play(std::vector<std::vector<Exchange>> connections, bool repeatsLast = false) {
        thread_ = std::thread([=, this] {
            // Adding 1 turns the error value -1 into 0, which ends the loop, and `--peer` below
            // restores the descriptor.
            for (size_t i = 0; int peer = netbase_sock_accept(socket, nullptr) + 1;
                 i += !repeatsLast || i + 1 < connections.size()) {
                Serve(--peer, connections.at(i));
                netbase_sock_close(peer);
            }
        });
    }
    std::string Url(std::string path = "") const { return "http://127.0.0.1:" + Port() + path; }
    std::string Finish() {
        // Wakes the thread if it is blocked in accept. The join then makes `received_` readable
        // without a lock. A second call finds nothing to join and returns the same text.
        netbase_sock_shutdown(socket, 2);
        if (thread_.joinable()) thread_.join();
        return received_;
    }

private:
    void Serve(int peer, const std::vector<Exchange> &exchanges) {
        for (const Exchange &exchange : exchanges) {
            std::string requestEnd;
            // Reads single bytes so that nothing after the expected end is taken from the next
            // exchange. If the client closes first, the loop ends as well, and what has arrived is
            // still recorded.
            for (char byte; !requestEnd.ends_with(exchange.requestEnd) && netbase_sock_recv(peer, &byte, 1, 0) == 1;)
                requestEnd += byte;
            received_ += requestEnd;
            netbase_sock_send_all(peer, exchange.reply.data(), int(exchange.reply.size()));
        }
    }
    std::thread thread_;
    std::string received_;
};

const std::string kEnd = "\r\n\r\n", kOk = "HTTP/1.1 200 OK\r\n", kHello = kOk + "Content-Length: 5\r\n\r\nhello";
const std::string kChunked = kOk + "Transfer-Encoding: chunked\r\n\r\n";
// Long enough that a slow machine does not change a result. Tests of the timeout itself pass 50 or
// less.
constexpr int kPatience = 120000;

// The exact text of a GET request. `more` has to stand before the Connection field because the
// tests compare whole strings.
std::string Get(std::string target, std::string host, std::string more = "") {
    return "GET " + target + " HTTP/1.1\r\nHost: " + host + "\r\nUser-Agent: Mozilla/4.0 (ineturl)\r\n" + more +
           "Connection: Close" + kEnd;
}

TEST(Url, FetchesAllKindsOfBodiesAndReturnsErrors) {
    // Compared again at the end: neither successes nor failures may leave allocator memory in use.
    const size_t memory = netbase_kmem_usage(nullptr, nullptr);
    const std::string large(70000, 'x');
    // A successful result is the body size. Leading zeros make a length octal, so 010 takes 8 of
    // the 10 bytes. Without a length the body lasts until the connection closes. A range of 0-5
    // promises six bytes, so five are kBroken, like a short Content-Length or chunk. Malformed
    // chunk sizes and oversized lines or headers are kRefused. In both cases the bytes that came
    // before the error stay in the body: a chunk of 3 with "hello" leaves "hel".
    for (auto [answer, result, bytes] : std::vector<std::tuple<std::string, int, std::string>>{
             {kHello + "more", 5, "hello"},
             {"Http/1.0 206\ncontent-length : 010\n\n0123456789", 8, "01234567"},
             {kOk + "\r\n" + large, 70000, large},
             {kChunked + "2;a\r\nhe\r\n3 b\r\nllo\r\n0\r\n\r\n", 5, "hello"},
             {kOk + "Content-Length: 6\r\n\r\nhello", kBroken, "hello"},
             {kOk + "Content-Range: bytes 0-5/6\r\n\r\nhello", kBroken, "hello"},
             {kChunked + "6\r\nhello", kBroken, "hello"},
             {kChunked + "5\r\nhello\r\n-1\r\n\r\n\r\n", kRefused, "hello"},
             {kChunked + "3\r\nhello\r\n0\r\n\r\n", kRefused, "hel"},
             {kChunked + "5\r\nhello\r\nworld\r\n\r\n", kRefused, "hello"},
             {kChunked + large, kRefused, ""},
             {kOk + "A: " + large, kRefused, ""},
             {kOk + std::string(40000, ' ') + "a\n" + std::string(40000, ' ') + "b\n\n", kRefused, ""},
             {kOk + "Content-Range: lines 0-5\r\n\r\n", kBroken, ""},
             {kOk + "Content-Range: bytes */6\r\n\r\n", kRefused, ""},
             {"HTTP/1.1 404 No\r\n\r\n", kNotFound, ""},
             {"HTTP/1.1 100 Continue\r\n\r\n" + kHello, kRefused, ""},
             {"HTTP/1.", kBroken, ""}}) {
        Peer peer;
        peer.Play({{{kEnd, answer}}});
        // The old text must be gone afterwards, even if the fetch fails without a body.
        Text body("old");
        EXPECT_EQ(netbase_url_fetch(peer.Url().c_str(), &body, "", kPatience, nullptr), result) << answer.substr(0, 80);
        EXPECT_EQ(body.Get(), bytes) << answer.substr(0, 80);
        EXPECT_EQ(peer.Finish(), Get("/", "127.0.0.1:" + peer.Port()));
    }
    EXPECT_EQ(netbase_kmem_usage(nullptr, nullptr), memory);
}

TEST(Http, KeptConnectionsReadEachResponseCompletely) {
    // `last` lacks the empty line that ends a chunked response, so that trailing fields can be put
    // in between.
    const std::string last = kChunked + "2\r\nhe\r\n3\r\nllo\r\n0\r\n", field = "X-Sum: 1\r\n";
    std::string fields;
    for (int i = 0; i < 8000; ++i) fields += field; // more than the limit for headers
    Peer peer;
    // All five responses share one connection. If the client left part of the trailing fields
    // unread, the next response would start in the middle of them.
    peer.Play({{{kEnd, last + "\r\n"},
                {kEnd, last + field + "\r\n"},
                {kEnd, last + field + field + "\r\n"},
                {kEnd, kHello},
                {kEnd, last + fields}}});
    HttpChannel *channel = netbase_http_create();
    netbase_http_connect(channel, ("127.0.0.1:" + peer.Port()).c_str());
    // The last response has 8000 fields of 10 bytes, 80000 in all. It is refused, but its body is
    // complete because the fields come after the data.
    for (int result : {kComplete, kComplete, kComplete, kComplete, kRefused}) {
        Text body;
        netbase_http_request(channel, kGet, "/", nullptr, -1, nullptr);
        EXPECT_EQ(netbase_http_read_all(channel, &body, kPatience), result);
        EXPECT_EQ(body.Get(), "hello");
    }
    netbase_http_destroy(channel);
}

TEST(Url, RefusesInvalidUrlsAndProxies) {
    Text body;
    EXPECT_EQ(netbase_url_fetch("HTTP://127.0.0.1", &body, nullptr, 0, nullptr), -1003);
    // The first proxy has no port and the second an unknown type. The URL itself passes without a
    // scheme.
    for (const char *proxy : {"HTTP\n127.0.0.1", "FTP\n127.0.0.1\n1"})
        EXPECT_EQ(netbase_url_fetch("127.0.0.1", &body, proxy, 0, nullptr), -1004);
    Peer gone;
    // Cut to 16 bits, this would be the port of the listening peer: 65536 + 40000 = 105536 would
    // become 40000. The fetch must report an error instead of connecting there.
    const std::string wrapped = "http://127.0.0.1:" + std::to_string(65536 + netbase_addr_port(&gone.address));
    for (const char *url : {"http:///a", "http://127.0.0.999/a", wrapped.c_str()})
        EXPECT_EQ(netbase_url_fetch(url, &body, nullptr, kPatience, nullptr), -1005) << url;
    // After the shutdown the port refuses connections, but the socket still holds it, so no other
    // program can take it.
    gone.Finish();
    EXPECT_EQ(netbase_url_fetch(gone.Url().c_str(), &body, nullptr, kPatience, nullptr), kBroken);
}

TEST(Url, FollowsRedirectsUntilTheTimeout) {
    Peer peer, circle, silent;
    // The target has no scheme and uses another host name, which must show up in the second
    // request. `Finish` returns both requests in one string, hence EndsWith below.
    peer.Play(
        {{{kEnd, "HTTP/1.1 302 Go\r\nContent-Length: 1\r\nLocation: localhost:" + peer.Port() + "/b?c" + kEnd + "x"}},
         {{kEnd, kHello}}});
    Text body;
    int status = 0;
    EXPECT_EQ(netbase_url_fetch(peer.Url("/a").c_str(), &body, nullptr, kPatience, &status), 5);
    EXPECT_EQ(status, 200);
    EXPECT_THAT(peer.Finish(), testing::EndsWith(Get("/b?c", "localhost:" + peer.Port())));

    // This peer redirects to itself forever, so the timeout has to cover the whole chain and not
    // just one request.
    circle.Play({{{kEnd, "HTTP/1.1 301 Go\r\nLocation: " + circle.Url() + kEnd}}}, true);
    EXPECT_EQ(netbase_url_fetch(circle.Url().c_str(), &body, nullptr, 50, nullptr), -6);
    // Nothing accepts this connection. It waits in the queue of the listening socket, so the
    // client connects but gets no answer.
    EXPECT_EQ(netbase_url_fetch(silent.Url().c_str(), &body, nullptr, 50, nullptr), -6);
}

TEST(Url, PostsDataAndReadsInParts) {
    Peer peer;
    peer.Play({{{"a=1&b", kHello}}});
    // Not zero, so that the check below proves that a success sets it.
    int error = 1;
    UrlHandle *url = netbase_url_open(peer.Url("/form").c_str(), "a=1", 3, "Accept: all\r\n", nullptr, &error);
    ASSERT_EQ(error, 0);
    char bytes[3];
    // The peer replies after "a=1&b", and so far "a=1" has been sent. The missing part is written
    // next, and the length field keeps its 3.
    EXPECT_EQ(netbase_url_read(url, bytes, 3, 5), kNothingYet);
    netbase_url_write(url, "&b", 2);
    // The five bytes arrive as 3 and 2, and the end is reported by a separate read.
    EXPECT_EQ(netbase_url_read(url, bytes, 3, kPatience), 3);
    EXPECT_EQ(netbase_url_read(url, bytes, 3, kPatience), 2);
    EXPECT_EQ(netbase_url_read(url, bytes, 3, kPatience), kComplete);
    // The header text includes the empty line, so it is the whole reply without the five bytes of
    // "hello".
    EXPECT_STREQ(url->channel->header_text.data.text, kHello.substr(0, kHello.size() - 5).c_str());
    EXPECT_EQ(netbase_http_request(url->channel, kGet, "/", "x", 1, nullptr), -1);
    netbase_url_close(url);
    EXPECT_EQ(peer.Finish(), "POST /form HTTP/1.1\r\nHost: 127.0.0.1:" + peer.Port() +
                                 "\r\nContent-Length: 3\r\nConnection: Close\r\nAccept: all\r\n\r\na=1&b");
}

TEST(Url, SupportsAllTypesOfProxies) {
    // A server reached directly or through SOCKS gets the path alone and a host without the
    // default port. An HTTP proxy gets the full URL and the port.
    const Exchange direct = {Get("/a", "10.1.2.3"), kHello};
    // A SOCKS5 request with the host as a name: its length 8, its text, and port 0x0050 = 80. The
    // literal is split because the digits of the host would otherwise continue the hex escape. The
    // `s` suffix keeps the zero bytes.
    const Exchange target = {"\5\1\0\3\x08"s
                             "10.1.2.3\0\x50"s,
                             "\5\0\0\1\0\0\0\0\0\0"s};
    // The SOCKS5 replies differ in their address: 4 bytes, a name with its length, or 16 bytes,
    // each followed by a 2-byte port. The client must skip exactly that much, or the rest would
    // precede the HTTP reply. "bWU6" is "me:" in Base64, a user with an empty password.
    for (auto [type, login, exchanges] : std::vector<std::tuple<std::string, std::string, std::vector<Exchange>>>{
             {"http", "", {{Get("http://10.1.2.3:80/a", "10.1.2.3:80"), kHello}}},
             {"HTTP",
              "\nme",
              {{Get("http://10.1.2.3:80/a", "10.1.2.3:80", "Proxy-Authorization: Basic bWU6\r\n"), kHello}}},
             {"Sock4", "", {{"\4\1\0\x50\x0A\1\2\3\0"s, "\0\x5A......"s}, direct}},
             {"SOCKS", "", {{"\5\1\0"s, "\5\0"s}, target, direct}},
             {"SOCKS", "", {{"\5\1\0"s, "\5\0"s}, {target.requestEnd, "\5\0\0\3\1a\0\0"s}, direct}},
             {"SOCKS", "", {{"\5\1\0"s, "\5\0"s}, {target.requestEnd, "\5\0\0\4"s + std::string(18, 'a')}, direct}},
             {"SOCKS5", "\nme\npw", {{"\5\2\0\2"s, "\5\2"}, {"\1\2me\2pw", "\1\0"s}, target, direct}}}) {
        Peer proxy;
        proxy.Play({exchanges});
        Text body;
        int status = 0;
        EXPECT_EQ(netbase_url_fetch("http://10.1.2.3:80/a", &body,
                                    (type + "\n127.0.0.1\n" + proxy.Port() + login).c_str(), kPatience, &status),
                  5)
            << type;
        EXPECT_EQ(status, 200) << type;
        std::string expected;
        for (const Exchange &exchange : exchanges) expected += exchange.requestEnd;
        EXPECT_EQ(proxy.Finish(), expected);
    }
}

TEST(Proxy, ReturnsHandshakeErrorsAndKeepsTheData) {
    // SOCKS5 stores the length of a user name in one byte, so 382 characters cannot be sent.
    const std::string connect = "CONNECT 10.1.2.3:80 HTTP/1.0\r\n", longName(382, 'u');
    const Exchange greeting = {"\5\2\0\2"s, "\5\2"};
    // An empty script closes the connection at once. "never" keeps it open until the client closes
    // it, so the error for 1023 bytes without a line end cannot come from a closed connection. A
    // SOCKS4 reply has 8 bytes: two of them give 20, a complete refusal gives 21.
    for (auto [type, user, exchanges, error] : std::vector<std::tuple<int, const char *, std::vector<Exchange>, int>>{
             {kHttpTunnel, "me", {{connect + "Proxy-Authorization: Basic bWU6cHc=" + kEnd, kOk + "\r\n!"}}, 0},
             {kHttpTunnel, nullptr, {{connect + "\r\n", "HTTP/1.0 407 Who" + kEnd}}, 11},
             {kHttpTunnel, nullptr, {{kEnd, std::string(1023, 'x')}, {"never", ""}}, 10},
             {kHttpTunnel, longName.c_str(), {}, 3},
             {kSocks4, nullptr, {{"\3\0"s, "\0\x5A"s}}, 20},
             {kSocks4, nullptr, {{"\3\0"s, "\0\x5B......"s}}, 21},
             {kSocks5, nullptr, {{"\1\0"s, "\5\2"}}, 32},
             {kSocks5, "me", {{greeting.requestEnd, "\5\xFF"}}, 33},
             {kSocks5, longName.c_str(), {}, 40},
             {kSocks5, "me", {greeting, {"pw", "\1\1"}}, 42},
             {kSocks5, "me", {{greeting.requestEnd, "\5\0"s}, {"\0\x50"s, "\5\4........"}}, 52},
             {4, nullptr, {{"never", ""}}, 100}}) {
        Peer proxy;
        proxy.Play({exchanges});
        NetAddress target;
        TcpStream *stream = netbase_tcp_create(nullptr);
        netbase_tcp_set_proxy(stream, type, &proxy.address, user, "pw");
        // Zero means that connecting has begun. The steps below carry out the handshake until the
        // state changes.
        ASSERT_EQ(netbase_tcp_connect(stream, netbase_addr_make(&target, "10.1.2.3", 80)), 0);
        while (stream->state == kConnecting) netbase_tcp_step(stream), netbase_sleep_ms(1);
        EXPECT_EQ(stream->proxy.error, error);
        netbase_tcp_poll(stream, kReadable, -1);
        // The "!" arrives together with the proxy's headers, so the handshake must leave it for
        // the reader.
        EXPECT_EQ(netbase_tcp_read_byte(stream), error ? -3 : '!');
        netbase_tcp_destroy(stream);
    }
}

TEST(Url, DownloadsFilesAndPrintsTheProgress) {
    kivo::tests::TempFolder folder;
    // The download returns 0 for HTTP errors too, so the printed text is what tells them apart. An
    // unknown length is printed as -1 and 0%.
    for (auto [answer, printed] : {std::pair(kHello, "read: 5/5 (100%)\nsuccessful\n"),
                                   {kOk + "\r\nhello", "read: 5/-1 (0%)\nsuccessful\n"},
                                   {"HTTP/1.1 404\r\n", "error: 404 page not find\n"},
                                   {"HTTP/1.1 500\r\n", "error: -5\n"}}) {
        Peer peer;
        peer.Play({{{kEnd, answer}}});
        testing::internal::CaptureStdout();
        EXPECT_EQ(netbase_url_download(peer.Url().c_str(), "file"), 0);
        EXPECT_EQ(testing::internal::GetCapturedStdout(), printed);
        // The file from the round before has to be emptied, even when an error brings no body.
        EXPECT_EQ(folder.Read("file"), answer.ends_with("hello") ? "hello" : "");
    }
    // The folder "no" does not exist, so the file cannot be created. The temporary peer never
    // answers, so the result does not come from a response.
    EXPECT_EQ(netbase_url_download(Peer().Url().c_str(), "no/folder"), -1);
}

TEST(Url, JoinsRelativeUrls) {
    for (auto [base, reference, joined] : {std::tuple("http://a/b/c", "http://d", "http://d"),
                                           {"http://a/b/c", "/d", "http://a/d"},
                                           {"http://a", "/d", "http://a/d"},
                                           {"http://a/b/c", "d", "http://a/b/d"},
                                           {"http://a", "d", "http://a/d"},
                                           {"a", "d", "a/d"}}) {
        Text result;
        netbase_url_join_str(&result, base, reference);
        EXPECT_EQ(result.Get(), joined);
    }
}

} // namespace
