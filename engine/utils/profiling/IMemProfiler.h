#pragma once

#include <cstdint>

namespace kivo::utils {

enum class MemLoadKind { SharedObject = 0, Model = 1, Sfx = 2, Texture = 3 };

// Measures how much memory each load takes. Published as "IMemProfiler_1.0".
class IMemProfiler {
public:
    // Call at the start and the end of a load, on the same thread. Loads can be nested.
    virtual void BeginLoad(const char *name, MemLoadKind kind) = 0;
    // Returns the bytes that this load took, without nested loads. 0 if the profiler is off.
    virtual uint32_t EndLoad() = 0;
    virtual void AbortLoad() = 0;

    // Reports on the memory that is allocated now. These do nothing unless kivo.xml enables the profiler.
    virtual void Start(const char *name) = 0;
    virtual void Stop() = 0;
    virtual void Dump(const char *name) = 0;
    virtual void DumpLoader() = 0; // the loads and their memory, as an XML file
    virtual void ReleaseFreeMemory() = 0;
    virtual void PrintStats() = 0;

protected:
    ~IMemProfiler() = default;
};

} // namespace kivo::utils
