#include "engine/utils/profiling/IHeapSentry.h"

#include <string>

namespace {

// Records all calls in a text that the test reads. Notify sets the memory that the calling thread has allocated.
struct HeapSentry final : kivo::utils::IHeapSentry {
    std::string calls;

    void Enable(int32_t value) override { calls += "Enable " + std::to_string(value) + "\n"; }
    void ReleaseFreeMemory() override { calls += "ReleaseFreeMemory\n"; }
    void Dump(const char *name) override { calls += "Dump " + std::string(name) + "\n"; }
    void PrintStats() override { calls += "PrintStats\n"; }
    int32_t QueryStat1() override { return 0; }
    int32_t QueryStat2() override { return 0; }
    int32_t QueryStat3() override { return 0; }
    int32_t QueryStat4() override { return 0; }
    uint32_t GetThreadAllocated(uint32_t) override { return allocated; }
    int32_t QueryStat5(int32_t) override { return 0; }
    void Notify(const void *count) override { allocated = *static_cast<const uint32_t *>(count); }

    static thread_local uint32_t allocated;
};
thread_local uint32_t HeapSentry::allocated = 0;

HeapSentry sentry;

} // namespace

extern "C" [[gnu::visibility("default")]] kivo::utils::IHeapSentry *GetIntf() { return &sentry; }
extern "C" [[gnu::visibility("default")]] const char *GetCalls() { return sentry.calls.c_str(); }
