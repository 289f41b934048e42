#pragma once

namespace kivo::detour {

// The navigation meshes of one scene, as the world sees them. It joins the scene's streaming by itself.
// Main thread only.
class ISceneDetour {
public:
    virtual void Release() = 0;
    // Of the highest surface, in the mesh with the smallest name. `height` is only written on success.
    virtual bool GetFirstMeshHeight(float x, float z, float &height) const = 0;
    // Into the current render step, while scripts have switched that on.
    virtual void DebugRender() = 0;

protected:
    ~ISceneDetour() = default;
};

} // namespace kivo::detour
