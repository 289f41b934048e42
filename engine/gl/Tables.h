#pragma once

#include "engine/gl/GL.h"

#include <span>

// Tables that the build generates from the system's OpenGL headers. The declarations in GL.h come from there, too.

namespace kivo::gl {

struct CommandEntry {
    const char *name;
    void *pointer;    // address of the function pointer
    uint16_t section; // index into kSections
};
// Sorted by name. A function has one entry for each version or extension that includes it.
extern const std::span<const CommandEntry> kCommands;
// Versions and extensions, for example "GL_VERSION_3_0" and "GL_ARB_sync".
extern const std::span<const char *const> kSections;

struct ValueName {
    uint32_t value;
    const char *text;
};
extern const std::span<const ValueName> kValueNames; // sorted by value

} // namespace kivo::gl
