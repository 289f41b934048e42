#pragma once

#include "engine/common/log/LogPrint.h"
#include "engine/utils/xml/XmlDoc.h"

#include <span>
#include <string>
#include <vector>

// What the author of a document has misspelt. Documents remember what they have been asked for; once all of one has
// been read, the rest is told:
//
//     constexpr std::string_view kNotNeeded[] = {"<Editor>", "Light.Comment", ".Guid"};
//     xml::WarnOfSlips("Scene file", path, document, kNotNeeded);
//
//     [WARNING] Scene file town.scn: <Lihgts> means nothing here (line 4)
//     [WARNING] Scene file town.scn: Light.Rnage means nothing here (line 7)
//     [WARNING] Scene file town.scn: Light.Range cannot be "far" (line 9)
//
// A name is known once somebody has asked for it, whether it was there or not: an attribute by any getter or
// HasAttribute, an element by FindChild or in a path. Of a child that is reached by its index only the reader knows
// what its name means: it counts as known as soon as anything in it is asked for, and not by its name alone.
//
// A getter of numbers or bools notes a text that is none. For the rest there are IXmlDoc::Reject and Skip.

namespace kivo::xml {

// The text after the colon for each slip in the element and below, each once. `notNeeded` is what the kind of file has
// and its readers may leave alone: "<Element>", "Element.Attribute", or ".Attribute" of any element. Where somebody has
// looked into such an element, slips in it are told all the same.
std::vector<std::string> ListSlips(const utils::XmlDoc &element, std::span<const std::string_view> notNeeded = {});

// Those that no earlier call has taken from a file of that path, with the line where each comes first.
std::vector<std::string> TakeNewSlips(std::string_view path, const utils::XmlDoc &element,
                                      std::span<const std::string_view> notNeeded);

// Once for each file and slip. Any thread.
template <int channel = KIVO_LOG_CHANNEL>
void WarnOfSlips(const char *kind, const char *path, const utils::XmlDoc &element,
                 std::span<const std::string_view> notNeeded = {}) {
    for (const std::string &slip : TakeNewSlips(path, element, notNeeded))
        common::LogWarning<channel>("%s %s: %s", kind, path, slip.c_str());
}

} // namespace kivo::xml
