#include "netbase/net/HttpChannel.h"

#include "netbase/Inside.h"
#include "netbase/text/Numbers.h"

#include <array>
#include <climits>

namespace kivo::netbase {

namespace {

using Channel = HttpChannel;

constexpr int kMaxHeaderSize = 65536;
constexpr int kContinue = 0; // result of a step that has nothing to report

std::array<Value *, 5> StringsOf(Channel &channel) {
    return {&channel.host_header, &channel.line, &channel.content_type, &channel.header_text, &channel.location};
}

int64_t Number(std::string_view text, int base = 0) {
    return netbase_parse_llong(std::string(text).c_str(), nullptr, base);
}

// Rejects invalid ports, because a 16-bit port would silently become another one.
bool Resolve(NetAddress &address, const char *host, int64_t port) {
    return port >= 0 && port <= UINT16_MAX &&
           netbase_addr_resolve(netbase_addr_make_ip(&address, 0, int(port)), host) == 0;
}

void SetLengths(Channel &channel, int64_t length) {
    channel.content_length = channel.chunk_size = channel.remaining = length;
    channel.range_first = channel.range_last = channel.range_total = -1;
}

int End(Channel &channel, Channel::Outcome outcome, ReadResult result) {
    channel.outcome = outcome;
    channel.stage = Channel::kIdle;
    return result;
}

// Reads the next line without surrounding spaces, and returns kContinue. An incomplete line is kept in the channel.
int TakeLine(Channel &channel, int maxSize, std::string &line) {
    const int result = ReadLine(channel.stream, &channel.line, maxSize);
    if (result == -3) return channel.outcome = Channel::kCutShort, kBroken;
    if (result == -1) return channel.line.size < maxSize ? kNothingYet : kRefused;
    line = Strip(TextOf(&channel.line));
    if (channel.stage == Channel::kHeader || channel.chunk_stage == Channel::kTrailer)
        channel.header_size += channel.line.size;
    SetText(&channel.line, "");
    return kContinue;
}

int ReadStatus(Channel &channel, std::string_view line) {
    const std::string_view code = line.substr(std::min<size_t>(line.size(), 9), 3);
    channel.status = int(Number(code, 10));
    const bool isRedirect = code == "301" || code == "302";
    if (code == "404") return End(channel, Channel::kMissing, kNotFound);
    if (!isRedirect && code != "200" && code != "206")
        return End(channel,
                   code == "416"   ? Channel::kRangeRefused
                   : code == "407" ? Channel::kProxyLogin
                                   : Channel::kOtherStatus,
                   kRefused);
    channel.minor_version = line[7] - '0';
    channel.redirect = isRedirect;
    channel.partial = code == "206";
    channel.chunked = 0;
    SetLengths(channel, isRedirect ? 0 : -1);
    return kContinue;
}

// Example: "bytes 0-99/1000"
int ReadRange(Channel &channel, std::string_view value) {
    if (!value.starts_with("bytes")) return End(channel, Channel::kBadRange, kBroken);
    value = Strip(value.substr(5));
    const size_t slash = value.find('/'), dash = value.substr(0, slash).find('-');
    channel.range_total = slash == value.npos ? -1 : Number(value.substr(slash + 1));
    if (dash == value.npos) return End(channel, Channel::kBadRange, kRefused);
    channel.range_first = Number(value.substr(0, dash));
    channel.range_last = Number(value.substr(dash + 1));
    return kContinue;
}

int ReadField(Channel &channel, std::string_view line) {
    const size_t colon = line.find(':');
    if (colon == line.npos) return kContinue;
    const std::string name = UpperCased(Strip(line.substr(0, colon)));
    const std::string_view value = Strip(line.substr(colon + 1));
    if (name == "CONTENT-RANGE") return ReadRange(channel, value);
    if (name == "CONTENT-TYPE") SetText(&channel.content_type, value);
    if (name == "CONTENT-LENGTH") channel.content_length = Number(value);
    if (name == "TRANSFER-ENCODING") channel.chunked = UpperCased(value) != "IDENTITY";
    if (name == "CONNECTION") channel.keep_alive = UpperCased(value) == "KEEP-ALIVE";
    if (name == "LOCATION") SetText(&channel.location, value);
    return kContinue;
}

int BeginBody(Channel &channel) {
    if (channel.range_total == -1 && channel.content_length >= 0) {
        channel.range_first = 0;
        channel.range_last = channel.content_length - 1;
        channel.range_total = channel.content_length;
    }
    channel.no_length = channel.content_length == -1;
    channel.remaining = channel.no_length ? INT32_MAX : channel.content_length;
    channel.stage = Channel::kBody;
    channel.chunk_stage = Channel::kChunkSize;
    netbase_tcp_set_limit(channel.stream, channel.remaining);
    return kContinue;
}

int ReadHeaderLine(Channel &channel) {
    std::string line;
    if (const int result = TakeLine(channel, kMaxHeaderSize - channel.header_size, line))
        return result == kRefused ? End(channel, Channel::kOtherStatus, kRefused) : result;
    AppendText(&channel.header_text, line + "\r\n");
    if (line.empty()) return BeginBody(channel);
    return UpperCased(line.substr(0, 7)) == "HTTP/1." ? ReadStatus(channel, line) : ReadField(channel, line);
}

// Reads up to the stream's limit. If the response has no length, the body ends when the connection is closed.
int ReadData(Channel &channel, void *buffer, int size) {
    const int count = netbase_tcp_read_limited(channel.stream, buffer, size);
    if (count != 0 && count != kBroken) return count;
    channel.open = 0;
    const bool isWhole =
        channel.stream->error == -1 && !channel.chunked && channel.no_length && channel.range_total == -1;
    return isWhole ? kComplete : End(channel, Channel::kCutShort, kBroken);
}

// The state kBadChunk is kept, because the reader may have received data first, and will only get the error from its
// next call.
int ReadChunked(Channel &channel, void *buffer, int size) {
    if (channel.chunk_stage == Channel::kLastChunk) return kComplete;
    if (channel.chunk_stage == Channel::kBadChunk) return channel.outcome = Channel::kOtherStatus, kRefused;
    if (channel.chunk_stage == Channel::kChunkData) {
        const int count = ReadData(channel, buffer, size);
        if (count != kComplete) return count;
        channel.chunk_stage = channel.chunk_size ? Channel::kChunkEnd : Channel::kTrailer;
    }
    std::string line;
    const bool isTrailer = channel.chunk_stage == Channel::kTrailer;
    const int result = TakeLine(channel, kMaxHeaderSize - (isTrailer ? channel.header_size : 0), line);
    if (result == kRefused) {
        channel.chunk_stage = Channel::kBadChunk;
    } else if (result != kContinue) {
        return result;
    } else if (isTrailer) {
        if (line.empty()) channel.chunk_stage = Channel::kLastChunk;
    } else if (channel.chunk_stage == Channel::kChunkEnd) {
        // If there is data after the chunk, or no size where one is expected, the sizes are wrong and the body is
        // incomplete.
        channel.chunk_stage = line.empty() ? Channel::kChunkSize : Channel::kBadChunk;
    } else {
        const char *end;
        channel.chunk_size = netbase_parse_llong(line.c_str(), &end, 16);
        const bool isSize = end != line.c_str() && channel.chunk_size >= 0;
        channel.chunk_stage = isSize ? Channel::kChunkData : Channel::kBadChunk;
        netbase_tcp_set_limit(channel.stream, channel.chunk_size);
    }
    return kContinue;
}

// Returns how long to wait between checks of the proxy handshake. Longer timeouts use longer pauses.
int HandshakePause(int milliseconds) {
    constexpr int kSteps[] = {5, 20, 50, 60, 70, 80, 90};
    return milliseconds >= 90 ? 10 : 1 + int(std::ranges::upper_bound(kSteps, milliseconds) - kSteps);
}

} // namespace

HttpChannel *netbase_http_create() {
    auto *channel = New<HttpChannel>();
    if (!channel || !(channel->stream = netbase_tcp_create(nullptr))) return Delete(channel), nullptr;
    for (Value *string : StringsOf(*channel)) netbase_val_init(string, kString);
    SetLengths(*channel, -1);
    return channel;
}

void netbase_http_destroy(HttpChannel *channel) {
    if (!channel) return;
    for (Value *string : StringsOf(*channel)) netbase_val_clear(string);
    netbase_tcp_destroy(channel->stream);
    Delete(channel);
}

int netbase_http_set_proxy(HttpChannel *channel, int type, const char *host, int port, const char *user,
                           const char *password) {
    NetAddress address = {};
    if (type != kNoProxy && !Resolve(address, host, port)) return -3;
    return netbase_tcp_set_proxy(channel->stream, type, &address, user, password) == 0 ? 0 : -4;
}

int netbase_http_connect(HttpChannel *channel, const char *hostAndPort) {
    netbase_http_close(channel);
    const std::string_view text = Strip(TextOf(hostAndPort));
    const std::string host(text.substr(0, text.find(':')));
    const int64_t port = host.size() == text.size() ? 80 : Number(text.substr(host.size() + 1));
    SetText(&channel->host_header, port == 80 ? host : text);
    NetAddress address;
    if (!Resolve(address, host.c_str(), port)) return -1;
    if (netbase_tcp_connect(channel->stream, &address) != 0) return -2;
    channel->open = 1;
    channel->outcome = channel->stage = channel->chunk_stage = channel->chunked = channel->no_length = 0;
    channel->status = channel->keep_alive = channel->partial = channel->redirect = 0;
    SetLengths(*channel, -1);
    return 0;
}

void netbase_http_close(HttpChannel *channel) {
    netbase_tcp_close(channel->stream);
    channel->open = 0;
}

int netbase_http_request(HttpChannel *channel, int method, const char *target, const void *body, int bodyLength,
                         const char *headers) {
    if (method == kGet && bodyLength > 0) return -1;
    std::string request = method == kGet ? "GET " : "POST ";
    request.append(TextOf(target)).append(" HTTP/1.1\r\nHost: ").append(TextOf(&channel->host_header)).append("\r\n");
    if (method == kGet)
        request += "User-Agent: Mozilla/4.0 (ineturl)\r\n";
    else if (bodyLength >= 0)
        request += "Content-Length: " + std::to_string(bodyLength) + "\r\n";
    if (const std::string_view more = Strip(TextOf(headers)); !more.empty()) request.append(more).append("\r\n");
    request += "\r\n";
    netbase_tcp_send(channel->stream, request.data(), int(request.size()));
    if (body && bodyLength > 0) netbase_tcp_send(channel->stream, body, bodyLength);
    netbase_tcp_update(channel->stream);
    return 0;
}

int netbase_http_pending(const HttpChannel *channel) { return netbase_tcp_pending(channel->stream); }

int netbase_http_read(HttpChannel *channel, void *buffer, int size) {
    if (size <= 0) return 0;
    if (netbase_http_pending(channel) > 0) netbase_tcp_update(channel->stream);
    if (channel->stage == Channel::kIdle) {
        channel->stage = Channel::kHeader;
        channel->outcome = Channel::kReading;
        channel->header_size = 0;
        SetText(&channel->line, "");
        SetText(&channel->header_text, "");
    }
    int result = kContinue;
    while (result == kContinue && channel->stage == Channel::kHeader) result = ReadHeaderLine(*channel);
    while (result == kContinue) result = (channel->chunked ? ReadChunked : ReadData)(*channel, buffer, size);
    if (result == kComplete) channel->stage = Channel::kIdle;
    return result;
}

int netbase_http_wait(HttpChannel *channel, int milliseconds) {
    if (milliseconds <= 0) return channel->open;
    TcpStream *stream = channel->stream;
    netbase_tcp_update(stream);
    if (stream->state == kConnecting && stream->proxy_type != kNoProxy) {
        netbase_sleep_ms(HandshakePause(milliseconds));
    } else {
        const bool wantsToWrite = stream->state == kConnecting || netbase_tcp_pending(stream) > 0;
        netbase_tcp_poll(stream, kReadable | kFailed | (wantsToWrite ? kWritable : 0), milliseconds);
    }
    netbase_tcp_update(stream);
    return channel->open;
}

int ReadOrWait(HttpChannel *channel, void *buffer, int size, int &milliseconds) {
    for (;;) {
        const int result = netbase_http_read(channel, buffer, size);
        if (result != kNothingYet || milliseconds <= 0) return result;
        const int64_t start = netbase_clock_ms();
        netbase_http_wait(channel, milliseconds);
        milliseconds -= int(netbase_clock_ms() - start);
    }
}

int netbase_http_read_all(HttpChannel *channel, Value *body, int milliseconds) {
    char piece[4096];
    int count;
    while ((count = ReadOrWait(channel, piece, sizeof piece, milliseconds)) > 0)
        if (!netbase_val_append_text(body, piece, count)) return kBroken;
    return count;
}

} // namespace kivo::netbase
