/*
 * Turns the different ways in which a process can fail into crash records and passes them to one
 * dumper. SetDumper comes first: it installs the handlers for failed allocations and aborts, and
 * the thread handlers are refused without a dumper. Threads then register themselves, and a flag
 * in each thread keeps the shared count correct. The previous new and terminate handlers are saved
 * on installation and put back on removal.
 */
#include "engine/common/ExceptHandlers.h"

#include "engine/common/log/LogPrint.h"
#include "platform/Signals.h"

#include <cstdlib>
#include <cxxabi.h>
#include <string>
#include <utility>

namespace kivo::common {

namespace {

using platform::CrashSignal;

// Abort is not in this list, because it is caught together with the process handlers and does not
// depend on the thread count.
constexpr CrashSignal kThreadSignals[] = {CrashSignal::FloatingPoint, CrashSignal::IllegalInstruction,
                                          CrashSignal::SegmentFault};

void OnSignal(CrashSignal signal, int reason, const platform::ExceptionPointers &pointers) {
    ExceptHandlers &handlers = ExceptHandlers::Instance();
    switch (signal) {
    case CrashSignal::Abort:
        return handlers.Report({.kind = CrashKind::Abort});
    case CrashSignal::FloatingPoint:
        return handlers.Report(
            {.kind = CrashKind::FloatingPoint, .exceptionPointers = &pointers, .floatingPointCode = reason});
    case CrashSignal::IllegalInstruction:
        return handlers.Report({.kind = CrashKind::IllegalInstruction, .exceptionPointers = &pointers});
    case CrashSignal::SegmentFault:
        return handlers.Report({.kind = CrashKind::SegmentFault, .exceptionPointers = &pointers});
    }
}

// Must not return, or it would be called again endlessly.
void OnOutOfMemory() {
    // The record has no exception pointers, so a dumper does not return from this call. The
    // exception below is for the case without a dumper, and it is what a failed new throws by
    // default.
    ExceptHandlers::Instance().Report({.kind = CrashKind::OutOfMemory});
    throw std::bad_alloc();
}

void OnTerminate() {
    ExceptHandlers::Instance().Report({.kind = CrashKind::Terminate});
    // A terminate handler must not return, so the process also has to end if there is no dumper.
    std::abort();
}

// Removes the thread's handlers if the thread ends without doing so.
struct ThreadHandlers {
    bool installed = false;
    ~ThreadHandlers() {
        if (installed) ExceptHandlers::Instance().RemoveThreadHandlers();
    }
};
thread_local ThreadHandlers threadHandlers;

} // namespace

// Never destroyed, because the process can still crash at its end.
ExceptHandlers &ExceptHandlers::Instance() {
    static ExceptHandlers &instance = *new ExceptHandlers;
    return instance;
}

void ExceptHandlers::Report(const CrashRecord &record) {
    // Reads the atomic pointer once, so that it cannot become null between the test and the call.
    if (IExceptDumper *dumper = dumper_) dumper->HandleException(record, nullptr);
}

void ExceptHandlers::SetDumper(IExceptDumper *dumper) {
    // Stored before the handlers are installed, so that a crash right afterwards already finds the
    // dumper.
    dumper_ = dumper;
    if (dumper) InstallProcessHandlers();
}

void ExceptHandlers::InstallProcessHandlers() {
    sys::MutexLock lock(lock_);
    // A second dumper only replaces the pointer. Installing again would save OnOutOfMemory as its
    // own predecessor.
    if (std::exchange(ownsProcessHandlers_, true)) return;
    savedNewHandler_ = std::set_new_handler(OnOutOfMemory);
    platform::CatchCrashSignal(CrashSignal::Abort, OnSignal);
}

void ExceptHandlers::RestoreProcessHandlers() {
    sys::MutexLock lock(lock_);
    // Call this while the dumper is still set. After SetDumper(nullptr) it changes nothing, and
    // the handlers stay installed.
    if (!dumper_ || !std::exchange(ownsProcessHandlers_, false)) return;
    std::set_new_handler(savedNewHandler_);
    platform::ReleaseCrashSignal(CrashSignal::Abort);
}

ExceptHandlers::Result ExceptHandlers::InstallThreadHandlers() {
    if (!dumper_) return Result::NoDumper;
    if (std::exchange(threadHandlers.installed, true)) return Result::Unchanged;
    // Done for each thread and before the count is checked, because a signal stack belongs to a
    // single thread, unlike the handlers below.
    platform::UseSignalStack();
    sys::MutexLock lock(lock_);
    if (++threads_ > 1) return Result::Done;
    savedTerminate_ = std::set_terminate(OnTerminate);
    for (CrashSignal signal : kThreadSignals) platform::CatchCrashSignal(signal, OnSignal);
    return Result::Done;
}

ExceptHandlers::Result ExceptHandlers::RemoveThreadHandlers() {
    if (!dumper_) return Result::NoDumper;
    if (!std::exchange(threadHandlers.installed, false)) return Result::Unchanged;
    sys::MutexLock lock(lock_);
    // With two registered threads, the first removal lowers the count to 1 and stops here. The
    // second reaches 0 and restores the handlers.
    if (--threads_ > 0) return Result::Done;
    std::set_terminate(savedTerminate_);
    for (CrashSignal signal : kThreadSignals) platform::ReleaseCrashSignal(signal);
    return Result::Done;
}

void ExceptHandlers::ReportInitError(const char *message, std::string_view details) {
    LogError("[Init Error] %s", message);
    constexpr size_t longestText = 255; // bytes
    std::string text = std::string("The game cannot start.\nReason: ") + message;
    if (text.size() > longestText) {
        // If byte 255 is the second byte of a two-byte character, the end moves back to 254, and
        // the whole character is dropped.
        size_t end = longestText;
        while ((text[end] & 0xC0) == 0x80) --end; // do not cut a UTF-8 character
        text.resize(end);
    }
    // Added after the cut, so the limit does not apply to the details.
    if (!details.empty()) text.append("\n\n").append(details);
    if (IExceptDumper *dumper = dumper_) dumper->HandleException({.kind = CrashKind::InitError}, text.c_str());
}

} // namespace kivo::common

// Called for a pure virtual function, while an object is partly constructed or destroyed. Replaces the function of the
// standard library.
extern "C" void __cxa_pure_virtual() {
    kivo::common::ExceptHandlers::Instance().Report({.kind = kivo::CrashKind::PureCall});
    std::abort();
}
