#pragma once

#include <cstdint>

namespace kivo::utils {

// The interface of heapsentry.dll, an optional library that counts memory allocations. It is not part of the client: to
// examine memory, put it next to the executable. Its export "GetIntf" returns this interface. The functions must stay
// in the library's order.
class IHeapSentry {
public:
    virtual void Enable(int32_t value) = 0; // value of MemoryProfiler in kivo.xml
    virtual void ReleaseFreeMemory() = 0;
    virtual void Dump(const char *name) = 0;
    virtual void PrintStats() = 0;
    virtual int32_t QueryStat1() = 0;
    virtual int32_t QueryStat2() = 0;
    virtual int32_t QueryStat3() = 0;
    virtual int32_t QueryStat4() = 0;
    // Returns how many bytes the thread has allocated so far. Wraps around to 0 after 4 GB.
    virtual uint32_t GetThreadAllocated(uint32_t thread) = 0;
    virtual int32_t QueryStat5(int32_t value) = 0;
    virtual void Notify(const void *scriptThread) = 0;

protected:
    ~IHeapSentry() = default;
};

} // namespace kivo::utils
