#include "engine/world/shadow/ShadowMapDependency.h"

#include "engine/common/log/LogPrint.h"
#include "engine/math3d/ViewFrustum.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/render/shadow/IShadowMap.h"
#include "engine/world/WorldState.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/objects/ILight.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/shadow/ShadowFit.h"
#include "engine/world/space/ISpaceNode.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace kivo::world {

using math3d::Matrix;
using math3d::Vector3;

namespace {

// Distance at which the edge of the view leaves a sphere ahead of the viewer. An object closer than that is in the
// sphere whenever it is in view. So it must also keep its shadow when the viewer turns away from it.
float GetReachAtEdge(float ahead, float radius, float cosine) {
    if (std::abs(ahead) >= radius) return 0;
    return ahead * cosine + std::sqrt(radius * radius - ahead * ahead * (1 - cosine * cosine));
}

// Fits its map to its casters or, if the light has a caster radius, to a sphere ahead of the camera.
class DirLightShadowMapDependency final : public ShadowMapDependency {
public:
    explicit DirLightShadowMapDependency(ILight &light) : ShadowMapDependency(light) {}

private:
    static constexpr float kMinRadius = 1e-4f;
    static constexpr size_t kMaxViews = 8; // of a split screen

    void OnSceneMoved(const Vector3 &offset) override {
        for (Vector3 &center : lastCenters_) center += offset;
    }

    bool Prepare(Scene &scene, render::ICameraBase &camera) override {
        const ICamera *viewer = scene.GetActiveCamera();
        if (!viewer) return false;
        float ahead, radius;
        light_.GetShadowCasterInfo(ahead, radius);
        const ShadowCamera fit =
            std::abs(radius) < kMinRadius ? FitToView(scene, *viewer) : FitAhead(scene, *viewer, ahead, radius);
        if (casters_.IsEmpty()) return false;
        std::shift_right(lastCenters_.begin(), lastCenters_.end(), 1);
        lastCenters_.front() = fit.center;
        camera.SetViewMatrix(fit.view);
        camera.SetProjectionMatrix(fit.projection);
        light_.GetRenderLight().SetLightMatrix0(fit.GetShadowMatrix());
        light_.GetRenderLight().SetLightMatrix1(fit.view);
        return true;
    }

    // Of the last maps, the closest one belongs to the same view, whatever camera it has.
    const Vector3 &FindLastCenter(const Vector3 &center) const {
        return *std::ranges::min_element(lastCenters_, {},
                                         [&](const Vector3 &last) { return (center - last).Length(); });
    }

    ShadowCamera FitToView(Scene &scene, const ICamera &viewer) {
        const WorldSettings &settings = g_worldSettings;
        const ShadowDepths depths = {settings.shadowLightDistance, settings.shadowNearClip, settings.shadowFarClip};
        const Matrix &eye = viewer.GetSpaceNode()->GetWorldMatrix();
        const Matrix light = MakeLightOrient(light_.GetDirection(), lispsmEnable ? eye.GetRow(2) : Vector3{0, 1, 0});
        const AABB box = casters_.FindForView(scene, viewer.GetFrustum(), light);
        const auto warped = lispsmEnable ? FitBoxInPerspective(box, light, depths, eye, lispsmRate) : std::nullopt;
        return warped ? *warped : FitBox(box, light, depths, FindLastCenter(Rotated(box.GetCenter(), light)));
    }

    ShadowCamera FitAhead(Scene &scene, const ICamera &viewer, float ahead, float radius) {
        const Matrix &eye = viewer.GetSpaceNode()->GetWorldMatrix();
        const Vector3 position = eye.GetRow(3), forward = eye.GetRow(2).Normalized();
        const ShadowSphere sphere = {position + forward * ahead, radius};
        const Vector3 &direction = light_.GetDirection();
        const ViewFrustum &view = viewer.GetFrustum();
        const float cosine = forward.Dot((view.corners[4] - view.corners[0]).Normalized());
        casters_.FindInSpheres(scene, view, direction, sphere, {position, GetReachAtEdge(ahead, radius, cosine)});
        const auto warped = lispsmEnable ? FitSphereInPerspective(sphere, direction, eye, lispsmRate) : std::nullopt;
        return warped ? *warped : FitSphere(sphere, direction, FindLastCenter(sphere.center));
    }

    std::array<Vector3, kMaxViews> lastCenters_{}; // of the maps that were drawn last
};

// The map covers all directions, so the camera only sets the position.
class PointLightShadowMapDependency final : public ShadowMapDependency {
public:
    explicit PointLightShadowMapDependency(ILight &light) : ShadowMapDependency(light) {}

private:
    bool Prepare(Scene &scene, render::ICameraBase &camera) override {
        const float range = light_.GetRange();
        const Vector3 position = light_.GetSpaceNode()->GetWorldPosition(), reach = {range, range, range};
        casters_.FindInBox(scene, position - reach, position + reach);
        if (casters_.IsEmpty()) return false;
        const Vector3 from = position + light_.GetShadowBias();
        Matrix view;
        view.MakeTranslation(-from.x, -from.y, -from.z);
        camera.SetOrtho(2 * range, 2 * range, 0, 2 * range);
        camera.SetViewMatrix(view);
        light_.GetRenderLight().SetLightMatrix0(view);
        return true;
    }
};

// A game may create its lights before it reads the player's settings. So the warning waits until such a light is drawn.
void WarnOfNoMaps() {
    ShadowMapChoice &choice = g_worldSettings.shadowMapChoice;
    if (choice != ShadowMapChoice::NoneButRequested) return;
    choice = ShadowMapChoice::Made;
    common::LogWarning("a light has shadows enabled, but kivo.xml has no <render EnableShadowMap=\"true\"/>");
}

} // namespace

std::unique_ptr<ShadowMapDependency> ShadowMapDependency::Create(ILight &light) {
    if (light.GetType() == LightType::Directional) return std::make_unique<DirLightShadowMapDependency>(light);
    if (light.GetType() == LightType::Point) return std::make_unique<PointLightShadowMapDependency>(light);
    return nullptr;
}

void ShadowMapDependency::Render() {
    if (!light_.IsEnable()) return;
    render::IShadowMap *map = light_.GetRenderLight().GetShadowMap();
    if (!map) return WarnOfNoMaps();
    render::ISceneContext &context = *map->GetSceneContext();
    context.Reset();
    Scene &scene = *Scene::Of(light_.GetSpaceNode()->GetScene());
    if (scene.ShowsShadowsOf(light_.GetRenderLight()) && Prepare(scene, *context.GetCamera())) casters_.Render(context);
}

} // namespace kivo::world
