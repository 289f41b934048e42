#pragma once

#include "engine/render/extended/ExtTechnique.h"
#include <span>

namespace kivo::render {

class RenderGeometry;

// Which of a kind's records a run draws.
enum class RecordPass { All, Scene, AfterPostProcess };

// The base of the techniques that draw their records with variants of one effect: the loop, and its hooks.
class VariantTechnique : public ExtTechnique {
public:
    bool Init() override { return LoadEffect(effectPath_, techniqueName_); }

protected:
    using Records = std::span<ExtContext *const>;

    VariantTechnique(int32_t kind, const char *name, const char *description, const char *effectPath,
                     const char *techniqueName)
        : ExtTechnique(kind, name, description), effectPath_(effectPath), techniqueName_(techniqueName) {}

    // All of its kind; none unless one of them belongs to the pass, and none without a camera or before Init.
    Records FindRecords(const SceneContext &scene, RecordPass pass = RecordPass::All) const;
    // In their order, inside a GeometryPass. A record's values are its own table's, or else the technique's. Hot.
    void DrawRecords(Records records, RecordPass pass = RecordPass::All);

    // --- Hooks. What they add to `values` stays for as long as the records bring nothing else

    // When a record's values, `given`, differ from those of the one before it.
    virtual void OnValues(const ExtContext &, const IParamTable & /*given*/, IParamTable & /*values*/) {}
    // Then, and when its material does, whose alpha each technique gets as AlphaMtl.
    virtual void OnMaterial(const ExtContext &, IParamTable & /*values*/) {}
    // Technique and values are set.
    virtual void DrawRecord(const ExtContext &record);

    static ITexture *GetWhiteTexture();
    // For OnMaterial: the geometry's own picture, whether it is cut out or not.
    static void TakeDiffuseMap(const RenderGeometry &geometry, IParamTable &values);

private:
    const char *const effectPath_;
    const char *const techniqueName_;
};

} // namespace kivo::render
