#pragma once

#include "ruvoipc/IRuvoEventSink.h"

#include <cstdint>

// All functions that libruvoipc.so exports. They are thread-safe and never wait for a client. A null text is treated as
// empty, except for addresses, tags, configurations, and the texts of a login status: the call then fails.
#pragma GCC visibility push(default)
extern "C" {

int IPCGetVersion();

// Start the streaming client. Return 1, or 0 if it has already started. `port` is the port of the bridge's server; 0
// lets the system choose one. `debugConsole` is the highest log level of the calls that are logged. Call these
// functions on the thread that dispatches messages.
int IPCStartRuvo(const char *clientPath, const char *app, const char *uid, int port,
                 kivo::ruvoipc::IRuvoEventSink *sink, int debugConsole);
int IPCStartRuvo_Slient(const char *clientPath, const char *app, const char *uid, int port, int silentMode,
                        kivo::ruvoipc::IRuvoEventSink *sink, int debugConsole);
int IPCStartRuvoEx(const char *clientPath, const char *app, const char *uid, int port, int silentMode,
                   const char *extraArgs, kivo::ruvoipc::IRuvoEventSink *sink, int debugConsole);
int IPCPreStartRuvo(const char *clientPath); // returns 0; -1 if there is no path
bool IPCCloseRuvo();
bool IPCResetRuvo();

int IPCIsStartRuvo(); // 1 after its process was started, 2 after it has reported its port
int IPCGetRuvoStatus();
// Returns 0, -1 if the client is not in a channel, -2 if the buffer is too small, or -3 if it is null.
int IPCGetRuvoChannelId(char *buffer, int bufferSize);
// Removes the oldest of up to 500 JSON texts from the queue, and truncates it to the size of the buffer. Returns 1, or
// 0 if there is no text, or no room for its final zero.
int IPCGetRuvoNotify(char *buffer, int bufferSize, int *code);

// Each of these functions queues one call to the client. They return false until the client has reported its port. The
// meaning of the numbers and texts is defined by the game and the client. Passwords are sent as MD5 hashes. An address
// is "12-34", or "T12" for a team.
bool IPCLoginRuvo(const char *text1, const char *text2, const char *password, bool passwordIsHashed, const char *text3,
                  const char *text4, int number1, int number2);
bool IPCGetRuvoLoginStatus(int request, const char *text1, const char *text2);
bool IPCCreateRuvoChannel(int number1, const char *text1, const char *text2, int number2);
bool IPCCreateRuvoTeamChannel(int number1, const char *text1, const char *text2, int number2, const char *text3);
bool IPCJoinRuvoChannel(int number1, const char *address, const char *password, bool passwordIsHashed);
bool IPCJoinRuvoChannelNotAuth(int number1, const char *address);
bool IPCJoinRuvoChannelByForceId(int number1, const char *address, const char *password, bool passwordIsHashed);
bool IPCJoinRuvoChannelByTag(int number1, const char *tag);
bool IPCJoinRuvoTeamChannel(int number1, const char *address, const char *password, const char *text1,
                            bool passwordIsHashed);
bool IPCCloseRuvoChannel(int number1, const char *address);
bool IPCSetTempRoomOwner(int number1);
bool IPCSetDockWnd(uintptr_t window, int number1, unsigned number2);
bool IPCGetOwnRoomBySelf(int number1);
bool IPCCheckRoomId(int number1, const char *address);
bool IPCGetGameUserList(int number1);
bool IPCShowRoomForm(bool show);
bool IPCSetRoomConfig(const char *config);
bool IPCGetGameRoomList(int number1);
bool IPCRuvoControl(int number1, int number2, const char *text1);

// Functions for the micro-blog, which work in the same way. WeiboShow and WeiboLogout fail unless a role is signed in.
bool IPCWeiboLogin(int number1, const char *text1);
bool IPCWeiboLoginEx(int number1, bool overlay, const char *text1);
bool IPCOpenRuvoLive(int number1, const char *text1);
bool IPCWeiboShow(int number1, int number2);
bool IPCWeiboLogout(int number1, const char *text1);
bool IPCWeiboSend(int number1, const char *text);
bool IPCWeiboRelationCreate(int number1, const char *text1, const char *text2);
bool IPCWeiboDestroyRpcService(int number1); // disconnects from the client without closing it
// Returns 0, or -1 if there already is a sink. The sink is removed when the client signs the role out.
int IPCWeiboRegCallback(kivo::ruvoipc::IWeiboEventSink *sink);
// The results are valid until the same thread calls one of these two functions again.
const char *IPCWeiboGetRoleId();
const char *IPCWeiboGetVideos();
int IPCWeiboGetRoleInitCode();
int IPCWeiboGetRoleFirstUse();
int IPCGetWeiboDefaultPage();

// Functions for the mini voice client. They return 0 if the work was queued. The result is reported as a JSON text.
int IPCStartRuvoMini(const char *program, const char *arguments); // returns -2 if it is running
int IPCControlMini(const char *json, int number1);                // returns -2 unless it is running
int IPCCloseRuvoMini();
int IPCGetMiniStartStatus();                                 // 0 stopped, 1 starting, 2 running
int IPCGetJsonData(char *buffer, int bufferSize, int *code); // like IPCGetRuvoNotify
}
#pragma GCC visibility pop
