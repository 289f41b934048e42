#pragma once

#include "engine/common/log/LogBase.h"

namespace kivo::common {

// Used until the log module is loaded, or for the whole run if the log file is switched off. Keeps the newest 40 lines
// in memory. The client copies them to the real log as soon as that exists.
class LogCache final : public LogBase {
public:
    constexpr LogCache() = default;
    static LogCache &Instance();

    void Clear();

    void WriteRaw(int channel, int level, std::string_view text) override;
    void Write(int channel, int level, std::string_view text) override;
    LogKind GetKind() const override { return LogKind::StartUpCache; }
    // Passes on all lines, and ignores `count`.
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
