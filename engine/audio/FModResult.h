#pragma once

#include "engine/math3d/Vector.h"
#include "platform/sound/Result.h"
#include "platform/sound/Space.h"

// Where the module meets the sound layer.
namespace kivo::audio {

namespace sound = platform::sound;

// The log level of what the module tells of its loads.
inline constexpr int kNoteLevel = 20;

// Warns of a failure, but for those that are everyday: a channel that has ended, an event that is known not to play.
sound::Result CheckFModResult(const char *where, sound::Result result, const char *eventName = nullptr);

inline bool Succeeds(const char *where, sound::Result result, const char *eventName = nullptr) {
    return CheckFModResult(where, result, eventName) == sound::Result::Ok;
}
// For what the layer answers with a pointer or an optional.
inline bool IsFound(const char *where, const auto &found) {
    return Succeeds(where, found ? sound::Result::Ok : sound::Result::NotFound);
}

inline sound::Vector ToLayer(const math3d::Vector3 &v) { return {v.x, v.y, v.z}; }

} // namespace kivo::audio
