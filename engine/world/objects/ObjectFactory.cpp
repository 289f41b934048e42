#include "engine/world/objects/ObjectFactory.h"

#include "engine/common/Hash.h"
#include "engine/world/space/SpaceObject.h"

namespace kivo::world {

uint32_t ObjectFactory::GetTypeId() const { return common::HashString(typeName_); }

void ObjectFactory::Adopt(ISpaceObject &object) {
    if (names_.HasPrefix()) object.SetName(names_.NextName());
    live_.Add(&object);
}

void ObjectFactory::Shutdown() {
    if (GetLiveCount() > 0) ReportLeaks();
    live_.ForEach(SafeReleaseWithChildren);
}

} // namespace kivo::world
