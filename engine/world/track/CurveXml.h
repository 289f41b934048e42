#pragma once

#include "engine/world/track/KeyCurve.h"

namespace kivo::utils {
class XmlDoc;
}

// Reads a curve from XML: the attribute "ChangeType", and for each key a child of any name with "Time" and "Value".
// Replaces the curve's mode and adds to its keys. A missing element changes nothing.

namespace kivo::world {

void ReadCurve(const utils::XmlDoc &element, KeyCurve &curve);       // a key without a value is 1
void ReadCurve(const utils::XmlDoc &element, BoolCurve &curve);      // false
void ReadCurve(const utils::XmlDoc &element, ColorKeyCurve &curve);  // white
void ReadCurve(const utils::XmlDoc &element, VectorKeyCurve &curve); // zero

} // namespace kivo::world
