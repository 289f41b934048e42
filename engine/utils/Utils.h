/*
 * Declares the one implementation of IUtils, which the engine reaches through Instance and which
 * must get its configuration through Init before its profiling settings take effect.
 */
#pragma once

#include "engine/utils/IUtils.h"

namespace kivo::utils {

class Utils : public IUtils {
public:
    static Utils &Instance();

    void Init(const XmlDoc &config) override;
    double GetTimeMs() const override;
    std::unique_ptr<ITimer> CreateTimer() const override;
    std::unique_ptr<ITimer> CreateTimer2() const override;
    std::unique_ptr<ITimer> CreateTimer3() const override;
    std::unique_ptr<ITimer> CreateFrameTimer() const override;
    XmlDoc CreateXmlDoc() const override;
    const CpuInfo &GetCpuInfo() const override;
    int GetParentProcessId() const override;
    std::unique_ptr<IMemMonitor> CreateMemMonitor(const char *name) const override;
    void NotifyMemoryProfiler(const void *scriptThread) override;
    void PollDebugPort() const override;
    IPerfGraph *GetPerfGraph() const override;
    IChartMgr *GetChartMgr() const override;
    const char *FindArgument(const char *key, const char *text) const override;
    bool Evaluate(const char *expression, const Variable *variables, double &out) const override;

private:
    void InitMemory(const XmlDoc &settings);
    // Static because its results go into the shared PerfSystem and PerfSocketSender, not into this
    // object.
    static void InitPerfSystem(const XmlDoc &settings);

    // Set from "MemoryMonitor" by InitMemory and read by CreateMemMonitor.
    bool monitorsMemory_ = false;
};

} // namespace kivo::utils
