#pragma once

struct _object; // the interpreter's PyObject

namespace kivo::world {
class IScene;
}

namespace kivo::detour {

class IDetourSegment;
class ISceneDetour;

// Navigation. Main thread only. The caller must call Release for everything that it creates.
class IDetourSystem {
public:
    static constexpr const char *kName = "IDetour_1_4";

    // Releases the navigations of all scenes, the newest first. Logs a warning if there are any.
    virtual void ReleaseAll() = 0;
    // If `owner` is null, meshes can be loaded, but not built or streamed.
    virtual ISceneDetour *CreateSceneDetour(world::IScene *owner) = 0;
    virtual IDetourSegment *CreateDetourSegment() = 0;

protected:
    ~IDetourSystem() = default;
};

class IPyDetour {
public:
    static constexpr const char *kName = "IPyDetour_1_0";

    // Returns a new reference to the only script wrapper of the navigation, which keeps it alive. Returns null until
    // scripts have loaded the plug-in.
    virtual _object *CreateScriptObject(ISceneDetour &navigation) = 0;

protected:
    ~IPyDetour() = default;
};

} // namespace kivo::detour
