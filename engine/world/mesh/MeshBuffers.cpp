/*
 * Feeds mesh vertices to the renderer in two ways. Both start from ListAttributes, which pairs
 * each vertex element with its source array, and GetFormat, which assigns the elements to streams.
 * SharedMeshBuffer interleaves everything into one static buffer at its first Bind and then only
 * selects ranges. PooledMeshBuffer takes a block per sub-mesh from a pool shared by all buffers of
 * the same format, with the deformable attributes in a stream of their own, so that Upload can
 * refresh just those.
 */
#include "engine/world/mesh/MeshBuffers.h"

#include "engine/common/log/LogPrint.h"
#include "engine/render/IRenderer.h"
#include "engine/render/geometry/IVertexBuffer.h"
#include "engine/render/geometry/IVertexPool.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/rm/ResourceManager.h"

namespace kivo::world {

using common::g_interfaces;
using device::ComponentType;
using device::Semantic;

namespace {

constexpr uint32_t kPoolSegmentSize = 4096; // vertices, and triangles
// Position, normal and tangent, the first three entries of ListAttributes. Changing the order or
// number there means changing this, too.
constexpr uint32_t kMovingAttributes = 3;

// A vertex attribute, and the array with its values for all vertices.
struct Attribute {
    device::VertexElement element;
    const void *data;

    // The source arrays are tightly packed, so the element's size is also the distance between
    // vertices.
    const std::byte *At(size_t vertex) const {
        return static_cast<const std::byte *>(data) + vertex * element.GetSize();
    }
};
using Attributes = std::vector<Attribute>;

Attribute Floats(Semantic semantic, uint32_t count, const void *data) {
    return {{semantic, ComponentType::Float, count, false, false}, data};
}

// The attributes that change under deformation come first.
Attributes ListAttributes(const MeshVertexData &vertices, const DeformedVertices *deformed) {
    Attributes list = {Floats(Semantic::Position, 3, deformed ? deformed->positions.data() : vertices.positions.data()),
                       Floats(Semantic::Normal, 3, deformed ? deformed->normals.data() : vertices.normals.data()),
                       Floats(Semantic::Tangent, 3, deformed ? deformed->tangents.data() : vertices.tangents.data())};
    if (!vertices.colors.empty())
        list.push_back({{Semantic::Color0, ComponentType::UByte, 4, true, true}, vertices.colors.data()});
    // A mesh without UVs still lists one channel, the zeros that MeshVertexData keeps for this
    // case.
    for (uint32_t channel = 0; channel < std::max(vertices.uvChannelCount, 1u); ++channel)
        list.push_back(Floats(Semantic(uint32_t(Semantic::TexCoord0) + channel), 2, vertices.GetUVs(channel).data()));
    return list;
}

// The attributes from `firstOfSecondStream` on get a stream of their own.
render::IVertexFormat *GetFormat(const Attributes &attributes, uint32_t firstOfSecondStream) {
    device::VertexElements elements;
    for (const Attribute &attribute : attributes) elements.Add(attribute.element);
    auto layout = std::make_shared<device::StreamAssignment>(elements);
    // With position, normal, tangent, color and one UV channel, a value of 3 moves color and UV to
    // stream 1. Passing the number of attributes skips the loop and keeps a single stream.
    for (uint32_t i = firstOfSecondStream; i < attributes.size(); ++i) layout->SetStream(i, 1);
    return g_interfaces.renderer->GetVertexFormat({.layout = std::move(layout), .indexed = true});
}

// Offsets grow in list order, so the list must be the one that the format was made from. With
// position, normal, tangent and one UV channel the stride is 36 + 8 = 44, and the UV of vertex 2
// starts at 2 * 44 + 36 = 124.
std::vector<std::byte> Interleave(const Attributes &attributes, size_t vertexCount, size_t stride) {
    std::vector<std::byte> bytes(vertexCount * stride);
    size_t offset = 0;
    for (const Attribute &attribute : attributes) {
        const size_t size = attribute.element.GetSize();
        for (size_t vertex = 0; vertex < vertexCount; ++vertex)
            std::memcpy(&bytes[vertex * stride + offset], attribute.At(vertex), size);
        offset += size;
    }
    return bytes;
}

// Bone indices and weights for the vertex shader, which always reads four. Unused entries repeat the last bone with
// weight 0.
struct GpuSkin {
    std::vector<BoneIndices> bones;
    std::vector<BoneWeights> weights;

    GpuSkin(const MeshVertexData &vertices, std::span<const uint8_t> gpuBones)
        : bones(vertices.bones), weights(vertices.weights) {
        // The inverse of gpuBones: for {7, 12}, places[7] is 0 and places[12] is 1.
        std::array<uint8_t, 256> places = {};
        for (size_t index = 0; index < gpuBones.size(); ++index) places[gpuBones[index]] = uint8_t(index);
        for (size_t vertex = 0; vertex < bones.size(); ++vertex) {
            uint8_t last = 0;
            for (size_t slot = 0; slot < 4; ++slot) {
                // With that list, the bones {12, 255, 255, 255} become {1, 1, 1, 1}, and the
                // weights after the first become 0. A vertex without any bone gets weight 1 in its
                // first slot and so follows place 0 entirely.
                if (bones[vertex][slot] == kNoBone)
                    weights[vertex][slot] = slot == 0;
                else
                    last = places[bones[vertex][slot]];
                bones[vertex][slot] = last;
            }
        }
    }
};

auto &GetPools() {
    // The map itself is never destroyed, so pools are not released during static destruction at
    // exit. ReleaseMeshPools empties it instead.
    static auto &pools = *new std::map<render::IVertexFormat *, common::Held<render::IVertexPool>>;
    return pools;
}

render::IVertexPool *GetVertexPool(render::IVertexFormat *format) {
    common::Held<render::IVertexPool> &pool = GetPools()[format];
    // An entry stays null if the pool could not be created, and the next call tries again.
    if (!pool)
        pool.reset(g_interfaces.renderer->CreateVertexPool(format, device::PrimitiveType::TriangleList,
                                                           kPoolSegmentSize, kPoolSegmentSize,
                                                           "ModelFactory - m_vertex_pool"));
    return pool.get();
}

} // namespace

SharedMeshBuffer::SharedMeshBuffer(const MeshVertexData &vertices, std::span<const uint8_t> gpuBones)
    : vertices_(vertices), gpuBones_(gpuBones) {}

SharedMeshBuffer::~SharedMeshBuffer() = default;

void SharedMeshBuffer::Build() {
    Attributes attributes = ListAttributes(vertices_, nullptr);
    // Declared out here because the attributes point into its arrays until Interleave has copied
    // them.
    std::optional<GpuSkin> skin;
    if (!gpuBones_.empty()) {
        skin.emplace(vertices_, gpuBones_);
        attributes.push_back({{Semantic::BlendIndices, ComponentType::UByte, 4, false, false}, skin->bones.data()});
        attributes.push_back(Floats(Semantic::BlendWeight, 4, skin->weights.data()));
    }
    render::IVertexFormat *format = GetFormat(attributes, uint32_t(attributes.size()));
    if (!format) return;
    // 16-bit indices cannot address more vertices.
    const size_t vertexCount = std::min<size_t>(vertices_.vertexCount, 1 << 16);
    const std::vector<std::byte> bytes = Interleave(attributes, vertexCount, format->GetStreamStride(0));
    const std::span indices(vertices_.indices);

    rm::ResourceManager &resources = rm::ResourceManager::Instance();
    auto vertexBuffer = resources.CreateResource(rm::VertexBufferDesc{uint32_t(bytes.size()), bytes.data()});
    auto indexBuffer =
        resources.CreateResource(rm::IndexBufferDesc{.size = uint32_t(indices.size_bytes()), .data = indices.data()});
    // Leaving early keeps buffer_ null, so the next Bind builds again.
    if (!vertexBuffer || !indexBuffer) return;
    buffer_.reset(g_interfaces.renderer->CreateVertexBuffer(format, "Mesh VB"));
    buffer_->SetPrimitiveType(device::PrimitiveType::TriangleList);
    buffer_->SetStream(0, std::move(vertexBuffer));
    buffer_->SetIndexBuffer(std::move(indexBuffer));
}

bool SharedMeshBuffer::Bind(render::IRenderContext &item, std::span<const uint32_t> subMeshes) {
    if (!buffer_) Build();
    std::vector<render::DrawRange> ranges;
    for (const uint32_t subMesh : subMeshes) {
        const SubMeshRange &range = vertices_.ranges[subMesh];
        // Triangles become index positions: a sub-mesh whose first triangle is 10 starts at index
        // 30.
        ranges.push_back({range.lowestIndex, range.triangleCount, range.indexSpan, 3 * range.firstTriangle});
    }
    item.SetSource(buffer_.get());
    item.SetRanges(ranges);
    return buffer_ != nullptr;
}

// blocks_ stays empty until a Bind has found a pool, so a buffer that was never bound does not
// touch the null pool_ here or in Upload.
PooledMeshBuffer::~PooledMeshBuffer() {
    for (const int32_t block : blocks_) pool_->RemoveGeometry(block);
}

bool PooledMeshBuffer::Bind(render::IRenderContext &item, uint32_t subMesh) {
    if (!pool_) pool_ = GetVertexPool(GetFormat(ListAttributes(vertices_, &deformed_), kMovingAttributes));
    if (!pool_) return false;
    // Only the first call has an effect, since the number of sub-meshes is fixed. Later ones keep
    // the blocks.
    blocks_.resize(vertices_.ranges.size(), -1);
    int32_t &block = blocks_[subMesh];
    if (block < 0) block = Allocate(vertices_.ranges[subMesh]);
    item.SetSource(pool_);
    item.SetIndex(block);
    return block >= 0;
}

// The block covers just the vertices from lowestIndex on, indexSpan of them. The indices count
// from the mesh's first vertex, so the pool is given lowestIndex along with them.
int32_t PooledMeshBuffer::Allocate(const SubMeshRange &range) {
    const int32_t block = pool_->AddGeometry(range.indexSpan, range.triangleCount);
    for (const Attribute &attribute : ListAttributes(vertices_, &deformed_))
        pool_->SetElementData(block, attribute.element.GetSemantic(), attribute.At(range.lowestIndex));
    pool_->SetIndexData(block, vertices_.GetIndices(range).data(), range.lowestIndex);
    // If there is no room, the block is given back and -1 returned, which Bind stores and takes as
    // a request to allocate again next time.
    if (pool_->Place(block, render::BlockWhole)) return block;
    pool_->RemoveGeometry(block);
    common::LogError("Model Block Alloc Error!");
    return -1;
}

void PooledMeshBuffer::Upload() {
    // Stream 0 holds position, normal and tangent. Colors and UVs are in stream 1 and do not
    // change under deformation.
    for (const int32_t block : blocks_) pool_->LockStream(block, 0);
}

void RebuildMeshPools() {
    for (const auto &[format, pool] : GetPools())
        if (pool) pool->Rebuild();
}

// Each PooledMeshBuffer keeps a plain pointer to its pool and uses it in its destructor, so all of
// them must be gone first. A later GetVertexPool creates new pools.
void ReleaseMeshPools() { GetPools().clear(); }

} // namespace kivo::world
