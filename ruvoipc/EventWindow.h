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
    WeiboRolesAsked,
    WeiboRelationCreated,
    Reset,
    StatusChanged,
};

// Carries events from the bridge's threads to the one that dispatches messages, and calls the host's sinks there.
// While it is not open they are lost. Any thread; it must outlive the dispatching.
class EventWindow {
public:
    enum class Answer { NotTaken, Send };
    // For the two events that the bridge answers itself.
    explicit EventWindow(std::function<void(Answer, int, const std::string &)> answer) : answer_(std::move(answer)) {}

    // True when the window had to be made. Until `Settle`, a close belongs to an earlier start and does nothing.
    bool Open(IRuvoEventSink *sink);
    void Settle();
    // Drops what still waits and forgets the sink. A call that is under way keeps what it needs, and is not waited for.
    void Close(bool isForGood = false);

    void Post(Event event, int first = 0, int second = 0) { PostValues(event, XmlRpcValue::arrayOf(first, second)); }
    void PostValues(Event event, XmlRpcValue values);
    // On the calling thread, unless a sink call is under way.
    void SignOutOfWeibo(int request);

    std::atomic<int> channel = 0;
    Weibo weibo;

private:
    void Dispatch(const platform::Message &message);
    void Handle(Event event, XmlRpcValue &values, IRuvoEventSink *sink);
    void Tell(IRuvoEventSink &sink, Event event, XmlRpcValue &values);

    const std::function<void(Answer, int, const std::string &)> answer_;
    std::atomic<bool> isHandling_ = false;

    std::mutex mutex_;
    platform::WindowHandle window_ = 0;
    IRuvoEventSink *sink_ = nullptr;
    int unsettled_ = 0;
    std::map<uintptr_t, std::unique_ptr<XmlRpcValue>> carried_; // by the address that their message holds
};

} // namespace kivo::ruvoipc
