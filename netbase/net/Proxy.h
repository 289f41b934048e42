#pragma once

#include "netbase/net/Address.h"

namespace kivo::netbase {

enum ProxyType : int { kNoProxy, kHttpTunnel, kSocks4, kSocks5 };

// Connects a new, non-blocking socket to its target, either directly or through a proxy. Never reads more than the
// proxy's last reply. Not thread-safe.
struct ProxyState {
    enum Stage : int {
        kFailed = -1,
        kUnconnected,
        kConnecting,
        kSendingRequest,
        kReadingReply,
        kSendingLogin, // this and the next three are only used for SOCKS5
        kReadingLoginReply,
        kSendingTarget,
        kReadingTargetReply,
        kReady = 10,
    };
    int type;
    int stage;
    int socket;
    int offset; // number of bytes of the buffer that were sent or received
    int length; // number of bytes to send
    int with_login;
    // Error codes:
    //   1, 2    the connection has failed
    //   3       the request could not be sent
    //   10, 11  HTTP: no reply; refused
    //   20, 21  SOCKS4: no reply; refused
    //   31-33   SOCKS5: no reply; refused without a login; refused with a login
    //   40-42   SOCKS5 login: not sent; no reply; refused
    //   50-52   SOCKS5 connection: not sent; no reply; refused
    //   100     unknown proxy type
    int error;
    NetAddress target;
    NetAddress proxy;
    char buffer[1024];
    int login_length;
    char login[322]; // the login message for SOCKS5
};

NETBASE_BEGIN

// If `user` is null, there is no login. If the login is too long for the protocol, the first step fails with the error
// code for "not sent".
int netbase_proxy_init(ProxyState *state, int socket, int type, const NetAddress *target, const NetAddress *proxy,
                       const char *user, const char *password);
// Never waits. Returns 1 when ready, 0 while in progress, and -1 after an error.
int netbase_proxy_step(ProxyState *state);

NETBASE_END

} // namespace kivo::netbase
