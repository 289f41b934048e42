#pragma once

#include "engine/common/log/LogPrint.h"
#include "engine/common/log/LoggedLines.h"

namespace kivo::common {

// Log mistakes in files only once per run, because files can be read many times. The line must contain the file name.
template <int channel = KIVO_LOG_CHANNEL>
void WarnOnce(const std::string &line) {
    if (LoggedLines::ForFiles().Add(line)) LogWarning<channel>("%s", line.c_str());
}
template <int channel = KIVO_LOG_CHANNEL>
void LogErrorOnce(const std::string &line) {
    if (LoggedLines::ForFiles().Add(line)) LogError<channel>("%s", line.c_str());
}

} // namespace kivo::common
