#pragma once

#include "ruvoipc/EventWindow.h"
#include "ruvoipc/RpcLink.h"
#include "ruvoipc/RuvoEventQueue.h"
#include "ruvoipc/StatusChannel.h"

namespace kivo::ruvoipc {

// The bridge's side of the streaming client: starts it, turns commands into calls on a worker, serves its calls, and
// follows its status. What is public is for any thread.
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
        WeiboNotTaken,
        DestroyService = 27,
        WeiboRelationCreate,
        Disconnect,
        Reset,
        SetRoomConfig,
    };

    LiveClient();
    // Ends its threads and takes its named objects away. The client itself runs on.
    void End(Time deadline);

    // With its path, app, uid, port, silent mode and further arguments. False when it is started already.
    bool Start(XmlRpcValue arguments, IRuvoEventSink *sink, int verbosity);
    void Push(RuvoCommand command) { worker_.Push(std::move(command)); }
    bool IsConnected() const { return link_.Connection() != 0; }
    template <class... Arguments>
    bool Queue(Code code, const Arguments &...arguments) {
        if (!IsConnected()) return false;
        Push({code, XmlRpcValue::arrayOf(arguments...)});
        return true;
    }

    std::atomic<int> started = 0; // 1: its process is made; 2: it has told its port
    std::atomic<int> status = 0;  // 0 unless it is attached to the status block
    RuvoEventQueue events;
    EventWindow window;

private:
    // The worker's.
    void Run(RuvoCommand &command);
    void RunLaunch(XmlRpcValue &arguments);
    bool IsRunningAlready();
    void AskLoginStatus(XmlRpcValue &arguments);
    void StoreResourcePath();
    void TearDown();
    Time PollWhenDue();
    void PollStatus();
    void TellStatus(int now);
    void Record(const RuvoStatusBlock &block);
    void ClearStatus();

    // The server thread's, in LiveMethods.cpp.
    void RegisterMethods(XmlRpc::XmlRpcServer &server);
    XmlRpcValue OnStartRuvo(XmlRpcValue &parameters);
    bool LetGo(); // also the worker's. Whether the client counted as started

    RpcLink link_;
    StatusChannel channel_;
    RuvoStatusBlock record_;
    Time nextPoll_;
    std::atomic<int> verbosity_ = 0;
    std::mutex launching_; // a quick client does not tell its port before its start is noted
    std::mutex namesMutex_;
    std::string clientFolder_, app_;
    CommandThread worker_;
};

} // namespace kivo::ruvoipc
