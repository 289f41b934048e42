#pragma once

#include "engine/fx/States.h"
#include "engine/math3d/Color.h"
#include "engine/math3d/Matrix.h"
#include "engine/math3d/Rect.h"
#include "engine/render/pipeline/ILightBase.h"
#include "engine/render/resource/IVertexSource.h"

namespace kivo::render {

class ICameraBase;
class IMaterial;
class ITechnique;
class ITexture;
struct BlendDesc;
struct DepthDesc;
struct InstanceEntry;
struct SamplerDesc;
struct StencilDesc;

// Layers with lower numbers are drawn first. Each of these constants is the middle of a band, which reaches from 8
// below it to 7 above.
namespace layer {
inline constexpr uint8_t Background = 32;
inline constexpr uint8_t Opaque = 48; // only this band is sorted by material; the others keep their order
inline constexpr uint8_t AlphaTest = 64;
inline constexpr uint8_t Sky = 80;
inline constexpr uint8_t Transparent = 96;
inline constexpr uint8_t LateTransparent = 112;
inline constexpr uint8_t TopMost = 128;
inline constexpr uint8_t Scene2D = 144;
inline constexpr uint8_t AfterPostProcess = 208;
inline constexpr uint8_t Gui = 224; // only the UI step draws these two
inline constexpr uint8_t TopGui = 240;
} // namespace layer

// One of several instances that a render context draws.
struct InstanceRecord {
    math3d::Matrix world;
    math3d::Rect lightMapRect{0, 0, 1, 1}; // its part of the light map
    math3d::Vector3 lightMapScale{1, 1, 1};
    ITexture *lightMap = nullptr; // null: the material's
    const float *bones = nullptr; // as many rows as in SetSkinConst; null: uses those
};

// The light that comes from +x, -x, +y, -y, +z, and -z, as red, green, and blue.
using AmbientCube = std::array<math3d::Vector3, 6>;

// The vertices of a draw. A vertex buffer is drawn by ranges, and a pool by indices: the ids of its blocks or records.
class IRenderGeometry {
public:
    static constexpr uint32_t kMaxSkinRows = 256;

    // Not owned.
    virtual void SetSource(IVertexSource *source) = 0;
    virtual void SetRanges(std::span<const DrawRange> ranges) = 0;
    void SetRange(const DrawRange &range) { SetRanges({&range, 1}); }
    virtual void SetIndices(std::span<const int32_t> indices) = 0;
    void SetIndex(int32_t index) { SetIndices({&index, 1}); }
    // Sets rows of four floats. They must stay valid until the frame has been drawn. Returns false and logs a warning
    // if there are too many.
    virtual bool SetSkinConst(const float *rows, uint32_t count) = 0;
    // The stencil reference that extended techniques use for this geometry.
    virtual void SetUserFlag(uint8_t value) = 0;
    virtual uint8_t GetUserFlag() const = 0;

protected:
    ~IRenderGeometry() = default;
};

// One draw: geometry, transform, material, states, textures, and lights. The owner fills it, keeps it from frame to
// frame, and submits it in every frame. It is read when the frame is drawn, not when it is submitted. If it is
// destroyed in between, it is not drawn. Main thread.
class IRenderContext {
public:
    static constexpr uint32_t kStageCount = 16; // for textures and samplers

    virtual ~IRenderContext() = default;
    // Releases geometry, technique, material, and textures, and restores the preset states.
    virtual void Reset() = 0;

    // --- Geometry

    virtual IRenderGeometry &GetGeometry() = 0;
    void SetSource(IVertexSource *source) { GetGeometry().SetSource(source); }
    void SetRanges(std::span<const DrawRange> ranges) { GetGeometry().SetRanges(ranges); }
    void SetRange(const DrawRange &range) { GetGeometry().SetRange(range); }
    void SetIndices(std::span<const int32_t> indices) { GetGeometry().SetIndices(indices); }
    void SetIndex(int32_t index) { GetGeometry().SetIndex(index); }

    // --- Transform and order

    virtual void SetWorldMatrix(const math3d::Matrix &world) = 0;
    // Draws these instances in the current frame, in place of a single one at the world matrix. The records must stay
    // valid until the frame has been drawn. Returns true if the technique supports instancing (its macro INSTANCE_TYPE
    // is set): then consecutive records with the same light map are one draw. Returns false if each record is drawn
    // separately.
    virtual bool SetInstances(std::span<const InstanceRecord> records) = 0;
    // The same with prepared entries, which are copied immediately. Light map and bones are those of the context.
    // Returns false and changes nothing if the technique does not support instancing.
    virtual bool SetInstanceEntries(std::span<const InstanceEntry *const> entries) = 0;
    // Not owned. Null means the scene's camera.
    virtual void SetCamera(const ICameraBase *camera) = 0;
    // If off, camera shake and zoom do not affect this draw.
    virtual void SetAffectByCamera(bool on) = 0;
    // The default is layer::Opaque.
    virtual void SetSortLayer(uint8_t layer) = 0;
    virtual uint8_t GetSortLayer() const = 0;

    // --- Technique, material, and lights. The context keeps references to technique, material, and textures

    // A technique replaces the material, and a material replaces the technique. Both reset the texture matrices.
    virtual void SetTechnique(ITechnique *technique) = 0;
    virtual void SetMaterial(IMaterial *material) = 0;
    // If there is a material, returns its technique.
    virtual ITechnique *GetTechnique() const = 0;
    virtual IMaterial *GetMaterial() const = 0;
    // Sets a second technique, which fills the G-buffer for deferred lighting. Returns the technique that is set now,
    // which is null if `technique` is not an effect technique.
    virtual ITechnique *SetEffectTechnique(ITechnique *technique) = 0;
    // For stages that no parameter of the technique provides. Returns false if the stage does not exist.
    virtual bool SetTexture(uint32_t stage, ITexture *texture) = 0;
    // Sets the transform of the stage's texture coordinates. If `matrix` is null, the old one is kept.
    virtual void SetMatrixSlot(uint32_t stage, const math3d::Matrix *matrix) = 0;
    // The shader's TFactor. The default is opaque white.
    virtual void SetColor(math3d::Color32 color) = 0;
    // Neither is owned. Without `order`, the lights are used in the order of `usage`. Without `usage`, there are no
    // lights.
    virtual void SetLightUsage(const ILightUsage *usage, const LightOrder *order = nullptr) = 0;
    virtual void SetDynamicGi(const AmbientCube &light) = 0;

    // --- States. Null means the preset in IStatesCache. The material's transparent mode and the technique's passes
    // take precedence

    virtual void SetDepthStates(const DepthDesc *states) = 0;
    virtual void SetStencilStates(const StencilDesc *states) = 0;
    virtual void SetBlendStates(const BlendDesc *states) = 0;
    virtual void SetSamplerStates(uint32_t stage, const SamplerDesc *states) = 0;
    virtual void SetDepthStatesShared(const std::shared_ptr<const fx::States> &states) = 0;
    virtual void SetStencilStatesShared(const std::shared_ptr<const fx::States> &states) = 0;
    virtual void SetBlendStatesShared(const std::shared_ptr<const fx::States> &states) = 0;
    virtual void SetSamplerStatesShared(uint32_t stage, const std::shared_ptr<const fx::States> &states) = 0;
    // Clockwise triangles face the viewer. If the material is two-sided at the time of the call, nothing is culled, and
    // CullFront means that counterclockwise triangles show their front.
    virtual void SetCullMode(fx::CullMode mode, bool wireframe = false) = 0;
    // On the back of a two-sided surface, shaders reverse the normals. This turns that off, for leaves and grass. The
    // default is false.
    virtual void SetBackLitLikeFront(bool on) = 0;
    // Swaps front and back faces, for mirrors. Returns the old mode.
    virtual fx::CullMode FlipCullMode() = 0;
    virtual void SetDepthBias(float bias) = 0;
    virtual void SetStencilRef(uint32_t reference) = 0;

    // --- Owner, counter, and names

    // The object that draws with this context, for code that goes through the items of a scene context.
    virtual void SetOwner(void *owner) = 0;
    virtual void *GetOwner() const = 0;
    // The index of the frame counter for this draw, 0 to 3. The default is 0.
    virtual void SetDrawCountKind(int32_t kind) = 0;
    // Names for messages. Name is the material's, unless SetName is called after SetMaterial. Name2 is the model's.
    virtual void SetName(const char *name) = 0;
    virtual const char *GetName() const = 0;
    virtual void SetName2(const char *name) = 0;
    virtual const char *GetName2() const = 0;
};

} // namespace kivo::render
