#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Vector.h"
#include "engine/world/sfx/PostProcessSwitches.h"

#include <array>

namespace kivo::world {

class ICamera;
class IScene;

struct LensFlare {
    const IScene *scene; // only compared, never dereferenced
    math3d::Vector3 position;
    float bias; // moves the flare this far towards the camera
    math3d::Color color;
};

// The lens flares of one frame, for the post-process stage "lens_flare". Main thread only.
class LensFlareList final : PostProcessSwitches::IUser {
public:
    static constexpr int kShown = 4; // flares per frame; later ones are ignored

    static LensFlareList &Instance();

    void Add(const LensFlare &flare);
    // Once a frame, after all effects have been updated and before PostProcessSwitches::Apply.
    void Submit();
    // Call before drawing a view: tells the stage where the flares of `scene` are on its screen.
    void Place(const IScene &scene, const ICamera &camera) const;

private:
    void ApplyParameters(render::IParamTable &table) override;

    std::array<LensFlare, kShown> flares_{};
    int added_ = 0; // flares added in this frame, including ignored ones
    int count_ = 0; // the same for the last complete frame
};

} // namespace kivo::world
