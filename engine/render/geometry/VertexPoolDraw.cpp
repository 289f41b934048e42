#include "engine/device/KivoDevice.h"
#include "engine/render/geometry/InstanceInfo.h"
#include "engine/render/geometry/PrimitiveCounts.h"
#include "engine/render/geometry/VertexFormat.h"
#include "engine/render/geometry/VertexPool.h"

// Turns a list of blocks into as few draws as possible.

namespace kivo::render {
namespace {

constexpr uint32_t kNone = SegmentTable::kNone;

// With instances, the list of blocks may be repeated for each instance. Returns it only once.
std::span<const int32_t> WithoutRepeats(std::span<const int32_t> ids, uint32_t instances) {
    const size_t once = instances ? ids.size() / instances : 0;
    const bool repeats = once && std::equal(ids.begin() + ptrdiff_t(once), ids.end(), ids.begin());
    return repeats ? ids.first(once) : ids;
}

} // namespace

void VertexPool::Draw(const DrawRequest &request) {
    if (format_.IsUserMemory() || !device::KivoDevice::Current()) return;
    if (changed_) Upload(); // changed by a render step after the frame's commit
    std::span<const int32_t> ids = request.indices;
    if (request.instances)
        ids = WithoutRepeats(ids, static_cast<const InstanceInfo *>(request.instances)->GetCapacity());

    runs_.clear();
    for (uint32_t id : ids)
        if (const std::optional<Run> run = MakeRun(id)) AddRun(*run);

    // A clone reuses the streams of the previous draw, which must have drawn the same block.
    const uint32_t alone = ids.size() == 1 && !request.instances ? uint32_t(ids[0]) : kNone;
    const bool clone = request.clone && alone != kNone && alone == lastDrawn_;
    lastDrawn_ = alone;
    for (const Run &run : runs_) DrawRun(run, request, clone);
}

// Returns nothing for a block that is empty, or not completely on the device.
std::optional<VertexPool::Run> VertexPool::MakeRun(uint32_t id) const {
    const SegmentTable::Placement &vertices = vertices_.table.GetPlacement(id);
    if (vertices.segment == kNone || vertices_.storage[vertices.segment].dirty) return std::nullopt;
    const GeometryBlock &block = blocks_[id];
    if (!block.hasVertices || !block.vertexCount || !block.primitiveCount) return std::nullopt;

    Run run{vertices.segment, kNone, {.firstVertex = vertices.start, .vertexCount = vertices.size}};
    if (!block.indices || !format_.IsIndexed()) {
        run.range.primitiveCount = std::min(block.primitiveCount, PrimitivesForIndices(type_, block.vertexCount));
        return run;
    }
    run.indexSegment = indices_.table.GetPlacement(id).segment;
    if (run.indexSegment == kNone || indices_.storage[run.indexSegment].dirty) return std::nullopt;
    run.range.primitiveCount = block.primitiveCount;
    run.range.startIndex = block.indexStart;
    return run;
}

// Keeps the order of the request, except in draw-list mode, which groups the blocks by their segments.
void VertexPool::AddRun(const Run &next) {
    for (auto run = runs_.rbegin(); run != runs_.rend(); ++run) {
        const bool samePair = run->vertexSegment == next.vertexSegment && run->indexSegment == next.indexSegment;
        if (samePair && JoinRanges(run->range, next.range, type_, next.indexSegment != kNone)) return;
        if (samePair || !drawListMode_) break;
    }
    runs_.push_back(next);
}

void VertexPool::DrawRun(const Run &run, const DrawRequest &request, bool clone) {
    const bool indexed = run.indexSegment != kNone;
    if (!record_.Begin(format_, type_, indexed, request)) return;
    const std::vector<Buffer> &streams = vertices_.storage[run.vertexSegment].buffers;
    for (uint32_t stream = 0; stream < streams.size(); ++stream) record_.SetStream(stream, streams[stream]);
    if (indexed) record_.SetIndexBuffer(indices_.storage[run.indexSegment].buffers[0]);
    record_.Draw(run.range, clone);
}

} // namespace kivo::render
