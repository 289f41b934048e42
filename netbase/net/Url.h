#pragma once

#include "netbase/net/HttpChannel.h"

namespace kivo::netbase {

// A request for an `http` URL, which runs on the calling thread. Not thread-safe.
struct UrlHandle {
    HttpChannel *channel;
    int done;             // 1: the last read returned data and reached the end; 2: the end was reported
    Value target;         // as in the request line
    Value host;           // as in the URL, including the port
    Value proxy_endpoint; // address of an HTTP proxy
};

NETBASE_BEGIN

// `proxy` is a text with one value per line: type (HTTP, SOCKS4, or SOCKS5), host, port, and optionally user and
// password. Null or an empty text means no proxy.

// Sends a POST request if `data` is not null and `length` is at least 0, otherwise a GET request. If it fails, returns
// null and sets `error`: -1 or -2 if there is not enough memory, -3 if the scheme is not "http", -4 if the proxy is
// invalid, or -5 if the host is unknown or no socket can be created.
UrlHandle *netbase_url_open(const char *url, const void *data, int length, const char *headers, const char *proxy,
                            int *error);
void netbase_url_close(UrlHandle *url);
// Waits up to `milliseconds` until the buffer is full. Returns the number of bytes, or a ReadResult if there are none.
int netbase_url_read(UrlHandle *url, void *buffer, int size, int milliseconds);
// Sends more data of the request. Returns the size of the data that is still queued.
int netbase_url_write(UrlHandle *url, const void *data, int length);
int netbase_url_update(UrlHandle *url); // same as netbase_tcp_update
// Returns 301 or 302 for a redirect, and sets `location`. Otherwise returns 0 and clears it.
int netbase_url_location(const UrlHandle *url, Value *location);

// Downloads the whole body to a string, and follows redirects. `milliseconds` is the time limit for everything; less
// than 1 means 20 s. Returns the size, -1000 plus the error of netbase_url_open, a ReadResult, -6 if the time is up, or
// -2000 if there is not enough memory.
int netbase_url_fetch(const char *url, Value *body, const char *proxy, int milliseconds, int *status);
// Prints the progress and the result to standard output. Returns -1 if the URL cannot be opened, or if the file cannot
// be written.
int netbase_url_download(const char *url, const char *path);

// These functions always return 0.
int netbase_url_split(const char *url, Value *scheme, Value *host, Value *path);
int netbase_url_join(Value *result, const Value *base, const Value *reference);
int netbase_url_join_str(Value *result, const char *base, const char *reference);

NETBASE_END

} // namespace kivo::netbase
