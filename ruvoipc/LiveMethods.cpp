#include "ruvoipc/LiveClient.h"

#include "engine/common/Json.h"

#include <cstdio>

namespace kivo::ruvoipc {

using common::JsonWrite;
using common::kJsonLines;

namespace {

// Posts the parameters, which are numbers. If `type` is set, also queues a JSON text with the first number as "res" and
// the second as its code.
struct NumberMethod {
    const char *name;
    Event event;
    int numbers;
    const char *type;
};
constexpr NumberMethod kNumberMethods[] = {
    {"onLoginRuvo", Event::LoggedIn, 1, "login-ruvo"},
    {"OnCreateRuvoChannel", Event::ChannelCreated, 2, "create-channel"},
    {"OnJoinRuvoChannel", Event::ChannelJoined, 2, "join-channel"},
    {"OnCloseRuvoChannel", Event::ChannelClosed, 2, "close-channel"},
    {"OnCloseRuvo", Event::Closed, 1, "close-ruvo"},
    {"OnResetRuvo", Event::Reset, 1, "reset-ruvo"},
    {"OnSetTempRoomOwner", Event::TempRoomOwnerSet, 2, nullptr},
};

// Posts all parameters unchanged.
constexpr std::pair<const char *, Event> kValueMethods[] = {
    {"OnGetOwnRoomBySelf", Event::OwnRooms},
    {"PushRoomRecentlyJoin", Event::RoomRecentlyJoined},
    {"OnCheckRoomId", Event::RoomIdChecked},
    {"OnGetGameUserList", Event::GameUsers},
    {"OnGetGameRoomList", Event::GameRooms},
    {"OnWeiboLogin", Event::WeiboLoggedIn},
    {"OnWeiboRecv", Event::WeiboReceived},
    {"OnSetChannelID", Event::ChannelSet},
    {"OnWeiboLogout", Event::WeiboLoggedOut},
    {"OnWeiboShow", Event::WeiboShown},
    {"OnWeiboRelationCreateGetRoleId", Event::WeiboRolesRequested},
    {"OnWeiboRelationCreate", Event::WeiboRelationCreated},
};

} // namespace

void LiveClient::RegisterMethods(XmlRpc::XmlRpcServer &server) {
    const auto serve = [&](const char *name, auto effect) {
        server.registerMethod(name, {[effect](XmlRpcValue &parameters) { return effect(parameters), XmlRpcValue(); }});
    };
    const auto signOutOfWeibo = [this] { window.PostValues(Event::WeiboLoggedOut, XmlRpcValue::arrayOf(0)); };

    for (const NumberMethod &method : kNumberMethods) {
        serve(method.name, [=, this](XmlRpcValue &parameters) {
            if (method.event == Event::Closed || method.event == Event::Reset) {
                signOutOfWeibo();
                EndConnection();
            }
            const int first = parameters[0].as<int>(), second = method.numbers > 1 ? parameters[1].as<int>() : 0;
            window.Post(method.event, first, second);
            if (method.type) events.Push(JsonWrite({{"type", method.type}, {"res", first}}, kJsonLines), second);
        });
    }
    for (const auto &[name, event] : kValueMethods)
        serve(name, [this, event = event](XmlRpcValue &parameters) { window.PostValues(event, parameters); });

    server.registerMethod("OnStartRuvo", {[this](XmlRpcValue &parameters) { return OnStartRuvo(parameters); }});
    serve("OnWeiboSend", [](XmlRpcValue &) {});
    serve("OnRoomMemberChange", [this](XmlRpcValue &parameters) {
        const int member = parameters[0].as<int>();
        const std::string nick = parameters[1].as<std::string>();
        window.PostValues(Event::MemberChanged, XmlRpcValue::arrayOf(member, nick));
        events.Push(JsonWrite({{"type", "room-member-change"}, {"nrid", member}, {"nick", nick}}, kJsonLines));
    });
    serve("OnRuvoControl", [this](XmlRpcValue &parameters) {
        const int request = parameters[0].as<int>(), result = parameters[1].as<int>();
        events.Push(JsonWrite({{"type", "control-ruvo"}, {"res", result}}, kJsonLines), request);
        window.PostValues(Event::Controlled, parameters);
    });
    serve("OnRoomConfig", [this](XmlRpcValue &parameters) {
        window.PostValues(Event::RoomConfigured, parameters);
        const int result = parameters[0].as<int>();
        const std::string data = parameters[1].as<std::string>();
        events.Push(JsonWrite({{"type", "room-config"}, {"res", result}, {"data", data}}, kJsonLines));
    });

    server.onConnectionLost = [=, this] {
        signOutOfWeibo();
        std::lock_guard lock(launching_);
        if (started && EndConnection()) window.Post(Event::Closed);
    };
}

XmlRpcValue LiveClient::OnStartRuvo(XmlRpcValue &parameters) {
    const int port = parameters[0].as<int>(), channel = parameters[1].as<int>();
    std::printf("onReturnRuvoPort : Ruvo port = %d\n", port);
    std::lock_guard lock(launching_);
    if (port != 0) link_.Connect(port);
    started = port != 0 ? 2 : 0;
    window.Post(Event::Started, port, channel);
    events.Push(JsonWrite({{"type", "start-ruvo"}, {"port", port}, {"rid", channel}}, kJsonLines));
    return 1;
}

} // namespace kivo::ruvoipc
