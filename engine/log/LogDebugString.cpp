#include "engine/log/LogDebugString.h"

#include "platform/Debug.h"

namespace kivo::common {

void LogDebugString::Write(int, std::string_view prefix, std::string_view text) {
    line_.assign(prefix);
    line_ += text;
    if (!text.ends_with('\n')) line_ += '\n';
    platform::DebugOutput(line_.c_str());
}

} // namespace kivo::common
