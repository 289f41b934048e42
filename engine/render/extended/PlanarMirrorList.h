#pragma once

#include <vector>

namespace kivo::render {

class PlanarMirror;

// All planar mirrors, as the renderer takes them through its life and its frames. Main thread.
class PlanarMirrorList {
public:
    static PlanarMirrorList &Instance();

    // Before the main view: draws those that are registered and enabled.
    void RenderAll();
    // Empties all, so that none draws in a later frame what it was offered in this one.
    void EndFrame();
    // Takes their textures away.
    void Prerelease();

    // --- For the mirrors

    void OnCreated(PlanarMirror &mirror) { all_.push_back(&mirror); }
    void SetRegistered(PlanarMirror &mirror, bool on);
    void OnDestroyed(PlanarMirror &mirror);

private:
    std::vector<PlanarMirror *> all_, registered_;
};

} // namespace kivo::render
