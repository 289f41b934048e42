#pragma once

#include <cstdint>
#include <vector>

namespace kivo::render {

class PlanarMirror;

// The list of all planar mirrors, through which the renderer draws and releases them. Main thread only.
class PlanarMirrorList {
public:
    static PlanarMirrorList &Instance();

    // Call before a view. Draws the mirrors that are registered and enabled.
    void RenderAll();
    // Empties all mirrors, so that no later view shows the objects of this one.
    void EndViews();
    // Releases the textures of all mirrors.
    void Prerelease();

    // --- Called by the mirrors

    void OnCreated(PlanarMirror &mirror) { all_.push_back(&mirror); }
    void SetRegistered(PlanarMirror &mirror, bool on);
    void OnDestroyed(PlanarMirror &mirror);

private:
    std::vector<PlanarMirror *> all_, registered_;
    uint32_t drawnRun_ = ~0u;
};

} // namespace kivo::render
