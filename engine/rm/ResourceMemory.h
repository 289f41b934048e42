#pragma once

#include "engine/rm/ResourceTypes.h"

namespace kivo::rm {

// Memory of all existing resources: device memory by type, and copies in main memory. In bytes. For the profiler.
uint32_t GetResourceMemory(ResourceType type);
uint32_t GetTotalResourceMemory();
uint32_t GetMemoryCopySize();
void ResetResourceMemory();

void AddResourceMemory(ResourceType type, uint32_t size);
void SubtractResourceMemory(ResourceType type, uint32_t size);
void AddMemoryCopy(uint32_t size);
void SubtractMemoryCopy(uint32_t size);

} // namespace kivo::rm
