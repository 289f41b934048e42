#pragma once

struct _object; // the interpreter's PyObject

namespace kivo::world {
class IScene;
}

namespace kivo::detour {

class IDetourSegment;
class ISceneDetour;

// Navigation. Main thread only. The caller ends what is created with its Release.
class IDetourSystem {
public:
    static constexpr const char *kName = "IDetour_1_4";

    // Of the scenes' navigations, the newest first, with a warning if there are any.
    virtual void ReleaseAll() = 0;
    // Without a scene it can load meshes, but neither build nor stream them.
    virtual ISceneDetour *CreateSceneDetour(world::IScene *owner) = 0;
    virtual IDetourSegment *CreateDetourSegment() = 0;

protected:
    ~IDetourSystem() = default;
};

class IPyDetour {
public:
    static constexpr const char *kName = "IPyDetour_1_0";

    // A new reference on its one wrapper, which it retains. Null until scripts have loaded the plug-in.
    virtual _object *CreateScriptObject(ISceneDetour &navigation) = 0;

protected:
    ~IPyDetour() = default;
};

} // namespace kivo::detour
