/*
 * Cuts instances into runs that each fit one stream, and writes every run into a stream from
 * InstanceInfoList. Both overloads take a run off the front, let AddBatch reserve the memory and
 * append the batch, then fill that memory. Batches already in the vector stay, so its caller
 * decides when to clear it.
 */
#include "engine/render/pipeline/InstanceBatches.h"

#include "engine/render/geometry/InstanceInfoList.h"

namespace kivo::render {

namespace {

// A stream must be smaller than 4 MiB.
constexpr size_t kMaxRunLength = ((4 << 20) - 1) / sizeof(InstanceEntry);

// Needs at least one record, which the loop of the caller ensures. Light maps A, A, B, A give runs
// of 2, 1, and 1, because only neighbors are joined.
size_t CountRun(std::span<const InstanceRecord> records) {
    size_t count = 1;
    while (count < std::min(records.size(), kMaxRunLength) && records[count].lightMap == records[0].lightMap) ++count;
    return count;
}

// Adds a batch, and returns the memory for its instances. Null if there is no room for `count` instances.
InstanceEntry *AddBatch(size_t count, ITexture *lightMap, std::vector<InstanceBatch> &batches) {
    IInstanceInfo *instances = InstanceInfoList::Instance().Acquire(true);
    instances->SetLayoutVariant(InstanceLayout::LightMapped);
    void *stream = instances->AddStream(kFirstInstanceStream, sizeof(InstanceEntry), uint32_t(count));
    if (stream) batches.push_back({lightMap, instances});
    return static_cast<InstanceEntry *>(stream);
}

} // namespace

void AppendInstanceBatches(std::span<const InstanceRecord> records, std::vector<InstanceBatch> &batches) {
    while (!records.empty()) {
        const std::span<const InstanceRecord> run = records.first(CountRun(records));
        // Advancing before the stream is requested lets the loop end even if a run gets no memory
        // and is left out.
        records = records.subspan(run.size());
        if (InstanceEntry *stream = AddBatch(run.size(), run[0].lightMap, batches))
            std::ranges::transform(run, stream, InstanceEntry::Of);
    }
}

void AppendInstanceBatches(std::span<const InstanceEntry *const> entries, std::vector<InstanceBatch> &batches) {
    while (!entries.empty()) {
        // Entries carry no light map, so only the length splits them: 60000 entries become 52428
        // and 7572.
        const auto run = entries.first(std::min(entries.size(), kMaxRunLength));
        entries = entries.subspan(run.size());
        if (InstanceEntry *stream = AddBatch(run.size(), nullptr, batches))
            for (const InstanceEntry *entry : run) *stream++ = *entry;
    }
}

} // namespace kivo::render
