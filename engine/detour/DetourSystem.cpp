/*
 * Keeps the list of live scene navigations, so that they can be released together or drop their
 * device resources. Segments are handed out without being tracked.
 */
#include "engine/detour/DetourSystem.h"

#include "engine/common/log/LogPrint.h"
#include "engine/detour/SceneDetour.h"
#include "engine/detour/build/DetourSegment.h"

namespace kivo::detour {

DetourSystem &DetourSystem::Instance() {
    // Never deleted, so it stays usable while other static objects are destroyed.
    static DetourSystem &system = *new DetourSystem;
    return system;
}

// Release takes the navigation out of the list through RemoveSceneDetour, which is what ends the
// loop.
void DetourSystem::ReleaseAll() {
    if (!navigations_.empty())
        common::LogWarning("When release,There're %d scns in detour !", int(navigations_.size()));
    while (!navigations_.empty()) navigations_.back()->Release();
}

ISceneDetour *DetourSystem::CreateSceneDetour(world::IScene *owner) {
    return navigations_.emplace_back(new SceneDetour(owner));
}

IDetourSegment *DetourSystem::CreateDetourSegment() { return new DetourSegment; }

void DetourSystem::Prerelease() { std::ranges::for_each(navigations_, &SceneDetour::Prerelease); }

} // namespace kivo::detour
