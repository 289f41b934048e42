#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Vector.h"
#include "engine/world/sfx/PostProcessSwitches.h"

#include <array>

namespace kivo::world {

class ICamera;
class IScene;

struct LensFlare {
    const IScene *scene; // only compared
    math3d::Vector3 position;
    float bias; // so much nearer to the camera
    math3d::Color color;
};

// The lens flares of one frame, for the post-process stage "lens_flare". Main thread only.
class LensFlareList final : PostProcessSwitches::IUser {
public:
    static constexpr int kShown = 4; // the first ones

    static LensFlareList &Instance();

    void Add(const LensFlare &flare);
    // Once a frame, after all effects have been updated and before PostProcessSwitches::Apply.
    void Submit();
    // Before a view: tells the stage where in it the flares of its scene lie.
    void Place(const IScene &scene, const ICamera &camera) const;

private:
    void ApplyParameters(render::IParamTable &table) override;

    std::array<LensFlare, kShown> flares_{};
    int added_ = 0; // also of those that are not shown
    int count_ = 0; // the same of the newest frame
};

} // namespace kivo::world
