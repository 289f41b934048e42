/*
 * Fills a technique's effect with the values that the engine supplies, through a SlotWriter that
 * matches each value with a shader semantic. The values come from the scene's environment, from
 * g_frameParams and the device, from the camera, and from the single object. For transforms, a
 * DrawView is built from the camera first; SetViewTransforms then writes what all objects share,
 * and SetWorldTransforms combines the same view with each object's world matrix. Products with the
 * world matrix are computed relative to a point near the camera, to keep precision.
 */
#include "engine/render/pipeline/EngineParams.h"

#include "engine/common/Truncate.h"
#include "engine/device/KivoDevice.h"
#include "engine/math3d/ColorChannels.h"
#include "engine/render/D3DDevice.h"
#include "engine/render/Renderer.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/render/pipeline/RenderGeometry.h"
#include "engine/render/pipeline/SlotWriter.h"
#include "engine/render/postprocess/PostProcessPipeline.h"
#include "engine/render/resource/TextureMgr.h"
#include "engine/render/target/RenderTargetMgr.h"

#include <cmath>

namespace kivo::render {

using enum ShaderSemantic;
using math3d::Matrix;
using Four = SlotWriter::Four;

namespace {

// Stands in as the distance of the distant fog while fog is off, so far away that it has no effect
// in practice.
constexpr float kNoDistantFog = 10000000;

// The value as it would be after being stored in a byte.
float Quantized(float value) { return float(uint8_t(common::Truncate<int32_t>(value * 255))) / 255; }

Four WithReciprocals(int32_t width, int32_t height) {
    return {float(width), float(height), 1 / float(width), 1 / float(height)};
}

ITexture *GetTextureOrDefault(ITexture *texture, uint32_t color) {
    return texture ? texture : TextureMgr::Instance().GetDefaultTexture(color, TextureKind::Normal);
}

// Height fog shares FogInfo with the other modes: the first two numbers are density and power for
// height fog, but start and end otherwise.
void WriteFog(const SlotWriter &write, const SceneEnvironment::Fog &fog) {
    const bool isOn = fog.mode != fog.kNone, byHeight = fog.mode == fog.kHeight;
    write(FogEnable, int32_t(isOn));
    write(FogMode, int32_t(fog.mode));
    // In a byte, the low density of fog in a wide landscape would become 0.
    const bool isExponential = fog.mode == fog.kExponential || fog.mode == fog.kExponentialSquared;
    // Colours are reduced to steps of a byte: 0.5 becomes 127 / 255. A density of 0.003 would give
    // 0.765 and be cut to 0.
    write(FogColor, Four{Quantized(fog.color.r), Quantized(fog.color.g), Quantized(fog.color.b),
                         isExponential ? fog.density : Quantized(fog.density)});
    write(FogInfo,
          Four{byHeight ? fog.density : fog.start, byHeight ? fog.power : fog.end, fog.minHeight, fog.maxHeight});
    write(FogInfoEX, fog.extra);
    write(HeightFogDensity, fog.heightDensity);
    // Without a texture nothing is written, so the parameter keeps what it had.
    if (fog.texture) write(FogTexture, fog.texture);
    Four distant = math3d::ToChannels(fog.distantColor);
    // Replaces the colour's alpha, as the shader gets the distance in the fourth number.
    distant[3] = isOn ? fog.distance : kNoDistantFog;
    write(DistantFog, distant);
}

// The part of the video that fills the screen without being stretched.
math3d::Vector2 FitVideo(TextureSize video, const DeviceMode &screen) {
    const float across = float(screen.width) / float(video.width), down = float(screen.height) / float(video.height);
    // Scales less than 0.01 apart count as the same shape, and the video is used whole.
    if (std::abs(across - std::abs(down)) < 0.01f) return {1, 1};
    return across > down ? math3d::Vector2{1, across / down} : math3d::Vector2{down / across, 1};
}

} // namespace

// --- Scene and frame

void ApplySceneParams(EffectTechnique &technique, const SceneEnvironment *environment,
                      const std::array<float, 11> &staticEnvironment) {
    static constexpr SceneEnvironment none;
    // A missing environment is replaced by the defaults instead of being skipped, so that values
    // of the previous scene do not stay in the effect.
    const SceneEnvironment &scene = environment ? *environment : none;
    const SlotWriter write(technique);
    write(Ambient, scene.ambient);
    write(SkyColor, scene.skyColor);
    write(ShadowColor, scene.shadowColor);
    write(WeatherIntensity, scene.weather);
    WriteFog(write, scene.fog);

    // Arguments are evaluated even if the effect lacks the semantic. Wants therefore guards values
    // that need a lookup or a calculation.
    if (write.Wants(SceneIllumMap)) write(SceneIllumMap, GetTextureOrDefault(scene.illuminationMap, 0xffffffff));
    write(SceneIllumMapParam, scene.illuminationParams);
    write(LightMapWeight, scene.lightMapWeights);
    write(LightmapTintColor, math3d::ToChannels(scene.lightMapTint));
    write(LightmapTintFactor, scene.lightMapTintFactor);
    write(CharacterLightFactor, scene.characterLightFactor);
    write(MainlightLightmap, float(scene.mainLightInLightMap));
    write(RNMWeigh, scene.rnmWeights);

    if (write.Wants(EnvReflect))
        write(EnvReflect, scene.reflection ? scene.reflection : TextureMgr::Instance().GetEnvironmentTexture());
    write(ReflectRot, ToMatrix(Transposed(scene.reflectionRotation)));
    write(EnvExposure, scene.exposure);
    write(EnvSHRed, scene.shRed);
    write(EnvSHGreen, scene.shGreen);
    write(EnvSHBlue, scene.shBlue);

    // The shader takes rows of four numbers, so the eleven values are padded with a 0 to fill
    // three rows.
    std::array<float, 12> threeRows{};
    std::ranges::copy(staticEnvironment, threeRows.begin());
    write(StaticEnv, threeRows);
}

void ApplyFrameParams(EffectTechnique &technique) {
    const SlotWriter write(technique);
    const FrameParams &frame = g_frameParams;
    const DeviceMode &screen = D3DDevice::Instance().GetMode();
    write(ScreenSize, WithReciprocals(screen.width, screen.height));
    // Seconds, which start again at 0 after 100, so that a float keeps millisecond precision.
    if (write.Wants(FrameTime)) write(FrameTime, float(100 * std::fmod(frame.runningTime * 0.00001, 1.0)));
    write(DeltaFrameTime, frame.frameTime);

    // Without a current target, both parameters keep their values. The shader gets a copy, because
    // a texture cannot be read reliably while it is being drawn to.
    if (RenderTarget *target = RenderTargetMgr::Instance().GetCurrent()) {
        if (write.Wants(RTSize)) write(RTSize, WithReciprocals(target->GetSize().width, target->GetSize().height));
        if (write.Wants(CurrentRenderTarget)) technique.SetSlotTexture(CurrentRenderTarget, target->GetCopyTexture());
    }
    if (write.Wants(DepthBuffer)) {
        ITexture *depth = PostProcessPipeline::Instance().GetSceneDepthTexture();
        if (depth) Renderer::Instance().Redirect(false);
        // Written even when null, without a default texture. Redirect is called only if there is a
        // depth texture to read.
        write(DepthBuffer, depth);
    }
    // Without a texture, the sampler would read whatever was bound to its unit before.
    if (write.Wants(SceneReflectMap)) write(SceneReflectMap, GetTextureOrDefault(frame.reflectionMap, 0));
    write(SceneReflectHeight, frame.reflectionHeight);
    technique.SetSlotTexture(TexVFogColor, frame.volumeFogColor);
    technique.SetSlotTexture(TexVFogFront, frame.volumeFogFront);
    technique.SetSlotTexture(TexVFogBack, frame.volumeFogBack);
    if (Renderer &renderer = Renderer::Instance(); write.Wants(ScreenOpaqueMap) && renderer.IsActiveScreenOpaqueMap()) {
        // The first image in a mirror or a texture may be drawn before there is a copy of the window.
        ITexture *behind = renderer.GetBackBufferCopy();
        technique.SetSlotTexture(ScreenOpaqueMap,
                                 renderer.IsCaptureScreenOpaqueMap() ? GetTextureOrDefault(behind, 0) : behind);
    }
    if (write.Wants(VideoTexture, VideoTextureInfo)) {
        ITexture *video = GetTextureOrDefault(frame.video, 0);
        write(VideoTexture, video);
        // The default texture may be missing too, so the size is read only after this check.
        if (video) write(VideoTextureInfo, FitVideo(video->GetSize(), screen));
    }
}

// --- Transforms

Viewport GetLogicalViewport() {
    const device::Viewport own = D3DDevice::Instance().GetViewport();
    // A target may use other pixels than the device, so it converts the rectangle itself. Without
    // one, only the edges have to be turned into a position and a size.
    if (const RenderTarget *target = RenderTargetMgr::Instance().GetCurrent()) return target->ToLogicalPixels(own);
    return {own.left, own.top, own.right - own.left, own.bottom - own.top, own.minDepth, own.maxDepth};
}

void SetViewportTransform(EffectTechnique &technique) {
    // Checked first, to avoid asking the device for its viewport when the effect has no use for
    // it.
    if (!technique.GetSlot(ViewportTrans)) return;
    const Viewport area = GetLogicalViewport();
    // Maps an area of 800 x 600 at (0, 0) so that pixel (0, 0) becomes (-1, 1) and (800, 600)
    // becomes (1, -1). Y is negative because pixels count downwards. Depth goes from the
    // viewport's range to 0 to 1.
    const float x = 2 / float(area.width), y = -2 / float(area.height), z = 1 / (area.maxDepth - area.minDepth);
    const Matrix transform{{{x, 0, 0, 0},
                            {0, y, 0, 0},
                            {0, 0, z, 0},
                            {-float(area.x) * x - 1, -float(area.y) * y + 1, -area.minDepth * z, 1}}};
    technique.SetSlotValue(ViewportTrans, &transform, sizeof transform);
}

// Keeps the scene's camera even if the transform has its own, because CameraPosition comes from
// the scene's.
DrawView::DrawView(const DrawTransform &transform, const ICameraBase *sceneCamera) : sceneCamera(sceneCamera) {
    const ICameraBase *camera = transform.camera ? transform.camera : sceneCamera;
    hasCamera = camera != nullptr;
    if (!camera) return;
    // Draws affected by the camera take shake and zoom along; others use the plain matrices. View,
    // projection and relative view must all follow the same choice, or the products would not
    // match.
    view = transform.affectedByCamera ? camera->GetFinalViewMatrix() : camera->GetViewMatrix();
    projection = transform.affectedByCamera ? camera->GetFinalProjectionMatrix() : camera->GetProjectionMatrix();
    Multiply(view, projection, viewProjection);
    const CameraRelativeView near = camera->GetCameraRelativeView(transform.affectedByCamera);
    origin = near.origin;
    originView = near.view;
    Multiply(originView, projection, originViewProjection);
}

void SetViewTransforms(EffectTechnique &technique, const DrawView &view) {
    const SlotWriter write(technique);
    // Comes before the check below and always uses the scene's camera, so it may differ from the
    // camera of the matrices.
    if (view.sceneCamera) write(CameraPosition, view.sceneCamera->GetWorldMatrix().GetRow(3));
    if (!view.hasCamera) return;
    write(View, view.view);
    write(Projection, view.projection);
    write(ViewProjection, view.viewProjection);
    write(ViewOrigin, view.origin);
    write(OriginViewProjection, view.originViewProjection);
    if (write.Wants(InverseView)) write(InverseView, Inverted(view.view));
    if (write.Wants(InverseViewProjection)) write(InverseViewProjection, Inverted(view.viewProjection));

    const auto &p = view.projection.m;
    write(CameraInfo, Four{p[0][0], p[1][1], p[2][2], p[3][2]});
    // In perspective this is far divided by near. Near 1 and far 5 give p[2][2] = 1.25 and 1.25 /
    // 0.25 = 5, so the two parameters become -2 and 3.
    const float farByNear = p[2][2] / (p[2][2] - 1);
    write(ZBufferParams, Four{(1 - farByNear) / 2, (1 + farByNear) / 2, 0, 0});
}

void SetWorldTransforms(EffectTechnique &technique, const DrawView &view, const Matrix &world) {
    const SlotWriter write(technique);
    write(World, world);
    if (write.Wants(InverseWorld)) write(InverseWorld, Inverted(world));
    if (!view.hasCamera) return;
    // Continues if the effect wants at least one of the three, and then computes only those it
    // wants.
    if (!write.Wants(WorldViewProjection, WorldView, InverseWorldView)) return;
    Matrix near = world;
    // Subtracting the origin before multiplying keeps large coordinates from swallowing small
    // ones: an object at x = 100000.25 with origin 100000 enters the product as 0.25. The origin
    // views expect exactly such positions.
    near.SetRow(3, world.GetRow(3) - view.origin);
    if (write.Wants(WorldViewProjection)) write(WorldViewProjection, Product(near, view.originViewProjection));
    if (write.Wants(WorldView)) write(WorldView, Product(near, view.originView));
    if (write.Wants(InverseWorldView)) write(InverseWorldView, Inverted(Product(near, view.originView)));
}

// --- Values of a single object

void SetDynamicGi(EffectTechnique &technique, const AmbientCube &light) {
    std::array<Four, 6> rows;
    // Each side has three numbers and is padded to a row of four, which makes 96 bytes for the six
    // sides.
    for (size_t side = 0; side < rows.size(); ++side) rows[side] = {light[side].x, light[side].y, light[side].z, 0};
    technique.SetSlotValue(DynamicGi, &rows, sizeof rows);
}

void SetLightMap(EffectTechnique &technique, ITexture *lightMap, const IParamTable &values) {
    const SlotWriter write(technique);
    if (write.Wants(LightMap)) write(LightMap, lightMap ? lightMap : values.GetTexture(LightMap));
}

void SetLightMapParams(EffectTechnique &technique, const InstanceRecord &instance) {
    const SlotWriter write(technique);
    const auto &[left, top, right, bottom] = instance.lightMapRect;
    // Maps texture coordinates (u, v, 1) into the object's rectangle, with the offset in the third
    // row. For left 0.25 and right 0.75, u = 0.5 becomes 0.25 + 0.5 * 0.5 = 0.5.
    write(LightMapTransform,
          Matrix{{{right - left, 0, 0, 0}, {0, bottom - top, 0, 0}, {left, top, 1, 0}, {0, 0, 0, 1}}});
    write(LightMapScale, Four{instance.lightMapScale.x, instance.lightMapScale.y, instance.lightMapScale.z, 1});
    technique.MarkLightMapOfRecord();
}

// `count` is the number of rows, not of bones or floats, so `rows` must hold four floats for each:
// 6 rows send 96 bytes.
void SetSkinBones(EffectTechnique &technique, const float *rows, uint32_t count) {
    technique.SetSlotValue(SkinBones, rows, count * sizeof(Four));
}

} // namespace kivo::render
