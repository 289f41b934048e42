/*
 * Draws vertex sources with effect techniques, and skips work that the previous draw has already
 * done. DrawContext takes technique, material and states from a render context. DrawGeometry draws
 * bare geometries with a technique, values and states that were set beforehand, and EndDraw
 * finishes such drawing. The records last_ and lastGeometry_ hold what the last draw of each route
 * left behind, and the update steps compare against them. Steps whose changes need the pass again
 * clear passApplied; otherwise the applied pass is repeated. Both routes share view_ and device_.
 */
#include "engine/render/pipeline/RenderMethodEffect.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/math3d/ColorChannels.h"
#include "engine/render/FrameCounters.h"
#include "engine/render/IRenderer.h"
#include "engine/render/RenderSwitches.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/render/effect/StatesCache.h"
#include "engine/render/effect/TechniqueMgr.h"
#include "engine/render/material/Material.h"
#include "engine/render/pipeline/RenderContext.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/pipeline/SlotWriter.h"
#include "engine/render/postprocess/VolumetricFogStep.h"
#include "engine/render/resource/TextureMgr.h"

namespace kivo::render {

using enum ShaderSemantic;

namespace {

// Constant initialization makes the object usable by static initializers elsewhere, whatever their
// order, and Instance needs no check for a first call.
constinit RenderMethodEffect g_method;

bool CanDraw(const EffectTechnique *technique) {
    return technique && technique->GetPassCount() && !technique->IsNull();
}

// True if both techniques can read the vertices of the same geometry, and put them into the same position.
bool HaveSameVertexInputs(const ITechnique &a, const ITechnique &b) {
    return std::ranges::all_of(std::array{"GPU_SKIN_ENABLE", "MAX_BONE_UNIFORM_COUNT", "INSTANCE_TYPE"},
                               [&](const char *macro) {
                                   const char *first = a.GetMacroSet()->GetMacro(macro);
                                   const char *second = b.GetMacroSet()->GetMacro(macro);
                                   // An undefined macro counts as an empty string, because a
                                   // string_view must not be built from null. Two techniques that
                                   // both lack a macro therefore match.
                                   return std::string_view(first ? first : "") == (second ? second : "");
                               });
}

// Returns how many passes could be drawn.
uint32_t RunPasses(EffectTechnique &technique, IVertexSource &source, const DrawRequest &request) {
    uint32_t drawn = 0;
    for (uint32_t pass = 0; pass < technique.GetPassCount(); ++pass) {
        // A pass that cannot begin is skipped and not counted. The callers compare the result with
        // 1 to find out whether a single pass is still applied afterwards.
        if (!technique.BeginPass(pass)) continue;
        source.Draw(request);
        ++drawn;
    }
    return drawn;
}

void SetStencilRef(device::KivoDevice &device, uint32_t reference) {
    device.ApplyRenderState(fx::RS_StencilRef, reference);
    device.ApplyRenderState(fx::RS_BackStencilRef, reference);
}

// Call after setting the stage's sampler states, because this changes some of them.
void MirrorStage(device::KivoDevice &device, uint32_t stage, uint32_t axes) {
    if (axes & kMirrorU) device.ApplySamplerState(stage, fx::SS_AddressU, fx::AddressMirror);
    if (axes & kMirrorV) device.ApplySamplerState(stage, fx::SS_AddressV, fx::AddressMirror);
}

// The material's values win. Without them, the table of the context's technique supplies the
// defaults, so a context without a material table must have a technique.
const IParamTable &GetValues(const RenderContext &context) {
    const IMaterial *material = context.GetMaterial();
    return material && material->GetParamTable() ? *material->GetParamTable()
                                                 : *context.GetTechnique()->GetParamTable();
}

// Two orders at different addresses are equal if their contents are. Null equals only null.
bool AreEqual(const LightOrder *a, const LightOrder *b) { return a == b || (a && b && *a == *b); }

// The cheap comparison of the masks comes first, and it also ensures that both contexts have
// sampler states for the same stages. The loop clears the lowest bit each time: a mask of 0b1010
// visits stage 1, then stage 3. Sampler states and textures are compared by address.
bool HaveSameStages(const RenderContext &a, const RenderContext &b) {
    if (a.GetTextureMask() != b.GetTextureMask() || a.GetSamplerMask() != b.GetSamplerMask()) return false;
    for (uint32_t stages = a.GetSamplerMask(); stages; stages &= stages - 1) {
        const auto stage = uint32_t(std::countr_zero(stages));
        if (a.GetSamplerStates(stage) != b.GetSamplerStates(stage)) return false;
    }
    return std::ranges::equal(a.GetTextures(), b.GetTextures());
}

void WriteTransmission(EffectTechnique &technique, const IParamTable &values) {
    SlotWriter::Four info{0.2f, 0, 0, 0};
    // The value spec_power decides whether the slot is written. The other two are optional, so
    // their results are not checked.
    if (!technique.GetSlot(TransmissionInfo) || !values.GetFloat("spec_power", info[2])) return;
    values.GetFloat("transmission_power", info[0]);
    values.GetFloat("transmission_fac", info[1]);
    technique.SetSlotValue(TransmissionInfo, &info, sizeof info);
}

} // namespace

RenderMethodEffect &RenderMethodEffect::Instance() { return g_method; }

const SceneContext *RenderMethodEffect::SwitchScene(const SceneContext *scene) {
    // The scene's values are set only when a technique begins. Without this, the next draw with
    // the same technique would keep the environment of the previous scene. The previous scene is
    // returned, so that the caller can switch back.
    ForgetLastTechnique();
    return std::exchange(scene_, scene);
}

const ICameraBase *RenderMethodEffect::GetSceneCamera() const { return scene_ ? scene_->GetCamera() : nullptr; }

// --- A render context

void RenderMethodEffect::DrawContext(const RenderContext &context, IInstanceInfo *instances) {
    if (CanRepeatLastDraw(context) && !instances) return RepeatLastDraw(context);
    // Must be read before the draw, which replaces last_.stages and clears last_.drawStateId. If
    // the previous draw had a number, AssignDrawStateId can give this context the same one.
    const RenderContext *before = last_.drawStateId ? last_.stages : nullptr;
    ITechnique *technique = ChooseTechnique(context);
    DrawContextWith(context, instances, technique, nullptr);
    // A draw with a substitute technique is not recorded as shown and gets no number, so the
    // wanted technique is tried again next time.
    if (!technique || technique != context.GetTechnique()) return;
    context.SetShownTechnique(*technique);
    // A number promises that a later context can repeat this draw, so the applied pass and the
    // material's values must both still be in effect. Several passes, or light maps of instances,
    // rule that out. So does a DynamicGi slot, whose value comes from the context and which
    // RepeatLastDraw does not write.
    const bool isKnown = batching_ && last_.technique && last_.passApplied && last_.valuesKnown;
    if (isKnown && last_.stages == &context && context.GetMaterial() && !last_.technique->GetSlot(DynamicGi))
        last_.drawStateId = context.AssignDrawStateId(before);
}

bool RenderMethodEffect::AreShadersPending(ITechnique &technique) const {
    return asyncShaders_ && static_cast<EffectTechnique &>(technique).AreShadersPending();
}

ITechnique *RenderMethodEffect::ChooseTechnique(const RenderContext &context) const {
    ITechnique *wanted = context.GetTechnique();
    // The technique of the last draw is not asked again. If another one is still pending, the one
    // last shown takes its place, provided that it is compiled and reads the same vertices. If
    // nothing fits, the result is null and the context is not drawn.
    if (!wanted || wanted == last_.technique || !AreShadersPending(*wanted)) return wanted;
    ITechnique *shown = context.GetShownTechnique();
    const bool fits =
        shown && static_cast<EffectTechnique *>(shown)->IsCompiled() && HaveSameVertexInputs(*shown, *wanted);
    return fits ? shown : nullptr;
}

// Fast path for most draws of a scene.
bool RenderMethodEffect::CanRepeatLastDraw(const RenderContext &context) const {
    // The test for 0 comes first because contexts without a number also have 0 and would match
    // each other. Lights are compared by address alone. If equal lights are at another address,
    // the draw merely takes the full path.
    return last_.drawStateId && context.GetDrawStateId() == last_.drawStateId &&
           context.GetMaterial() == last_.material && context.GetLightUsage() == last_.lights &&
           context.GetLightOrder() == last_.lightOrder && !context.HasInstances();
}

void RenderMethodEffect::RepeatLastDraw(const RenderContext &context) {
    const RenderGeometry &geometry = context.GetGeometry();
    if (!geometry.GetSource()) return;
    // Of the values in the effect, only the bones and the world transforms are replaced here.
    // Bones are more than transforms, so with bones DrawAt gets false for onlyTransforms.
    if (geometry.GetSkinRowCount()) SetSkinBones(*last_.technique, geometry.GetSkinRows(), geometry.GetSkinRowCount());
    DrawRequest request = geometry.MakeRequest();
    if (geometry.GetSource() != last_.source) context.SetRequestNames(request);
    DrawAt(context.GetTransform().world, context, request, !geometry.GetSkinRowCount());
}

void RenderMethodEffect::DrawContextWith(const RenderContext &context, IInstanceInfo *instances, ITechnique *given,
                                         const fx::States *stencil) {
    auto *technique = static_cast<EffectTechnique *>(given);
    const RenderGeometry &geometry = context.GetGeometry();
    // Returns before the records change, so a context that cannot be drawn does not disturb the
    // batching of its neighbors.
    if (!technique || !geometry.GetSource()) return;
    const DrawTransform &transform = context.GetTransform();
    // Without batching, the technique begins anew for each draw, which resets last_ and makes the
    // steps below set their values again. CanDraw is not repeated for an unchanged technique,
    // because it had to pass when it began.
    if (technique != last_.technique || !batching_) {
        if (!CanDraw(technique)) return;
        BeginTechnique(*technique, context);
    }
    // The number describes the previous context, and the steps below may change what it stands
    // for. DrawContext sets it again after the draw if this one can be repeated.
    last_.drawStateId = 0;

    if (transform.camera != last_.camera || transform.affectedByCamera != last_.affectedByCamera)
        UpdateViewParams(transform);
    if (context.GetLightUsage() != last_.lights || !AreEqual(context.GetLightOrder(), last_.lightOrder))
        UpdateLightParams(context);
    // The order matters. UpdateMaterialParams stores the depth and blend states that
    // UpdateDrawStates reads, and it may clear last_.stages, which UpdateTextureStages has to see.
    const bool isNewMaterial = !last_.valuesKnown || context.GetMaterial() != last_.material;
    if (isNewMaterial) UpdateMaterialParams(context);
    UpdateObjectParams(context, isNewMaterial);
    UpdateDrawStates(context, stencil);
    // The material's values contain the default. If the pass is still applied, neither they nor the states have
    // changed.
    if (!last_.passApplied) technique->SetFrontWinding(last_.states.frontWinding);
    UpdateTextureStages(context);

    DrawRequest request = geometry.MakeRequest();
    request.instances = instances;
    context.SetRequestNames(request);
    // Instance streams from the caller take precedence over the instances of the context.
    if (!instances && context.HasInstances())
        DrawInstances(context, request);
    else
        DrawAt(transform.world, context, request);

    // The states of the last pass would affect the first pass of the next draw.
    if (technique->GetPassCount() > 1) {
        last_.statesKnown = false;
        last_.stages = nullptr;
    }
}

void RenderMethodEffect::BeginTechnique(EffectTechnique &technique, const RenderContext &context) {
    device_ = device::KivoDevice::Current();
    // The assignment returns all other members to their defaults, so nothing from the previous
    // technique is taken as known. View and lights are set right here, because their later checks
    // compare addresses and a flag, and a null camera or null lights could look unchanged.
    last_ = {.technique = &technique};
    UpdateSceneParams(technique);
    ApplyFrameParams(technique);
    SetViewportTransform(technique);
    UpdateViewParams(context.GetTransform());
    UpdateLightParams(context);
}

void RenderMethodEffect::UpdateSceneParams(EffectTechnique &technique) const {
    static constexpr std::array<float, 11> noStaticEnvironment{};
    ApplySceneParams(technique, scene_ ? scene_->GetEnvironment() : nullptr,
                     scene_ ? scene_->GetStaticEnvironment() : noStaticEnvironment);
}

void RenderMethodEffect::UpdateViewParams(const DrawTransform &transform) {
    last_.passApplied = false;
    // The camera is recorded even if the technique reads no transforms. Otherwise the check in
    // DrawContextWith would fail again for the next context with this camera, and would needlessly
    // clear passApplied.
    last_.camera = transform.camera;
    last_.affectedByCamera = transform.affectedByCamera;
    if (!last_.technique->UsesTransforms()) return;
    view_ = DrawView(transform, GetSceneCamera());
    SetViewTransforms(*last_.technique, view_);
}

void RenderMethodEffect::UpdateLightParams(const RenderContext &context) {
    last_.passApplied = false;
    last_.lights = context.GetLightUsage();
    last_.lightOrder = context.GetLightOrder();
    ApplyLights(*last_.technique, last_.lights, last_.lightOrder);
}

// Sets the values of the material. Without a material, sets the technique's defaults, because the effect still has the
// values of the last material.
void RenderMethodEffect::UpdateMaterialParams(const RenderContext &context) {
    EffectTechnique &technique = *last_.technique;
    IMaterial *material = context.GetMaterial();
    last_.passApplied = false;
    last_.valuesKnown = true;
    last_.material = material;
    last_.materialDepth = material ? material->GetDepthState().get() : nullptr;
    last_.materialBlend = material ? material->GetBlendState().get() : nullptr;
    // Mirroring changes the sampler states of the stages, but HaveSameStages does not look at it.
    // Clearing last_.stages forces UpdateTextureStages to set them again, even if the next context
    // has the same textures.
    if (const uint32_t mirrors = material ? material->GetMirroredStages() : 0; mirrors != last_.materialMirrors) {
        last_.materialMirrors = mirrors;
        last_.stages = nullptr;
    }
    if (material) material->ApplyAlphaRefParam();
    if (last_.materialBlend) material->ApplyAlphaParam();

    const IParamTable &values = GetValues(context);
    // Reports a table that belongs to another technique, and continues. A substitute from
    // ChooseTechnique and the fog step are exempt. The exchange is the last operand, so only a
    // real mismatch uses up the single report.
    if (!technique.IsOwnTable(values) && &technique == context.GetTechnique() &&
        !VolumetricFogStep::Instance().IsDrawing() && !std::exchange(mismatchReported_, true))
        common::LogError("Fatal error: %s, %s", technique.GetEffectPath(), context.GetName());
    // Set before the table is applied, so that a value in the table can replace it, and a table
    // without one does not inherit the reference of the previous material.
    technique.SetAlphaRef(0);
    technique.ApplyParamTable(values);
    technique.SetAdded(material && material->GetDrawnMode() == TransparentMode::BlendAdd);
    // The blend states are compared by address with the shared preset. A material without blend
    // states, or no material at all, does not count as solid.
    technique.SetSolid(last_.materialBlend == StatesCache::Instance().GetBlendPreset(BlendPreset::Off).get() &&
                       !technique.IsAlphaBlendEnabled());
    if (!material)
        technique.SetAlphaRef(0);
    else if (g_renderSwitches.debugMode == DebugMode::Mipmaps)
        technique.SetSemanticTexture(DiffuseMap, TechniqueMgr::Instance().GetMipmapDebugTexture());
}

void RenderMethodEffect::UpdateObjectParams(const RenderContext &context, bool isNewMaterial) {
    EffectTechnique &technique = *last_.technique;
    const SlotWriter write(technique);
    if (write.Wants(TFactor)) write(TFactor, math3d::ToChannels(context.GetColor()));
    if (write.Wants(DynamicGi)) SetDynamicGi(technique, context.GetDynamicGi());
    if (const RenderGeometry &geometry = context.GetGeometry(); geometry.GetSkinRowCount())
        SetSkinBones(technique, geometry.GetSkinRows(), geometry.GetSkinRowCount());

    // The slot is also written if the previous context had its own matrix, which would otherwise
    // remain. Suppose that A, B and C share a material and only A has a matrix: A writes its own,
    // B restores the material's because hadOwn is true, and C writes nothing.
    const bool hadOwn = std::exchange(last_.ownTextureMatrix, context.HasTexturesOrMatrices());
    if (!(isNewMaterial || hadOwn || last_.ownTextureMatrix) || !write.Wants(TexTransform0)) return;
    last_.passApplied = false;
    write(TexTransform0, context.GetTextureMatrix(0));
}

void RenderMethodEffect::UpdateDrawStates(const RenderContext &context, const fx::States *stencil) {
    if (const fx::States *own = context.GetStates(StateGroup::Stencil)) stencil = own;
    // In the flat layers, the order of the draws alone decides what covers what, so the material's depth states do not
    // apply.
    const fx::States *ownDepth = context.GetStates(StateGroup::Depth);
    const bool isFlat = ownDepth && (context.GetSortLayer() == layer::Scene2D || context.GetSortLayer() == layer::Gui);
    // Stencil states of the context beat those of the caller, while depth and blend states of the
    // material beat those of the context. A group that is still null stands for the preset.
    const DrawStates states{context.GetGeometry().GetRasterizerStates(),
                            last_.materialDepth && !isFlat ? last_.materialDepth : ownDepth,
                            stencil,
                            last_.materialBlend ? last_.materialBlend : context.GetStates(StateGroup::Blend),
                            context.GetStencilRef(),
                            context.GetDepthBias(),
                            GetFrontWinding(context)};
    // After a technique begins, or after several passes, the device's states are unknown. Then
    // each group is set, even if its pointer equals the recorded one.
    const bool known = std::exchange(last_.statesKnown, true);
    if (known && states == last_.states) return;
    last_.passApplied = false; // apply it again: its own states take precedence

    const StatesCache &presets = StatesCache::Instance();
    const auto apply = [&](const fx::States *DrawStates::*group, const StatesPtr &preset) {
        if (!known || states.*group != last_.states.*group)
            device_->SetStateBlock(states.*group ? states.*group : preset.get());
    };
    apply(&DrawStates::rasterizer, presets.GetRasterizerPreset());
    // Must follow the rasterizer block, whose front face is the one for an image that is not
    // mirrored.
    if (mirrored_) device_->ApplyRenderState(fx::RS_FrontFace, GetFrontFace(context));
    apply(&DrawStates::depth, presets.GetDepthPreset(DepthPreset::TestAndWrite));
    apply(&DrawStates::stencil, presets.GetStencilPreset());
    apply(&DrawStates::blend, presets.GetBlendPreset(BlendPreset::Off));
    if (states.blend == presets.GetBlendPreset(BlendPreset::Alpha).get()) {
        // Into a texture's alpha its own goes once. The preset would multiply it by itself, and leave holes there.
        device_->ApplyRenderState(fx::RS_BlendSeparateAlpha, 1);
        device_->ApplyRenderState(fx::RS_BlendSrcAlphaFactor, fx::FactorOne);
    }
    SetStencilRef(*device_, states.stencilRef);
    // The device takes the bits of the float, not a converted number: 1.0f is passed as
    // 0x3f800000.
    device_->ApplyRenderState(fx::RS_ZOffsetUnit, std::bit_cast<uint32_t>(states.depthBias));
    device_->ApplyRenderState(fx::RS_ZOffsetScale, 0); // no block has it, but a pass may have set it
    last_.states = states;
}

fx::FrontFace RenderMethodEffect::GetFrontFace(const RenderContext &context) const {
    // The inequality works as an exclusive or, so mirroring swaps the two faces. Clockwise and
    // mirrored gives true != true, which is false, and the result is FrontFaceCCW.
    return (context.GetFrontFace() == fx::FrontFaceCW) != mirrored_ ? fx::FrontFaceCW : fx::FrontFaceCCW;
}

float RenderMethodEffect::GetFrontWinding(const RenderContext &context) const {
    // With culling, or if the back is lit like the front, the winding is 0. Otherwise its sign
    // follows the mirrored front face: a clockwise front gives 1, or -1 if the image is mirrored.
    if (context.GetCullMode() != fx::CullNone || context.IsBackLitLikeFront()) return 0;
    return GetFrontFace(context) == fx::FrontFaceCW ? 1 : -1;
}

void RenderMethodEffect::UpdateTextureStages(const RenderContext &context) {
    // The record keeps the address of the context, not a copy. The next draw reads masks, sampler
    // states and textures through it.
    const RenderContext *before = std::exchange(last_.stages, &context);
    if (before && HaveSameStages(*before, context)) return;
    last_.passApplied = false;
    // Stages that only the technique uses are included, so that they return to the preset. Bound
    // stages 0b0011, textures 0b0100 and samplers 0b0001 give 0b0111, which is stages 0, 1 and 2.
    uint32_t used = last_.technique->GetBoundStages() | context.GetTextureMask() | context.GetSamplerMask();
    for (; used; used &= used - 1) {
        const auto stage = uint32_t(std::countr_zero(used));
        const fx::States *own = context.GetSamplerStates(stage);
        device_->SetSamplerStateBlock(stage, own ? own : StatesCache::Instance().GetSamplerPreset().get());
        const bool isPicture = last_.technique->GetPictureStages() >> stage & 1;
        // The mask has two bits for each stage. Stage 3 shifts it by 6 to get its own pair, but a
        // picture stage takes the first pair, whatever its number.
        MirrorStage(*device_, stage, last_.materialMirrors >> (isPicture ? 0 : 2 * stage));
    }
    last_.technique->SetTextures(context.GetTextures());
}

void RenderMethodEffect::DrawInstances(const RenderContext &context, DrawRequest &request) {
    EffectTechnique &technique = *last_.technique;
    const RenderGeometry &geometry = context.GetGeometry();
    const IParamTable &values = GetValues(context);
    // A batch is one draw at the context's world matrix, with a light map of its own. Changing
    // that map requires the pass to be applied again.
    for (const InstanceBatch &batch : context.GetInstanceBatches()) {
        SetLightMap(technique, batch.lightMap, values);
        last_.passApplied = false;
        request.instances = batch.instances;
        DrawAt(context.GetTransform().world, context, request);
    }
    for (const InstanceRecord &record : context.GetInstanceRecords()) {
        SetLightMap(technique, record.lightMap, values);
        SetLightMapParams(technique, record);
        // A record may bring its own bones, but the count is that of the geometry, so its array
        // must have at least as many rows. Without bones of its own, it uses the geometry's.
        SetSkinBones(technique, record.bones ? record.bones : geometry.GetSkinRows(), geometry.GetSkinRowCount());
        last_.passApplied = false;
        DrawAt(record.world, context, request);
    }
    last_.valuesKnown = false; // the light map and its transform have replaced those of the material
}

void RenderMethodEffect::DrawAt(const math3d::Matrix &world, const RenderContext &context, DrawRequest &request,
                                bool onlyTransforms) {
    EffectTechnique &technique = *last_.technique;
    if (technique.UsesTransforms()) SetWorldTransforms(technique, view_, world);
    IVertexSource &source = *context.GetGeometry().GetSource();
    // With several passes, each may read the streams differently.
    request.clone = std::exchange(last_.source, &source) == &source && technique.GetPassCount() == 1;
    if (last_.passApplied) {
        technique.RepeatPass(onlyTransforms);
        source.Draw(request);
    } else {
        // Both conditions are needed. If one of two passes cannot begin, RunPasses also returns 1,
        // but repeating the other alone would not be a reliable copy of the technique.
        last_.passApplied = RunPasses(technique, source, request) == 1 && technique.GetPassCount() == 1;
    }
    // Counts one for each call, however many passes the technique has.
    ++g_frameCounters.drawsByKind[context.GetDrawCountKind()];
}

// --- Geometries with another technique

void RenderMethodEffect::SetPassStates(const PassStates &states) {
    const StatesCache &presets = StatesCache::Instance();
    // Asks for the current device, because this may run before BeginGeometries has set device_.
    // The rasterizer states and the stencil reference are only stored here, since they can depend
    // on the geometry. UpdateDrawStates sets them later.
    device::KivoDevice &device = *device::KivoDevice::Current();
    device.SetStateBlock(states.depth ? states.depth : presets.GetDepthPreset(DepthPreset::TestAndWrite).get());
    device.SetStateBlock(states.stencil ? states.stencil : presets.GetStencilPreset().get());
    device.SetStateBlock(states.blend ? states.blend : presets.GetBlendPreset(BlendPreset::Off).get());
    device.ApplyRenderState(fx::RS_ZOffsetUnit, std::bit_cast<uint32_t>(states.depthBias));
    device.ApplyRenderState(fx::RS_ZOffsetScale, std::bit_cast<uint32_t>(states.slopeBias));
    passStates_ = states;
    lastGeometry_.passApplied = false;
}

void RenderMethodEffect::SetTechnique(ITechnique *technique) {
    if (batching_ && technique == technique_) return;
    technique_ = static_cast<EffectTechnique *>(technique);
    // With a technique that cannot be drawn, technique_ stays null, and DrawGeometry returns
    // without drawing until another one is set.
    if (!CanDraw(technique_)) technique_ = nullptr;
    ForgetLastTechnique();
}

void RenderMethodEffect::ApplyParamTable(const IParamTable &table) {
    LastGeometry &last = lastGeometry_;
    const uint64_t version = table.GetVersion();
    // The address alone is not enough, because the same table may have new values. Its version
    // reveals that.
    if (!technique_ || (batching_ && last.values == &table && last.version == version)) return;
    last.values = &table;
    last.version = version;
    // The table may overwrite slots that were filled from the material, so the next geometry has
    // to write them again even if its material is the same.
    last.passApplied = last.materialKnown = false;
    technique_->ApplyParamTable(table);
}

void RenderMethodEffect::SetAlphaRef(float value) {
    // Converts from the range 0 to 255 to the range 0 to 1: 51 becomes 0.2.
    if (technique_) technique_->SetAlphaRef(value / 255);
    lastGeometry_.passApplied = false;
}

void RenderMethodEffect::DrawGeometry(const RenderGeometry &geometry, const DrawTransform &transform,
                                      const GeometryOptions &options) {
    IVertexSource *source = geometry.GetSource();
    if (!technique_ || !source) return;
    EffectTechnique &technique = *technique_;
    LastGeometry &last = lastGeometry_;
    // Without batching, the record is forgotten before the checks below, so that they find nothing
    // to reuse.
    if (!batching_) ForgetLastTechnique();
    if (!last.begun || transform.camera != last.camera || transform.affectedByCamera != last.affectedByCamera)
        BeginGeometries(transform);
    if (!last.materialKnown || geometry.GetMaterial() != last.material) UpdateGeometryMaterial(geometry);
    UpdateDrawStates(geometry);
    if (technique.UsesTransforms()) UpdateWorldTransform(transform.world, options.clipShift);
    if (geometry.GetSkinRowCount()) SetSkinBones(technique, geometry.GetSkinRows(), geometry.GetSkinRowCount());

    DrawRequest request = geometry.MakeRequest();
    request.instances = options.instances;
    request.clone = std::exchange(last.source, source) == source && technique.GetPassCount() == 1;
    if (last.passApplied) {
        technique.RepeatPass();
        source->Draw(request);
    } else {
        last.passApplied = RunPasses(technique, *source, request) == 1 && technique.GetPassCount() == 1;
        // After several passes, or a failed one, the device may have states that the record does
        // not describe. The next geometry then sets its rasterizer states and stencil reference
        // again.
        last.statesKnown = last.passApplied;
    }
}

void RenderMethodEffect::BeginGeometries(const DrawTransform &transform) {
    EffectTechnique &technique = *technique_;
    LastGeometry &last = lastGeometry_;
    // This route overwrites view_, device states and samplers, so the next context must begin its
    // technique again. The number is cleared as well, because CanRepeatLastDraw does not look at
    // the technique.
    last_.technique = nullptr;
    last_.drawStateId = 0;
    device_ = device::KivoDevice::Current();
    last.begun = true;
    last.passApplied = false;
    last.camera = transform.camera;
    last.affectedByCamera = transform.affectedByCamera;
    if (SlotWriter(technique).Wants(FogMode)) UpdateSceneParams(technique); // most of these passes use none of it
    if (technique.UsesTransforms()) {
        view_ = DrawView(transform, GetSceneCamera());
        SetViewTransforms(technique, view_);
    }
    SetViewportTransform(technique);
    for (uint32_t stages = technique.GetBoundStages(); stages; stages &= stages - 1)
        device_->SetSamplerStateBlock(uint32_t(std::countr_zero(stages)),
                                      StatesCache::Instance().GetSamplerPreset().get());
}

// Most passes use no values of the material, so a new material costs them nothing.
void RenderMethodEffect::UpdateGeometryMaterial(const RenderGeometry &geometry) {
    EffectTechnique &technique = *technique_;
    const IMaterial *material = geometry.GetMaterial();
    const SlotWriter write(technique);
    lastGeometry_.materialKnown = true;
    lastGeometry_.material = material;

    // These slots are filled even if the material lacks the maps, because GetMaterialTexture then
    // supplies a default. Otherwise the maps of the previous geometry would remain.
    if (write.Wants(SpecularMap, TransmissionMap, TransmissionInfo)) {
        lastGeometry_.passApplied = false;
        for (ShaderSemantic map : {SpecularMap, TransmissionMap})
            technique.SetSlotTexture(map, geometry.GetMaterialTexture(map));
        if (material && material->GetParamTable()) WriteTransmission(technique, *material->GetParamTable());
    }
    // With a reference of 0 nothing is cut out, so the diffuse map is not needed for the shape.
    // Otherwise, SetAlphaRef also clears passApplied, which makes the texture set below take
    // effect.
    if (const uint8_t reference = geometry.GetAlphaTest()) {
        SetAlphaRef(reference);
        ITexture *picture = geometry.GetMaterialTexture(DiffuseMap);
        technique.SetSlotTexture(
            DiffuseMap, picture ? picture : TextureMgr::Instance().GetDefaultTexture(~0u, TextureKind::Normal));
    }
    if (write.Wants(TexTransform0)) UpdateTextureTransform(static_cast<const Material *>(material));
}

// Sets the transform of the diffuse map, and how it repeats.
void RenderMethodEffect::UpdateTextureTransform(const Material *material) {
    LastGeometry &last = lastGeometry_;
    const std::optional<math3d::Matrix> matrix = material ? material->GetTextureMatrix(0) : std::nullopt;
    // Identity is written only if the previous material had a matrix, which has to be removed.
    // Between two materials without one, the slot is left alone.
    if (matrix || last.ownTextureMatrix) {
        last.passApplied = false;
        const SlotWriter write(*technique_);
        write(TexTransform0, matrix.value_or(math3d::kIdentity));
    }
    last.ownTextureMatrix = matrix.has_value();

    const uint32_t mirrors = material ? material->GetMirroredStages() & (kMirrorU | kMirrorV) : 0;
    if (std::exchange(last.mirrors, mirrors) == mirrors) return;
    last.passApplied = false;
    for (uint32_t stages = technique_->GetPictureStages(); stages; stages &= stages - 1) {
        const auto stage = uint32_t(std::countr_zero(stages));
        // The preset comes first because MirrorStage can add mirroring but cannot remove it. A
        // change from both axes to U alone would otherwise leave V mirrored.
        device_->SetSamplerStateBlock(stage, StatesCache::Instance().GetSamplerPreset().get());
        MirrorStage(*device_, stage, mirrors);
    }
}

void RenderMethodEffect::UpdateDrawStates(const RenderGeometry &geometry) {
    LastGeometry &last = lastGeometry_;
    // The pass may override the rasterizer states and the stencil reference. An explicit reference
    // of 0 also counts as an override; only an absent one falls back to the geometry's user flag.
    const fx::States *rasterizer = passStates_.rasterizer ? passStates_.rasterizer : geometry.GetRasterizerStates();
    const uint8_t stencilRef = passStates_.stencilRef.value_or(geometry.GetUserFlag());
    if (last.statesKnown && rasterizer == last.rasterizer && stencilRef == last.stencilRef) return;
    last.passApplied = false; // apply it again: its own states take precedence
    last.rasterizer = rasterizer;
    last.stencilRef = stencilRef;
    device_->SetStateBlock(rasterizer ? rasterizer : StatesCache::Instance().GetRasterizerPreset().get());
    SetStencilRef(*device_, stencilRef);
}

void RenderMethodEffect::UpdateWorldTransform(const math3d::Matrix &world, const math3d::Vector3 *clipShift) {
    const SlotWriter write(*technique_);
    if (!clipShift) {
        write(OriginViewProjection, view_.originViewProjection);
        return SetWorldTransforms(*technique_, view_, world);
    }
    // Shifts a copy, so that view_ stays valid for the next geometry.
    DrawView shifted = view_;
    for (math3d::Matrix *matrix : {&shifted.projection, &shifted.viewProjection, &shifted.originViewProjection})
        for (auto &row : matrix->m) {
            // Adds a multiple of w to x, so that the shift survives the division by w. With w = 10
            // and a shift of 0.1, x grows by 1, which is 0.1 after the division, at any distance.
            row[0] += row[3] * clipShift->x;
            row[1] += row[3] * clipShift->y;
            row[2] += row[3] * clipShift->z;
        }
    SetWorldTransforms(*technique_, shifted, world);
    write(OriginViewProjection, shifted.originViewProjection);
    if (!write.Wants(Projection, ViewProjection)) return;
    SetViewTransforms(*technique_, shifted);
    // The effect now has the shifted view. Clearing begun makes the next geometry set the normal
    // one again, and clearing passApplied makes this draw apply the pass with the new values.
    lastGeometry_.begun = lastGeometry_.passApplied = false;
}

void RenderMethodEffect::EndDraw() {
    // There may be no current device, but the stored states and the technique are dropped in
    // either case.
    if (device::KivoDevice *device = device::KivoDevice::Current()) device->ResetStates();
    passStates_ = {};
    SetTechnique(nullptr);
}

// Returns depth, stencil, blending and depth bias to the presets, and drops the pass's overrides
// with them. Unlike EndDraw, it does not reset the whole device.
GeometryPass::~GeometryPass() {
    RenderMethodEffect &method = RenderMethodEffect::Instance();
    method.SetPassStates({});
    method.SetTechnique(nullptr);
}

} // namespace kivo::render
