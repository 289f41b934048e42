#pragma once

#include "engine/render/pipeline/InstanceEntry.h"
#include "engine/render/pipeline/RenderContext.h"

namespace kivo::render {

// Writes the records into this frame's instance streams, in the layout InstanceLayout::LightMapped: one batch for each
// run of records that have one light map. Hot.
void AppendInstanceBatches(std::span<const InstanceRecord> records, std::vector<InstanceBatch> &batches);
void AppendInstanceBatches(std::span<const InstanceEntry *const> entries, std::vector<InstanceBatch> &batches);

} // namespace kivo::render
