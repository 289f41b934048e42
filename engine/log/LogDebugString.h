#pragma once

#include "engine/common/log/ILog.h"

namespace kivo::common {

// Sends every line to whoever watches the program from outside. The log has two of them, as debugger output and as
// console, that are added and removed on their own.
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
