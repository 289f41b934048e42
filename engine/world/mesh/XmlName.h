#pragma once

#include "engine/utils/xml/XmlDoc.h"

namespace kivo::world::xml {

// For documents whose elements are named after what they describe.
inline std::string Name(const utils::XmlDoc &element) {
    char name[256];
    element->GetName(name, {});
    return name;
}

} // namespace kivo::world::xml
