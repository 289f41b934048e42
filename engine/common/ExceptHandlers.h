#pragma once

#include "engine/common/IExceptDumper.h"
#include "engine/framework/Mutex.h"

#include <atomic>
#include <exception>
#include <new>
#include <string_view>

namespace kivo::common {

// Reports crashes of the process to the crash service: uncaught exceptions, pure virtual calls, failed allocations,
// aborts, and fault signals. SIGINT and SIGTERM are not crashes, because the user or the system asks the process to
// end.
class ExceptHandlers {
public:
    static ExceptHandlers &Instance();

    // Installs the handlers of the process. If `dumper` is null, nothing is reported anymore.
    void SetDumper(IExceptDumper *dumper);
    // Restores the handlers that existed before SetDumper.
    void RestoreProcessHandlers();

    enum class Result { NoDumper = -1, Done = 0, Unchanged = 1 };
    // Signal handlers belong to the whole process: they are installed for the first thread that asks, and removed with
    // the last one. Each thread gets a separate signal stack, so that stack overflows are reported, too.
    Result InstallThreadHandlers();
    Result RemoveThreadHandlers();

    // Call if a step of the startup has failed. Logs the message. If there is a crash service, this does not return.
    // `details` are only shown to the player, because the log already contains them.
    void ReportInitError(const char *message, std::string_view details = {});

    // Called by the handlers. Does nothing without a crash service.
    void Report(const CrashRecord &record);

private:
    ExceptHandlers() = default;
    void InstallProcessHandlers();

    std::atomic<IExceptDumper *> dumper_ = nullptr;
    sys::Mutex lock_;
    bool ownsProcessHandlers_ = false;
    std::new_handler savedNewHandler_ = nullptr;
    int threads_ = 0; // number of threads with handlers
    std::terminate_handler savedTerminate_ = nullptr;
};

} // namespace kivo::common
