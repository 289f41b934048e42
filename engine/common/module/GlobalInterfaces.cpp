#include "engine/common/module/GlobalInterfaces.h"

#include "engine/common/module/IInterfaceMgr.h"

namespace kivo::common {

void GlobalInterfaces::Bind(IInterfaceMgr &directory) {
    auto bind = [&]<class Interface>(Interface *&slot, const char *name) { slot = directory.Get<Interface>(name); };
    bind(client, "IClient_1.26");
    bind(gestureMgr, "IGestureMgr_1.0");
    bind(commonSettings, "COMMON_SETTING");
    bind(log, "ILog_1.6");
    bind(utils, "IUtils_1.2");
    bind(fileSystem, "IFileSystem_1.8");
    bind(resFileSystem, "IResFileSystem_1.3");
    bind(scriptFileSystem, "IScriptFileSystem_1.3");
    bind(fileSystemMgr, "IFileSystemMgr");
    bind(asyncLoader, "IAsyncLoader_1.2");
    bind(perfSystem, "IPerfSystem_1.0");
    bind(memProfiler, "IMemProfiler_1.0");
    bind(driverService, "DriverService_Root");
    bind(d3dDevice, "ID3DDevice_1.2");
    bind(renderer, "IRenderer_1.49");
    bind(python, "IPython_1.15");
    bind(world, "IWorld_1.51");
    bind(sandbox, "ISandbox_1.0");
    bind(device, "IDevice_1.0");
    bind(audio, "IAudio_1.16");
    bind(eventRecorder, "IEventRecorder_1.0");
    bind(terrain, "Terrain_2.5");
    bind(collision, "ICollision_1_9");
    bind(detour, "IDetour_1_4");
    bind(zidaruz, "IZIDARUZ_3.1.1");
    bind(voice, "IVoice_1_0");
}

void GlobalInterfaces::Clear() {
    *this = {.game = game,
             .logSink = logSink,
             .frameClock = frameClock,
             .taskHost = taskHost,
             .eventRecorder = eventRecorder,
             .gestureMgr = gestureMgr,
             .commonSettings = commonSettings,
             .log = log};
}

} // namespace kivo::common
