#pragma once

#include "engine/common/IExceptDumper.h"

#include <cstdint>
#include <span>
#include <string>

namespace kivo::game {

class CrashHandover;

struct DumpSettings {
    static constexpr int32_t kDefaultType = 0x60;
    int32_t type = kDefaultType; // flags of the minidump; a negative one means no dumps
    std::string folder;          // absolute, or below the working folder; empty: that folder itself. Made when needed
    bool showDialog = true;      // let the crash reporter take the crash, and show messages
    std::string logFile;         // what the reporter sends along
};

// Keeps the client's crashes: hands each to the crash reporter beside the program or, without one, writes a minidump.
// There is one, from the first line of the program to its end.
//
// A crash can come while the failing thread holds the heap's or any other lock. So everything until the dump is there
// uses neither heap nor locks, and only then comes what may hang: it gets a few seconds.
class ExceptDumper final : public IExceptDumper {
public:
    static ExceptDumper &Instance();

    // For the main thread: from here on all crashes come here, and none any more.
    void InstallFilter();
    void RemoveFilter();
    void Configure(const DumpSettings &settings);

    void HandleException(const CrashRecord &record, const char *text) override;
    bool IsDisabled() const override; // also while a debugger is attached
    void SetReportStartupErrors(bool on) override { reportStartupErrors_ = on; }
    bool GetReportStartupErrors() const override { return reportStartupErrors_; }

private:
    ExceptDumper();
    // For a crash that the system is not to end.
    [[noreturn]] void EndDescribed(const CrashRecord &record, const char *text, std::span<char> message);
    // Fills in what the user is told. Answers whether the reporter has taken the crash.
    bool Keep(const CrashRecord &record, const char *text, std::span<char> message);
    bool WriteHandover(CrashHandover &handover, const CrashRecord &record, const char *dumpPath) const;
    bool LaunchReporter() const;
    void WriteMiniDump(const CrashRecord &record, const char *dumpPath) const;

    DumpSettings settings_;
    // Made ahead, while there is a heap.
    std::string dumpFolder_;
    std::string workingFolder_; // takes the dumps when that folder cannot
    std::string dumpLibrary_;
    std::string reporters_[2]; // where the program may be
    std::string eventName_;
    bool reportStartupErrors_ = false;
};

} // namespace kivo::game
