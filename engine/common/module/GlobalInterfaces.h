#pragma once

namespace kivo {
class IFrameClock;
class IInterfaceMgr;
namespace audio {
class IAudio;
}
namespace client {
class IClient;
}
namespace collision {
class IColSystem;
}
namespace detour {
class IDetourSystem;
}
namespace device {
class KivoDevice;
}
namespace framework {
class DriverService;
}
namespace game {
class IAsyncLoader;
class IEventRecorder;
class IFileSystem;
class IFileSystemMgr;
class IGame;
class IGestureMgr;
class IResFileSystem;
class ITaskHost;
} // namespace game
namespace python {
class IPython;
class ISandbox;
} // namespace python
namespace render {
class ID3DDevice;
class IRenderer;
} // namespace render
namespace terrain {
class ITerrainSystem;
}
namespace utils {
class IMemProfiler;
class IPerfSystem;
class IUtils;
} // namespace utils
namespace voice {
class IVoice;
}
namespace world {
class IWorld;
}
namespace zidaruz {
class IZidarUZ;
}
} // namespace kivo

namespace kivo::common {

class ILog;
class ILogSink;
struct CommonSettings;

// Pointers to the services of all modules. They are valid until the process ends. A pointer is null while its module is
// not available. They are only written on the main thread during startup and shutdown, so all threads can read them
// without a lock.
struct GlobalInterfaces {
    client::IClient *client = nullptr;
    game::IGame *game = nullptr;
    // Interfaces through which libraries use the game. game::SetCurrent sets these three together with `game`.
    ILogSink *logSink = nullptr;
    IFrameClock *frameClock = nullptr;
    game::ITaskHost *taskHost = nullptr;
    game::IFileSystem *fileSystem = nullptr;
    game::IResFileSystem *resFileSystem = nullptr;
    game::IFileSystem *scriptFileSystem = nullptr;
    game::IFileSystemMgr *fileSystemMgr = nullptr;
    game::IAsyncLoader *asyncLoader = nullptr;
    game::IEventRecorder *eventRecorder = nullptr;
    game::IGestureMgr *gestureMgr = nullptr;
    CommonSettings *commonSettings = nullptr;
    ILog *log = nullptr;
    utils::IUtils *utils = nullptr;
    utils::IPerfSystem *perfSystem = nullptr;
    utils::IMemProfiler *memProfiler = nullptr;
    render::IRenderer *renderer = nullptr;
    render::ID3DDevice *d3dDevice = nullptr;
    world::IWorld *world = nullptr;
    audio::IAudio *audio = nullptr;
    python::IPython *python = nullptr;
    terrain::ITerrainSystem *terrain = nullptr;
    collision::IColSystem *collision = nullptr;
    detour::IDetourSystem *detour = nullptr;
    voice::IVoice *voice = nullptr;
    zidaruz::IZidarUZ *zidaruz = nullptr;
    framework::DriverService *driverService = nullptr;
    python::ISandbox *sandbox = nullptr;
    device::KivoDevice *device = nullptr;

    // Sets all pointers from the directory, using versioned names. Missing names give null.
    void Bind(IInterfaceMgr &directory);
    // Called at shutdown, before the modules are released. Keeps the game, the recorder, the gestures, the common
    // settings, and the log, so that the last lines are still written.
    void Clear();
};

// `log` is initially the startup cache, so that all libraries can always write to the log.
extern GlobalInterfaces g_interfaces;

} // namespace kivo::common
