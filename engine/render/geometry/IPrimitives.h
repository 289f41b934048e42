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

// Scripts know the numbers; up to the fan they are the device's.
enum class PrimitiveKind : uint32_t {
    PointList,
    LineList,
    LineStrip,
    TriangleList,
    TriangleStrip,
    TriangleFan,
    QuadList = 7, // corners clockwise; always indexed
};

// What a vertex holds, in this order; bits that scripts know.
enum VertexMask : uint32_t {
    MaskPosition = 0x002,  // three floats
    MaskPositionT = 0x004, // four floats, in pixels of the screen
    MaskNormal = 0x010,    // three floats
    MaskColor = 0x040,     // four bytes
    MaskColor1 = 0x080,
    MaskTexCoord = 0x100, // times the number of sets, of two floats each
};

// A small mesh that code fills vertex by vertex, with a technique and states of its own: the scripts' shapes, debug
// lines, screen quads. Main thread.
//
//     lines->Create(1, -1);
//     lines->SetLine(0, from, to, 0xffff0000);
//     lines->UnlockStreamVertices(0);
//     lines->Render();
//
// All writes go to copies in ordinary memory, which the Unlock operations send to the device. Colours are 0xAARRGGBB,
// except in the raw bytes of a vertex, where they have the device's order. A stream, vertex or primitive that there is
// not is ignored; getters then answer null or 0.
class IPrimitives {
public:
    using Vector3 = math3d::Vector3;
    using Color32 = math3d::Color32;

    // --- Its form. Another mask or number of streams leaves no room until the next Create

    // A lasting text, by which reports know the buffers that it makes from now on.
    virtual void SetName(const char *name) = 0;
    virtual PrimitiveKind GetPrimitiveType() const = 0;
    virtual void SetPrimitiveType(PrimitiveKind kind) = 0;
    // All of them without a mask.
    virtual void SetStreamCount(uint32_t count) = 0;
    virtual uint32_t GetStreamMask(uint32_t stream) const = 0;
    virtual void SetStreamMask(uint32_t stream, uint32_t mask) = 0;
    virtual uint32_t GetStride(uint32_t stream) const = 0; // bytes
    virtual uint32_t GetCombinedMask() const = 0;

    // Room for so much, all zero and all in use. A count of -1 follows from the other one; with indices only that of
    // quads can. False when that leaves no primitive, or the device refuses.
    virtual bool Create(int32_t primitiveCount, int32_t vertexCount, bool indexed = false) = 0;
    // Round the origin. For a triangle list of positions, alone or with a normal or one texture set. An open sphere has
    // its first meridian twice; the rings that are left out are the lowest.
    virtual bool BuildSphere(float radius, int32_t rings, int32_t segments, int32_t ringsLeftOut, bool closed) = 0;
    // From its tip at the origin to a circle of radius 1 at z = 1. For a triangle list of positions alone.
    virtual bool BuildCone(int32_t segments) = 0;
    // Back to no streams and no room.
    virtual void ReleaseBuffers() = 0;

    // --- Its contents

    virtual void *GetStreamVertex(uint32_t stream, int32_t index) = 0;
    // Takes as much of the record as it has and a vertex holds.
    virtual void SetStreamVertex(uint32_t stream, int32_t index, std::span<const std::byte> record) = 0;
    void *GetVertex(int32_t index) { return GetStreamVertex(0, index); }
    void SetVertex(int32_t index, std::span<const std::byte> record) { SetStreamVertex(0, index, record); }

    // These write what stream 0 has of it. Without a colour the vertex keeps its own.
    virtual Color32 GetVertexColor(int32_t index) const = 0;
    virtual void SetVertexColor(int32_t index, Color32 color) = 0;
    virtual void SetVertexPC(int32_t index, const Vector3 &position, std::optional<Color32> color) = 0;
    virtual void SetVertexPCT(int32_t index, const Vector3 &position, float u, float v,
                              std::optional<Color32> color) = 0;
    virtual void SetLine(int32_t line, const Vector3 &a, const Vector3 &b, std::optional<Color32> color) = 0;
    virtual void SetTriangle(int32_t triangle, const Vector3 &a, const Vector3 &b, const Vector3 &c,
                             std::optional<Color32> color) = 0;
    // Four vertices, half a pixel up and to the left of the rectangle's corners.
    virtual void SetScreenQuad(int32_t quad, const math3d::Rect &rect, std::optional<Color32> color,
                               const math3d::Rect *uv = nullptr) = 0;
    // Lines 0 to 3: the top, right, bottom and left edge.
    virtual void SetRectLines(const math3d::Rect &rect, std::optional<Color32> color) = 0;
    // Lists take as many as a primitive has corners; strips and fans take `a` as the index of that number.
    virtual void SetPrimitiveIndices(int32_t primitive, uint16_t a, uint16_t b = 0, uint16_t c = 0, uint16_t d = 0) = 0;

    virtual void *LockStreamVertices(uint32_t stream) = 0;
    virtual void UnlockStreamVertices(uint32_t stream) = 0;
    void *LockVertices() { return LockStreamVertices(0); }
    virtual uint16_t *LockIndices() = 0;
    virtual void UnlockIndices() = 0;

    // --- What is drawn of it

    // A `first` outside means 0; a count below 0 or too large means all that follow.
    virtual void SetDrawRange(int32_t count, int32_t first) = 0;
    void SetPrimitiveCount(int32_t count) { SetDrawRange(count, 0); }
    virtual void SetVertexCount(int32_t count) = 0;
    virtual int32_t GetPrimitivesInUse() const = 0;
    virtual int32_t GetVerticesInUse() const = 0;
    // Queues a draw in the current render step, if there is a technique. Both count primitives; below 0: as in the
    // draw range.
    virtual void Render(int32_t first = -1, int32_t count = -1) = 0;
    // The same, over all else in the window's main view, which may be still to come; of canvases that are it together,
    // in the last one. This changes the sort layer.
    virtual void RenderOverMainView() = 0;

    // --- How

    virtual void SetWorldMatrix(const math3d::Matrix &matrix) = 0; // all zero at first
    virtual const math3d::Matrix &GetWorldMatrix() const = 0;
    // Either takes the other's place, and is held with a reference.
    virtual void SetTechnique(ITechnique *technique) = 0;
    virtual ITechnique *GetTechnique() const = 0;
    virtual void SetMaterial(IMaterial *material) = 0;
    virtual bool SetTexture(uint32_t stage, ITexture *texture) = 0;
    // Drawn after everything opaque and blended.
    virtual void SetTopMost(bool on) = 0;
    virtual bool GetTopMost() const = 0;
    // The constant colour of its technique.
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

    // Both are its own.
    virtual IVertexBuffer *GetVertexBuffer() const = 0; // null before Create
    virtual IRenderContext *GetRenderContext() const = 0;

protected:
    ~IPrimitives() = default;
};

} // namespace kivo::render
