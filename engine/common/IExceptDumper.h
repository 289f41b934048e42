#pragma once

#include <cstdint>

namespace platform {
struct ExceptionPointers;
}

namespace kivo {

enum class CrashKind : int32_t {
    Unhandled = 0,
    Terminate = 1,
    PureCall = 3,
    OutOfMemory = 4,
    Abort = 7,
    FloatingPoint = 8,
    IllegalInstruction = 9,
    SegmentFault = 11,
    InitError = 13, // comes with a text
};

struct CrashRecord {
    CrashKind kind;
    const platform::ExceptionPointers *exceptionPointers = nullptr; // of a signal
    int32_t exceptionCode = 0;
    int32_t floatingPointCode = 0; // what a floating-point signal says about its reason
};

// The crash service, published as "IExceptDumper_1.0". It keeps the crash and ends the process.
class IExceptDumper {
public:
    // Runs on the failing thread, where nothing else can be relied on. The text may be null. Returns only for a crash
    // that came with exception pointers: the system then ends the process.
    virtual void HandleException(const CrashRecord &record, const char *text) = 0;
    virtual bool IsDisabled() const = 0;
    // Whether a start-up error is kept like a crash, or only shown.
    virtual void SetReportStartupErrors(bool on) = 0;
    virtual bool GetReportStartupErrors() const = 0;

protected:
    ~IExceptDumper() = default;
};

} // namespace kivo
