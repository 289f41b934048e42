#pragma once

#include "engine/math3d/AABB.h"
#include "engine/render/extended/VariantTechnique.h"

namespace kivo::render {

struct Viewport;

// Draws objects into the post-process target "GlowTarget1". The stage "glow" spreads them beyond their edges.
class GlowTechnique : public VariantTechnique {
public:
    static GlowTechnique &Instance();

    bool Init() override;
    void Render(SceneContext &scene) override;
    bool SetObjectParams(ExtContext &record, const IParamTable &extra) override;
    // Tells the stage which part of the picture to work on. The matrix transforms the cube from -1 to 1 to clip space.
    // The identity matrix means that there is nothing to do.
    void SetBoxMatrix(const math3d::Matrix &box) const;

protected:
    GlowTechnique(int32_t kind, const char *name, const char *description, const char *effectPath,
                  const char *targetName, const char *stageId)
        : VariantTechnique(kind, name, description, effectPath, "TGlowMask"), targetName_(targetName),
          stageId_(stageId) {}

private:
    void OnValues(const ExtContext &record, const IParamTable &given, IParamTable &values) override;
    void OnMaterial(const ExtContext &record, IParamTable &values) override;
    void DrawRecord(const ExtContext &record) override;
    math3d::Matrix GetBoxMatrix(const SceneContext &scene, const Viewport &area) const;

    const char *const targetName_;
    const char *const stageId_;
    // Used only while drawing.
    float boxRadius_ = 0;
    math3d::Vector3 low_, high_; // bounds of the objects drawn so far
};

// Does the same with "HaloTarget1" and the stage "halo".
class HaloTechnique final : public GlowTechnique {
public:
    static HaloTechnique &Instance();

private:
    HaloTechnique() : GlowTechnique(ext::Halo, "<Halo>", "光晕", "common/pipeline/halo.fx", "HaloTarget1", "halo") {}
};

} // namespace kivo::render
