#pragma once

#include "engine/gl/GL.h"

#include <span>

// What the build makes of the system's OpenGL headers, beside the declarations of GL.h.

namespace kivo::gl {

struct CommandEntry {
    const char *name;
    void *pointer;    // the address of the command's pointer
    uint16_t section; // of kSections
};
// By name. A command that several versions or extensions have stands there once for each.
extern const std::span<const CommandEntry> kCommands;
// "GL_VERSION_3_0", "GL_ARB_sync": who has a command.
extern const std::span<const char *const> kSections;

struct ValueName {
    uint32_t value;
    const char *text;
};
extern const std::span<const ValueName> kValueNames; // by value

} // namespace kivo::gl
