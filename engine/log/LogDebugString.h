#pragma once

#include "engine/common/log/ILog.h"

namespace kivo::common {

// Writes lines to the debug output (see DebugPrintf). The log has two of these outputs, for the debugger and the
// console. They can be added and removed separately.
class LogDebugString final : public ILogOutput {
public:
    void Write(int channel, std::string_view prefix, std::string_view text) override;
    void SetOption(std::string_view, std::string_view) override {}
    void Open() override {}
    void Close() override {}
    void Flush() override {}

private:
    std::string line_;
};

} // namespace kivo::common
