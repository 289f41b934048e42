/*
 * Exports C functions that do no real work: they return fixed numbers, or append a note to
 * overlay.txt in the current directory. C linkage and default visibility let a program look them
 * up by their plain names.
 */
#include <cstdlib>
#include <fstream>

// The environment variable STUB_VERSION sets its version. IPCSetRoomConfig and IPCStartRuvoEx are missing on purpose.
#define EXPORT extern "C" __attribute__((visibility("default")))
// The result is pasted into the function's body, so an expression is evaluated again at each call.
#define ANSWER(name, result)                                                                                           \
    EXPORT int name() { return result; }

ANSWER(IPCGetVersion, std::atoi(std::getenv("STUB_VERSION")))
ANSWER(IPCStartRuvo, 11)
ANSWER(IPCStartRuvo_Slient, 12)
ANSWER(IPCCloseRuvo, 1)
ANSWER(IPCLoginRuvo, 1)
ANSWER(IPCGetRuvoChannelId, 1)
ANSWER(IPCGetRuvoLoginStatus, 1)
ANSWER(IPCCreateRuvoChannel, 1)
ANSWER(IPCCreateRuvoTeamChannel, 1)
ANSWER(IPCJoinRuvoChannel, 1)
ANSWER(IPCJoinRuvoChannelByTag, 1)
ANSWER(IPCJoinRuvoTeamChannel, 1)
ANSWER(IPCCloseRuvoChannel, 1)
ANSWER(IPCSetTempRoomOwner, 1)
ANSWER(IPCSetDockWnd, 1)
ANSWER(IPCGetOwnRoomBySelf, 1)
ANSWER(IPCIsStartRuvo, 1)
ANSWER(IPCCheckRoomId, 1)
ANSWER(IPCGetGameUserList, 1)
ANSWER(IPCShowRoomForm, 1)
ANSWER(IPCGetGameRoomList, 1)
ANSWER(IPCPreStartRuvo, 1)
ANSWER(IPCRuvoControl, 1)
ANSWER(IPCStartRuvoMini, 1)

EXPORT void RUVOD3D9_InitInstance(bool flag) { std::ofstream("overlay.txt", std::ios::app) << "init " << flag << ";"; }
// Appending keeps the order of calls: after an init with true, the file ends in "init 1;end;".
EXPORT void RUVOD3D9_DestoryCegui() { std::ofstream("overlay.txt", std::ios::app) << "end;"; }
