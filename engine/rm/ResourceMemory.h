#pragma once

#include "engine/rm/ResourceTypes.h"

namespace kivo::rm {

// Device bytes of the live resources by type, and the bytes of their copies in ordinary memory. For the profiler.
uint32_t GetResourceMemory(ResourceType type);
uint32_t GetTotalResourceMemory();
uint32_t GetMemoryCopySize();
void ResetResourceMemory();

void AddResourceMemory(ResourceType type, uint32_t size);
void SubtractResourceMemory(ResourceType type, uint32_t size);
void AddMemoryCopy(uint32_t size);
void SubtractMemoryCopy(uint32_t size);

} // namespace kivo::rm
