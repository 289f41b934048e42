#pragma once

#include "netbase/net/Address.h"

namespace kivo::netbase {

enum ProxyType : int { kNoProxy, kHttpTunnel, kSocks4, kSocks5 };

// Takes a fresh socket that does not wait to its target, directly or through a proxy. It never reads past the proxy's
// last reply. One thread at a time.
struct ProxyState {
    enum Stage : int {
        kFailed = -1,
        kUnconnected,
        kConnecting,
        kSendingRequest,
        kReadingReply,
        kSendingLogin, // these four are SOCKS5's
        kReadingLoginReply,
        kSendingTarget,
        kReadingTargetReply,
        kReady = 10,
    };
    int type;
    int stage;
    int socket;
    int offset; // bytes of the buffer that are sent, or received
    int length; // bytes to send
    int with_login;
    // 1, 2: no connection; 3: the request was not sent; 100: no such type. The others are a reply that did not come,
    // then one that refuses: HTTP 10, 11; SOCKS4 20, 21; SOCKS5 31, and 32 without or 33 with a login. Its login fails
    // with 40 (not sent), 41 or 42, its connecting with 50, 51 or 52.
    int error;
    NetAddress target;
    NetAddress proxy;
    char buffer[1024];
    int login_length;
    char login[322]; // the SOCKS5 message
};

NETBASE_BEGIN

// Without a user there is no login. One that is too long for its protocol fails the first step as not sent.
int netbase_proxy_init(ProxyState *state, int socket, int type, const NetAddress *target, const NetAddress *proxy,
                       const char *user, const char *password);
int netbase_proxy_step(ProxyState *state); // never waits: 1 ready, 0 under way, -1 failed

NETBASE_END

} // namespace kivo::netbase
