#include "ruvoipc/IPCExports.h"

#include "engine/common/ByteText.h"
#include "engine/common/TraceLog.h"
#include "ruvoipc/IdText.h"
#include "ruvoipc/LiveClient.h"
#include "ruvoipc/MiniClient.h"

#include <cstring>

using namespace kivo;
using namespace kivo::ruvoipc;
using enum LiveClient::Code;

namespace {

struct Clients {
    // Waits up to `grace` for queued commands, above all a close, to reach the clients.
    void End(std::chrono::milliseconds grace) {
        const Time deadline = Time::clock::now() + grace;
        live.End(deadline);
        mini.End(deadline);
    }
    LiveClient live;
    MiniClient mini;
};

// Created on the first call, and destroyed when the library is unloaded.
Clients &GetClients() {
    static bool isOver = false;
    if (isOver) { // destructors of the host may run later, and then get clients that do nothing
        static Clients *ended = new Clients;
        ended->End({});
        return *ended;
    }
    static struct Living : Clients {
        ~Living() {
            End(std::chrono::seconds(1));
            common::TraceLogClose();
            isOver = true;
        }
    } clients;
    return clients;
}

LiveClient &Live() { return GetClients().live; }
MiniClient &Mini() { return GetClients().mini; }
Weibo &Blog() { return Live().window.weibo; }

std::string Hashed(const char *password, bool isHashed) {
    const std::string text = password ? password : "";
    return isHashed ? text : common::Md5Hex(text);
}

struct JoinFlags {
    int auth = 0, force = 0;
};

bool Join(int number1, const char *address, const std::string &password, JoinFlags flags) {
    if (!address) return false;
    int room, channel;
    ParseIdPair(address, room, channel);
    return Live().Queue(JoinChannel, room, password, number1, flags.auth, flags.force, channel);
}

bool OpenWeibo(int page, bool overlay, int number1, const char *text1) {
    if (!Live().IsConnected()) return false;
    Blog().defaultPage = page;
    Blog().overlayFlag = overlay;
    return Live().Queue(WeiboLogin, number1, text1);
}

const char *ToThreadLocalText(std::string text) {
    thread_local std::string last;
    return (last = std::move(text)).c_str();
}

} // namespace

int IPCGetVersion() { return 600; }

int IPCStartRuvo(const char *clientPath, const char *app, const char *uid, int port, IRuvoEventSink *sink,
                 int debugConsole) {
    return IPCStartRuvo_Slient(clientPath, app, uid, port, 0, sink, debugConsole);
}

int IPCStartRuvo_Slient(const char *clientPath, const char *app, const char *uid, int port, int silentMode,
                        IRuvoEventSink *sink, int debugConsole) {
    return IPCStartRuvoEx(clientPath, app, uid, port, silentMode, nullptr, sink, debugConsole);
}

int IPCStartRuvoEx(const char *clientPath, const char *app, const char *uid, int port, int silentMode,
                   const char *extraArgs, IRuvoEventSink *sink, int debugConsole) {
    return Live().Start(XmlRpcValue::arrayOf(clientPath, app, uid, port, silentMode, extraArgs), sink, debugConsole);
}

int IPCPreStartRuvo(const char *clientPath) {
    if (clientPath) Live().Push({PreStart, XmlRpcValue::arrayOf(clientPath)});
    return clientPath ? 0 : -1;
}

bool IPCCloseRuvo() {
    Live().Push({Close});
    return true;
}

bool IPCResetRuvo() {
    Live().Push({Reset});
    return true;
}

int IPCIsStartRuvo() { return Live().started; }

int IPCGetRuvoStatus() { return Live().status; }

int IPCGetRuvoChannelId(char *buffer, int bufferSize) {
    if (!buffer) return -3;
    const int channel = Live().window.channel;
    if (channel == 0) return -1;
    const std::string text = IntToIdText(channel);
    if (bufferSize <= int(text.size())) return -2;
    std::memcpy(buffer, text.c_str(), text.size() + 1);
    return 0;
}

int IPCGetRuvoNotify(char *buffer, int bufferSize, int *code) { return Live().events.Pop(buffer, bufferSize, code); }

bool IPCLoginRuvo(const char *text1, const char *text2, const char *password, bool passwordIsHashed, const char *text3,
                  const char *text4, int number1, int number2) {
    return Live().Queue(Login, text1, text2, Hashed(password, passwordIsHashed), text3, text4, number1, number2);
}

bool IPCGetRuvoLoginStatus(int request, const char *text1, const char *text2) {
    return text1 && text2 && Live().started && Live().Queue(GetLoginStatus, text1, text2, request);
}

bool IPCCreateRuvoChannel(int number1, const char *text1, const char *text2, int number2) {
    return Live().Queue(CreateChannel, text1, text2, number2, number1);
}

bool IPCCreateRuvoTeamChannel(int number1, const char *text1, const char *text2, int number2, const char *text3) {
    return Live().Queue(CreateTeamChannel, text1, text2, number2, number1, text3);
}

bool IPCJoinRuvoChannel(int number1, const char *address, const char *password, bool passwordIsHashed) {
    return Join(number1, address, Hashed(password, passwordIsHashed), {.auth = 1});
}

bool IPCJoinRuvoChannelNotAuth(int number1, const char *address) {
    return Join(number1, address, Hashed("", false), {});
}

bool IPCJoinRuvoChannelByForceId(int number1, const char *address, const char *password, bool passwordIsHashed) {
    return Join(number1, address, Hashed(password, passwordIsHashed), {.force = 1});
}

bool IPCJoinRuvoChannelByTag(int number1, const char *tag) {
    return tag && Live().Queue(JoinChannelByTag, tag, "", number1, "");
}

bool IPCJoinRuvoTeamChannel(int number1, const char *address, const char *password, const char *text1,
                            bool passwordIsHashed) {
    return address &&
           Live().Queue(JoinTeamChannel, IdTextToInt(address), Hashed(password, passwordIsHashed), number1, text1);
}

bool IPCCloseRuvoChannel(int number1, const char *address) {
    return address && Live().Queue(CloseChannel, number1, IdTextToInt(address));
}

bool IPCSetTempRoomOwner(int number1) { return Live().Queue(SetTempRoomOwner, number1); }

bool IPCSetDockWnd(uintptr_t window, int number1, unsigned number2) {
    return Live().Queue(SetDockWindow, int(window), int(unsigned(number1) << 16 | (number2 & 0xFFFF)));
}

bool IPCGetOwnRoomBySelf(int number1) { return Live().Queue(GetOwnRooms, number1); }

bool IPCCheckRoomId(int number1, const char *address) {
    return address && Live().Queue(CheckRoomId, number1, IdTextToInt(address));
}

bool IPCGetGameUserList(int number1) { return Live().Queue(GetGameUsers, number1); }

bool IPCShowRoomForm(bool show) { return Live().Queue(ShowRoomForm, int(show)); }

bool IPCSetRoomConfig(const char *config) { return config && Live().Queue(SetRoomConfig, config); }

bool IPCGetGameRoomList(int number1) { return Live().Queue(GetGameRooms, number1); }

bool IPCRuvoControl(int number1, int number2, const char *text1) {
    return Live().Queue(Control, number1, number2, text1);
}

bool IPCWeiboLogin(int number1, const char *text1) { return IPCWeiboLoginEx(number1, true, text1); }

bool IPCWeiboLoginEx(int number1, bool overlay, const char *text1) { return OpenWeibo(0, overlay, number1, text1); }

bool IPCOpenRuvoLive(int number1, const char *text1) { return OpenWeibo(4, Blog().overlayFlag, number1, text1); }

bool IPCWeiboShow(int number1, int number2) { return Blog().IsSignedIn() && Live().Queue(WeiboShow, number1, number2); }

bool IPCWeiboLogout(int number1, const char *text1) {
    return Blog().IsSignedIn() && Live().Queue(WeiboLogout, number1, text1);
}

bool IPCWeiboSend(int number1, const char *text) { return Live().Queue(WeiboSend, number1, text); }

bool IPCWeiboRelationCreate(int number1, const char *text1, const char *text2) {
    return Live().Queue(WeiboRelationCreate, number1, text1, text2);
}

bool IPCWeiboDestroyRpcService(int number1) { return Live().Queue(DestroyService, number1); }

int IPCWeiboRegCallback(IWeiboEventSink *sink) {
    IWeiboEventSink *none = nullptr;
    return Blog().sink.compare_exchange_strong(none, sink) ? 0 : -1;
}

const char *IPCWeiboGetRoleId() { return ToThreadLocalText(Blog().GetRole().id); }

const char *IPCWeiboGetVideos() { return ToThreadLocalText(Blog().GetRole().videos); }

int IPCWeiboGetRoleInitCode() { return Blog().GetRole().initCode; }

int IPCWeiboGetRoleFirstUse() { return Blog().GetRole().firstUse; }

int IPCGetWeiboDefaultPage() { return Blog().defaultPage; }

int IPCStartRuvoMini(const char *program, const char *arguments) { return Mini().Start(program, arguments); }

int IPCControlMini(const char *json, int number1) { return Mini().Control(json, number1); }

int IPCCloseRuvoMini() {
    Mini().Close();
    return 0;
}

int IPCGetMiniStartStatus() { return Mini().GetStatus(); }

int IPCGetJsonData(char *buffer, int bufferSize, int *code) { return Mini().events.Pop(buffer, bufferSize, code); }
