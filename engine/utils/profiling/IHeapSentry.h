#pragma once

#include <cstdint>

namespace kivo::utils {

// What heapsentry.dll, a library that counts allocations, gives through its export "GetIntf". It is no part of the
// client: whoever looks into memory puts it beside the program. The operations stand in the library's order.
class IHeapSentry {
public:
    virtual void Enable(int32_t value) = 0; // as kivo.xml has it
    virtual void ReleaseFreeMemory() = 0;
    virtual void Dump(const char *name) = 0;
    virtual void PrintStats() = 0;
    virtual int32_t QueryStat1() = 0;
    virtual int32_t QueryStat2() = 0;
    virtual int32_t QueryStat3() = 0;
    virtual int32_t QueryStat4() = 0;
    // The bytes that the thread has allocated so far. They start again from 0 after 4 GB.
    virtual uint32_t GetThreadAllocated(uint32_t thread) = 0;
    virtual int32_t QueryStat5(int32_t value) = 0;
    virtual void Notify(const void *scriptThread) = 0;

protected:
    ~IHeapSentry() = default;
};

} // namespace kivo::utils
