#pragma once

#include "engine/log/ILogService.h"

namespace kivo::common {
class ILog;
}

namespace kivo::log {

// Calls the periodic work of the outputs once per frame, as long as the program runs.
class LogService final : public ILogService {
public:
    explicit LogService(common::ILog &log) : log_(log) {}

    void Print(int kind, int channel, const char *format, ...) override;
    void PrintV(int kind, int channel, const char *format, va_list arguments) override;
    void PrintText(int kind, int channel, const char *text) override;
    void SetLogLevel(int level) override;

    void SetDriver(IServiceDriver &) override {}
    StepResult Init() override { return StepResult::Done; }
    StepResult Start() override { return StepResult::Done; }
    StepResult Update() override;
    StepResult Stop() override { return StepResult::Done; }
    StepResult Release() override { return StepResult::Done; }
    void Destroy() override { delete this; }

private:
    common::ILog &log_;
};

} // namespace kivo::log
