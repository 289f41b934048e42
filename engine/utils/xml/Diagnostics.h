#pragma once

#include "engine/common/log/LogPrint.h"
#include "engine/utils/xml/XmlDoc.h"

#include <span>
#include <string>
#include <vector>

// Finds misspelled names in documents. A document records what readers have asked for. When all of it has been read,
// the rest is reported:
//
//     constexpr std::string_view kNotNeeded[] = {"<Editor>", "Light.Comment", ".Guid"};
//     xml::LogDiagnostics("Scene file", path, document, kNotNeeded);
//
//     [WARNING] Scene file town.scn: unknown element <Lihgts> (line 4)
//     [WARNING] Scene file town.scn: unknown attribute Light.Rnage (line 7)
//     [WARNING] Scene file town.scn: Light.Range cannot be "far" (line 9)
//
// A name is known if a reader has asked for it, even if it did not exist: for an attribute with any getter or
// HasAttribute, for an element with FindChild or in a path. If a reader finds a child by its index, only the reader
// knows what the child's name means. Such a child is known as soon as the reader asks for anything inside it.
//
// Getters for numbers and bools also record text that they cannot convert. For other cases, call IXmlDoc::Reject and
// Skip.

namespace kivo::xml {

// Returns the text after the colon for each mistake in the element and below it, without duplicates. `notNeeded` lists
// what this kind of file may contain although its readers ignore it: "<Element>", "Element.Attribute", or ".Attribute"
// for any element. If a reader has asked for something inside such an element, mistakes in it are still reported.
std::vector<std::string> GetDiagnostics(const utils::XmlDoc &element, std::span<const std::string_view> notNeeded = {});

// Returns only mistakes that no earlier call has returned for this path, each with the line of its first occurrence.
std::vector<std::string> TakeNewDiagnostics(std::string_view path, const utils::XmlDoc &element,
                                            std::span<const std::string_view> notNeeded);

// Logs each mistake once per file. Thread-safe.
template <int channel = KIVO_LOG_CHANNEL>
void LogDiagnostics(const char *kind, const char *path, const utils::XmlDoc &element,
                    std::span<const std::string_view> notNeeded = {}) {
    for (const std::string &diagnostic : TakeNewDiagnostics(path, element, notNeeded))
        common::LogWarning<channel>("%s %s: %s", kind, path, diagnostic.c_str());
}

} // namespace kivo::xml
