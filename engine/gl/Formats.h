#pragma once

#include "engine/gl/GLInterface.h"

#include <compare>
#include <map>

// The pixel formats that the driver supports, and how it stores them. Set up by InitGLInterface, read by all threads.

namespace kivo::gl {

struct FormatKey {
    GLenum format;
    GLenum type;
    auto operator<=>(const FormatKey &) const = default;
};

struct InternalFormatPair {
    GLenum internal = 0;
    GLenum sized = 0; // 0: only the unsized format exists
    bool operator==(const InternalFormatPair &) const = default;
};

// If this is true, the driver stores all formats as listed in platform/gl/Formats.h. On mobile devices, use the
// functions below instead.
bool HasDesktopFormats();
// Returns the internal formats for pixels of this format and type; 0 if they are not supported.
void GetInternalFormat(GLenum format, GLenum type, GLenum &internal, GLenum &sized);
bool IsFormatSupported(GLenum format, GLenum type);
bool IsCompressedFormatSupported(GLenum internal);
// The reverse: returns the pixel format of an internal format. If it is unknown, returns false and writes nothing.
bool GetFormatOfInternalFormat(GLenum internal, GLenum &format, GLenum &type);

// --- Used by InitGLInterface.

using FormatTable = std::map<FormatKey, InternalFormatPair>;
// Does nothing if the table already has an entry for this key.
inline void Add(FormatTable &table, GLenum format, GLenum type, GLenum internal, GLenum sized) {
    table.emplace(FormatKey{format, type}, InternalFormatPair{internal, sized});
}
// `sizedStorage` is true if the driver has functions that need sized formats.
FormatTable BuildFormatTable(GLInterface kind, const GLCaps &caps, bool sizedStorage);
// Reads the supported formats from the current context.
void SetUpFormats(GLInterface kind, const GLCaps &caps);

} // namespace kivo::gl
