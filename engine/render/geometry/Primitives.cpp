#include "engine/render/geometry/Primitives.h"

#include "engine/common/log/LogPrint.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/render/geometry/PrimitiveCounts.h"
#include "engine/render/geometry/PrimitivesMgr.h"
#include "engine/render/geometry/VertexBufferMgr.h"

namespace kivo::render {
namespace {

constexpr uint32_t kQuadVertices = 4, kQuadIndices = 6;
constexpr uint64_t kMaxIndexedVertices = 0x10000;
constexpr uint64_t kMaxBytes = INT32_MAX; // of a buffer
constexpr uint32_t kSamplersDrawn = 2;

bool RefuseVertices() {
    common::LogError("CreateVertexBuffer error!");
    return false;
}

bool RefuseIndices() {
    common::LogError("CreateIndexBuffer error!");
    return false;
}

// Returns a buffer that is completely in use. Null if it is too large.
std::unique_ptr<StagedBuffer> MakeBuffer(rm::ResourceType type, uint64_t bytes) {
    if (bytes > kMaxBytes) return nullptr;
    auto buffer = std::make_unique<StagedBuffer>(type, uint32_t(bytes));
    if (!buffer->HasRoom(bytes)) return nullptr;
    buffer->Take(uint32_t(bytes));
    return buffer;
}

void SendAll(StagedBuffer &buffer) {
    buffer.Invalidate();
    buffer.Flush();
}

} // namespace

Primitives::Primitives(IRenderer &renderer, std::unique_ptr<IRenderContext> context, PrimitiveKind kind, uint32_t mask)
    : renderer_(renderer), kind_(kind), layouts_(mask ? 1 : 0, MaskLayout(mask)), context_(std::move(context)) {}

// --- Counting

device::PrimitiveType Primitives::GetDeviceType() const {
    return IsQuads() ? device::PrimitiveType::TriangleList : ToKnownType(device::PrimitiveType(kind_));
}

uint64_t Primitives::CountIndices(int64_t primitives) const {
    return IsQuads() ? primitives * kQuadIndices : IndicesForPrimitives(GetDeviceType(), primitives);
}

uint64_t Primitives::GetFirstIndex(int64_t primitive) const { return CountIndices(primitive) - CountIndices(0); }

uint64_t Primitives::CountVertices(int64_t primitives) const {
    return IsQuads() ? primitives * kQuadVertices : CountIndices(primitives);
}

int32_t Primitives::CountPrimitives(int32_t vertices) const {
    return int32_t(IsQuads() ? vertices / kQuadVertices : PrimitivesForIndices(GetDeviceType(), vertices));
}

// --- Format

void Primitives::SetPrimitiveType(PrimitiveKind kind) {
    kind_ = kind;
    if (vertexBuffer_) vertexBuffer_->SetPrimitiveType(GetDeviceType());
}

void Primitives::SetStreamCount(uint32_t count) {
    ReleaseCapacity();
    layouts_.assign(std::min(count, device::kStreamCount), MaskLayout());
}

void Primitives::SetStreamMask(uint32_t stream, uint32_t mask) {
    if (stream >= layouts_.size() || layouts_[stream].mask == mask) return;
    ReleaseCapacity();
    layouts_[stream] = MaskLayout(mask);
}

const MaskLayout &Primitives::GetLayout(uint32_t stream) const {
    static const MaskLayout none;
    return stream < layouts_.size() ? layouts_[stream] : none;
}

uint32_t Primitives::GetCombinedMask() const {
    uint32_t mask = 0;
    for (const MaskLayout &layout : layouts_) mask |= layout.mask;
    return mask;
}

// --- Buffers

bool Primitives::Create(int32_t primitiveCount, int32_t vertexCount, bool indexed) {
    if (primitiveCount < 0 && vertexCount < 0) return false;
    const bool bothGiven = primitiveCount >= 0 && vertexCount >= 0;
    if (indexed && !IsQuads() && !bothGiven) return false;
    ReleaseCapacity();
    if (primitiveCount < 0) primitiveCount = CountPrimitives(vertexCount);

    uint64_t vertices = CountVertices(primitiveCount);
    if (IsQuads())
        vertices = std::max<int64_t>(vertices, vertexCount);
    else if (indexed)
        vertices = vertexCount;
    if (!primitiveCount || !vertices) return false;
    if (!Allocate(primitiveCount, vertices, indexed || IsQuads())) {
        ReleaseCapacity();
        return false;
    }
    verticesInUse_ = vertexCapacity_;
    SetPrimitiveCount(primitiveCapacity_);
    for (int32_t quad = 0; IsQuads() && quad < primitiveCount; ++quad) {
        const auto first = uint16_t(quad * kQuadVertices);
        SetPrimitiveIndices(quad, first, first + 1, first + 2, first + 3);
    }
    return RestoreBuffers();
}

bool Primitives::Allocate(int32_t primitiveCount, uint64_t vertexCount, bool indexed) {
    const device::SharedAssignment layout = MakeAssignment(layouts_);
    if (!layout) return RefuseVertices();
    if (indexed && vertexCount <= kMaxIndexedVertices)
        indices_ = MakeBuffer(rm::ResourceType::IndexBuffer, CountIndices(primitiveCount) * sizeof(uint16_t));
    if (indexed && !indices_) return RefuseIndices();
    for (const MaskLayout &stream : layouts_)
        if (!streams_.emplace_back(MakeBuffer(rm::ResourceType::VertexBuffer, vertexCount * stream.stride)))
            return RefuseVertices();

    vertexBuffer_.reset(VertexBufferMgr::Instance().CreateVertexBuffer({layout, indexed}, name_));
    vertexBuffer_->SetPrimitiveType(GetDeviceType());
    context_->SetSource(vertexBuffer_.get());
    primitiveCapacity_ = primitiveCount;
    vertexCapacity_ = int32_t(vertexCount);
    return true;
}

void Primitives::ReleaseCapacity() {
    context_->SetSource(nullptr);
    context_->SetRanges({}); // the context may have been submitted, and the next buffers may be smaller
    vertexBuffer_.reset();
    streams_.clear();
    indices_.reset();
    onDevice_ = false;
    primitiveCapacity_ = vertexCapacity_ = firstPrimitive_ = primitivesInUse_ = verticesInUse_ = 0;
}

bool Primitives::RestoreBuffers() {
    if (!vertexBuffer_) return true;
    for (uint32_t stream = 0; stream < streams_.size(); ++stream) {
        if (!streams_[stream]->CreateDeviceBuffer() || !streams_[stream]->Flush()) return RefuseVertices();
        vertexBuffer_->SetStream(stream, streams_[stream]->GetDeviceBuffer());
    }
    if (indices_) {
        if (!indices_->CreateDeviceBuffer() || !indices_->Flush()) return RefuseIndices();
        vertexBuffer_->SetIndexBuffer(indices_->GetDeviceBuffer());
    }
    return onDevice_ = true;
}

void Primitives::UnlockStreamVertices(uint32_t stream) {
    if (stream < streams_.size()) SendAll(*streams_[stream]);
}

void Primitives::UnlockIndices() {
    if (indices_) SendAll(*indices_);
}

// --- Draw range

void Primitives::SetDrawRange(int32_t count, int32_t first) {
    firstPrimitive_ = first < 0 || first > primitiveCapacity_ ? 0 : first;
    const int32_t rest = primitiveCapacity_ - firstPrimitive_;
    primitivesInUse_ = count < 0 || count > rest ? rest : count;
    if (IsQuads() || !indices_)
        verticesInUse_ =
            int32_t(std::min<uint64_t>(CountVertices(firstPrimitive_ + primitivesInUse_), vertexCapacity_));
}

void Primitives::SetVertexCount(int32_t count) {
    firstPrimitive_ = 0;
    verticesInUse_ = std::clamp(count, 0, vertexCapacity_);
    if (count > vertexCapacity_)
        primitivesInUse_ = primitiveCapacity_;
    else if (IsQuads() || !indices_)
        primitivesInUse_ = std::min(CountPrimitives(verticesInUse_), primitiveCapacity_);
}

void Primitives::Render(int32_t first, int32_t count) {
    if (!onDevice_ || !primitivesInUse_ || !GetTechnique()) return;
    // Check against the size of the buffers, because the primitive type may have changed since Create.
    const uint64_t room = indices_ ? indices_->GetSize() / sizeof(uint16_t) : vertexCapacity_;
    const uint64_t start = GetFirstIndex(first < 0 ? firstPrimitive_ : first);
    if (start >= room) return;
    const uint64_t wanted = uint64_t(count < 0 ? primitivesInUse_ : count) * (IsQuads() ? 2 : 1);
    DrawRange range{.primitiveCount = uint32_t(
                        std::min<uint64_t>(wanted, PrimitivesForIndices(GetDeviceType(), uint32_t(room - start))))};
    (indices_ ? range.startIndex : range.firstVertex) = uint32_t(start);
    // A range from the caller may refer to any vertex.
    if (indices_) range.vertexCount = uint32_t(first < 0 && count < 0 ? verticesInUse_ : vertexCapacity_);

    context_->SetRange(range);
    const bool isInWorld = !(GetCombinedMask() & MaskPositionT);
    if (isInWorld) context_->SetWorldMatrix(world_);
    context_->SetBlendStates(&blend_);
    context_->SetStencilStates(&stencil_);
    context_->SetDepthStates(&depth_);
    context_->SetCullMode(raster_.cullMode, raster_.fillMode != fx::FillTriangle);
    if (isInWorld && world_.IsMirrored()) context_->FlipCullMode(); // or its front faces would be culled
    for (uint32_t stage = 0; stage < kSamplersDrawn; ++stage) context_->SetSamplerStates(stage, &samplers_[stage]);
    renderer_.SubmitRenderContext(*context_);
}

void Primitives::RenderOverMainView() { PrimitivesMgr::Instance().QueueForMainView(*this); }

// --- Appearance

void Primitives::SetTechnique(ITechnique *technique) {
    context_->SetTechnique(technique);
    UpdateSortLayer();
}

void Primitives::SetMaterial(IMaterial *material) {
    context_->SetMaterial(material);
    UpdateSortLayer();
}

void Primitives::SetTopMost(bool on) {
    topMost_ = on;
    UpdateSortLayer();
}

void Primitives::UpdateSortLayer() {
    const ITechnique *technique = GetTechnique();
    // Any effect may blend, by its passes or by the states given here.
    const bool blended = technique && technique->GetKind() == ITechnique::kEffectKind;
    context_->SetSortLayer(topMost_ ? layer::TopMost : blended ? layer::Transparent : layer::Opaque);
}

void Primitives::SetSamplerState(uint32_t index, const SamplerDesc &desc) {
    if (index < samplers_.size()) samplers_[index] = desc;
}

const SamplerDesc &Primitives::GetSamplerState(uint32_t index) const {
    static constexpr SamplerDesc preset;
    return index < samplers_.size() ? samplers_[index] : preset;
}

} // namespace kivo::render
