#pragma once

#include "netbase/net/TcpStream.h"

namespace kivo::netbase {

// What a read answers in place of a count.
enum ReadResult : int { kNothingYet = -1, kComplete = -2, kBroken = -3, kNotFound = -4, kRefused = -5 };
enum HttpMethod : int { kGet, kPost };

// HTTP/1.1 over one stream: a request, then its response as it arrives. One thread at a time.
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
    int header_size; // as it came, with its blanks, and with the trailer behind the last chunk
    // -1 where nothing was announced.
    int64_t content_length, chunk_size, remaining, range_first, range_last, range_total;
    TcpStream *stream; // knows the proxy
    Value host_header;
    Value line; // as far as it has come
    Value content_type;
    Value header_text; // each line stripped, with CR LF
    Value location;
};

NETBASE_BEGIN

HttpChannel *netbase_http_create();
void netbase_http_destroy(HttpChannel *channel);
// For the next connect. 0; -3 for an unknown host; -4 without memory.
int netbase_http_set_proxy(HttpChannel *channel, int type, const char *host, int port, const char *user,
                           const char *password);
int netbase_http_connect(HttpChannel *channel,
                         const char *hostAndPort); // 0; -1 for an unknown host; -2 without a stream
void netbase_http_close(HttpChannel *channel);

// Queues the request; its further header lines have CR LF between them. -1 for a GET with a body.
int netbase_http_request(HttpChannel *channel, int method, const char *target, const void *body, int bodyLength,
                         const char *headers);
int netbase_http_pending(const HttpChannel *channel);

// Bytes of the body, or a ReadResult; never waits. Only 200, 206, 301 and 302 are no refusals; a header or a chunk's
// size line above 64 KiB and a chunk without its right size are some, too. A read after kComplete begins the next
// response.
int netbase_http_read(HttpChannel *channel, void *buffer, int size);
int netbase_http_wait(HttpChannel *channel, int milliseconds); // until a read may have more; answers `open`
int netbase_http_read_all(HttpChannel *channel, Value *body,
                          int milliseconds); // appends; the ReadResult that has ended it

NETBASE_END

// For the library's own files: as http_read, but it waits for bytes, and takes the time spent from `milliseconds`.
int ReadOrWait(HttpChannel *channel, void *buffer, int size, int &milliseconds);

} // namespace kivo::netbase
