/*
 * Stands in for a scene model by answering engine queries from public fields and storing what the
 * engine passes in, so a test can steer one side and inspect the other. Lifetime and attachment go
 * to VisibleObject, while drawing ends in BasicProbe, which reports the pass as an event. Ray hits
 * and the default instance record read the space node, so the object must be attached to one
 * first.
 */
#pragma once

#include "engine/math3d/Line.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/world/model/Model.h"
#include "tests/support/world/Probe.h"

#include <map>

namespace kivo::tests {

// A model without a mesh. Tests set its properties as fields. Rays hit it like a sphere around its node.
class FakeModel : public BasicProbe<world::IModel, world::Model> {
public:
    static constexpr uint32_t kHitSubmesh = 3, kHitTriangle = 7;

    explicit FakeModel(const char *name = "model") : BasicProbe(name) {}

    uint32_t flags = 0;
    std::map<std::string, std::string> macros;
    std::vector<math3d::Matrix> instances;
    world::InstanceBatch batch;
    bool isInstanced = false;
    bool isInstancingAllowed = true;
    std::vector<render::IRenderContext *> draws; // not owned; submitted in the opaque pass
    bool isPickable = true;
    float preciseRadius = 1, coarseRadius = 2;
    float farAway = -1, maxVisible = -1;
    std::string lodGroup;
    int lodChoices = 0;
    math3d::Vector3 lodCamera;

    void Release() override { VisibleObject::Release(); } // it was not created by a factory
    void OnAttach(world::ISpaceNode &node) override { VisibleObject::OnAttach(node); }
    // The base call comes last because its event callback may delete this object, after which
    // `draws` must not be touched.
    void Render(render::ISceneContext &context, world::RenderPass pass) override {
        if (pass == world::RenderPass::Opaque)
            for (render::IRenderContext *draw : draws) context.AddRenderContext(*draw);
        BasicProbe::Render(context, pass);
    }

    uint32_t GetFlag() const override { return flags; }
    bool WatchDraw() override { return false; } // tests set the fields instead
    void SetMacro(const char *name, const char *value) override { macros[name] = value; }

    int GetInstanceCount() const override { return int(instances.size()); }
    // An index outside `instances`, including a negative one, throws std::out_of_range.
    const math3d::Matrix &GetInstanceMatrix(int instance) const override { return instances.at(size_t(instance)); }
    bool IsInstanced() override { return isInstanced && isInstancingAllowed; }
    world::InstanceBatch GetInstanceBatch() override { return batch; }
    // A negative index selects the model's own world matrix instead of an instance.
    void GetInstanceRecord(int instance, render::InstanceRecord &out) const override {
        out = {instance < 0 ? GetSpaceNode()->GetWorldMatrix() : GetInstanceMatrix(instance)};
    }
    void SetInstancingEnable(bool allowed) override { isInstancingAllowed = allowed; }

    bool IsPickable() const override { return isPickable; }
    // `distance` is both limit and result, counted in lengths of `ray.vector`; a miss leaves it
    // unchanged. With the node 4 units ahead, a vector of length 2 and radius 1, it becomes (4 -
    // 1) / 2 = 1.5. Only the x scale counts.
    bool HitByRay(const math3d::Line3 &ray, float &distance, bool precise, const math3d::Vector3 *scale) override {
        const float radius = (precise ? preciseRadius : coarseRadius) * (scale ? scale->x : 1);
        const math3d::Vector3 toCenter = GetSpaceNode()->GetWorldPosition() - ray.start;
        const float along = toCenter.Dot(ray.vector.Normalized());
        // Squared radius minus the squared gap between center and ray line; negative means the
        // line misses the sphere.
        const float inside = radius * radius - (toCenter.Dot(toCenter) - along * along);
        const float t = (along - __builtin_sqrtf(inside < 0 ? 0 : inside)) / ray.vector.Length();
        // A ray that starts inside the sphere has a negative `t` and counts as a miss.
        if (inside < 0 || t < 0 || t >= distance) return false;
        distance = t;
        return true;
    }
    bool HitByRayDetail(const math3d::Line3 &ray, float &distance, uint32_t &submesh, uint32_t &triangle,
                        const math3d::Vector3 *scale) override {
        if (!HitByRay(ray, distance, true, scale)) return false;
        submesh = kHitSubmesh;
        triangle = kHitTriangle;
        return true;
    }

    // An empty optional keeps the previous value.
    void SetLodConfig(std::optional<float> far, std::optional<float> visible) override {
        farAway = far.value_or(farAway);
        maxVisible = visible.value_or(maxVisible);
    }
    void SetLodGroup(const char *name) override { lodGroup = name; }
    const char *GetLodGroup() const override { return lodGroup.c_str(); }
    void UpdateLod(const math3d::Vector3 &camera) override {
        ++lodChoices;
        lodCamera = camera;
    }
};

} // namespace kivo::tests
