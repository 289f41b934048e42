/*
 * Draws a scene's glowing objects as a mask, and tells the post-process stage which box of the
 * window they fill. Render resets the shared bounds low_ and high_, DrawRecord widens them for
 * each object, and GetBoxMatrix turns the result into a matrix. OnValues leaves the current
 * object's radius in boxRadius_ for DrawRecord. This state belongs to one Render call, so calls
 * must not be nested.
 */
#include "engine/render/extended/GlowTechnique.h"

#include "engine/render/Renderer.h"
#include "engine/render/extended/ScopedRenderTarget.h"
#include "engine/render/extended/TechniqueStates.h"
#include "engine/render/material/IMaterial.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/render/pipeline/SceneContext.h"

namespace kivo::render {

using math3d::kIdentity;
using math3d::Matrix;
using math3d::Vector3;

namespace {

constexpr float kEverywhere = 1e9f; // half size of an object without bounds

// An effect's parameter of type `bool` is stored as an integer.
bool ReadSwitch(const IParamTable &table, const char *name, bool absent) {
    // `absent` is also where GetBool puts its result, so the last line returns either the value
    // found or the default. An integer counts as true unless it is 0.
    int32_t number = absent;
    if (!table.GetBool(name, absent) && table.GetInt(name, number)) return number;
    return absent;
}

// For row vectors, with the move in the last row. With scale 2 and move 3, the range -1 to 1
// becomes 1 to 5.
Matrix ScaleAndMove(const Vector3 &scale, const Vector3 &move) {
    return {{{scale.x, 0, 0, 0}, {0, scale.y, 0, 0}, {0, 0, scale.z, 0}, {move.x, move.y, move.z, 1}}};
}

} // namespace

GlowTechnique &GlowTechnique::Instance() {
    static GlowTechnique &technique =
        *new GlowTechnique(ext::Glow, "<Glow>", "辉光", "shader/glow.fx", "GlowTarget1", "glow");
    return technique;
}

HaloTechnique &HaloTechnique::Instance() {
    static HaloTechnique &technique = *new HaloTechnique;
    return technique;
}

bool GlowTechnique::Init() {
    if (!VariantTechnique::Init()) return false;
    params_->SetTexture(ShaderSemantic::DiffuseMap, GetWhiteTexture());
    params_->SetTexture("TexMask", GetWhiteTexture());
    return true;
}

// The first call gives the record a table of its own: the defaults, overlaid with the values it
// used before. Later calls only add to that table, so other records that share the earlier one are
// not affected.
bool GlowTechnique::SetObjectParams(ExtContext &record, const IParamTable &extra) {
    if (!record.ownParams && params_) {
        record.ownParams = params_->Clone();
        if (record.params) record.ownParams->CopyValuesFrom(*record.params, true);
        record.params = record.ownParams.get();
    }
    if (record.ownParams) record.ownParams->CopyValuesFrom(extra, true);
    return true;
}

void GlowTechnique::SetBoxMatrix(const Matrix &box) const {
    for (int32_t command : {0, 1})
        if (const IMaterial *material = Renderer::Instance().GetPostProcessMaterial(stageId_, command))
            material->GetParamTable()->SetMatrix("box_mat", box.m[0]);
}

void GlowTechnique::Render(SceneContext &scene) {
    PipelineTargetDesc *target = ScopedRenderTarget::FindInUse(targetName_);
    if (!target) return;
    const Records records = FindRecords(scene);
    const ScopedRenderTarget side;
    if (!side.BindMask(*target, !records.empty())) return;
    // Starts with an inverted box, so that the first object's bounds replace both corners. If
    // nothing is drawn, low_ stays above high_, and the stage gets the identity matrix.
    low_ = {FLT_MAX, FLT_MAX, FLT_MAX};
    high_ = low_ * -1;
    const GeometryPass geometries(GetOverlayStates());
    DrawRecords(records);
    SetBoxMatrix(low_.x <= high_.x ? GetBoxMatrix(scene, side.GetViewport()) : kIdentity);
}

void GlowTechnique::OnValues(const ExtContext &record, const IParamTable &given, IParamTable &values) {
    // Without the reset, an object that has no radius could get that of the object before it.
    if (!values.GetFloat("BoxRadius", boxRadius_)) boxRadius_ = 0;
    if (!record.params) return values.CopyValuesFrom(given, true); // drops values that an earlier record has added
    if (!values.GetTexture("MaskMap")) values.SetTexture("MaskMap", GetWhiteTexture());
    // The mask switch follows the color switch unless it is given itself. If only UseSrcColor is
    // given, as false, both values become 0; if neither is given, both become 1.
    const bool usesSourceColor = ReadSwitch(given, "UseSrcColor", true);
    values.SetFloat("UseSrcColor_f", usesSourceColor);
    values.SetFloat("UseGlowMask_f", ReadSwitch(given, "UseGlowMask", usesSourceColor));
}

void GlowTechnique::OnMaterial(const ExtContext &record, IParamTable &values) {
    CopyDiffuseMap(*record.geometry, values);
}

void GlowTechnique::DrawRecord(const ExtContext &record) {
    VariantTechnique::DrawRecord(record);
    const AABB &bounds = record.bounds;
    // Bounds are unknown if their minimum is above their maximum. Such an object extends the box
    // to kEverywhere on all axes.
    const bool isKnown = bounds.min.x <= bounds.max.x;
    for (const auto axis : {&Vector3::x, &Vector3::y, &Vector3::z}) {
        // Bounds from 2 to 5 with a radius of 0.5 widen the box to at least 1.5 to 5.5.
        low_.*axis = std::min(low_.*axis, isKnown ? bounds.min.*axis - boxRadius_ : -kEverywhere);
        high_.*axis = std::max(high_.*axis, isKnown ? bounds.max.*axis + boxRadius_ : kEverywhere);
    }
}

// The stage works on the whole window, but the view may cover only a part of it.
Matrix GlowTechnique::GetBoxMatrix(const SceneContext &scene, const Viewport &area) const {
    const Viewport &window = Renderer::Instance().GetViewport();
    const auto width = float(window.width), height = float(window.height);
    // Maps the view's clip space to the window's. For a view of width 500 at x = 500 in a window
    // of width 1000, the scale is 0.5 and the move 0.5, so -1 to 1 becomes 0 to 1, the right half.
    // The sign of y is turned because window coordinates run downwards.
    const Matrix toWindow =
        ScaleAndMove({float(area.width) / width, float(area.height) / height, 1},
                     {float(2 * area.x + area.width) / width - 1, 1 - float(2 * area.y + area.height) / height, 0});
    const ICameraBase &camera = *scene.GetCamera();
    // Half the size and the center: corners at 1.5 and 5.5 give scale 2 and move 3.5.
    Matrix box = ScaleAndMove((high_ - low_) * 0.5f, (high_ + low_) * 0.5f);
    // The order matters: world to view, to clip space, to the window's part. The last move is
    // multiplied by w, so it is still right after the division by w.
    for (const Matrix *next : {&camera.GetFinalViewMatrix(), &camera.GetFinalProjectionMatrix(), &toWindow})
        box.PostMultiply(*next);
    return box;
}

} // namespace kivo::render
