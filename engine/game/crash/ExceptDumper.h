#pragma once

#include "engine/common/IExceptDumper.h"

#include <cstdint>
#include <span>
#include <string>

namespace kivo::game {

class CrashHandover;

struct DumpSettings {
    static constexpr int32_t kDefaultType = 0x60;
    int32_t type = kDefaultType; // flags of the minidump; negative: no dumps
    std::string folder;          // absolute, or relative to the working folder; created when needed
    bool showDialog = true;      // use the crash reporter, and show messages
    std::string logFile;         // the reporter sends it along
};

// Saves the client's crashes. Passes each to the crash reporter next to the program or, if there is none, writes a
// minidump. There is one instance, from the start of the process to its end.
//
// When a thread crashes, it may hold the lock of the heap or any other lock. So everything up to the dump uses neither
// the heap nor locks. What may hang comes after that, and gets a few seconds.
class ExceptDumper final : public IExceptDumper {
public:
    static ExceptDumper &Instance();

    // Main thread only. Between these two calls, all crashes are handled here.
    void InstallFilter();
    void RemoveFilter();
    void Configure(const DumpSettings &settings);

    void HandleException(const CrashRecord &record, const char *text) override;
    bool IsDisabled() const override; // also true while a debugger is attached
    void SetReportStartupErrors(bool on) override { reportStartupErrors_ = on; }
    bool GetReportStartupErrors() const override { return reportStartupErrors_; }

private:
    ExceptDumper();
    // Saves a crash after which the system would not end the process, and ends it.
    [[noreturn]] void SaveCrashAndExit(const CrashRecord &record, const char *text, std::span<char> message);
    // Saves the crash, and writes the text for the user to `message`. Returns whether the crash reporter has handled
    // it.
    bool SaveCrash(const CrashRecord &record, const char *text, std::span<char> message);
    bool WriteHandover(CrashHandover &handover, const CrashRecord &record, const char *dumpPath) const;
    bool LaunchReporter() const;
    void WriteMiniDump(const CrashRecord &record, const char *dumpPath) const;

    DumpSettings settings_;
    // Prepared in advance, because the heap cannot be used in a crash.
    std::string dumpFolder_;
    std::string workingFolder_; // for dumps, if dumpFolder_ is not writable
    std::string dumpLibrary_;   // passed to the crash reporter
    std::string reporters_[2];  // possible paths of the crash reporter
    std::string eventName_;     // of the event that the reporter sets when it has saved the crash
    bool reportStartupErrors_ = false;
};

} // namespace kivo::game
