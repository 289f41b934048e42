#pragma once

#include <string>

namespace kivo::ruvoipc {

// Receives events of the streaming client. The host owns the sink. The bridge calls it on the thread that dispatches
// messages, except for a sign-out that IPCWeiboLogout has requested, which is reported on the bridge's own thread.
// Texts and lists are only valid during the call. If messages are dispatched inside a call, their events are skipped.
// Do not change the order of the functions: hosts depend on the layout of the vtable.
//
// Lists consist of the number of entries (32 bits), followed by the entries. A number has 32 bits. A text has its
// length (16 bits), followed by its bytes. Everything is little-endian.
class IRuvoEventSink {
public:
    virtual void OnRuvoStarted(int port) = 0;
    virtual void OnRuvoLoggedIn(int result) = 0;
    virtual void OnChannelCreated(int request, const char *channel) = 0;
    virtual void OnChannelJoined(int request, int result) = 0;
    virtual void OnChannelClosed(int result, int request) = 0;
    virtual void OnRuvoClosed(int result) = 0;
    virtual void OnTempRoomOwnerSet(int request, int result) = 0;
    virtual void OnOwnRoomList(int request, const void *list, int size) = 0; // list of channel texts
    virtual void OnRoomIdChecked(int request, const char *channel, bool isValid) = 0;
    virtual void OnRoomMemberChanged(int member, const char *nick) = 0;
    virtual void OnGameUserList(int request, const void *list, int size) = 0; // list of texts
    virtual void OnGameRoomList(int request, const void *list, int size) = 0; // each entry: two numbers and a text
    virtual void OnWeiboLoggedIn(int request, int result, const char *roleId) = 0;
    virtual void OnLoginStatus(int request, int status) = 0;
    virtual void OnRuvoControlled(int request, int result) = 0;
    virtual void OnWeiboLoggedOut(int request, int result) = 0;
    virtual void OnWeiboShown(int request, int result) = 0;
    virtual void OnWeiboRelationCreated(int request, int result) = 0;
    virtual void OnRuvoReset(int result) = 0;
    virtual void OnRoomConfigured(int one, int result, const char *data) = 0; // `one` is always 1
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
