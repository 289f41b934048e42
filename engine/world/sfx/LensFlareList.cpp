#include "engine/world/sfx/LensFlareList.h"

#include "engine/math3d/Matrix.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/world/objects/ICamera.h"

#include <utility>

namespace kivo::world {

using math3d::Vector3;

namespace {

constexpr std::string_view kStage = "lens_flare";
constexpr const char *kPositionNames[] = {"sun_pos_proj_0", "sun_pos_proj_1", "sun_pos_proj_2", "sun_pos_proj_3"};
constexpr const char *kColorNames[] = {"sun_color_0", "sun_color_1", "sun_color_2", "sun_color_3"};

// Position on screen from -1 to 1, y up. z is negative behind the camera.
Vector3 Project(const LensFlare &flare, const ICamera &camera) {
    Vector3 seen = Transformed(flare.position, camera.GetRenderCamera().GetViewMatrix());
    seen.z -= flare.bias;
    const math3d::Matrix &projection = camera.GetProjectionMatrix();
    const float w = seen.Dot({projection.m[0][3], projection.m[1][3], projection.m[2][3]}) + projection.m[3][3];
    const Vector3 clip = Transformed(seen, projection);
    return w > 0 ? clip / w : clip;
}

} // namespace

LensFlareList &LensFlareList::Instance() {
    static LensFlareList list;
    return list;
}

void LensFlareList::Add(const LensFlare &flare) {
    if (added_ < kShown) flares_[size_t(added_)] = flare;
    ++added_;
}

void LensFlareList::Submit() {
    count_ = std::exchange(added_, 0);
    if (count_ > 0) PostProcessSwitches::Instance().Set(kStage, *this);
}

void LensFlareList::ApplyParameters(render::IParamTable &table) {
    for (size_t i = 0; i < size_t(std::min(count_, kShown)); ++i) table.SetVector4(kColorNames[i], &flares_[i].color.r);
    table.SetFloat("sun_num", float(count_));
}

void LensFlareList::Place(const IScene &scene, const ICamera &camera) const {
    for (size_t i = 0; i < size_t(std::min(count_, kShown)); ++i) {
        if (flares_[i].scene != &scene) continue;
        const Vector3 position = Project(flares_[i], camera);
        PostProcessSwitches::ForEachTable(
            kStage, [&](render::IParamTable &table) { table.SetVector3(kPositionNames[i], &position.x); });
    }
}

} // namespace kivo::world
