#pragma once

#include "engine/common/log/LibraryLog.h"
#include "engine/common/log/LogPrint.h"

namespace kivo::common {

// Forwards the messages of a library to the engine's log, on the channel of the module that installs this.
template <int channel = KIVO_LOG_CHANNEL>
class LibraryMessages final : public LogInterface {
public:
    void Error(const char *text) override { LogError<channel>("%s", text); }
    void Warning(const char *text) override { LogWarning<channel>("%s", text); }
    void Log(int level, const char *text) override { LogPrint<channel>(level, "%s", text); }
};

} // namespace kivo::common
