#include "engine/audio/FModResult.h"

#include "engine/common/log/LogPrint.h"

namespace kivo::audio {

using sound::Result;

Result CheckFModResult(const char *where, Result result, const char *eventName) {
    if (result == Result::Ok || result == Result::InvalidHandle || result == Result::EventFailed) return result;
    if (eventName)
        common::LogWarning("AudioEvent %s %s: [FMOD] (%d) %s", eventName, where, int(result), ErrorText(result));
    else
        common::LogWarning("%s: [FMOD] (%d) %s", where, int(result), ErrorText(result));
    return result;
}

} // namespace kivo::audio
