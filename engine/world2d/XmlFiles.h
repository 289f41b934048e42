#pragma once

#include "engine/utils/xml/XmlFields.h"

#include <optional>

// Tracks, colour effects, emitters and sprites are one XML element each. In a file it is a child of the root; in a
// string it is the root.
namespace kivo::world2d {

// The root of a file of the resources. Nothing for a missing one, a document without an element for a broken one.
std::optional<utils::XmlDoc> ReadDocumentFile(const char *path);
// What nobody has asked the element for, or what could not be used: once for each file and slip. The path of a text
// that is no file is kText.
void WarnOfSlips(const char *noun, const char *path, const utils::XmlDoc &element);
inline constexpr char kText[] = "in a text";
// Nothing, with an error line that begins with `noun`, when there is no such file or element.
utils::XmlDoc ReadElementOfFile(const char *path, const char *element, const char *noun);
utils::XmlDoc ReadElementOfText(const char *text);

// New ones, to be filled and then saved with SaveFile or GetXmlText.
utils::XmlDoc MakeElementOfFile(const char *element);
utils::XmlDoc MakeElementOfText(const char *element);

// As "a,r,g,b".
void SetColorAttribute(const utils::XmlDoc &element, const char *attribute, math3d::Color32 color);

} // namespace kivo::world2d
