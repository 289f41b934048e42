#pragma once

#include "engine/render/extended/ExtTechnique.h"
#include <span>

namespace kivo::render {

class RenderGeometry;

// Which records of a kind to draw.
enum class RecordPass { All, Scene, AfterPostProcess };

// Base class of the techniques that draw their records with variants of one effect. Contains the loop, and hooks for
// it.
class VariantTechnique : public ExtTechnique {
public:
    bool Init() override { return LoadEffect(effectPath_, techniqueName_); }

protected:
    using Records = std::span<ExtContext *const>;

    VariantTechnique(int32_t kind, const char *name, const char *description, const char *effectPath,
                     const char *techniqueName)
        : ExtTechnique(kind, name, description), effectPath_(effectPath), techniqueName_(techniqueName) {}

    // Returns all records of this kind. Empty if none of them belongs to the pass, if there is no camera, and before
    // Init.
    Records FindRecords(const SceneContext &scene, RecordPass pass = RecordPass::All) const;
    // Draws the records in order. Call within a GeometryPass. A record without a parameter table uses the technique's.
    // Hot path.
    void DrawRecords(Records records, RecordPass pass = RecordPass::All);

    // --- Hooks. What they add to `values` stays until a record has other values

    // Called if the record's values, `given`, or its variant differ from those of the record before it.
    virtual void OnValues(const ExtContext &, const IParamTable & /*given*/, IParamTable & /*values*/) {}
    // Called after OnValues, and also if only the material differs. Afterwards the material's alpha is set as AlphaMtl.
    virtual void OnMaterial(const ExtContext &, IParamTable & /*values*/) {}
    // Called when technique and values are set.
    virtual void DrawRecord(const ExtContext &record);

    static ITexture *GetWhiteTexture();
    // For OnMaterial. Uses the geometry's own diffuse texture, even if its variant has no alpha test.
    static void CopyDiffuseMap(const RenderGeometry &geometry, IParamTable &values);

private:
    const char *const effectPath_;
    const char *const techniqueName_;
};

} // namespace kivo::render
