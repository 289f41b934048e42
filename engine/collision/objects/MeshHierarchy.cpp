#include "engine/collision/objects/MeshHierarchy.h"

#include "engine/collision/PhysicsSpace.h"
#include "engine/common/ByteWriter.h"

#include <LinearMath/btSerializer.h>

#include <vector>

namespace kivo::collision {

using common::ByteReader;
using common::ByteWriter;

namespace {

// The header, then chunks: code, length of the data, old pointer, index of the structure, count of elements, data.
//   "QBVH"  bounds' minimum, maximum and quantization (4 floats each), count of nodes in use, whether it is quantized,
//           counts of plain and of quantized nodes, three pointers, traversal mode, count of subtrees
//   "ARAY"  for each of those three counts that is not 0
//   "DNA1"  the description of all structures
constexpr std::string_view kHeader = "BULLETf_v284";
constexpr size_t kCheckedHeaderSize = 7;
constexpr uint32_t kRecordSize = 84, kPlainNodeSize = 48, kNodeSize = 16, kSubtreeSize = 20;
constexpr float kMaxQuantum = 65534;

// Returns the chunk's data. The reader fails if the chunk has another code.
std::span<const uint8_t> ReadChunk(ByteReader &reader, std::string_view code) {
    if (reader.ReadText(4) != code) reader.Fail();
    const auto length = reader.Read<uint32_t>();
    reader.Skip(12);
    return reader.ReadBytes(length);
}

ByteReader ReadArray(ByteReader &reader, uint32_t count, uint32_t elementSize) {
    if (count == 0) return {};
    const std::span data = ReadChunk(reader, "ARAY");
    if (data.size() != uint64_t(count) * elementSize) reader.Fail();
    return ByteReader(data);
}

void WriteChunkHeader(ByteWriter &writer, std::string_view code, uint32_t elementSize, int count, const char *type) {
    // The structures have the same indices in the 32-bit and in the 64-bit description.
    static const struct : btDefaultSerializer { using btDefaultSerializer::getReverseType; } types;
    writer.WriteText(code);
    writer.Write<uint32_t>(elementSize * uint32_t(count));
    writer.Write<uint32_t>(0);
    writer.Write<int32_t>(type ? types.getReverseType(type) : 0);
    writer.Write<int32_t>(count);
}

btVector3 ReadVector(ByteReader &reader) {
    const float x = reader.Read<float>(), y = reader.Read<float>(), z = reader.Read<float>();
    reader.Skip(4);
    return {x, y, z};
}

void ReadBox(ByteReader &reader, auto &node) {
    for (uint16_t &value : node.m_quantizedAabbMin) reader.Read(value);
    for (uint16_t &value : node.m_quantizedAabbMax) reader.Read(value);
}

void WriteBox(ByteWriter &writer, const auto &node) {
    for (const uint16_t value : node.m_quantizedAabbMin) writer.Write<uint16_t>(value);
    for (const uint16_t value : node.m_quantizedAabbMax) writer.Write<uint16_t>(value);
}

// Number of nodes in the branch, including this one.
int64_t GetBranchSize(const btQuantizedBvhNode &node) {
    return node.isLeafNode() ? 1 : -int64_t(node.m_escapeIndexOrTriangleIndex);
}

bool Encloses(const btQuantizedBvhNode &outer, const btQuantizedBvhNode &inner) {
    bool encloses = true;
    for (int axis = 0; axis < 3; ++axis)
        encloses &= (outer.m_quantizedAabbMin[axis] <= inner.m_quantizedAabbMin[axis]) &
                    (outer.m_quantizedAabbMax[axis] >= inner.m_quantizedAabbMax[axis]);
    return encloses;
}

} // namespace

bool MeshHierarchy::Read(ByteReader &reader) {
    if (!reader.ReadText(kHeader.size()).starts_with(kHeader.substr(0, kCheckedHeaderSize))) return false;
    ByteReader record(ReadChunk(reader, "QBVH"));
    if (record.Size() != kRecordSize) return false;
    m_bvhAabbMin = ReadVector(record);
    m_bvhAabbMax = ReadVector(record);
    m_bvhQuantization = ReadVector(record);
    m_curNodeIndex = record.Read<int32_t>();
    m_useQuantization = record.Read<int32_t>() != 0;
    const auto plainNodeCount = record.Read<uint32_t>(), nodeCount = record.Read<uint32_t>();
    record.Skip(16); // the pointers and the traversal mode: all modes find the same
    const auto subtreeCount = record.Read<uint32_t>();

    ReadArray(reader, plainNodeCount, kPlainNodeSize);
    ByteReader nodes = ReadArray(reader, nodeCount, kNodeSize);
    ByteReader subtrees = ReadArray(reader, subtreeCount, kSubtreeSize);
    ReadChunk(reader, "DNA1");
    if (!reader.Ok()) return false;

    m_quantizedContiguousNodes.resizeNoInitialize(int(nodeCount));
    for (int i = 0; i < int(nodeCount); ++i) {
        btQuantizedBvhNode &node = m_quantizedContiguousNodes[i];
        ReadBox(nodes, node);
        nodes.Read(node.m_escapeIndexOrTriangleIndex);
    }
    m_SubtreeHeaders.resizeNoInitialize(m_subtreeHeaderCount = int(subtreeCount));
    for (int i = 0; i < int(subtreeCount); ++i) {
        btBvhSubtreeInfo &subtree = m_SubtreeHeaders[i];
        subtrees.Read(subtree.m_rootNodeIndex);
        subtrees.Read(subtree.m_subtreeSize);
        ReadBox(subtrees, subtree);
    }
    return true;
}

// Allows for one quantization step, because another program may have rounded differently.
bool MeshHierarchy::Holds(const btQuantizedBvhNode &leaf, const btVector3 &min, const btVector3 &max) const {
    const btVector3 low = (min - m_bvhAabbMin) * m_bvhQuantization, high = (max - m_bvhAabbMin) * m_bvhQuantization;
    bool holds = true;
    for (int axis = 0; axis < 3; ++axis)
        holds &= (min[axis] >= m_bvhAabbMin[axis]) & (max[axis] <= m_bvhAabbMax[axis]) &
                 (low[axis] + 1 >= leaf.m_quantizedAabbMin[axis]) & (high[axis] - 1 <= leaf.m_quantizedAabbMax[axis]);
    return holds;
}

bool MeshHierarchy::Fits(std::span<const btVector3> vertices, std::span<const int32_t> indices) const {
    const QuantizedNodeArray &nodes = m_quantizedContiguousNodes;
    const int64_t triangleCount = std::ssize(indices) / 3, count = m_curNodeIndex;
    if (!m_useQuantization || count != 2 * triangleCount - 1 || count < 1 || count > nodes.size()) return false;
    if (GetBranchSize(nodes[0]) != count || !IsWithinLimits(m_bvhAabbMin) || !IsWithinLimits(m_bvhAabbMax))
        return false;
    const btVector3 extent = (m_bvhAabbMax - m_bvhAabbMin) * m_bvhQuantization;
    for (int axis = 0; axis < 3; ++axis)
        if (!(m_bvhQuantization[axis] > 0 && extent[axis] >= 1 && extent[axis] < kMaxQuantum + 1)) return false;

    std::vector<bool> isFound(size_t(triangleCount), false);
    for (int i = 0; i < count; ++i) {
        const btQuantizedBvhNode &node = nodes[i];
        if (node.isLeafNode()) {
            const auto triangle = size_t(node.m_escapeIndexOrTriangleIndex);
            if (triangle >= isFound.size() || isFound[triangle]) return false;
            isFound[triangle] = true;
            btVector3 min = vertices[indices[3 * triangle]], max = min;
            for (const int32_t corner : indices.subspan(3 * triangle + 1, 2)) {
                min.setMin(vertices[corner]);
                max.setMax(vertices[corner]);
            }
            if (!Holds(node, min, max)) return false;
            continue;
        }
        // The left branch follows the node directly, and the right branch follows the left one.
        const int64_t end = i + GetBranchSize(node);
        if (end > count || i + 2 >= end) return false;
        const int64_t right = i + 1 + GetBranchSize(nodes[i + 1]);
        if (right >= end || right + GetBranchSize(nodes[int(right)]) != end) return false;
        if (!Encloses(node, nodes[i + 1]) || !Encloses(node, nodes[int(right)])) return false;
    }
    for (int i = 0; i < m_SubtreeHeaders.size(); ++i) {
        const int root = m_SubtreeHeaders[i].m_rootNodeIndex;
        if (root < 0 || root >= count || m_SubtreeHeaders[i].m_subtreeSize != GetBranchSize(nodes[root])) return false;
    }
    return true;
}

void MeshHierarchy::Write(ByteWriter &writer) const {
    const int nodeCount = m_quantizedContiguousNodes.size(), subtreeCount = m_SubtreeHeaders.size();
    writer.WriteText(kHeader);
    WriteChunkHeader(writer, "QBVH", kRecordSize, 1, "btQuantizedBvhFloatData");
    for (const btVector3 &v : {m_bvhAabbMin, m_bvhAabbMax, m_bvhQuantization})
        for (const float value : {v.x(), v.y(), v.z(), 0.f}) writer.Write<float>(value);
    for (const int value : {m_curNodeIndex, 1, 0, nodeCount, 0, 0, 0, int(TRAVERSAL_STACKLESS), subtreeCount})
        writer.Write<int32_t>(value);

    WriteChunkHeader(writer, "ARAY", kNodeSize, nodeCount, "btQuantizedBvhNodeData");
    for (int i = 0; i < nodeCount; ++i) {
        // The array has a spare node that is not initialized.
        const btQuantizedBvhNode node = i < m_curNodeIndex ? m_quantizedContiguousNodes[i] : btQuantizedBvhNode{};
        WriteBox(writer, node);
        writer.Write<int32_t>(node.m_escapeIndexOrTriangleIndex);
    }
    if (subtreeCount != 0) WriteChunkHeader(writer, "ARAY", kSubtreeSize, subtreeCount, "btBvhSubtreeInfoData");
    for (int i = 0; i < subtreeCount; ++i) {
        writer.Write<int32_t>(m_SubtreeHeaders[i].m_rootNodeIndex);
        writer.Write<int32_t>(m_SubtreeHeaders[i].m_subtreeSize);
        WriteBox(writer, m_SubtreeHeaders[i]);
    }
    WriteChunkHeader(writer, "DNA1", uint32_t(sBulletDNAlen), 1, nullptr);
    writer.WriteBytes(sBulletDNAstr, size_t(sBulletDNAlen));
}

} // namespace kivo::collision
