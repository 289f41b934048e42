#pragma once

#include "engine/common/log/LogBase.h"

namespace kivo::common {

// The log before the log module is loaded, and for the whole run when the log file is switched off. It keeps the
// newest 40 lines in memory; the client hands them to the real log as soon as there is one.
class LogCache final : public LogBase {
public:
    constexpr LogCache() = default;
    static LogCache &Instance();

    void Clear();

    void WriteRaw(int channel, int level, std::string_view text) override;
    void Write(int channel, int level, std::string_view text) override;
    LogKind GetKind() const override { return LogKind::StartUpCache; }
    // All kept lines, whatever the count.
    void GetRecentLines(int count, LineCallback callback, void *context) const override;

    int PushTrace(int, std::string_view) override { return -1; }
    void PopTrace(int, uint32_t) override {}
    void DumpTrace() override {}
    std::string GetTraceText() const override { return {}; }
    void RegisterThread(LogThread, uint32_t) override {}
    void AddOutput(ILogOutput *) override {}
    void RemoveOutput(ILogOutput *) override {}
    ILogOutput *GetOutput(LogOutputIndex) override { return nullptr; }
    std::string GetLogFilePath() const override { return {}; }
    void FlushOutputs() override {}
};

} // namespace kivo::common
