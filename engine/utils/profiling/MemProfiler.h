#pragma once

#include "engine/utils/profiling/IMemProfiler.h"

#include <atomic>
#include <map>
#include <mutex>
#include <string>
#include <vector>

namespace kivo::utils {

class IHeapSentry;
class XmlDoc;

// Does nothing without the library that counts allocations (IHeapSentry). Any thread may bracket its loads.
class MemProfiler final : public IMemProfiler {
public:
    static MemProfiler &Instance();

    // Loads the library. From now on Alt with F5 to F9 makes reports. Once, on the main thread.
    void Enable(int value, bool measuresLoads);
    void Notify(const void *scriptThread);

    void BeginLoad(const char *name, MemLoadKind kind) override;
    uint32_t EndLoad() override;
    void AbortLoad() override;
    void Start(const char *) override {}
    void Stop() override {}
    void Dump(const char *name) override;
    void DumpLoader() override; // Loader_Memory.xml
    void ReleaseFreeMemory() override;
    void PrintStats() override;

private:
    struct Load {
        std::string name;
        MemLoadKind kind{};
        uint32_t begin = 0;  // what the thread had allocated then
        uint32_t time = 0;   // when it began, in milliseconds since the profiler did
        int64_t ownSize = 0; // bytes, without the loads inside
        uint64_t size = 0;
        std::vector<Load> inner; // as they ended
    };
    struct Thread {
        std::vector<Load> open; // the innermost last
        std::vector<Load> done;
    };

    static uint64_t WriteLoads(const std::vector<Load> &loads, XmlDoc &parent);

    std::atomic<IHeapSentry *> sentry_ = nullptr;
    std::atomic<bool> measuresLoads_ = false;
    double startTime_ = 0;
    std::mutex mutex_;
    std::map<uint32_t, Thread> threads_;
};

} // namespace kivo::utils
