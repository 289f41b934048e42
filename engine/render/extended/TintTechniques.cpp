#include "engine/render/extended/TintTechniques.h"

#include "engine/render/extended/TechniqueStates.h"
#include "engine/render/pipeline/SceneContext.h"

namespace kivo::render {

XRayTechnique &XRayTechnique::Instance() {
    static XRayTechnique &technique = *new XRayTechnique;
    return technique;
}

// Its effect sets the depth test.
void XRayTechnique::Render(SceneContext &scene) {
    const Records records = FindRecords(scene);
    if (records.empty()) return;
    const GeometryPass geometries;
    DrawRecords(records);
}

void XRayTechnique::OnMaterial(const ExtContext &record, IParamTable &values) {
    if (!record.params) return values.CopyValuesFrom(*params_, true); // drops values that an earlier record has added
    CopyDiffuseMap(*record.geometry, values);
}

EmphasizeTechnique &EmphasizeTechnique::Instance() {
    static EmphasizeTechnique &technique = *new EmphasizeTechnique;
    return technique;
}

void EmphasizeTechnique::RenderObjects(const SceneContext &scene, RecordPass pass) {
    const Records records = FindRecords(scene, pass);
    if (records.empty()) return;
    const GeometryPass geometries(GetOverlayStates());
    DrawRecords(records, pass);
}

// 255 means a blended material, of which no pixels are cut out.
void EmphasizeTechnique::OnMaterial(const ExtContext &record, IParamTable &values) {
    const uint8_t reference = record.geometry->GetAlphaTest();
    if (!reference) return; // its variant has no alpha test
    if (record.params) values.SetFloat("alpha_threshold", reference == 255 ? 0 : reference / 255.f);
}

} // namespace kivo::render
