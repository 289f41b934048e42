#pragma once

#include "engine/common/log/ILog.h"

namespace kivo::client {

// Writes to the terminal what you need to see while you develop a game: output and exceptions of scripts, and all
// errors and warnings. The rest of the log, and the time of each line, are only in the log file.
class LogTerminal final : public common::ILogOutput {
public:
    static LogTerminal &Instance(); // never destroyed, because lines arrive until the process ends

    void Write(int channel, std::string_view prefix, std::string_view text) override;
    void SetOption(std::string_view, std::string_view) override {}
    void Open() override {}
    void Close() override {}
    void Flush() override {}

private:
    LogTerminal() = default;
};

} // namespace kivo::client
