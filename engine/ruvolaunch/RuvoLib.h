#pragma once

#include "ruvoipc/IPCExports.h"

#include <string>
#include <string_view>

namespace kivo::ruvolaunch {

// Loads the bridge library, and passes calls on to it. Loads a copy in the user's own folder, so that an update can
// replace the original while the game runs. The library is never unloaded. Only one thread at a time may load it.

// Loads the library from a folder, whose path ends with a separator, or, if that is empty, from the streaming client's
// installation. False if there is no library, or if it lacks an export that all versions have. The exports before that
// one can be used all the same.
bool RuvoLibLoad(const std::string &sourceFolder);
void *FindBound(std::string_view name); // null if the export is not available

// Calls an export. Returns `unbound` if the library does not have it.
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

int RuvoLibGetVersion(); // -1 until it is loaded; 100 if the library has no version

// Both load the library from the folder of the program that they start, and write to RuvoLib_Log.txt there. They return
// the library's result, or -1 if the library does not have the function.
int RuvoLibStartRuvo(const char *clientPath, const char *app, const char *uid, int port, ruvoipc::IRuvoEventSink *sink,
                     int debugConsole, int silentMode);               // -2: no library
int RuvoLibStartRuvoMini(const char *program, const char *arguments); // -3: no library

// These return -1 unless the library has version 600 or later.
int RuvoLibCloseRuvoMini();
int RuvoLibControlMini(const char *json, int context);
int RuvoLibGetMiniJson(std::string &text, int &code); // 1: there was a text; 0: it is empty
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
