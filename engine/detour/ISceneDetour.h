#pragma once

namespace kivo::detour {

// The navigation meshes of one scene, for use by the world module. It registers itself for the scene's streaming. Main
// thread only.
class ISceneDetour {
public:
    virtual void Release() = 0;
    // Finds the highest surface in the mesh whose name comes first in the alphabet. `height` is only written on
    // success.
    virtual bool GetFirstMeshHeight(float x, float z, float &height) const = 0;
    // Draws into the current render step, if scripts have switched drawing on.
    virtual void DebugRender() = 0;

protected:
    ~ISceneDetour() = default;
};

} // namespace kivo::detour
