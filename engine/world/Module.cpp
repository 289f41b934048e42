/*
 * Connects the world to the engine's module registry and to the script interpreter. `Init`
 * publishes the world's interfaces and reads the settings, and `Start` looks up what other modules
 * have published. Scripts load the library later through `InitPlugin`, which depends on the result
 * of `Start`. At the end, `OnScriptsEnd` lets go of the active scene, and `Prerelease` closes the
 * script module before it shuts the world down.
 */
#include "engine/world/Module.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/detour/IDetourSystem.h"
#include "engine/python/IPython.h"
#include "engine/terrain/ITerrainSystem.h"
#include "engine/world/GroundModules.h"
#include "engine/world/World.h"
#include "engine/world/scene/SceneFactory.h"
#include "engine/world/script/WorldModule.h"

namespace kivo::world {

namespace {

class Module final : public ModuleBase {
public:
    bool Init(IInterfaceMgr &directory) override {
        ModuleBase::Init(directory);
        // The cast matters: the directory has to get the address of the `IWorld` base, which can
        // differ from the address of the `World` object.
        directory.Register("IWorld_1.51", static_cast<IWorld *>(&World::Instance()));
        directory.Register("IWorldPython_1_0", &GetPyWorld());
        // Without a "Config" the settings keep their defaults. They have to be read before
        // `World::Init`, which switches off what the device cannot do.
        World::Instance().ReadSettings(directory.Get<utils::XmlDoc>("Config"));
        return true;
    }
    bool Start(IInterfaceMgr &directory) override {
        BindServices(directory, KIVO_LOG_CHANNEL, "WORLD");
        SetPyCollision(directory.Get<collision::IPyCollision>("ICollision_Python_1_0"));
        // Either pointer may be null. A missing ground module does not make the start fail, unlike
        // the three interfaces below.
        g_groundModules = {directory.Get<terrain::IPyTerrainSys>(terrain::IPyTerrainSys::kName),
                           directory.Get<detour::IPyDetour>(detour::IPyDetour::kName)};
        isStarted_ = directory.GetInterface("IAsyncLoader_1.2") && directory.GetInterface("IGame_1.31") &&
                     directory.GetInterface("IResFileSystem_1.3");
        return isStarted_;
    }
    void Prerelease() override {
        // Close the script module first, while the objects that `Shutdown` destroys still exist.
        CloseWorldModule();
        World::Instance().Shutdown();
    }

    bool IsStarted() const { return isStarted_; }

private:
    bool isStarted_ = false;
};

// The active scene may have references that lead back to the game's objects. Release it before the interpreter's last
// garbage collection, which cannot free a cycle that is referenced from outside.
int OnScriptsEnd(int) {
    SceneFactory::Instance().SetActiveScene(nullptr);
    return 0;
}

} // namespace

IModule *GetModule() {
    static Module module;
    return &module;
}

python::PluginEntry *InitPlugin(game::PythonApiLookup findApi) {
    // The cast is valid because `GetModule` returns the static `Module` object.
    const bool isStarted = static_cast<Module *>(GetModule())->IsStarted();
    if (!isStarted || !common::g_interfaces.python || !findApi("PythonApi2.1")) return nullptr;
    CreateWorldModule();
    // The entry is static because the caller gets its address and uses it after this function has
    // returned.
    static python::PluginEntry entry{.shutdown = OnScriptsEnd};
    return &entry;
}

} // namespace kivo::world
