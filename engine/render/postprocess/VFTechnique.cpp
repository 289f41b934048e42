#include "engine/render/postprocess/VFTechnique.h"

#include "engine/device/KivoDevice.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/math3d/ColorChannels.h"
#include "engine/render/effect/StatesCache.h"
#include "engine/render/pipeline/RenderContext.h"
#include "engine/render/pipeline/RenderMethodEffect.h"
#include "engine/render/pipeline/RenderStep.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/pipeline/SlotWriter.h"
#include "engine/render/target/RenderTargetMgr.h"

namespace kivo::render {

using device::KivoDevice;

namespace {

constexpr const char *kDepthEffect = "shader/zdepth.kfx";

// Creates the target again if the window's size has changed.
bool BindAndClear(OwnedTarget &target, const char *name, math3d::Color32 color, float depth) {
    const DeviceMode &mode = D3DDevice::Instance().GetMode();
    const TextureSize size{mode.width, mode.height};
    if (!target || target->GetSize() != size) target = MakeTextureTarget(name, size, {}, image::PF_D24S8);
    if (!target || !target->Apply()) return false;
    RestoreColorMask();
    return D3DDevice::Instance().Clear(color, device::ClearColor | device::ClearDepth, depth);
}

// False for a sky, however near its geometry is.
bool WritesDepth(const RenderContext &context) {
    const IMaterial *material = context.GetMaterial();
    const fx::States *states =
        material && material->GetDepthState() ? material->GetDepthState().get() : context.GetStates(StateGroup::Depth);
    uint32_t writes = 1;
    if (states) fx::GetStateValue(states, fx::RS_ZWritable, &writes);
    return writes;
}

// Returns the volume's geometry with only its back faces, or only its front faces, whatever its own cull mode is.
RenderGeometry WithFaces(const RenderContext &volume, bool back) {
    const bool isMirrored = volume.GetCullMode() == fx::CullFront;
    const RasterizerDesc faces{.cullMode = back != isMirrored ? fx::CullFront : fx::CullBack};
    RenderGeometry geometry = volume.GetGeometry();
    geometry.SetRasterizerStates(StatesCache::Instance().GetRasterizerStates(faces).get());
    return geometry;
}

} // namespace

// --- ZRenderStep

ZRenderStep &ZRenderStep::Instance() {
    static ZRenderStep &step = *new ZRenderStep;
    return step;
}

void ZRenderStep::Render(const SceneContext &scene) {
    if (std::ranges::all_of(scene.GetVolumeFog(), [](const auto &group) { return group.second.contexts.empty(); }))
        return;
    if (!depth_.GetParamTable()) depth_.Load(kDepthEffect, "TShader");
    if (!BindAndClear(target_, "SceneZ", 0xffffffff, 1)) return;
    const GeometryPass pass;
    for (uint8_t layer = layer::Opaque - 8; layer <= layer::Sky + 7; ++layer)
        depth_.Draw(scene.GetStage(layer), *depth_.GetParamTable(), WritesDepth);
}

void ZRenderStep::Release() {
    depth_ = {};
    target_.reset();
}

// --- VFTechnique

VFTechnique &VFTechnique::Instance() {
    static VFTechnique &technique = *new VFTechnique;
    return technique;
}

bool VFTechnique::Init() {
    if (!depth_.GetParamTable()) depth_.Load(kDepthEffect, "TShader");
    return LoadEffect("shader/volumefog.kfx", "TShader");
}

void VFTechnique::Release() {
    ExtTechnique::Release();
    depth_ = {};
    target_.reset();
    ZRenderStep::Instance().Release();
}

void VFTechnique::Render(SceneContext &scene) {
    KivoDevice &device = *KivoDevice::Current();
    RenderTarget *picture = RenderTargetMgr::Instance().GetCurrent();
    if (!picture || !params_) return;
    const device::Viewport viewport = device.GetViewport(); // the step's commands may have set one

    for (const auto &[key, group] : scene.GetVolumeFog()) {
        if (group.contexts.empty() || !BindAndClear(target_, "VolumeFogEnds", 0, 0)) continue;
        DrawEnds(group);
        picture->Apply();
        device.SetViewport(viewport);
        DrawFog(group);
        RenderMethodEffect::Instance().EndDraw();
    }
}

// Draws the depth of the farthest back faces.
void VFTechnique::DrawEnds(const VolumeFogContext &group) {
    SetOpaqueStates();
    KivoDevice::Current()->ApplyRenderState(fx::RS_ZFunc, fx::CmpGreater);
    for (const RenderContext *volume : group.contexts) depth_.Draw(WithFaces(*volume, true), volume->GetTransform());
}

void VFTechnique::DrawFog(const VolumeFogContext &group) {
    KivoDevice &device = *KivoDevice::Current();
    StatesCache &states = StatesCache::Instance();
    params_->SetVector4("VolumeColor", math3d::ToChannels(group.color).data());
    params_->SetFloat("VolumeDensity", group.density);

    for (const RenderContext *volume : group.contexts) {
        const RenderGeometry geometry = WithFaces(*volume, false);
        IParamTable *values = variants_->Prepare(geometry, *params_);
        if (!values) continue;
        values->SetTexture("VolumeEnds", target_->GetTexture());
        values->SetTexture("SceneZ", ZRenderStep::Instance().GetTexture());
        // Do not write depth, because that would hide the fog behind this volume.
        device.SetStateBlock(states.GetDepthStates({.func = fx::CmpLess, .write = false}).get());
        device.SetStateBlock(states.GetBlendPreset(BlendPreset::AlphaRGB).get());
        variants_->Draw(geometry, volume->GetTransform());
        // Release the textures, or they would stay alive when the window's size changes.
        for (const char *name : {"VolumeEnds", "SceneZ"}) values->SetTexture(name, nullptr);
    }
}

} // namespace kivo::render
