#pragma once

#include "netbase/net/HttpChannel.h"

namespace kivo::netbase {

// One request for an `http` address, on the calling thread. One thread at a time.
struct UrlHandle {
    HttpChannel *channel;
    int done;             // 1: the body has ended in a read that still had bytes; 2: that has been told
    Value target;         // of the request line
    Value host;           // as the address has it, with its port
    Value proxy_endpoint; // of an HTTP proxy
};

NETBASE_BEGIN

// A proxy is described by lines: its type (HTTP, SOCKS4 or SOCKS5), host and port, then perhaps user and password.
// Null or empty is none.

// Posts when there is data and a length of 0 or more. Null for an `error` of -1 or -2 (no memory), -3 (not "http"), -4
// (no valid proxy) or -5 (an unknown host, or no socket).
UrlHandle *netbase_url_open(const char *url, const void *data, int length, const char *headers, const char *proxy,
                            int *error);
void netbase_url_close(UrlHandle *url);
// Waits at most that long for the buffer to fill: how many bytes, or a ReadResult when there are none.
int netbase_url_read(UrlHandle *url, void *buffer, int size, int milliseconds);
int netbase_url_write(UrlHandle *url, const void *data, int length); // more of the request; how much is still queued
int netbase_url_update(UrlHandle *url);                              // as tcp_update
int netbase_url_location(const UrlHandle *url, Value *location);     // 301 or 302; else 0, and it is empty

// The whole body into a string, through redirects, all within the time (20 s for one below 1). Its size; -1000 plus
// the error of url_open; a ReadResult; -6 when the time is up; -2000 without memory.
int netbase_url_fetch(const char *url, Value *body, const char *proxy, int milliseconds, int *status);
// Tells its progress and how it has ended on the standard output. -1 when the address can't be opened or the file can't
// be written.
int netbase_url_download(const char *url, const char *path);

// All of these answer 0.
int netbase_url_split(const char *url, Value *scheme, Value *host, Value *path);
int netbase_url_join(Value *result, const Value *base, const Value *reference);
int netbase_url_join_str(Value *result, const char *base, const char *reference);

NETBASE_END

} // namespace kivo::netbase
