/*
 * Turns instance records into packed shader data, one stream per run of neighbors with the same
 * light map. CountRun finds the length of the next run, MakeEntry converts its records, and the
 * finished stream is appended to the batches with the light map they share. The order of the
 * records is kept within and across batches.
 */
#include "engine/render/pipeline/InstanceEntries.h"

#include "engine/render/geometry/InstanceInfoList.h"

namespace kivo::render {

namespace {

// What the vertex shader reads of one instance.
struct InstanceEntry {
    float lightMapScale[4];     // behind a 1
    float lightMapTransform[4]; // width, height, left, top
    float columns[3][4];        // of the world matrix
};
static_assert(sizeof(InstanceEntry) == 80);

// A stream has less than 4 MiB.
constexpr size_t kLongestRun = ((4 << 20) - 1) / sizeof(InstanceEntry);

// Stores the matrix by columns and drops the fourth, which is 0, 0, 0, 1 for an affine transform.
// A translation of (5, 6, 7) in the last row thus ends up as the fourth value of the three
// columns.
InstanceEntry MakeEntry(const InstanceRecord &record) {
    const auto &m = record.world.m;
    const math3d::Rect &rect = record.lightMapRect;
    return {{1, record.lightMapScale.x, record.lightMapScale.y, record.lightMapScale.z},
            {rect.right - rect.left, rect.bottom - rect.top, rect.left, rect.top},
            {{m[0][0], m[1][0], m[2][0], m[3][0]},
             {m[0][1], m[1][1], m[2][1], m[3][1]},
             {m[0][2], m[1][2], m[2][2], m[3][2]}}};
}

// At least 1, even for an empty span, so callers must check for that first. The limit is 52428
// records, as 52428 * 80 = 4194240 bytes.
size_t CountRun(std::span<const InstanceRecord> records) {
    size_t count = 1;
    while (count < std::min(records.size(), kLongestRun) && records[count].lightMap == records[0].lightMap) ++count;
    return count;
}

} // namespace

void AppendInstanceBatches(std::span<const InstanceRecord> records, std::vector<InstanceBatch> &batches) {
    while (!records.empty()) {
        const std::span<const InstanceRecord> run = records.first(CountRun(records));
        records = records.subspan(run.size());
        IInstanceInfo *instances = InstanceInfoList::Instance().Acquire(true);
        instances->SetLayoutVariant(InstanceLayout::LightMapped);
        void *stream = instances->AddStream(kFirstInstanceStream, sizeof(InstanceEntry), uint32_t(run.size()));
        // Without memory the run is not drawn, but later runs still get their turn.
        if (!stream) continue;
        std::ranges::transform(run, static_cast<InstanceEntry *>(stream), MakeEntry);
        batches.push_back({run[0].lightMap, instances});
    }
}

} // namespace kivo::render
