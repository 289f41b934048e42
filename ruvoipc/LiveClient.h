#pragma once

#include "ruvoipc/EventWindow.h"
#include "ruvoipc/RpcLink.h"
#include "ruvoipc/RuvoEventQueue.h"
#include "ruvoipc/StatusChannel.h"

namespace kivo::ruvoipc {

// The bridge's connection to the streaming client. Starts the client, sends commands to it on a worker thread, handles
// its calls, and monitors its status. Public members are thread-safe.
class LiveClient {
public:
    enum Code {
        PreStart = 1,
        Launch,
        Login,
        Close,
        CreateChannel,
        CreateTeamChannel,
        JoinChannel,
        JoinChannelByTag,
        JoinTeamChannel,
        CloseChannel,
        GetLoginStatus = 12,
        SetTempRoomOwner,
        SetDockWindow,
        GetOwnRooms,
        CheckRoomId,
        GetGameUsers,
        ShowRoomForm,
        GetGameRooms,
        WeiboLogin,
        WeiboLogout,
        WeiboShow,
        Control,
        WeiboSend,
        WeiboNotHandled,
        DestroyService = 27,
        WeiboRelationCreate,
        Disconnect,
        Reset,
        SetRoomConfig,
    };

    LiveClient();
    // Ends the threads, and deletes the named system objects. The client itself continues to run.
    void End(Time deadline);

    // `arguments` are the client's path, app, uid, port, silent mode, and extra arguments. Returns false if the client
    // has already started.
    bool Start(XmlRpcValue arguments, IRuvoEventSink *sink, int verbosity);
    void Push(RuvoCommand command) { worker_.Push(std::move(command)); }
    bool IsConnected() const { return link_.Connection() != 0; }
    template <class... Arguments>
    bool Queue(Code code, const Arguments &...arguments) {
        if (!IsConnected()) return false;
        Push({code, XmlRpcValue::arrayOf(arguments...)});
        return true;
    }

    std::atomic<int> started = 0; // 1: process started; 2: has reported its port
    std::atomic<int> status = 0;  // 0 unless the client is attached to the status block
    RuvoEventQueue events;
    EventWindow window;

private:
    // Only called on the worker thread.
    void Run(RuvoCommand &command);
    void RunLaunch(XmlRpcValue &arguments);
    bool IsRunningAlready();
    void QueryLoginStatus(XmlRpcValue &arguments);
    void StoreResourcePath();
    void TearDown();
    Time PollWhenDue();
    void PollStatus();
    void ReportStatus(int now);
    void Record(const RuvoStatusBlock &block);
    void ClearStatus();

    // Only called on the server thread. Defined in LiveMethods.cpp.
    void RegisterMethods(XmlRpc::XmlRpcServer &server);
    XmlRpcValue OnStartRuvo(XmlRpcValue &parameters);
    bool EndConnection(); // also called on the worker thread; returns whether the client counted as started

    RpcLink link_;
    StatusChannel channel_;
    RuvoStatusBlock record_;
    Time nextPoll_;
    std::atomic<int> verbosity_ = 0;
    std::mutex launching_; // prevents a fast client from reporting its port before its start is recorded
    std::mutex namesMutex_;
    std::string clientFolder_, app_;
    CommandThread worker_;
};

} // namespace kivo::ruvoipc
