#pragma once

#include "engine/render/geometry/IPrimitives.h"
#include "engine/world/space/IVisibleObject.h"

namespace kivo::world {

// Custom geometry on a node: a batch of render::IPrimitives, whose header describes the functions. Every object of the
// type TypeId::kPrimitives implements this interface. It is drawn whenever a pass of its scene calls it: twice if it is
// transparent, and once more after the passes if it is top-most.
class IPrimObject : public IVisibleObject {
public:
    using Vector3 = math3d::Vector3;
    using Color32 = math3d::Color32;
    using MaybeColor = std::optional<Color32>;
    using Record = std::span<const std::byte>;

    // See IPrimitives::Create. Updates the default look to the vertex format, if the object has it.
    virtual bool Init(int32_t count, int32_t vertexCount, bool indexed) = 0;
    // Replaces the default technique, also after the next Init. Both functions make the object transparent if it might
    // be blended.
    virtual void SetTechnique(render::ITechnique *technique) = 0;
    virtual void SetBlendDesc(const render::BlendDesc &desc) = 0;
    // Uploads stream 0 before the next draw, so that many changes cost only one upload.
    virtual void CommitVerticesLater() = 0;
    // Draws at the node in the current render step.
    virtual void Draw(int32_t first = -1, int32_t count = -1) = 0;
    void DrawIfTopMost() {
        if (IsTopMost()) Draw();
    }
    void DrawIfNotTopMost() {
        if (!IsTopMost()) Draw();
    }

    // --- Format

    void Clear() { Batch().ReleaseBuffers(); }
    void SetStreamCount(uint32_t count) { Batch().SetStreamCount(count); }
    render::PrimitiveKind GetPrimitiveType() const { return Batch().GetPrimitiveType(); }
    void SetPrimitiveType(render::PrimitiveKind kind) { Batch().SetPrimitiveType(kind); }
    uint32_t GetVertexFormat() const { return GetStreamFormat(0); }
    void SetVertexFormat(uint32_t format) { SetStreamFormat(0, format); }
    uint32_t GetStreamFormat(uint32_t stream) const { return Batch().GetStreamMask(stream); }
    void SetStreamFormat(uint32_t stream, uint32_t format) { Batch().SetStreamMask(stream, format); }
    uint32_t GetStreamStride(uint32_t stream) const { return Batch().GetStride(stream); }
    void SetDrawRange(int32_t count, int32_t first) { Batch().SetDrawRange(count, first); }
    int32_t GetDrawCount() const { return Batch().GetPrimitivesInUse(); }
    void SetDrawCount(int32_t count) { Batch().SetPrimitiveCount(count); }
    // Both are about vertices, whatever their names say.
    int32_t GetIndexCount() const { return Batch().GetVerticesInUse(); }
    void SetIndexCount(int32_t count) { Batch().SetVertexCount(count); }

    // --- Contents

    void *GetVertexData(int32_t index) { return Batch().GetVertex(index); }
    void *GetStreamVertexData(uint32_t stream, int32_t index) { return Batch().GetStreamVertex(stream, index); }
    void SetVertexData(int32_t index, Record record) { Batch().SetVertex(index, record); }
    void SetStreamVertexData(uint32_t stream, int32_t i, Record record) { Batch().SetStreamVertex(stream, i, record); }
    Color32 GetVertexColor(int32_t index) const { return Batch().GetVertexColor(index); }
    void SetVertexColor(int32_t index, Color32 color) { Batch().SetVertexColor(index, color); }
    void SetVertex(int32_t index, const Vector3 &position, MaybeColor color) {
        Batch().SetVertexPC(index, position, color);
    }
    void SetTexturedVertex(int32_t index, const Vector3 &position, float u, float v, MaybeColor color) {
        Batch().SetVertexPCT(index, position, u, v, color);
    }
    void SetLine(int32_t i, const Vector3 &a, const Vector3 &b, MaybeColor color) { Batch().SetLine(i, a, b, color); }
    void SetTriangle(int32_t index, const Vector3 &a, const Vector3 &b, const Vector3 &c, MaybeColor color) {
        Batch().SetTriangle(index, a, b, c, color);
    }
    void SetRect(int32_t index, const math3d::Rect &rect, MaybeColor color) {
        Batch().SetScreenQuad(index, rect, color);
    }
    void SetRectLines(const math3d::Rect &rect, Color32 color) { Batch().SetRectLines(rect, color); }
    void *LockVertices() { return Batch().LockVertices(); }
    void *LockStreamVertices(uint32_t stream) { return Batch().LockStreamVertices(stream); }
    void CommitVertices(uint32_t stream) { Batch().UnlockStreamVertices(stream); }
    uint16_t *LockIndices() { return Batch().LockIndices(); }
    void CommitIndices() { Batch().UnlockIndices(); }

    // --- Appearance

    void SetTexture(uint32_t stage, render::ITexture *texture) { Batch().SetTexture(stage, texture); }
    render::ITechnique *GetTechnique() const { return Batch().GetTechnique(); }
    void SetColor(Color32 color) { Batch().SetColor(color); }
    void SetTopMost(bool on) { Batch().SetTopMost(on); }
    bool IsTopMost() const { return Batch().GetTopMost(); }
    void SetRasterizerDesc(const render::RasterizerDesc &desc) { Batch().SetRasterState(desc); }
    void SetStencilDesc(const render::StencilDesc &desc) { Batch().SetStencilState(desc); }
    void SetDepthDesc(const render::DepthDesc &desc) { Batch().SetDepthState(desc); }
    void SetSamplerDesc(uint32_t stage, const render::SamplerDesc &desc) { Batch().SetSamplerState(stage, desc); }
    const render::BlendDesc &GetBlendDesc() const { return Batch().GetBlendState(); }
    const render::RasterizerDesc &GetRasterizerDesc() const { return Batch().GetRasterState(); }
    const render::StencilDesc &GetStencilDesc() const { return Batch().GetStencilState(); }
    const render::DepthDesc &GetDepthDesc() const { return Batch().GetDepthState(); }
    const render::SamplerDesc &GetSamplerDesc(uint32_t stage) const { return Batch().GetSamplerState(stage); }

protected:
    virtual render::IPrimitives &Batch() const = 0;
};

} // namespace kivo::world
