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

// Does nothing without the library that counts allocations (IHeapSentry). Loads can be measured on any thread.
class MemProfiler final : public IMemProfiler {
public:
    static MemProfiler &Instance();

    // Loads the library, and makes Alt+F5 to Alt+F9 write reports. Call once, on the main thread.
    void Enable(int value, bool measuresLoads);
    void Notify(const void *scriptThread);

    void BeginLoad(const char *name, MemLoadKind kind) override;
    uint32_t EndLoad() override;
    void AbortLoad() override;
    void Start(const char *) override {}
    void Stop() override {}
    void Dump(const char *name) override;
    void DumpLoader() override; // writes Loader_Memory.xml
    void ReleaseFreeMemory() override;
    void PrintStats() override;

private:
    struct Load {
        std::string name;
        MemLoadKind kind{};
        uint32_t begin = 0;  // bytes that the thread had allocated before the load
        uint32_t time = 0;   // start, in milliseconds since the profiler was enabled
        int64_t ownSize = 0; // bytes, without nested loads
        uint64_t size = 0;
        std::vector<Load> inner; // in the order in which they ended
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
