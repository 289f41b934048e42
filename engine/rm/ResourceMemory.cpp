/*
 * Keeps running byte totals in atomic counters, one per resource type and one for main memory
 * copies, so any thread can update them without a lock.
 */
#include "engine/rm/ResourceMemory.h"

#include <atomic>

namespace kivo::rm {
namespace {

constinit std::atomic<uint32_t> g_resources[kResourceTypeCount];
constinit std::atomic<uint32_t> g_copies;

} // namespace

uint32_t GetResourceMemory(ResourceType type) { return g_resources[size_t(type)]; }
uint32_t GetMemoryCopySize() { return g_copies; }
// Leaves out g_copies. Counters are read one after another, so concurrent changes may be only
// partly included.
uint32_t GetTotalResourceMemory() {
    uint32_t total = 0;
    for (const auto &size : g_resources) total += size;
    return total;
}
void ResetResourceMemory() {
    for (auto &size : g_resources) size = 0;
    g_copies = 0;
}

void AddResourceMemory(ResourceType type, uint32_t size) { g_resources[size_t(type)] += size; }
void SubtractResourceMemory(ResourceType type, uint32_t size) { g_resources[size_t(type)] -= size; }
void AddMemoryCopy(uint32_t size) { g_copies += size; }
void SubtractMemoryCopy(uint32_t size) { g_copies -= size; }

} // namespace kivo::rm
