#pragma once

#include "engine/render/pipeline/InstanceEntry.h"
#include "engine/render/pipeline/RenderContext.h"

namespace kivo::render {

// Writes the instances into streams for this frame, with InstanceLayout::LightMapped. Consecutive records with the same
// light map become one batch. Hot path.
void AppendInstanceBatches(std::span<const InstanceRecord> records, std::vector<InstanceBatch> &batches);
void AppendInstanceBatches(std::span<const InstanceEntry *const> entries, std::vector<InstanceBatch> &batches);

} // namespace kivo::render
