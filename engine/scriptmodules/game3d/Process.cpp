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
    Function<&IGame::Exit>("exit", "exit()"),
    Function<&client::IClient::Restart>("restart", "restart() -> bool"),
    Function<platform::ClaimName>("single_run", "single_run(token) -> bool; False when another run has the token"),
    Function<Crash>("crash", "crash()"),
    Function<&IGame::SetGameVersion>("game_version", "game_version(id); for recordings"),
    Function<&IGame::SetPlayerInfo>("set_player_info", "set_player_info(info)"),
    Function<SetLogLevel>("set_log_level", "set_log_level(level); -100 to 100"),
    Function<GetLatestLogs>("get_latest_logs", "get_latest_logs(lines = 40) -> [str]"),
    Function<GetPlatform>("get_platform", "get_platform() -> PLATFORM_*"),
    Function<GetRenderDevice>("get_render_device", "get_render_device() -> DEVICE_*"),
    Function<ClearGarbage>("clear_garbage", "clear_garbage()"),
};

} // namespace

FunctionTable ProcessFunctions() { return kFunctions; }

} // namespace kivo::python::game3d
