#pragma once

#include "engine/common/memory/Held.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/render/geometry/IPrimitives.h"
#include "engine/render/geometry/IVertexBuffer.h"
#include "engine/render/geometry/MaskLayout.h"
#include "engine/render/geometry/StagedBuffer.h"
#include "engine/render/pipeline/IRenderContext.h"

namespace kivo::render {

class IRenderer;

// Primitives.cpp makes the buffers and draws them, PrimitivesFill.cpp writes vertices and shapes.
class Primitives final : public IPrimitives {
public:
    Primitives(IRenderer &renderer, std::unique_ptr<IRenderContext> context, PrimitiveKind kind, uint32_t mask);

    void SetName(const char *name) override { name_ = name; }
    PrimitiveKind GetPrimitiveType() const override { return kind_; }
    void SetPrimitiveType(PrimitiveKind kind) override;
    void SetStreamCount(uint32_t count) override;
    uint32_t GetStreamMask(uint32_t stream) const override { return GetLayout(stream).mask; }
    void SetStreamMask(uint32_t stream, uint32_t mask) override;
    uint32_t GetStride(uint32_t stream) const override { return GetLayout(stream).stride; }
    uint32_t GetCombinedMask() const override;
    bool Create(int32_t primitiveCount, int32_t vertexCount, bool indexed) override;
    bool BuildSphere(float radius, int32_t rings, int32_t segments, int32_t ringsLeftOut, bool closed) override;
    bool BuildCone(int32_t segments) override;
    void ReleaseBuffers() override { SetStreamCount(0); }

    void *GetStreamVertex(uint32_t stream, int32_t index) override { return FindVertex(stream, index); }
    void SetStreamVertex(uint32_t stream, int32_t index, std::span<const std::byte> record) override;
    Color32 GetVertexColor(int32_t index) const override;
    void SetVertexColor(int32_t index, Color32 color) override;
    void SetVertexPC(int32_t index, const Vector3 &position, std::optional<Color32> color) override;
    void SetVertexPCT(int32_t index, const Vector3 &position, float u, float v, std::optional<Color32> color) override;
    void SetLine(int32_t line, const Vector3 &a, const Vector3 &b, std::optional<Color32> color) override;
    void SetTriangle(int32_t triangle, const Vector3 &a, const Vector3 &b, const Vector3 &c,
                     std::optional<Color32> color) override;
    void SetScreenQuad(int32_t quad, const math3d::Rect &rect, std::optional<Color32> color,
                       const math3d::Rect *uv) override;
    void SetRectLines(const math3d::Rect &rect, std::optional<Color32> color) override;
    void SetPrimitiveIndices(int32_t primitive, uint16_t a, uint16_t b, uint16_t c, uint16_t d) override;
    void *LockStreamVertices(uint32_t stream) override { return FindVertex(stream, 0); }
    void UnlockStreamVertices(uint32_t stream) override;
    uint16_t *LockIndices() override { return indices_ ? reinterpret_cast<uint16_t *>(indices_->GetData()) : nullptr; }
    void UnlockIndices() override;

    void SetDrawRange(int32_t count, int32_t first) override;
    void SetVertexCount(int32_t count) override;
    int32_t GetPrimitivesInUse() const override { return primitivesInUse_; }
    int32_t GetVerticesInUse() const override { return verticesInUse_; }
    void Render(int32_t first, int32_t count) override;
    void RenderOverMainView() override;

    void SetWorldMatrix(const math3d::Matrix &matrix) override { world_ = matrix; }
    const math3d::Matrix &GetWorldMatrix() const override { return world_; }
    void SetTechnique(ITechnique *technique) override;
    ITechnique *GetTechnique() const override { return context_->GetTechnique(); }
    void SetMaterial(IMaterial *material) override;
    bool SetTexture(uint32_t stage, ITexture *texture) override { return context_->SetTexture(stage, texture); }
    void SetTopMost(bool on) override;
    bool GetTopMost() const override { return topMost_; }
    void SetColor(Color32 color) override { context_->SetColor(color); }
    void SetBlendState(const BlendDesc &desc) override { blend_ = desc; }
    void SetRasterState(const RasterizerDesc &desc) override { raster_ = desc; }
    void SetStencilState(const StencilDesc &desc) override { stencil_ = desc; }
    void SetDepthState(const DepthDesc &desc) override { depth_ = desc; }
    void SetSamplerState(uint32_t index, const SamplerDesc &desc) override;
    const BlendDesc &GetBlendState() const override { return blend_; }
    const RasterizerDesc &GetRasterState() const override { return raster_; }
    const StencilDesc &GetStencilState() const override { return stencil_; }
    const DepthDesc &GetDepthState() const override { return depth_; }
    const SamplerDesc &GetSamplerState(uint32_t index) const override;
    IVertexBuffer *GetVertexBuffer() const override { return vertexBuffer_.get(); }
    IRenderContext *GetRenderContext() const override { return context_.get(); }

    // Creates missing device buffers and fills them. Returns false and logs an error if the device refuses one.
    bool RestoreBuffers();

private:
    bool IsQuads() const { return kind_ == PrimitiveKind::QuadList; }
    device::PrimitiveType GetDeviceType() const;
    // How many indices primitives need, and where a primitive begins in the index buffer. Without an index buffer,
    // these functions count vertices.
    uint64_t CountIndices(int64_t primitives) const;
    uint64_t GetFirstIndex(int64_t primitive) const;
    uint64_t CountVertices(int64_t primitives) const;
    int32_t CountPrimitives(int32_t vertices) const;

    bool Allocate(int32_t primitiveCount, uint64_t vertexCount, bool indexed);
    void ReleaseCapacity();
    void UpdateSortLayer();

    const MaskLayout &GetLayout(uint32_t stream) const;
    std::byte *FindVertex(uint32_t stream, int32_t index) const;
    std::span<uint16_t> FindIndices(int32_t primitive, uint32_t count);
    void SetCorners(int32_t primitive, std::initializer_list<Vector3> corners, std::optional<Color32> color);
    bool CreateShape(std::initializer_list<uint32_t> masks, int64_t triangles, int64_t vertices);

    IRenderer &renderer_;
    const char *name_ = "Primitives - m_vertex";
    PrimitiveKind kind_;
    std::vector<MaskLayout> layouts_; // by stream

    // Allocated by Create.
    std::vector<std::unique_ptr<StagedBuffer>> streams_;
    std::unique_ptr<StagedBuffer> indices_;
    common::Held<IVertexBuffer> vertexBuffer_;
    int32_t primitiveCapacity_ = 0;
    int32_t vertexCapacity_ = 0;
    bool onDevice_ = false;

    int32_t firstPrimitive_ = 0;
    int32_t primitivesInUse_ = 0;
    int32_t verticesInUse_ = 0;

    const std::unique_ptr<IRenderContext> context_; // must be destroyed before the vertex buffer that it draws
    math3d::Matrix world_;
    bool topMost_ = false;
    RasterizerDesc raster_;
    BlendDesc blend_;
    DepthDesc depth_;
    StencilDesc stencil_;
    std::array<SamplerDesc, IRenderContext::kStageCount> samplers_;
};

} // namespace kivo::render
