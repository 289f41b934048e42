#pragma once

#include "engine/common/IExceptDumper.h"
#include "engine/framework/Mutex.h"

#include <atomic>
#include <exception>
#include <new>
#include <string_view>

namespace kivo::common {

// Brings failures of the running program to the crash service: an exception nobody catches, a pure virtual call, a
// failed allocation, an abort and the fault signals. The end of the process that a user or the system asks for (SIGINT,
// SIGTERM) is no crash.
class ExceptHandlers {
public:
    static ExceptHandlers &Instance();

    // Takes over the process's handlers; without a service nothing is reported any more.
    void SetDumper(IExceptDumper *dumper);
    // Puts back what was there before the first service came.
    void RestoreProcessHandlers();

    enum class Result { NoDumper = -1, Done = 0, Unchanged = 1 };
    // The fault signals belong to the process: they are caught from the first thread that asks to the last that gives
    // up. Each thread gets a stack of its own for them, so that the overflow of its stack is reported too.
    Result InstallThreadHandlers();
    Result RemoveThreadHandlers();

    // For a start-up step that failed: logs the message and, with a service, does not return.
    // The details are for the player's eyes: the log has them already.
    void ReportInitError(const char *message, std::string_view details = {});

    // For the handlers themselves; does nothing without a service.
    void Report(const CrashRecord &record);

private:
    ExceptHandlers() = default;
    void InstallProcessHandlers();

    std::atomic<IExceptDumper *> dumper_ = nullptr;
    sys::Mutex lock_;
    bool ownsProcessHandlers_ = false;
    std::new_handler savedNewHandler_ = nullptr;
    int threads_ = 0; // with handlers
    std::terminate_handler savedTerminate_ = nullptr;
};

} // namespace kivo::common
