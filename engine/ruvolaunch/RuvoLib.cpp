#include "engine/ruvolaunch/RuvoLib.h"

#include "engine/common/ByteText.h"
#include "engine/common/TraceLog.h"
#include "engine/framework/Path.h"
#include "engine/ruvolaunch/Installed.h"
#include "platform/Library.h"
#include "ruvoipc/Installation.h"

#include <atomic>
#include <cerrno>
#include <cstdio>
#include <filesystem>

namespace kivo::ruvolaunch {

namespace {

using common::Trace;

enum class Need { Optional, Required, FromVersion500 };
struct Binding {
    const char *name;
    Need need;
    std::atomic<void *> address;
};
using enum Need;

// In the order of binding.
Binding s_bindings[] = {
    {"IPCGetVersion", Optional},
    {"IPCCloseRuvo", Required},
    {"IPCStartRuvo", Required},
    {"IPCStartRuvo_Slient", Optional},
    {"IPCLoginRuvo", Required},
    {"IPCGetRuvoChannelId", Required},
    {"IPCGetRuvoLoginStatus", Required},
    {"IPCCreateRuvoChannel", Required},
    {"IPCCreateRuvoTeamChannel", Required},
    {"IPCJoinRuvoChannel", Required},
    {"IPCJoinRuvoChannelNotAuth", Optional},
    {"IPCJoinRuvoChannelByForceId", Optional},
    {"IPCJoinRuvoChannelByTag", Optional},
    {"IPCJoinRuvoTeamChannel", Required},
    {"IPCCloseRuvoChannel", Required},
    {"IPCSetTempRoomOwner", Required},
    {"IPCSetDockWnd", Required},
    {"IPCGetOwnRoomBySelf", Required},
    {"IPCIsStartRuvo", Required},
    {"IPCCheckRoomId", Required},
    {"IPCGetGameUserList", Required},
    {"IPCShowRoomForm", Required},
    {"IPCSetRoomConfig", FromVersion500},
    {"IPCGetGameRoomList", Required},
    {"IPCPreStartRuvo", Required},
    {"IPCRuvoControl", Required},
    {"IPCResetRuvo", Optional},
    {"IPCStartRuvoEx", Optional},
    {"IPCGetRuvoStatus", Optional},
    {"IPCCheckUpdate", Optional},
    {"IPCGetRuvoNotify", Optional},
    {"IPCStartRuvoMini", Optional},
    {"IPCControlMini", Optional},
    {"IPCGetJsonData", Optional},
    {"IPCCloseRuvoMini", Optional},
    {"IPCGetMiniStartStatus", Optional},
};
std::atomic<bool> s_isLoaded = false;

constexpr char kLibrary[] = "ruvoipc.dll";
// Run-time files of the compiler. Only the streaming platform's own build of the library has them next to it.
constexpr const char *kRunTimeFiles[] = {
    "msvcp100.dll", "msvcr100.dll", "Microsoft.VC80.CRT.manifest", "Microsoft.VC80.MFC.manifest",
    "msvcp80.dll",  "msvcr80.dll"};

constexpr Export<decltype(IPCGetVersion)> kGetVersion{"IPCGetVersion", 100};

// For an export that exists since this version. Older libraries may have an export with the same name, which is not
// used.
template <class Function>
Export<Function> Since(int version, Export<Function> function) {
    if (RuvoLibGetVersion() < version) function.name = {};
    return function;
}

template <class Function>
Export<Function> Mini(std::string_view name) {
    return Since<Function>(600, {name, -1});
}

bool Bind(platform::Library library) {
    for (Binding &binding : s_bindings) {
        if (binding.need == FromVersion500 && kGetVersion() < 500) continue;
        if (!(binding.address = platform::FindSymbol(library, binding.name)) && binding.need != Optional) return false;
    }
    return true;
}

bool MakeFolder(const std::string &folder, bool isSourceGiven) {
    if (RuvoLibPathExists(folder)) return true;
    if (isSourceGiven) Trace("[RuvoLib] create ipc directory path: %s", folder.c_str());
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    if (!error) return true;
    Trace(isSourceGiven ? "[RuvoLib] create ipc directory failed, path: %s"
                        : "[RuvoLib] create directory failed, path: %s",
          folder.c_str());
    if (isSourceGiven) std::printf("create appdata dir fail %s\n", folder.c_str());
    return false;
}

platform::Library LoadCopy(const std::string &sourceFolder, bool isSourceGiven) {
    const std::string folder = platform::AppDataFolder() + "/Ruvo";
    if (!MakeFolder(folder, isSourceGiven)) return nullptr;
    const std::string source = sourceFolder + platform::LibraryFile(kLibrary),
                      target = folder + "/" + platform::LibraryFile(kLibrary);
    const int copyError = CopyFile(source, target);
    if (copyError) std::remove(target.c_str()); // the old copy may have any version
    if (isSourceGiven)
        Trace("[RuvoLib] copy ruvoipc from --%s-- to --%s-- ret: %d", source.c_str(), target.c_str(), copyError);
    for (const char *name : kRunTimeFiles) RuvoLibCopyBesideFile(sourceFolder, folder, name);

    platform::Library library = platform::LoadLibrary(target);
    if (isSourceGiven)
        Trace("[RuvoLib] load library path %s, ret: %d", target.c_str(), library ? 0 : copyError ? ENOENT : ENOEXEC);
    else if (!library)
        Trace("[RuvoLib] load library failed, path: %s", target.c_str());
    if (!library && !(library = platform::LoadLibrary(kLibrary)))
        Trace(isSourceGiven ? "[RuvoLib] load library fail" : "[RuvoLib] load library in current path failed");
    return library;
}

bool LoadFromBeside(const char *program, const char *traceFormat) {
    const std::string path = program ? program : "", folder = framework::FolderOf(path);
    common::TraceLogOpen(1, folder + "RuvoLib_Log.txt");
    Trace(traceFormat, path.c_str());
    return RuvoLibLoad(folder);
}

} // namespace

void *FindBound(std::string_view name) {
    for (const Binding &binding : s_bindings)
        if (binding.name == name) return binding.address;
    return nullptr;
}

bool RuvoLibLoad(const std::string &sourceFolder) {
    if (s_isLoaded) return true;
    Trace("[RuvoLib] load ruvoipc %s", sourceFolder.c_str());
    const std::string source = sourceFolder.empty() ? FindInstallFolder() : sourceFolder;
    const platform::Library library = source.empty() ? nullptr : LoadCopy(source, !sourceFolder.empty());
    if (!library || !Bind(library)) return false;
    Trace("[RuvoLib] load library success");
    return s_isLoaded = true;
}

int RuvoLibGetVersion() { return s_isLoaded ? kGetVersion() : -1; }

int RuvoLibStartRuvo(const char *clientPath, const char *app, const char *uid, int port, ruvoipc::IRuvoEventSink *sink,
                     int debugConsole, int silentMode) {
    if (!LoadFromBeside(clientPath, "[RuvoLib] start ruvo path: %s")) return -2;
    if (const Export<decltype(IPCStartRuvoEx)> start{"IPCStartRuvoEx"}; FindBound(start.name)) {
        const std::string version = GetVersionText();
        const std::string extra =
            version.empty() ? "" : "-versionini " + common::EncodeHex(version, common::LetterCase::Upper);
        return start(clientPath, app, uid, port, silentMode, extra.c_str(), sink, debugConsole);
    }
    if (RuvoLibGetVersion() >= 300)
        return Export<decltype(IPCStartRuvo_Slient)>{"IPCStartRuvo_Slient", -1}(clientPath, app, uid, port, silentMode,
                                                                                sink, debugConsole);
    return Export<decltype(IPCStartRuvo)>{"IPCStartRuvo", -1}(clientPath, app, uid, port, sink, debugConsole);
}

int RuvoLibStartRuvoMini(const char *program, const char *arguments) {
    if (!LoadFromBeside(program, "[RuvoLib] start ruvomini path: %s")) return -3;
    const auto start = Mini<decltype(IPCStartRuvoMini)>("IPCStartRuvoMini");
    const int result = start(program, arguments);
    FindBound(start.name) ? Trace("[RuvoLib] start ruvomini ret: %d", result) : Trace("[RuvoLib] start ruvomini -1");
    return result;
}

int RuvoLibCloseRuvoMini() {
    Trace("[RuvoLib] close ruvomini");
    common::TraceLogClose();
    return Mini<decltype(IPCCloseRuvoMini)>("IPCCloseRuvoMini")();
}

int RuvoLibControlMini(const char *json, int context) {
    return Mini<decltype(IPCControlMini)>("IPCControlMini")(json, context);
}
int RuvoLibGetMiniStartStatus() { return Mini<decltype(IPCGetMiniStartStatus)>("IPCGetMiniStartStatus")(); }

int RuvoLibGetMiniJson(std::string &text, int &code) {
    const auto take = Mini<decltype(IPCGetJsonData)>("IPCGetJsonData");
    if (!FindBound(take.name)) return -1;
    // The library truncates the text to the size of the buffer. Memory pages that are not used cost nothing.
    constexpr int kRoom = 64 << 20;
    const auto room = std::make_unique_for_overwrite<char[]>(kRoom);
    room[0] = '\0';
    const int result = take(room.get(), kRoom, &code);
    text = room.get();
    return result;
}

int RuvoLibIsStartRuvo() { return s_isLoaded ? Export<decltype(IPCIsStartRuvo)>{"IPCIsStartRuvo", -1}() : 0; }

bool RuvoLibJoinRuvoChannelByTag(int request, const char *tag) {
    return Since<decltype(IPCJoinRuvoChannelByTag)>(400, {"IPCJoinRuvoChannelByTag"})(request, tag);
}

} // namespace kivo::ruvolaunch
