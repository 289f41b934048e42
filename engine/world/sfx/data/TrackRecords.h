#pragma once

#include "engine/world/track/SfxTrackData.h"

#include <memory>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world {

// From the child of a record's element that its "TrackType" names. Null when there is none.
std::unique_ptr<SfxTrackData> ReadTrackRecord(const utils::XmlDoc &record);

} // namespace kivo::world
