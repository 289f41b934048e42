#pragma once

namespace kivo::render {

// All planar mirrors, as the renderer takes them through its life and its frames. There are none yet.
class PlanarMirrorList {
public:
    static PlanarMirrorList &Instance() {
        static PlanarMirrorList list;
        return list;
    }

    // Before the main view: each mirror that is due draws its picture.
    void RenderMirrors() {}
    void OnDeviceLost() {}
    void OnDeviceReset() {}
    void Prerelease() {}
};

} // namespace kivo::render
