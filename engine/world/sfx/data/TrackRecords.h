#pragma once

#include "engine/world/track/SfxTrackData.h"

#include <memory>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world {

// Reads the child element that the record's "TrackType" selects. Null if there is none.
std::unique_ptr<SfxTrackData> ReadTrackRecord(const utils::XmlDoc &record);

} // namespace kivo::world
