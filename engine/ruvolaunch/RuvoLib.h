#pragma once

#include "ruvoipc/IPCExports.h"

#include <string>
#include <string_view>

namespace kivo::ruvolaunch {

// Loads the bridge library and hands calls on to it. The library is loaded as a copy in the user's own folder, so that
// an update can replace the original while the game runs, and it stays loaded. Loading is for one thread at a time.

// From a folder with a separator at its end; without one, from the streaming client's installation. False when there is
// no library or it lacks an export that all have; those before that one are bound all the same.
bool RuvoLibLoad(const std::string &sourceFolder);
void *FindBound(std::string_view name); // null when it is not

// Calls an export, or answers `unbound` without it.
template <class Function>
struct Export;
template <class Result, class... Parameters>
struct Export<Result(Parameters...)> {
    Result operator()(Parameters... arguments) const {
        const auto function = reinterpret_cast<Result (*)(Parameters...)>(FindBound(name));
        return function ? function(arguments...) : unbound;
    }
    std::string_view name;
    Result unbound = {};
};

int RuvoLibGetVersion(); // -1 until it is loaded; 100 for a library that does not tell

// Both load the library from beside the program, and trace into RuvoLib_Log.txt there. They answer as the library does,
// and -1 when it has no such start.
int RuvoLibStartRuvo(const char *clientPath, const char *app, const char *uid, int port, ruvoipc::IRuvoEventSink *sink,
                     int debugConsole, int silentMode);               // -2: no library
int RuvoLibStartRuvoMini(const char *program, const char *arguments); // -3: no library

// -1 without a library of version 600.
int RuvoLibCloseRuvoMini();
int RuvoLibControlMini(const char *json, int context);
int RuvoLibGetMiniJson(std::string &text, int &code); // 1 with a text, 0 with an empty one
int RuvoLibGetMiniStartStatus();

int RuvoLibIsStartRuvo();                                       // 0 until it is loaded
bool RuvoLibJoinRuvoChannelByTag(int request, const char *tag); // false below version 400

inline constexpr Export<decltype(IPCCloseRuvo)> RuvoLibCloseRuvo{"IPCCloseRuvo"};
inline constexpr Export<decltype(IPCLoginRuvo)> RuvoLibLoginRuvo{"IPCLoginRuvo"};
inline constexpr Export<decltype(IPCResetRuvo)> RuvoLibResetRuvo{"IPCResetRuvo"};
inline constexpr Export<decltype(IPCGetRuvoChannelId)> RuvoLibGetRuvoChannelId{"IPCGetRuvoChannelId", -1};
inline constexpr Export<decltype(IPCGetRuvoLoginStatus)> RuvoLibGetRuvoLoginStatus{"IPCGetRuvoLoginStatus"};
inline constexpr Export<decltype(IPCGetRuvoStatus)> RuvoLibGetRuvoStatus{"IPCGetRuvoStatus", -1};
inline constexpr Export<decltype(IPCGetRuvoNotify)> RuvoLibGetRuvoNotify{"IPCGetRuvoNotify"};
inline constexpr Export<decltype(IPCCreateRuvoChannel)> RuvoLibCreateRuvoChannel{"IPCCreateRuvoChannel"};
inline constexpr Export<decltype(IPCCreateRuvoTeamChannel)> RuvoLibCreateRuvoTeamChannel{"IPCCreateRuvoTeamChannel"};
inline constexpr Export<decltype(IPCJoinRuvoChannel)> RuvoLibJoinRuvoChannel{"IPCJoinRuvoChannel"};
inline constexpr Export<decltype(IPCJoinRuvoChannelNotAuth)> RuvoLibJoinRuvoChannelNotAuth{"IPCJoinRuvoChannelNotAuth"};
inline constexpr Export<decltype(IPCJoinRuvoChannelByForceId)> RuvoLibJoinRuvoChannelByForceId{
    "IPCJoinRuvoChannelByForceId"};
inline constexpr Export<decltype(IPCJoinRuvoTeamChannel)> RuvoLibJoinRuvoTeamChannel{"IPCJoinRuvoTeamChannel"};
inline constexpr Export<decltype(IPCCloseRuvoChannel)> RuvoLibCloseRuvoChannel{"IPCCloseRuvoChannel"};
inline constexpr Export<decltype(IPCSetTempRoomOwner)> RuvoLibSetTempRoomOwner{"IPCSetTempRoomOwner"};
inline constexpr Export<decltype(IPCSetDockWnd)> RuvoLibSetDockWnd{"IPCSetDockWnd"};
inline constexpr Export<decltype(IPCGetOwnRoomBySelf)> RuvoLibGetOwnRoomBySelf{"IPCGetOwnRoomBySelf"};
inline constexpr Export<decltype(IPCCheckRoomId)> RuvoLibCheckRoomId{"IPCCheckRoomId"};
inline constexpr Export<decltype(IPCGetGameUserList)> RuvoLibGetGameUserList{"IPCGetGameUserList"};
inline constexpr Export<decltype(IPCShowRoomForm)> RuvoLibShowRoomForm{"IPCShowRoomForm"};
inline constexpr Export<decltype(IPCSetRoomConfig)> RuvoLibSetRoomConfig{"IPCSetRoomConfig"};
inline constexpr Export<decltype(IPCGetGameRoomList)> RuvoLibGetGameRoomList{"IPCGetGameRoomList"};
inline constexpr Export<decltype(IPCRuvoControl)> RuvoLibRuvoControl{"IPCRuvoControl"};

} // namespace kivo::ruvolaunch
