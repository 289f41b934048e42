#pragma once

#include "engine/fx/EffectLog.h"

#include <cstdint>

namespace kivo::fx {

// The position of a token in a kfx source. The file name is valid as long as the preprocessor that has read it.
struct SourcePosition {
    const char *file = "";
    uint32_t line = 1;
    uint32_t column = 1;
};

inline void LogErrorAt(const SourcePosition &position, const char *text) {
    LogError("%s(%d:%d): %s", position.file, int(position.line), int(position.column), text);
}

} // namespace kivo::fx
