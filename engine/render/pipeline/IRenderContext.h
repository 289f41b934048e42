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

// Draws go by rising sort layer. Each of these is the middle of a band that reaches from 8 below it to 7 above.
namespace layer {
inline constexpr uint8_t Background = 32;
inline constexpr uint8_t Opaque = 48; // this band alone is sorted by material; the others keep their order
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

// One of many things that one render context draws.
struct InstanceRecord {
    math3d::Matrix world;
    math3d::Rect lightMapRect{0, 0, 1, 1}; // its part of the light map
    math3d::Vector3 lightMapScale{1, 1, 1};
    ITexture *lightMap = nullptr; // null: the material's
    const float *bones = nullptr; // as many rows as the geometry's skin constants; null: those
};

// The light that comes from +x, -x, +y, -y, +z and -z, as red, green and blue.
using AmbientCube = std::array<math3d::Vector3, 6>;

// Which vertices a draw takes. A vertex buffer is drawn by ranges, a pool by indices: those of its blocks or records.
class IRenderGeometry {
public:
    static constexpr uint32_t kMostSkinRows = 256;

    // Borrowed.
    virtual void SetSource(IVertexSource *source) = 0;
    virtual void SetRanges(std::span<const DrawRange> ranges) = 0;
    void SetRange(const DrawRange &range) { SetRanges({&range, 1}); }
    virtual void SetIndices(std::span<const int32_t> indices) = 0;
    void SetIndex(int32_t index) { SetIndices({&index, 1}); }
    // Rows of four floats, borrowed and read when the frame is drawn. False, with a warning, for too many.
    virtual bool SetSkinConst(const float *rows, uint32_t count) = 0;
    // The stencil reference with which extended techniques draw the geometry.
    virtual void SetUserFlag(uint8_t value) = 0;
    virtual uint8_t GetUserFlag() const = 0;

protected:
    ~IRenderGeometry() = default;
};

// One draw: geometry, place, material, states, textures and lights. Its owner fills it, keeps it from frame to frame
// and submits it in each. It is read when the frame is drawn, not when it is submitted; one that is destroyed in
// between is left out. Main thread.
class IRenderContext {
public:
    static constexpr uint32_t kStageCount = 16; // of textures and samplers

    virtual ~IRenderContext() = default;
    // Lets go of geometry, technique, material and textures; the states are the presets again.
    virtual void Reset() = 0;

    // --- What

    virtual IRenderGeometry &GetGeometry() = 0;
    void SetSource(IVertexSource *source) { GetGeometry().SetSource(source); }
    void SetRanges(std::span<const DrawRange> ranges) { GetGeometry().SetRanges(ranges); }
    void SetRange(const DrawRange &range) { GetGeometry().SetRange(range); }
    void SetIndices(std::span<const int32_t> indices) { GetGeometry().SetIndices(indices); }
    void SetIndex(int32_t index) { GetGeometry().SetIndex(index); }

    // --- Where and when

    virtual void SetWorldMatrix(const math3d::Matrix &world) = 0;
    // This frame shows these in place of the world matrix, in each step that draws the context; they are borrowed until
    // then. True when the technique has the macro INSTANCE_TYPE set, so that each run of records with one light map is
    // one draw; false when they will be drawn one by one.
    virtual bool SetInstances(std::span<const InstanceRecord> records) = 0;
    // The same from ready entries, which are copied now; light map and bones are the context's. False, with nothing
    // changed, unless the technique has that macro set.
    virtual bool SetInstanceEntries(std::span<const InstanceEntry *const> entries) = 0;
    // Borrowed; null: the scene's.
    virtual void SetCamera(const ICameraBase *camera) = 0;
    // Off: the camera's shaking and zoom leave this draw alone.
    virtual void SetAffectByCamera(bool on) = 0;
    // layer::Opaque in a new context.
    virtual void SetSortLayer(uint8_t layer) = 0;
    virtual uint8_t GetSortLayer() const = 0;

    // --- With what. The context holds a reference on each

    // Either takes the other's place, and makes the texture matrices the identity.
    virtual void SetTechnique(ITechnique *technique) = 0;
    virtual void SetMaterial(IMaterial *material) = 0;
    // The material's, if there is a material.
    virtual ITechnique *GetTechnique() const = 0;
    virtual IMaterial *GetMaterial() const = 0;
    // A second technique, which fills the G-buffer under deferred lighting. Answers what it has kept.
    virtual ITechnique *SetEffectTechnique(ITechnique *technique) = 0;
    // For the stages that no parameter of the technique feeds. False for a stage that there is not.
    virtual bool SetTexture(uint32_t stage, ITexture *texture) = 0;
    // Transforms the stage's texture coordinates; null keeps the matrix that it has.
    virtual void SetMatrixSlot(uint32_t stage, const math3d::Matrix *matrix) = 0;
    // The shader's TFactor; opaque white in a new context.
    virtual void SetColor(math3d::Color32 color) = 0;
    // Both are borrowed. Without an order, the lights count as the usage lists them; without a usage there are none.
    virtual void SetLightUsage(const ILightUsage *usage, const LightOrder *order = nullptr) = 0;
    virtual void SetDynamicGi(const AmbientCube &light) = 0;

    // --- States. Null gives the state cache's preset. The material's transparent mode and the technique's passes have
    // the last word

    virtual void SetDepthStates(const DepthDesc *states) = 0;
    virtual void SetStencilStates(const StencilDesc *states) = 0;
    virtual void SetBlendStates(const BlendDesc *states) = 0;
    virtual void SetSamplerStates(uint32_t stage, const SamplerDesc *states) = 0;
    virtual void SetDepthStatesShared(const std::shared_ptr<const fx::States> &states) = 0;
    virtual void SetStencilStatesShared(const std::shared_ptr<const fx::States> &states) = 0;
    virtual void SetBlendStatesShared(const std::shared_ptr<const fx::States> &states) = 0;
    virtual void SetSamplerStatesShared(uint32_t stage, const std::shared_ptr<const fx::States> &states) = 0;
    // Clockwise triangles face the viewer. Nothing is culled if the material, as it is now, shows both sides.
    virtual void SetCullMode(fx::CullMode mode, bool wireframe = false) = 0;
    // Front for back, as a mirror needs it. Answers the mode that there was.
    virtual fx::CullMode FlipCullMode() = 0;
    virtual void SetDepthBias(float bias) = 0;
    virtual void SetStencilRef(uint32_t reference) = 0;

    // --- Whose

    // The object that draws with this context, for those who go through a scene context's items.
    virtual void SetOwner(void *owner) = 0;
    virtual void *GetOwner() const = 0;
    // Which of the frame's four draw counters it counts in; 0 in a new context.
    virtual void SetDrawCountKind(int32_t kind) = 0;
    // For messages: the material's name, unless another is set after the material; and the model's.
    virtual void SetName(const char *name) = 0;
    virtual const char *GetName() const = 0;
    virtual void SetName2(const char *name) = 0;
    virtual const char *GetName2() const = 0;
};

} // namespace kivo::render
