#pragma once

#include "engine/common/log/LogPrint.h"
#include "engine/common/log/ToldLines.h"

namespace kivo::common {

// What is wrong in a file, which may be read again and again: once for the whole run. The line names the file.
template <int channel = KIVO_LOG_CHANNEL>
void WarnOnce(const std::string &line) {
    if (ToldLines::OfFiles().Add(line)) LogWarning<channel>("%s", line.c_str());
}
template <int channel = KIVO_LOG_CHANNEL>
void LogErrorOnce(const std::string &line) {
    if (ToldLines::OfFiles().Add(line)) LogError<channel>("%s", line.c_str());
}

} // namespace kivo::common
