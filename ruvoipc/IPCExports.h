#pragma once

#include "ruvoipc/IRuvoEventSink.h"

#include <cstdint>

// All that libruvoipc.so exports. Any thread may call, and no call waits for a client. A null text is an empty one;
// only an address, a tag, a configuration and the texts of a login status are refused for it.
#pragma GCC visibility push(default)
extern "C" {

int IPCGetVersion();

// Start the streaming client: 1, or 0 when it is started already. A port of 0 lets the system choose the one that the
// bridge serves on; `debugConsole` is the level up to which the calls are logged. Call them on the thread that
// dispatches messages.
int IPCStartRuvo(const char *clientPath, const char *app, const char *uid, int port,
                 kivo::ruvoipc::IRuvoEventSink *sink, int debugConsole);
int IPCStartRuvo_Slient(const char *clientPath, const char *app, const char *uid, int port, int silentMode,
                        kivo::ruvoipc::IRuvoEventSink *sink, int debugConsole);
int IPCStartRuvoEx(const char *clientPath, const char *app, const char *uid, int port, int silentMode,
                   const char *extraArgs, kivo::ruvoipc::IRuvoEventSink *sink, int debugConsole);
int IPCPreStartRuvo(const char *clientPath); // 0; -1 without a path
bool IPCCloseRuvo();
bool IPCResetRuvo();

int IPCIsStartRuvo(); // 1 once its process is made, 2 once it has told its port
int IPCGetRuvoStatus();
// 0; -1 outside a channel; -2 when the buffer is too small; -3 without one.
int IPCGetRuvoChannelId(char *buffer, int bufferSize);
// Takes the oldest of up to 500 JSON texts, cut to the buffer: 1, or 0 when there is none, or no room for its zero.
int IPCGetRuvoNotify(char *buffer, int bufferSize, int *code);

// Each of these queues one call to the client: false while it has not told its port. What the numbers and texts mean is
// between the game and the client. A password goes as its MD5 text. An address is "12-34" or, of a team, "T12".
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

// The micro-blog, likewise. Showing it and signing out are refused unless a role is signed in.
bool IPCWeiboLogin(int number1, const char *text1);
bool IPCWeiboLoginEx(int number1, bool overlay, const char *text1);
bool IPCOpenRuvoLive(int number1, const char *text1);
bool IPCWeiboShow(int number1, int number2);
bool IPCWeiboLogout(int number1, const char *text1);
bool IPCWeiboSend(int number1, const char *text);
bool IPCWeiboRelationCreate(int number1, const char *text1, const char *text2);
bool IPCWeiboDestroyRpcService(int number1); // lets go of the client without closing it
// 0; -1 when there is one already. It is forgotten when the client signs the role out.
int IPCWeiboRegCallback(kivo::ruvoipc::IWeiboEventSink *sink);
// A text is good until the thread's next call of either.
const char *IPCWeiboGetRoleId();
const char *IPCWeiboGetVideos();
int IPCWeiboGetRoleInitCode();
int IPCWeiboGetRoleFirstUse();
int IPCGetWeiboDefaultPage();

// The mini voice client. Each answers 0 once it has queued its work; how that went is told by the texts.
int IPCStartRuvoMini(const char *program, const char *arguments); // -2 while it runs
int IPCControlMini(const char *json, int number1);                // -2 unless it runs
int IPCCloseRuvoMini();
int IPCGetMiniStartStatus();                                 // 0 stopped, 1 starting, 2 running
int IPCGetJsonData(char *buffer, int bufferSize, int *code); // as IPCGetRuvoNotify
}
#pragma GCC visibility pop
