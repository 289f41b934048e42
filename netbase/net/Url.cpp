#include "netbase/net/Url.h"

#include "engine/common/ByteText.h"
#include "netbase/Inside.h"
#include "netbase/text/Numbers.h"
#include "netbase/text/StringList.h"

#include <cstdio>
#include <memory>
#include <optional>
#include <vector>

namespace kivo::netbase {

namespace {

constexpr int kTimeIsUp = -6;
constexpr std::string_view kScheme = "http://";

struct Close {
    void operator()(UrlHandle *url) const { netbase_url_close(url); }
};
using OpenUrl = std::unique_ptr<UrlHandle, Close>;

struct UrlParts {
    explicit UrlParts(std::string_view url) {
        if (const size_t mark = url.find("://"); mark != url.npos) {
            scheme = url.substr(0, mark);
            url.remove_prefix(mark + 3);
        }
        host = url.substr(0, url.find('/'));
        if (host.size() < url.size()) path = url.substr(host.size());
    }
    std::string scheme = "http", host, path = "/";
};

struct Proxy {
    int type = kNoProxy; // kHttpTunnel means an HTTP proxy that gets the whole URL
    std::string host;
    int port = 0;
    std::optional<std::string> user;
    std::string password;
};

std::optional<Proxy> ReadProxy(const char *description) {
    constexpr std::pair<std::string_view, ProxyType> kTypes[] = {{"HTTP", kHttpTunnel}, {"SOCKS4", kSocks4},
                                                                 {"SOCK4", kSocks4},    {"SOCKS", kSocks5},
                                                                 {"SOCKS5", kSocks5},   {"SOCK5", kSocks5}};
    if (TextOf(description).empty()) return Proxy();
    StringList *fields = netbase_list_split(description, -1, "\n", 1);
    const auto field = [&](int index) { return std::string(TextOf(netbase_list_item(fields, index))); };
    std::optional<Proxy> proxy;
    for (auto [name, type] : kTypes)
        if (netbase_list_item(fields, 2) && UpperCased(field(0)) == name)
            proxy = {type, field(1), netbase_parse_long(field(2).c_str(), nullptr, 0), std::nullopt, field(4)};
    if (proxy && netbase_list_item(fields, 3)) proxy->user = field(3);
    netbase_list_delete(fields);
    return proxy;
}

// Returns false if it cannot start to connect. Never bypasses the proxy.
bool Connect(UrlHandle &url, const Proxy &proxy) {
    const char *host = url.host.data.text;
    if (proxy.type != kHttpTunnel)
        return netbase_http_set_proxy(url.channel, proxy.type, proxy.host.c_str(), proxy.port,
                                      proxy.user ? proxy.user->c_str() : nullptr, proxy.password.c_str()) == 0 &&
               netbase_http_connect(url.channel, host) == 0;
    SetText(&url.proxy_endpoint, proxy.port == 80 ? proxy.host : proxy.host + ":" + std::to_string(proxy.port));
    return netbase_http_connect(url.channel, url.proxy_endpoint.data.text) == 0 &&
           SetText(&url.channel->host_header, host);
}

int Begin(UrlHandle &url, const char *address, const void *data, int length, const char *headers,
          const char *description) {
    for (Value *string : {&url.target, &url.host, &url.proxy_endpoint}) netbase_val_init(string, kString);
    if (!(url.channel = netbase_http_create())) return -2;
    const UrlParts parts(TextOf(address));
    if (parts.scheme != "http") return -3;
    const std::optional<Proxy> proxy = ReadProxy(description);
    if (!proxy) return -4;
    const bool isAsked = proxy->type == kHttpTunnel;
    if (!SetText(&url.host, parts.host) || !SetText(&url.target, isAsked ? TextOf(address) : parts.path)) return -1;
    if (!Connect(url, *proxy)) return -5;

    std::string lines;
    if (isAsked && proxy->user)
        lines = "Proxy-Authorization: Basic " + common::EncodeBase64(*proxy->user + ":" + proxy->password) + "\r\n";
    lines.append("Connection: Close\r\n").append(TextOf(headers));
    const bool isPost = data && length >= 0;
    netbase_http_request(url.channel, isPost ? kPost : kGet, url.target.data.text, data, isPost ? length : -1,
                         lines.c_str());
    netbase_url_update(&url);
    return 0;
}

int ReadBody(UrlHandle *url, Value *body, int64_t deadline) {
    for (char piece[8192];;) {
        const int count = netbase_url_read(url, piece, sizeof piece, 20);
        if (count < kNothingYet) return count;
        if (count > 0 && !netbase_val_append_text(body, piece, count)) return -2000;
        if (netbase_clock_ms() >= deadline) return kTimeIsUp;
    }
}

int Join(Value *result, std::string_view base, std::string_view reference) {
    std::string front;
    if (reference.starts_with('/'))
        front = base.substr(0, base.find('/', kScheme.size()));
    else if (const size_t last = base.rfind('/'); !reference.starts_with(kScheme))
        front = std::string(last < kScheme.size() ? base : base.substr(0, last)) + "/";
    SetText(result, front.append(reference));
    return 0;
}

} // namespace

UrlHandle *netbase_url_open(const char *address, const void *data, int length, const char *headers, const char *proxy,
                            int *error) {
    OpenUrl url(New<UrlHandle>());
    const int result = url ? Begin(*url, address, data, length, headers, proxy) : -1;
    StoreResult(error, result);
    return result == 0 ? url.release() : nullptr;
}

void netbase_url_close(UrlHandle *url) {
    if (!url) return;
    netbase_http_destroy(url->channel);
    for (Value *string : {&url->target, &url->host, &url->proxy_endpoint}) netbase_val_clear(string);
    Delete(url);
}

int netbase_url_read(UrlHandle *url, void *buffer, int size, int milliseconds) {
    if (size <= 0) return 0;
    if (netbase_http_pending(url->channel) > 0) netbase_url_update(url);
    if (url->done == 1) return url->done = 2, kComplete;
    int gathered = 0, result = 0;
    while (gathered < size && (result = ReadOrWait(url->channel, static_cast<char *>(buffer) + gathered,
                                                   size - gathered, milliseconds)) > 0)
        gathered += result;
    if (gathered > 0 && result == kComplete) url->done = 1;
    return gathered > 0 ? gathered : result;
}

int netbase_url_write(UrlHandle *url, const void *data, int length) {
    netbase_tcp_send(url->channel->stream, data, length);
    netbase_url_update(url);
    return netbase_http_pending(url->channel);
}

int netbase_url_update(UrlHandle *url) { return netbase_tcp_update(url->channel->stream); }

int netbase_url_location(const UrlHandle *url, Value *location) {
    const int status = url->channel->status;
    const bool isMoved = status == 301 || status == 302;
    SetText(location, TextOf(isMoved ? &url->channel->location : nullptr));
    return isMoved ? status : 0;
}

int netbase_url_fetch(const char *first, Value *body, const char *proxy, int milliseconds, int *status) {
    const int64_t deadline = netbase_clock_ms() + (milliseconds < 1 ? 20000 : milliseconds);
    std::string address(TextOf(first));
    do {
        SetText(body, "");
        int error;
        const OpenUrl url(netbase_url_open(address.c_str(), nullptr, -1, nullptr, proxy, &error));
        if (!url) return error - 1000;
        if (const int result = ReadBody(url.get(), body, deadline); result != kComplete) return result;
        StoreResult(status, url->channel->status);
        if (!url->channel->redirect) return body->size;
        address = TextOf(&url->channel->location);
    } while (netbase_clock_ms() < deadline);
    return kTimeIsUp;
}

int netbase_url_download(const char *address, const char *path) {
    const OpenUrl url(netbase_url_open(address, nullptr, -1, nullptr, nullptr, nullptr));
    FILE *file = url ? std::fopen(path, "wbe") : nullptr;
    if (!file) return -1;
    std::vector<char> piece(1 << 20);
    long total = 0, result;
    while ((result = netbase_url_read(url.get(), piece.data(), int(piece.size()), 100)) >= kNothingYet) {
        if (result == kNothingYet) continue;
        if (std::fwrite(piece.data(), result, 1, file) != 1) break;
        const long length = url->channel->content_length;
        total += result;
        std::printf("read: %ld/%ld (%ld%%)\n", total, length, length > 0 ? total * 100 / length : 0);
    }
    if (std::fclose(file) != 0 || result > 0) return -1;
    if (result == kComplete)
        std::printf("successful\n");
    else if (result == kNotFound)
        std::printf("error: 404 page not find\n");
    else
        std::printf("error: %ld\n", result);
    return 0;
}

int netbase_url_split(const char *url, Value *scheme, Value *host, Value *path) {
    const UrlParts parts(TextOf(url));
    SetText(scheme, parts.scheme);
    SetText(host, parts.host);
    SetText(path, parts.path);
    return 0;
}

int netbase_url_join(Value *result, const Value *base, const Value *reference) {
    return Join(result, TextOf(base), TextOf(reference));
}
int netbase_url_join_str(Value *result, const char *base, const char *reference) {
    return Join(result, TextOf(base), TextOf(reference));
}

} // namespace kivo::netbase
