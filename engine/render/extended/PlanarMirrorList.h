#pragma once

#include <cstdint>
#include <vector>

namespace kivo::render {

class PlanarMirror;

// All planar mirrors, as the renderer takes them through its life and its frames. Main thread.
class PlanarMirrorList {
public:
    static PlanarMirrorList &Instance();

    // Before a view: draws those that are registered and enabled.
    void RenderAll();
    // Empties all, so that none draws for a later view what it was offered for this one.
    void EndViews();
    // Takes their textures away.
    void Prerelease();

    // --- For the mirrors

    void OnCreated(PlanarMirror &mirror) { all_.push_back(&mirror); }
    void SetRegistered(PlanarMirror &mirror, bool on);
    void OnDestroyed(PlanarMirror &mirror);

private:
    std::vector<PlanarMirror *> all_, registered_;
    uint32_t drawnRun_ = ~0u;
};

} // namespace kivo::render
