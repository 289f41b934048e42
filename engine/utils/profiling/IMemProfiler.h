#pragma once

#include <cstdint>

namespace kivo::utils {

enum class MemLoadKind { SharedObject = 0, Model = 1, Sfx = 2, Texture = 3 };

// Finds out how much memory each load takes. Published as "IMemProfiler_1.0".
class IMemProfiler {
public:
    // Bracket a load on the calling thread. Loads nest.
    virtual void BeginLoad(const char *name, MemLoadKind kind) = 0;
    // The bytes that this load took, without those inside it; 0 when nothing is measured.
    virtual uint32_t EndLoad() = 0;
    virtual void AbortLoad() = 0;

    // Reports of what is allocated now. They do nothing unless the profiler was switched on in kivo.xml.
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
