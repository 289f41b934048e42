#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Rect.h"

#include <optional>
#include <span>

namespace kivo::render {

class IMaterial;
class IRenderContext;
class ITechnique;
class ITexture;
class IVertexBuffer;
struct BlendDesc;
struct DepthDesc;
struct RasterizerDesc;
struct SamplerDesc;
struct StencilDesc;

// Scripts use these values. Up to TriangleFan they are those of device::PrimitiveType.
enum class PrimitiveKind : uint32_t {
    PointList,
    LineList,
    LineStrip,
    TriangleList,
    TriangleStrip,
    TriangleFan,
    QuadList = 7, // corners clockwise; always indexed
};

// The parts of a vertex, which are stored in this order. Scripts use these flags.
enum VertexMask : uint32_t {
    MaskPosition = 0x002,  // three floats
    MaskPositionT = 0x004, // four floats, in screen pixels
    MaskNormal = 0x010,    // three floats
    MaskColor = 0x040,     // four bytes
    MaskColor1 = 0x080,
    MaskTexCoord = 0x100, // multiplied by the number of sets, which have two floats each
};

// A small mesh that code fills vertex by vertex, with its own technique and states. Used for the shapes of scripts,
// debug lines, and screen quads. Main thread.
//
//     lines->Create(1, -1);
//     lines->SetLine(0, from, to, 0xffff0000);
//     lines->UnlockStreamVertices(0);
//     lines->Render();
//
// All functions write to a copy in main memory, which the Unlock functions upload to the device. Colors are 0xAARRGGBB,
// except in the raw bytes of a vertex, which have the device's order. Setters ignore a stream, vertex, or primitive
// that does not exist; getters return null or 0 for it.
class IPrimitives {
public:
    using Vector3 = math3d::Vector3;
    using Color32 = math3d::Color32;

    // --- Format. After a change of a mask or of the number of streams, call Create again

    // Names the buffers created from now on, for reports. The string must outlive the object.
    virtual void SetName(const char *name) = 0;
    virtual PrimitiveKind GetPrimitiveType() const = 0;
    virtual void SetPrimitiveType(PrimitiveKind kind) = 0;
    // The streams have no mask at first.
    virtual void SetStreamCount(uint32_t count) = 0;
    virtual uint32_t GetStreamMask(uint32_t stream) const = 0;
    virtual void SetStreamMask(uint32_t stream, uint32_t mask) = 0;
    virtual uint32_t GetStride(uint32_t stream) const = 0; // bytes
    virtual uint32_t GetCombinedMask() const = 0;

    // Allocates buffers filled with zeros. All of their content is drawn, until a draw range is set. If one of the
    // counts is -1, it is derived from the other one; with indices, only quads support this. Returns false if there
    // would be no primitive, or if the device refuses.
    virtual bool Create(int32_t primitiveCount, int32_t vertexCount, bool indexed = false) = 0;
    // Builds a sphere around the origin. Needs a triangle list. Its vertices have a position, and may also have either
    // a normal or one set of texture coordinates. A sphere that is not `closed` stores its first meridian twice.
    // `ringsLeftOut` omits the lowest rings.
    virtual bool BuildSphere(float radius, int32_t rings, int32_t segments, int32_t ringsLeftOut, bool closed) = 0;
    // Builds a cone from its tip at the origin to a circle of radius 1 at z = 1. Needs a triangle list with positions
    // only.
    virtual bool BuildCone(int32_t segments) = 0;
    // Releases the buffers and removes all streams.
    virtual void ReleaseBuffers() = 0;

    // --- Contents

    virtual void *GetStreamVertex(uint32_t stream, int32_t index) = 0;
    // Copies `record`, but at most one vertex. If it is shorter than a vertex, the rest of the vertex does not change.
    virtual void SetStreamVertex(uint32_t stream, int32_t index, std::span<const std::byte> record) = 0;
    void *GetVertex(int32_t index) { return GetStreamVertex(0, index); }
    void SetVertex(int32_t index, std::span<const std::byte> record) { SetStreamVertex(0, index, record); }

    // These write to stream 0, and skip what its vertices do not have. Without `color`, a vertex keeps its color.
    virtual Color32 GetVertexColor(int32_t index) const = 0;
    virtual void SetVertexColor(int32_t index, Color32 color) = 0;
    virtual void SetVertexPC(int32_t index, const Vector3 &position, std::optional<Color32> color) = 0;
    virtual void SetVertexPCT(int32_t index, const Vector3 &position, float u, float v,
                              std::optional<Color32> color) = 0;
    virtual void SetLine(int32_t line, const Vector3 &a, const Vector3 &b, std::optional<Color32> color) = 0;
    virtual void SetTriangle(int32_t triangle, const Vector3 &a, const Vector3 &b, const Vector3 &c,
                             std::optional<Color32> color) = 0;
    // Writes four vertices, each half a pixel above and to the left of a corner of the rectangle.
    virtual void SetScreenQuad(int32_t quad, const math3d::Rect &rect, std::optional<Color32> color,
                               const math3d::Rect *uv = nullptr) = 0;
    // Lines 0 to 3: the top, right, bottom, and left edge.
    virtual void SetRectLines(const math3d::Rect &rect, std::optional<Color32> color) = 0;
    // For a list, sets the index of each corner of the primitive. For a strip or fan, sets the index at position
    // `primitive` to `a`.
    virtual void SetPrimitiveIndices(int32_t primitive, uint16_t a, uint16_t b = 0, uint16_t c = 0, uint16_t d = 0) = 0;

    virtual void *LockStreamVertices(uint32_t stream) = 0;
    virtual void UnlockStreamVertices(uint32_t stream) = 0;
    void *LockVertices() { return LockStreamVertices(0); }
    virtual uint16_t *LockIndices() = 0;
    virtual void UnlockIndices() = 0;

    // --- Draw range

    // Counts are in primitives. A `first` that is out of range means 0. A `count` below 0, or too large, means all that
    // follow.
    virtual void SetDrawRange(int32_t count, int32_t first) = 0;
    void SetPrimitiveCount(int32_t count) { SetDrawRange(count, 0); }
    virtual void SetVertexCount(int32_t count) = 0;
    virtual int32_t GetPrimitivesInUse() const = 0;
    virtual int32_t GetVerticesInUse() const = 0;
    // Queues a draw in the current render step. Does nothing without a technique. `first` and `count` are primitives;
    // values below 0 stand for the draw range.
    virtual void Render(int32_t first = -1, int32_t count = -1) = 0;
    // Like Render, but draws on top of everything else in the window's main view, even if that is only drawn later in
    // the frame. If several canvases make up the main view, uses the last one. Changes the sort layer.
    virtual void RenderOverMainView() = 0;

    // --- Appearance

    virtual void SetWorldMatrix(const math3d::Matrix &matrix) = 0; // all zero at first
    virtual const math3d::Matrix &GetWorldMatrix() const = 0;
    // A technique replaces the material, and a material replaces the technique. Both are held with a reference.
    virtual void SetTechnique(ITechnique *technique) = 0;
    virtual ITechnique *GetTechnique() const = 0;
    virtual void SetMaterial(IMaterial *material) = 0;
    virtual bool SetTexture(uint32_t stage, ITexture *texture) = 0;
    // Drawn after everything opaque and blended.
    virtual void SetTopMost(bool on) = 0;
    virtual bool GetTopMost() const = 0;
    // The constant color of the technique.
    virtual void SetColor(Color32 color) = 0;

    virtual void SetBlendState(const BlendDesc &desc) = 0;
    virtual void SetRasterState(const RasterizerDesc &desc) = 0;
    virtual void SetStencilState(const StencilDesc &desc) = 0;
    virtual void SetDepthState(const DepthDesc &desc) = 0;
    virtual void SetSamplerState(uint32_t index, const SamplerDesc &desc) = 0;
    virtual const BlendDesc &GetBlendState() const = 0;
    virtual const RasterizerDesc &GetRasterState() const = 0;
    virtual const StencilDesc &GetStencilState() const = 0;
    virtual const DepthDesc &GetDepthState() const = 0;
    virtual const SamplerDesc &GetSamplerState(uint32_t index) const = 0;

    // Both belong to this object.
    virtual IVertexBuffer *GetVertexBuffer() const = 0; // null before Create
    virtual IRenderContext *GetRenderContext() const = 0;

protected:
    ~IPrimitives() = default;
};

} // namespace kivo::render
