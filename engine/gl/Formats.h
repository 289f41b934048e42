#pragma once

#include "engine/gl/GLInterface.h"

#include <compare>
#include <map>

// Which pixels the driver takes, and as what it keeps them. Filled with the interface; read by all threads.

namespace kivo::gl {

struct FormatKey {
    GLenum format;
    GLenum type;
    auto operator<=>(const FormatKey &) const = default;
};

struct InternalFormatPair {
    GLenum internal = 0;
    GLenum sized = 0; // 0: there is only the unsized one
    bool operator==(const InternalFormatPair &) const = default;
};

// The driver keeps all formats as platform/gl/Formats.h says. On mobile devices the functions below have to be asked.
bool HasDesktopFormats();
// What glTexImage gets for pixels of this format and type; zeros when they are not supported.
void GetInternalFormat(GLenum format, GLenum type, GLenum &internal, GLenum &sized);
bool IsFormatSupported(GLenum format, GLenum type);
bool IsCompressedFormatSupported(GLenum internal);
// The way back. False, with nothing written, for an internal format that is not known.
bool GetFormatOfInternalFormat(GLenum internal, GLenum &format, GLenum &type);

// --- For the interface's own set-up.

using FormatTable = std::map<FormatKey, InternalFormatPair>;
// The first entry for a key stays.
inline void Add(FormatTable &table, GLenum format, GLenum type, GLenum internal, GLenum sized) {
    table.emplace(FormatKey{format, type}, InternalFormatPair{internal, sized});
}
// `sizedStorage`: the driver has commands that want sized formats.
FormatTable BuildFormatTable(GLInterface kind, const GLCaps &caps, bool sizedStorage);
// Reads both from the current context.
void SetUpFormats(GLInterface kind, const GLCaps &caps);

} // namespace kivo::gl
