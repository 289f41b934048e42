#include "engine/common/log/ILog.h"
#include "engine/common/module/IClient.h"
#include "engine/game/IGame.h"
#include "engine/render/IRenderer.h"
#include "engine/script/Services.h"
#include "engine/scriptmodules/game3d/Functions.h"
#include "engine/world/IWorld.h"
#include "platform/NameClaim.h"

namespace kivo::python::game3d {

namespace {

using game::IGame;

// Crashes on purpose. Both are volatile, so that the compiler cannot remove the write.
void Crash() {
    volatile int *volatile nowhere = nullptr;
    *nowhere = 0;
}

void SetLogLevel(int level) {
    if (level < -100 || level > 100) Raise(PyExc_ValueError, "Invalid log level");
    Require(common::g_interfaces.log).SetLevel(level);
}

Ref GetLatestLogs(Opt<int, -1> count) {
    Ref lines = Checked(PyList_New(0));
    auto append = [](std::string_view line, void *list) {
        Ref text = Ref::Take(PyString_FromStringAndSize(line.data(), Py_ssize_t(line.size())));
        if (text) PyList_Append(static_cast<PyObject *>(list), text.Get());
    };
    Require(common::g_interfaces.log).GetRecentLines(count < 0 ? 40 : count, append, lines.Get());
    return lines;
}

// Games expect the number of the system for which this client was first made.
Long GetPlatform() { return {1}; }
Long GetRenderDevice() { return {int(Service<render::IRenderer>::Get().GetDeviceType())}; }

void ClearGarbage() {
    if (common::g_interfaces.world) common::g_interfaces.world->ClearGarbage();
    if (common::g_interfaces.renderer) common::g_interfaces.renderer->RefreshTextures();
}

constexpr PyMethodDef kFunctions[] = {
    Function<&IGame::Exit>("exit", "exit()\n"
                                   "Ends the game after this frame."),
    Function<&client::IClient::Restart>(
        "restart",
        "restart() -> bool\n"
        "Ends the game and starts it again. Returns False if it cannot be started again; then the game continues."),
    Function<platform::ClaimName>("single_run", "single_run(token) -> bool\n"
                                                "Returns whether this is the only run of the game with this name. Call "
                                                "it in init.init, and end the game if it returns False."),
    Function<Crash>("crash", "crash()\n"
                             "Crashes the game, to test crash reports."),
    Function<&IGame::SetGameVersion>("game_version", "game_version(id)\n"
                                                     "Sets the version of the game that recordings contain."),
    Function<&IGame::SetPlayerInfo>("set_player_info", "set_player_info(info)\n"
                                                       "Sets a text about the player that crash reports contain."),
    Function<SetLogLevel>("set_log_level", "set_log_level(level)\n"
                                           "Leaves out log lines below this level, from -100 to 100. At first it is 0. "
                                           "Raises ValueError for other levels."),
    Function<GetLatestLogs>("get_latest_logs", "get_latest_logs(lines = 40) -> [str]\n"
                                               "Returns the newest lines of the log."),
    Function<GetPlatform>("get_platform", "get_platform() -> int\n"
                                          "Returns PLATFORM_WIN32, also on Linux."),
    Function<GetRenderDevice>("get_render_device", "get_render_device() -> int\n"
                                                   "Returns what the game draws with: DEVICE_GL or DEVICE_D3D9."),
    Function<ClearGarbage>(
        "clear_garbage",
        "clear_garbage()\n"
        "Frees the models, effects, and textures that nothing uses anymore. Call it after you have left a level."),
};

} // namespace

FunctionTable ProcessFunctions() { return kFunctions; }

} // namespace kivo::python::game3d
