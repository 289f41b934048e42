#pragma once

#include "engine/utils/xml/XmlFields.h"

#include <optional>

// Tracks, color effects, emitters, and sprites are stored as one XML element each. In a file, it is a child of the
// root. In a string, it is the root.
namespace kivo::world2d {

// Returns the root element of a resource file. Returns nothing if the file is missing, and an empty document if it is
// damaged.
std::optional<utils::XmlDoc> ReadDocumentFile(const char *path);
// Logs what was not read from the element, or could not be used: once for each file and mistake. If the element does
// not come from a file, `path` is kText.
void LogDiagnostics(const char *noun, const char *path, const utils::XmlDoc &element);
inline constexpr char kText[] = "in a text";
// If there is no such file or element, logs an error that begins with `noun`, and returns an empty element.
utils::XmlDoc ReadElementOfFile(const char *path, const char *element, const char *noun);
utils::XmlDoc ReadElementOfText(const char *text);

// Create an element, to be filled and then saved with SaveFile or GetXmlText.
utils::XmlDoc MakeElementOfFile(const char *element);
utils::XmlDoc MakeElementOfText(const char *element);

// Writes the color as "a,r,g,b".
void SetColorAttribute(const utils::XmlDoc &element, const char *attribute, math3d::Color32 color);

} // namespace kivo::world2d
