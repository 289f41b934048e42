#include "engine/world/scenefile/SceneSections.h"

namespace kivo::world {

constinit SceneSections g_sceneSections = [] {
    SceneSections sections;
    return sections;
}();

} // namespace kivo::world
