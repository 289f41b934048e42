#pragma once

#include "engine/utils/xml/XmlDoc.h"

namespace kivo::render {

// A text or binary XML file among the game's resources. Holds nothing when it is missing or broken.
utils::XmlDoc LoadXmlResource(std::string_view path);

// The root's child of that name, or else the root itself if it has the name: files come in both forms.
utils::XmlDoc FindSection(const utils::XmlDoc &root, std::string_view name);

} // namespace kivo::render
