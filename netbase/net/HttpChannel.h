#pragma once

#include "netbase/net/TcpStream.h"

namespace kivo::netbase {

// Returned by read functions instead of a size.
enum ReadResult : int { kNothingYet = -1, kComplete = -2, kBroken = -3, kNotFound = -4, kRefused = -5 };
enum HttpMethod : int { kGet, kPost };

// HTTP/1.1 on one stream. Sends a request, then reads its response as it arrives. Not thread-safe.
struct HttpChannel {
    enum Outcome : int {
        kNoOutcome,
        kReading,
        kCutShort,
        kMissing,
        kOtherStatus,
        kBadRange,
        kRangeRefused,
        kProxyLogin
    };
    enum Stage : int { kIdle, kHeader, kBody };
    enum ChunkStage : int { kChunkSize, kChunkData, kChunkEnd, kLastChunk, kBadChunk, kTrailer };

    int open;
    int outcome;
    int stage;
    int chunk_stage;
    int chunked;
    int minor_version;
    int no_length;
    int status;
    int keep_alive;
    int partial;
    int redirect;
    int header_size; // size of the received header, including spaces and the trailer after the last chunk
    // -1 if the response does not contain the value.
    int64_t content_length, chunk_size, remaining, range_first, range_last, range_total;
    TcpStream *stream; // contains the proxy settings
    Value host_header;
    Value line; // the incomplete current line
    Value content_type;
    Value header_text; // header lines without surrounding spaces, each followed by CR LF
    Value location;
};

NETBASE_BEGIN

HttpChannel *netbase_http_create();
void netbase_http_destroy(HttpChannel *channel);
// Only affects later calls of netbase_http_connect. Returns 0, -3 if the host is unknown, or -4 if there is not enough
// memory.
int netbase_http_set_proxy(HttpChannel *channel, int type, const char *host, int port, const char *user,
                           const char *password);
int netbase_http_connect(HttpChannel *channel,
                         const char *hostAndPort); // returns -1 if the host is unknown, -2 after any other error
void netbase_http_close(HttpChannel *channel);

// Queues a request. `headers` contains additional header lines, separated by CR LF. Returns -1 for a GET request with a
// body.
int netbase_http_request(HttpChannel *channel, int method, const char *target, const void *body, int bodyLength,
                         const char *headers);
int netbase_http_pending(const HttpChannel *channel);

// Returns the number of body bytes, or a ReadResult. Never waits. The status codes 200, 206, 301, and 302 are accepted;
// 404 returns kNotFound, and all others return kRefused. It also returns kRefused if the header or a chunk's size line
// is larger than 64 KiB, or if a chunk has an invalid size. After kComplete, the next call starts to read the next
// response.
int netbase_http_read(HttpChannel *channel, void *buffer, int size);
// Waits until there may be more data to read. Returns `open`.
int netbase_http_wait(HttpChannel *channel, int milliseconds);
int netbase_http_read_all(HttpChannel *channel, Value *body,
                          int milliseconds); // appends to `body`; returns the ReadResult that has ended the transfer

NETBASE_END

// For the library's own source files. Like netbase_http_read, but waits for data. Subtracts the time spent from
// `milliseconds`.
int ReadOrWait(HttpChannel *channel, void *buffer, int size, int &milliseconds);

} // namespace kivo::netbase
