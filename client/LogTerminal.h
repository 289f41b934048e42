#pragma once

#include "engine/common/log/ILog.h"

namespace kivo::client {

// What an author wants to read in the terminal while his game runs: what scripts print and raise, and every error and
// warning. The rest of the log, and the time of each line, stand in its file.
class LogTerminal final : public common::ILogOutput {
public:
    static LogTerminal &Instance(); // never destroyed: lines come until the very end of the process

    void Write(int channel, std::string_view prefix, std::string_view text) override;
    void SetOption(std::string_view, std::string_view) override {}
    void Open() override {}
    void Close() override {}
    void Flush() override {}

private:
    LogTerminal() = default;
};

} // namespace kivo::client
