#pragma once

#include "engine/math3d/Vector.h"
#include "platform/sound/Result.h"
#include "platform/sound/Space.h"

// Helpers for using the sound layer.
namespace kivo::audio {

namespace sound = platform::sound;

// Log level for messages about loaded files.
inline constexpr int kNoteLevel = 20;

// Logs a warning if `result` is an error. Ignores errors that are normal, for example if a channel has already ended,
// or if an event cannot be played.
sound::Result CheckFModResult(const char *where, sound::Result result, const char *eventName = nullptr);

inline bool Succeeds(const char *where, sound::Result result, const char *eventName = nullptr) {
    return CheckFModResult(where, result, eventName) == sound::Result::Ok;
}
// Use this if a function of the sound layer returns a pointer or an optional.
inline bool IsFound(const char *where, const auto &found) {
    return Succeeds(where, found ? sound::Result::Ok : sound::Result::NotFound);
}

inline sound::Vector ToLayer(const math3d::Vector3 &v) { return {v.x, v.y, v.z}; }

} // namespace kivo::audio
