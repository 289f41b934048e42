// The renderer's functions that create parts of scenes, and that switch shadows and extended techniques.
#include "engine/render/Renderer.h"
#include "engine/render/decal/Decal.h"
#include "engine/render/decal/DecalShared.h"
#include "engine/render/extended/ExtTechniqueRegistry.h"
#include "engine/render/extended/PlanarMirror.h"
#include "engine/render/geometry/InstanceInfoList.h"
#include "engine/render/geometry/PrimitivesMgr.h"
#include "engine/render/geometry/VertexBufferMgr.h"
#include "engine/render/pipeline/CameraBase.h"
#include "engine/render/pipeline/LightRegistry.h"
#include "engine/render/pipeline/RenderContext.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/pipeline/SceneLightPrepassPipeline.h"
#include "engine/render/shadow/ShadowMapMgr.h"
#include "engine/render/target/RenderCommand.h"

namespace kivo::render {

// --- Contexts, cameras and lights

std::unique_ptr<IRenderContext> Renderer::CreateRenderContext() { return std::make_unique<RenderContext>(); }

// The new context is a copy made by the copy constructor. The source must be a RenderContext,
// because the cast does not check it.
std::unique_ptr<IRenderContext> Renderer::CloneRenderContext(const IRenderContext &source) {
    return std::make_unique<RenderContext>(static_cast<const RenderContext &>(source));
}

std::unique_ptr<ISceneContext> Renderer::CreateSceneContext() { return std::make_unique<SceneContext>(); }

// Unlike the contexts and cameras, a command is returned in a Held pointer, not in a unique_ptr.
common::Held<IRenderCommand> Renderer::CreateRenderCommand() { return common::Held<IRenderCommand>(new RenderCommand); }

std::unique_ptr<ICameraBase> Renderer::CreateCamera() { return std::make_unique<CameraBase>(); }

// The registry chooses the class for the type, and the caller owns the light that comes back.
std::unique_ptr<ILightBase> Renderer::CreateLight(LightType type) {
    return LightRegistry::Instance().CreateLight(type);
}

std::unique_ptr<ILightUsage> Renderer::CreateLightUsage(int32_t capacity) {
    return std::make_unique<LightUsage>(capacity);
}

void Renderer::SetPointLightRef(const math3d::Color &color) { LightRegistry::Instance().SetPointLightRef(color); }

// --- Vertices

IVertexFormat *Renderer::GetVertexFormat(const VertexFormatDesc &desc) {
    return VertexBufferMgr::Instance().GetVertexFormat(desc);
}

IVertexBuffer *Renderer::CreateVertexBuffer(IVertexFormat *format, std::string_view name) {
    return VertexBufferMgr::Instance().CreateVertexBuffer(format, name);
}

// Both sizes are passed on together as the capacity of the pool, counted in vertices and
// primitives, not in bytes.
IVertexPool *Renderer::CreateVertexPool(IVertexFormat *format, device::PrimitiveType type, uint32_t vertices,
                                        uint32_t primitives, std::string_view name) {
    return VertexBufferMgr::Instance().CreateVertexPool(format, type, {vertices, primitives}, name);
}

// No vertex format or primitive type is fixed here, so the vertex size is given in bytes and the
// indices as a count.
IVertexPoolDynamic *Renderer::CreateDynamicVertexPool(uint32_t vertexBytes, uint32_t indexCount,
                                                      std::string_view name) {
    return VertexBufferMgr::Instance().CreateDynamicVertexPool(vertexBytes, indexCount, name);
}

IInstanceInfo *Renderer::GetInstanceInfo(bool framePooled) { return InstanceInfoList::Instance().Acquire(framePooled); }

// The manager creates these objects and also flushes their queued draws when the queue is drawn.
// Give them back through ReleasePrimitives instead of deleting them, so that the manager that made
// them also destroys them.
IPrimitives *Renderer::CreatePrimitives(PrimitiveKind kind, uint32_t mask) {
    return PrimitivesMgr::Instance().Create(kind, mask);
}

void Renderer::ReleasePrimitives(IPrimitives *primitives) { PrimitivesMgr::Instance().Destroy(primitives); }

// --- Shadows and extended techniques

void Renderer::EnableShadowMap(bool on) { ShadowMapMgr::Instance().SetEnabled(on); }

bool Renderer::IsShadowMapEnabled() const { return ShadowMapMgr::Instance().IsEnabled(); }

// This and the ESM query are answered by the shadow manager on their own. They are not combined
// here with the general shadow switch.
bool Renderer::IsDepthShadowEnabled() const { return ShadowMapMgr::Instance().IsDepthShadowEnabled(); }

bool Renderer::IsESMEnabled() const { return ShadowMapMgr::Instance().IsESMEnabled(); }

// Switching off releases the prepass regardless of initialization or support. Switching on needs
// both and otherwise does nothing, without a message, so a caller that must know the outcome asks
// IsDeferredLightingEnabled afterwards.
void Renderer::EnableDeferredLighting(bool on) {
    SceneLightPrepassPipeline &prepass = SceneLightPrepassPipeline::Instance();
    if (!on)
        prepass.Release();
    else if (initialized_ && prepass.IsSupported())
        prepass.Init();
}

TechniquePtr Renderer::CreateDeferredTechnique(const IMaterial &material) {
    return SceneLightPrepassPipeline::Instance().CreateDeferredTechnique(material);
}

bool Renderer::IsDeferredLightingEnabled() const { return SceneLightPrepassPipeline::Instance().IsEnabled(); }

// The technique comes from the registry that DrawQueue tells to end its views after each run and
// that Render tells to end its frame. The pointer is a plain one, so the caller does not receive
// ownership through it.
IExtTechnique *Renderer::GetExtTechnique(int32_t kind, CapsCheck check) {
    return ExtTechniqueRegistry::Instance().GetExtTechnique(kind, check);
}

std::unique_ptr<IPlanarMirror> Renderer::CreatePlanarMirror() { return std::make_unique<PlanarMirror>(); }

// The decal receives this renderer and the texture pointer as given. A null texture is not refused
// here.
std::unique_ptr<IDecal> Renderer::CreateDecal(ITexture *texture) { return std::make_unique<Decal>(*this, texture); }

// The texture comes from the data shared by decals, not from a single decal, so a change to its
// contents would show wherever it is used.
ITexture *Renderer::GetDecalFalloffTexture() { return DecalShared::Instance().GetFalloffTexture(*this); }

void Renderer::ReloadDeferredShader() { SceneLightPrepassPipeline::Instance().ReloadEffect(); }

} // namespace kivo::render
