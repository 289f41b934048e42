#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/script/Bind.h"

// The engine's services for bound functions. With this header a table can name their operations as they are
// (Function<&game::IGame::SetFrameRate>), and a function of one's own writes Require(g_interfaces.game).
namespace kivo::python {

// Scripts may still run when the modules are gone: a RuntimeError then.
template <class T>
T &Require(T *service) {
    if (!service) Raise(PyExc_RuntimeError, "This part of the engine is not available");
    return *service;
}

namespace detail {
using common::GlobalInterfaces;
constexpr auto SlotOf(client::IClient *) { return &GlobalInterfaces::client; }
constexpr auto SlotOf(game::IGame *) { return &GlobalInterfaces::game; }
constexpr auto SlotOf(game::IFileSystem *) { return &GlobalInterfaces::fileSystem; }
constexpr auto SlotOf(game::IResFileSystem *) { return &GlobalInterfaces::resFileSystem; }
constexpr auto SlotOf(game::IFileSystemMgr *) { return &GlobalInterfaces::fileSystemMgr; }
constexpr auto SlotOf(game::IAsyncLoader *) { return &GlobalInterfaces::asyncLoader; }
constexpr auto SlotOf(game::IEventRecorder *) { return &GlobalInterfaces::eventRecorder; }
constexpr auto SlotOf(game::IGestureMgr *) { return &GlobalInterfaces::gestureMgr; }
constexpr auto SlotOf(common::ILog *) { return &GlobalInterfaces::log; }
constexpr auto SlotOf(utils::IUtils *) { return &GlobalInterfaces::utils; }
constexpr auto SlotOf(utils::IPerfSystem *) { return &GlobalInterfaces::perfSystem; }
constexpr auto SlotOf(utils::IMemProfiler *) { return &GlobalInterfaces::memProfiler; }
constexpr auto SlotOf(render::IRenderer *) { return &GlobalInterfaces::renderer; }
constexpr auto SlotOf(render::ID3DDevice *) { return &GlobalInterfaces::d3dDevice; }
constexpr auto SlotOf(world::IWorld *) { return &GlobalInterfaces::world; }
constexpr auto SlotOf(audio::IAudio *) { return &GlobalInterfaces::audio; }
constexpr auto SlotOf(terrain::ITerrain *) { return &GlobalInterfaces::terrain; }
constexpr auto SlotOf(collision::IColSystem *) { return &GlobalInterfaces::collision; }
constexpr auto SlotOf(detour::IDetourSystem *) { return &GlobalInterfaces::detour; }
constexpr auto SlotOf(voice::IVoice *) { return &GlobalInterfaces::voice; }
constexpr auto SlotOf(zidaruz::IZidarUZ *) { return &GlobalInterfaces::zidaruz; }
} // namespace detail

template <class T>
struct Service {
    static T &Get() { return Require(common::g_interfaces.*detail::SlotOf(static_cast<T *>(nullptr))); }
};

} // namespace kivo::python
