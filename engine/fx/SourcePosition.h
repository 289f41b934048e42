#pragma once

#include "engine/fx/EffectLog.h"

#include <cstdint>

namespace kivo::fx {

// Where a token of a kfx source stands. The file name lives as long as the preprocessor that read it.
struct SourcePosition {
    const char *file = "";
    uint32_t line = 1;
    uint32_t column = 1;
};

inline void LogErrorAt(const SourcePosition &position, const char *text) {
    LogError("%s(%d:%d): %s", position.file, int(position.line), int(position.column), text);
}

} // namespace kivo::fx
