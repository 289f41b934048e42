#include "ruvoipc/LiveClient.h"

#include "engine/common/Json.h"
#include "engine/common/TraceLog.h"
#include "engine/framework/Clock.h"
#include "engine/framework/Path.h"
#include "platform/Clock.h"
#include "platform/Files.h"
#include "ruvoipc/Installation.h"
#include "ruvoipc/xmlrpc/Log.h"

#include <cstdio>
#include <filesystem>

namespace kivo::ruvoipc {

namespace {

using common::Trace;
using enum LiveClient::Code;

// Commands that only call one method with their arguments.
constexpr std::pair<int, const char *> kCalls[] = {
    {Login, "LoginRuvo"},
    {CreateChannel, "CreateRuvoChannel"},
    {CreateTeamChannel, "CreateRuvoTeamChannel"},
    {JoinChannel, "JoinRuvoChannel"},
    {JoinChannelByTag, "JoinRuvoChannelByTag"},
    {JoinTeamChannel, "JoinRuvoTeamChannel"},
    {CloseChannel, "CloseRuvoChannel"},
    {SetTempRoomOwner, "SetTempRoomOwner"},
    {SetDockWindow, "SetDockWnd"},
    {GetOwnRooms, "GetOwnRoomBySelf"},
    {CheckRoomId, "CheckRoomId"},
    {GetGameUsers, "GetGameUserList"},
    {ShowRoomForm, "ShowRoomForm"},
    {GetGameRooms, "GetGameRoomList"},
    {WeiboLogin, "WeiboLogin"},
    {WeiboShow, "WeiboShow"},
    {Control, "RuvoControl"},
    {WeiboSend, "WeiboSend"},
    {WeiboNotHandled, "OnWeiboRecvError"},
    {WeiboRelationCreate, "WeiboRelationCreate"},
    {Reset, "ResetRuvo"},
    {SetRoomConfig, "SetRoomConfig"},
};

// The client's process should be running from the first status on. The second one means that it has exited normally.
constexpr int kFirstRunningStatus = 10, kEndedStatus = 16;
constexpr int StatusAfterExit(int status) { return status == 14 ? 15 : status == 11 ? 13 : status; }

// If the entry points to the game's own folder, an old client that was part of the game has written it.
void DeleteStaleInstallation() {
    const std::string host = Comparable(framework::FolderOf(platform::ProgramPath())),
                      location = Comparable(ReadInstallLocation());
    if (location.size() > host.size() && location.starts_with(host))
        platform::DeleteSetting(kSettingsKey, kInstallLocation);
}

void PrintAndTrace(const std::string &line) {
    std::fputs(line.c_str(), stdout);
    Trace("%s", line.c_str());
}

} // namespace

LiveClient::LiveClient()
    : window([this](EventWindow::WeiboReply reply, int request, const std::string &text) {
          Queue(reply == EventWindow::WeiboReply::Send ? WeiboSend : WeiboNotHandled, request, text);
      }),
      record_(RuvoStatusBlock::Empty()),
      worker_({.run = [this](RuvoCommand &command) { Run(command); }, .between = [this] { return PollWhenDue(); }}) {}

void LiveClient::End(Time deadline) {
    worker_.End(deadline, [&] {
        link_.Abort();
        channel_.Abort();
    });
    link_.Stop();
    window.Close(true);
    channel_.Close();
}

bool LiveClient::Start(XmlRpcValue arguments, IRuvoEventSink *sink, int verbosity) {
    const std::string &path = arguments[0].as<std::string>();
    std::printf("IPCStartRuvo %s\n", path.c_str());
    {
        std::error_code ignored;
        std::lock_guard lock(namesMutex_);
        clientFolder_ = framework::FolderOf(std::filesystem::absolute(path, ignored).lexically_normal().string());
        app_ = arguments[1].as<std::string>();
    }
    DeleteStaleInstallation();
    if (started) {
        std::printf("IPCStartRuvo Ruvo Started\n");
        return false;
    }
    verbosity_ = verbosity;
    if (verbosity) std::printf("=========== gameemulator log begin ==========\r\n");
    if (window.Open(sink)) std::printf("IPCStartRuvo Ruvo CreateWindow\n");
    Push({Launch, std::move(arguments)});
    return true;
}

void LiveClient::Run(RuvoCommand &command) {
    auto &[code, arguments] = command;
    switch (code) {
    case PreStart:
        if (!PreStartClient(arguments[0].as<std::string>()).id) TearDown();
        return;
    case Launch:
        window.Settle();
        return RunLaunch(arguments);
    case Close:
        if (!IsConnected() && !link_.IsServing()) return;
        link_.Call("CloseRuvo", {});
        [[fallthrough]];
    case DestroyService:
        TearDown();
        started = 0;
        return;
    case GetLoginStatus:
        return QueryLoginStatus(arguments);
    case WeiboLogout:
        return window.SignOutOfWeibo(arguments[0].as<int>());
    case Disconnect:
        return link_.Disconnect(arguments[0].as<int>());
    case WeiboLogin:
        StoreResourcePath();
        break;
    }
    for (const auto &[itsCode, method] : kCalls)
        if (itsCode == code) link_.Call(method, arguments);
}

void LiveClient::RunLaunch(XmlRpcValue &arguments) {
    const auto text = [&](size_t index) { return arguments[index].as<std::string>(); };
    const std::string path = text(0), folder = framework::FolderOf(path);
    common::TraceLogOpen(1, folder + "Trace_Log.txt");
    Trace("ClientStartRuvo begin");
    std::string name;
    channel_.Open(name);
    if (IsRunningAlready()) {
        std::printf("ClientStartRuvo Update Return\n");
        return Trace("ClientStartRuvo Update return");
    }
    Record(RuvoStatusBlock::Empty());

    Trace("ClientStartRuvo CreateXmlRpcService");
    const int port = link_.Serve(arguments[3].as<int>(), [&](XmlRpc::XmlRpcServer &server) {
        XmlRpc::setVerbosity(verbosity_);
        RegisterMethods(server);
    });
    if (port < 0) {
        std::printf("ClientStartRuvo Server Fail\n");
        return Trace("ClientStartRuvo Server Fail");
    }

    const int silentMode = arguments[4].as<int>();
    const std::string line = " -app " + text(1) + " -ruvolibfm " + channel_.GetName() + " -port " +
                             std::to_string(port) + " -uid " + text(2) + " " +
                             (silentMode == 1   ? "-silent"
                              : silentMode == 2 ? "-silent2"
                                                : "") +
                             " " + text(5);
    Trace("ClientStartRuvo path=%s charcmd=%s ", path.c_str(), line.c_str());
    std::unique_lock lock(launching_);
    const platform::Child child = StartWithLine(path, line, folder);
    if (child.id) started = 1;
    lock.unlock();
    if (child.id) return PrintAndTrace("ClientStartRuvo Create Process Success\n");
    PrintAndTrace("ClientStartRuvo Create Process Fail " + std::to_string(child.error) + " " + path + "\n");
    TearDown();
}

// If a client has ended while it was not monitored, its block still says that it is running. This must not prevent a
// new start.
bool LiveClient::IsRunningAlready() {
    RuvoStatusBlock block;
    if (!channel_.Read(block) || block.attached != 1 || block.status < kFirstRunningStatus) return false;
    // The connection closes shortly before the process ends, and a host may restart the client immediately. So wait up
    // to a second for the process.
    for (int round = 0; round < 100 && platform::IsProcessAlive(block.pid); ++round) sys::Sleep(10);
    const bool isAlive = platform::IsProcessAlive(block.pid);
    isAlive ? Record(block) : ClearStatus();
    return isAlive;
}

void LiveClient::QueryLoginStatus(XmlRpcValue &arguments) {
    if (!IsConnected() || !started) return;
    XmlRpcValue result;
    const bool hasReply =
        link_.Call("GetRuvoLoginStatus", arguments, &result) && result.is<XmlRpcValue::Array>() && result[0].is<int>();
    const int loginStatus = hasReply ? result[0].as<int>() : 0, request = arguments[2].as<int>();
    window.Post(Event::LoginStatus, loginStatus, request);
    events.Push(common::JsonWrite({{"type", "login-status"}, {"status", loginStatus}}, common::kJsonLines), request);
}

// Each setting is a file, so the name of the app must not lead to another folder.
void LiveClient::StoreResourcePath() {
    std::lock_guard lock(namesMutex_);
    if (platform::HasSettingKey(kSettingsKey) && app_.find('/') == app_.npos)
        platform::WriteSetting(kSettingsKey, "WeiboResPath_" + app_, clientFolder_);
}

void LiveClient::TearDown() {
    link_.Stop();
    window.Close();
}

bool LiveClient::EndConnection() {
    if (const int connection = link_.Connection()) Push({Disconnect, XmlRpcValue::arrayOf(connection)});
    return started.exchange(0) != 0;
}

// Keep polling while the server is running, because the client can start at any time.
Time LiveClient::PollWhenDue() {
    if (!started && !link_.IsServing()) return Time::max();
    if (const Time now = Time::clock::now(); now >= nextPoll_) {
        nextPoll_ = now + std::chrono::seconds(1);
        if (started) PollStatus();
    }
    return nextPoll_;
}

void LiveClient::PollStatus() {
    RuvoStatusBlock block;
    if (!channel_.Read(block) || block.cbSize != RuvoStatusBlock::kSize || !block.attached) return;
    if (int32_t(block.tick - record_.tick) > 0) {
        ReportStatus(block.status);
        Record(block);
        if (block.status == kEndedStatus) ClearStatus();
    }
    const bool isSilent = platform::TickCount() - block.tick > 1000;
    if (block.status < kFirstRunningStatus || !isSilent || platform::IsProcessAlive(block.pid)) return;
    ReportStatus(StatusAfterExit(record_.status));
    const bool hasQuitNormally = record_.status == kEndedStatus;
    ClearStatus();
    if (!hasQuitNormally && EndConnection()) window.Post(Event::Closed);
}

void LiveClient::ReportStatus(int now) {
    if (now == record_.status) return;
    status = now; // for sinks that read it before Record is called
    window.Post(Event::StatusChanged, now, record_.status);
    events.Push(common::JsonWrite({{"type", "status-changed"}, {"status", now}, {"prestatus", record_.status}},
                                  common::kJsonLines));
}

void LiveClient::Record(const RuvoStatusBlock &block) {
    record_ = block;
    status = block.attached == 1 ? block.status : 0;
}

void LiveClient::ClearStatus() {
    status = record_.attached = record_.status = 0;
    channel_.Write(record_, 0);
}

} // namespace kivo::ruvoipc
