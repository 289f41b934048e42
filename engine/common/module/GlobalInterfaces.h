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

// The services of all modules, one look away. The pointers are borrowed for the life of the process; a null
// one means that its module is not there (yet). Written on the main thread during start-up and shutdown only,
// so that every thread reads them without a lock.
struct GlobalInterfaces {
    client::IClient *client = nullptr;
    game::IGame *game = nullptr;
    // The game as the libraries know it; game::SetCurrent fills all four.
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

    // Takes what the directory holds under each versioned name now; a missing name empties its slot.
    void Bind(IInterfaceMgr &directory);
    // At shutdown, before the modules go. The game, the recorder, the gestures, the common settings and the log
    // stay, so that the last lines are still written.
    void Clear();
};

// Begins with the start-up log cache in its log slot, so that every library can log at any time.
extern GlobalInterfaces g_interfaces;

} // namespace kivo::common
