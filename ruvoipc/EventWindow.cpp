#include "ruvoipc/EventWindow.h"

#include "engine/common/ByteWriter.h"
#include "engine/common/Json.h"
#include "ruvoipc/IdText.h"

#include <utility>

namespace kivo::ruvoipc {

namespace {

constexpr int kMaxListCount = 65535;
constexpr size_t kMaxTextSize = 65535;

// Creates a list for IRuvoEventSink. `values` contains a request, the number of entries, and the entries. `entry` has a
// letter for each value of an entry: n for a number, t for a text, and c for a channel.
std::string PackList(XmlRpcValue &values, std::string_view entry) {
    const int count = values[1].as<int>();
    if (count < 0 || count > kMaxListCount) throw XmlRpc::XmlRpcException{"range error"};
    common::ByteWriter list;
    list.Write<int32_t>(count);
    for (size_t i = 0; i < count * entry.size(); ++i) {
        XmlRpcValue &value = values[2 + i];
        if (const char kind = entry[i % entry.size()]; kind == 'n') {
            list.Write<int32_t>(value.as<int>());
        } else {
            const std::string text =
                kind == 'c' ? IntToIdText(value.as<int>()) : value.as<std::string>().substr(0, kMaxTextSize);
            list.Write<uint16_t>(uint16_t(text.size()));
            list.WriteText(text);
        }
    }
    return list.Take();
}

// Only one call of the sinks at a time. If another one is already running, the event is skipped.
class Turn {
public:
    explicit Turn(std::atomic<bool> &isTaken) : isTaken_(isTaken), isOwner_(!isTaken.exchange(true)) {}
    ~Turn() {
        if (isOwner_) isTaken_ = false;
    }
    explicit operator bool() const { return isOwner_; }

private:
    std::atomic<bool> &isTaken_;
    const bool isOwner_;
};

} // namespace

bool EventWindow::Open(IRuvoEventSink *sink) {
    std::lock_guard lock(mutex_);
    sink_ = sink;
    ++unsettled_;
    if (window_) return false;
    window_ = platform::CreateMessageWindow([this](const platform::Message &message) { Dispatch(message); });
    return true;
}

void EventWindow::Settle() {
    std::lock_guard lock(mutex_);
    --unsettled_;
}

void EventWindow::Close(bool isForGood) {
    std::lock_guard lock(mutex_);
    if (unsettled_ > 0 && !isForGood) return;
    platform::DestroyMessageWindow(std::exchange(window_, 0));
    carried_.clear();
    sink_ = nullptr;
}

void EventWindow::PostValues(Event event, XmlRpcValue values) {
    auto carried = std::make_unique<XmlRpcValue>(std::move(values));
    const auto address = uintptr_t(carried.get());
    std::lock_guard lock(mutex_);
    if (!window_) return;
    carried_[address] = std::move(carried);
    platform::PostMessage(window_, uint32_t(event), address);
}

void EventWindow::SignOutOfWeibo(int request) {
    std::unique_lock lock(mutex_);
    IRuvoEventSink *sink = sink_;
    lock.unlock();
    if (const Turn turn(isHandling_); turn && sink && weibo.SignOut()) sink->OnWeiboLoggedOut(request, 0);
}

void EventWindow::Dispatch(const platform::Message &message) {
    std::unique_lock lock(mutex_);
    if (message.window != window_) return; // taken from the queue just before the window was closed
    const auto carried = carried_.extract(message.wParam);
    if (!carried) return; // a system message
    IRuvoEventSink *sink = sink_;
    lock.unlock();
    try {
        if (const Turn turn(isHandling_); turn) Handle(Event(message.id), *carried.mapped(), sink);
    } catch (const XmlRpc::XmlRpcException &) {
        // If a value has the wrong type, the event is skipped. All values are read before anything is changed.
    }
}

void EventWindow::Handle(Event event, XmlRpcValue &values, IRuvoEventSink *sink) {
    const auto number = [&](size_t index) { return values[index].as<int>(); };
    const auto text = [&](size_t index) { return values[index].as<std::string>(); };
    switch (event) {
    case Event::ChannelSet:
        channel = number(0);
        return;
    case Event::WeiboReceived:
        if (IWeiboEventSink *reader = weibo.sink; reader && weibo.IsSignedIn())
            return reader->OnWeiboReceived(number(0), text(1));
        return reply_(WeiboReply::NotHandled, number(0), text(1));
    case Event::WeiboRolesRequested: {
        if (number(1) != 0) return PostValues(Event::WeiboRelationCreated, std::move(values));
        const std::string roles = common::JsonWrite({{"roleid", text(2)}, {"roleid2", text(3)}, {"msg", 1291}});
        return reply_(WeiboReply::Send, number(0), roles.substr(0, 1023));
    }
    default:
        if (sink) Notify(*sink, event, values);
    }
}

void EventWindow::Notify(IRuvoEventSink &sink, Event event, XmlRpcValue &values) {
    const auto number = [&](size_t index) { return values[index].as<int>(); };
    const auto text = [&](size_t index) { return values[index].as<std::string>(); };
    const auto sendList = [&](auto call, std::string_view entry) {
        const std::string list = PackList(values, entry);
        (sink.*call)(number(0), list.data(), int(list.size()));
    };
    switch (event) {
    case Event::Started:
        channel = number(1);
        return sink.OnRuvoStarted(number(0));
    case Event::LoggedIn:
        return sink.OnRuvoLoggedIn(number(0));
    case Event::ChannelCreated:
        return sink.OnChannelCreated(number(1), IntToIdText(number(0)).c_str());
    case Event::ChannelJoined:
        return sink.OnChannelJoined(number(1), number(0));
    case Event::ChannelClosed:
        channel = 0;
        return sink.OnChannelClosed(number(0), number(1));
    case Event::Closed:
        channel = 0;
        return sink.OnRuvoClosed(number(0));
    case Event::TempRoomOwnerSet:
        return sink.OnTempRoomOwnerSet(number(1), number(0));
    case Event::OwnRooms:
        return sendList(&IRuvoEventSink::OnOwnRoomList, "c");
    case Event::RoomIdChecked:
        return sink.OnRoomIdChecked(number(0), IntToIdText(number(1)).c_str(), number(2) != 0);
    case Event::MemberChanged:
        return sink.OnRoomMemberChanged(number(0), text(1).c_str());
    case Event::GameUsers:
        return sendList(&IRuvoEventSink::OnGameUserList, "t");
    case Event::GameRooms:
        return sendList(&IRuvoEventSink::OnGameRoomList, "nnt");
    case Event::LoginStatus:
        return sink.OnLoginStatus(number(1), number(0));
    case Event::Controlled:
        return sink.OnRuvoControlled(number(0), number(1));
    case Event::RoomConfigured:
        return sink.OnRoomConfigured(1, number(0), text(1).c_str());
    case Event::RoomRecentlyJoined:
        return sink.OnRoomRecentlyJoined(text(0).c_str());
    case Event::WeiboLoggedIn: {
        const int request = number(0), result = number(1);
        weibo.SignIn({text(2), number(3), number(4), text(5)}, result == 0);
        return sink.OnWeiboLoggedIn(request, result, text(2).c_str());
    }
    case Event::WeiboLoggedOut:
        if (const int request = number(0); weibo.SignOut()) {
            sink.OnWeiboLoggedOut(request, 0);
            weibo.sink = nullptr;
        }
        return;
    case Event::WeiboShown:
        if (weibo.IsSignedIn()) sink.OnWeiboShown(number(0), number(1));
        return;
    case Event::WeiboRelationCreated:
        return sink.OnWeiboRelationCreated(number(0), number(1));
    case Event::Reset:
        channel = 0;
        return sink.OnRuvoReset(number(0));
    case Event::StatusChanged:
        return sink.OnRuvoStatusChanged(
            common::JsonWrite({{"type", "RuvoStatusChanged"}, {"status", number(0)}, {"pre_status", number(1)}},
                              common::kJsonSpaced)
                .c_str());
    default:
        return;
    }
}

} // namespace kivo::ruvoipc
