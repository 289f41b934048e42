#pragma once

#include <string>

namespace kivo::ruvoipc {

// What a host hears of the streaming client. The bridge borrows a sink and calls it on the thread that dispatches
// messages; only the sign-out that IPCWeiboLogout asks for is told on the bridge's own. Texts and lists are good during
// the call. Messages that are dispatched inside a call are skipped. The order of the slots is fixed.
//
// A list is its count in 32 bits, then the entries: a number has 32 bits, a text its length in 16 and then its bytes.
// All of them are little-endian.
class IRuvoEventSink {
public:
    virtual void OnRuvoStarted(int port) = 0;
    virtual void OnRuvoLoggedIn(int result) = 0;
    virtual void OnChannelCreated(int request, const char *channel) = 0;
    virtual void OnChannelJoined(int request, int result) = 0;
    virtual void OnChannelClosed(int result, int request) = 0;
    virtual void OnRuvoClosed(int result) = 0;
    virtual void OnTempRoomOwnerSet(int request, int result) = 0;
    virtual void OnOwnRoomList(int request, const void *list, int size) = 0; // of channel texts
    virtual void OnRoomIdChecked(int request, const char *channel, bool isValid) = 0;
    virtual void OnRoomMemberChanged(int member, const char *nick) = 0;
    virtual void OnGameUserList(int request, const void *list, int size) = 0; // of texts
    virtual void OnGameRoomList(int request, const void *list, int size) = 0; // of two numbers and a text
    virtual void OnWeiboLoggedIn(int request, int result, const char *roleId) = 0;
    virtual void OnLoginStatus(int request, int status) = 0;
    virtual void OnRuvoControlled(int request, int result) = 0;
    virtual void OnWeiboLoggedOut(int request, int result) = 0;
    virtual void OnWeiboShown(int request, int result) = 0;
    virtual void OnWeiboRelationCreated(int request, int result) = 0;
    virtual void OnRuvoReset(int result) = 0;
    virtual void OnRoomConfigured(int one, int result, const char *data) = 0;
    virtual void OnRoomRecentlyJoined(const char *text) = 0;
    virtual void OnRuvoStatusChanged(const char *json) = 0;

protected:
    ~IRuvoEventSink() = default;
};

class IWeiboEventSink {
public:
    virtual void OnWeiboReceived(int request, const std::string &text) = 0;

protected:
    ~IWeiboEventSink() = default;
};

} // namespace kivo::ruvoipc
