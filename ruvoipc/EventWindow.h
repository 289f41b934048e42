#pragma once

#include "platform/MessageWindow.h"
#include "ruvoipc/CommandThread.h"
#include "ruvoipc/Weibo.h"

#include <map>

namespace kivo::ruvoipc {

enum class Event : uint32_t {
    Started = 5024,
    LoggedIn,
    ChannelCreated,
    ChannelJoined,
    ChannelClosed,
    Closed,
    TempRoomOwnerSet,
    OwnRooms,
    RoomIdChecked,
    MemberChanged,
    GameUsers,
    GameRooms,
    LoginStatus = 5037,
    ChannelSet,
    Controlled,
    RoomConfigured,
    RoomRecentlyJoined,
    WeiboLoggedIn = 5224,
    WeiboReceived = 5226,
    WeiboLoggedOut,
    WeiboShown,
    WeiboRolesRequested,
    WeiboRelationCreated,
    Reset,
    StatusChanged,
};

// Passes events from the bridge's threads to the thread that dispatches messages, and calls the host's sinks there.
// While the window is not open, events are lost. Thread-safe. Must exist as long as messages are dispatched.
class EventWindow {
public:
    enum class WeiboReply { NotHandled, Send };
    // The bridge itself replies to two of the microblog's events: it does not handle a message for which there is no
    // sink, and sends the names of roles. `reply` is called with the kind of reply, the request, and the text.
    explicit EventWindow(std::function<void(WeiboReply, int, const std::string &)> reply) : reply_(std::move(reply)) {}

    // Returns true if a window was created. Until Settle is called, Close has no effect, because it belongs to an
    // earlier start.
    bool Open(IRuvoEventSink *sink);
    void Settle();
    // Discards waiting events and the sink. Does not wait for a call of the sink that is already running.
    void Close(bool isForGood = false);

    void Post(Event event, int first = 0, int second = 0) { PostValues(event, XmlRpcValue::arrayOf(first, second)); }
    void PostValues(Event event, XmlRpcValue values);
    // Runs on the calling thread. Does nothing while a sink is being called.
    void SignOutOfWeibo(int request);

    std::atomic<int> channel = 0;
    Weibo weibo;

private:
    void Dispatch(const platform::Message &message);
    void Handle(Event event, XmlRpcValue &values, IRuvoEventSink *sink);
    void Notify(IRuvoEventSink &sink, Event event, XmlRpcValue &values);

    const std::function<void(WeiboReply, int, const std::string &)> reply_;
    std::atomic<bool> isHandling_ = false;

    std::mutex mutex_;
    platform::WindowHandle window_ = 0;
    IRuvoEventSink *sink_ = nullptr;
    int unsettled_ = 0;
    std::map<uintptr_t, std::unique_ptr<XmlRpcValue>> carried_; // by address, which is the parameter of the message
};

} // namespace kivo::ruvoipc
