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
    InitError = 13, // has a text
};

struct CrashRecord {
    CrashKind kind;
    const platform::ExceptionPointers *exceptionPointers = nullptr; // only for signals
    int32_t exceptionCode = 0;
    int32_t floatingPointCode = 0; // the reason for a floating-point signal
};

// The crash service, published as "IExceptDumper_1.0". It saves a report of the crash and ends the process.
class IExceptDumper {
public:
    // Called on the thread that has crashed, so it cannot rely on anything else. `text` may be null. Only returns if
    // the crash has exception pointers. In that case the system ends the process.
    virtual void HandleException(const CrashRecord &record, const char *text) = 0;
    virtual bool IsDisabled() const = 0;
    // Whether startup errors are saved like crashes, or only shown.
    virtual void SetReportStartupErrors(bool on) = 0;
    virtual bool GetReportStartupErrors() const = 0;

protected:
    ~IExceptDumper() = default;
};

} // namespace kivo
