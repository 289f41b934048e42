/*
 * Tracks living objects by slot: Adopt stores the index in the object, and RemoveLive uses it to
 * clear the entry without a search.
 */
#include "engine/world/objects/ObjectFactory.h"

#include "engine/common/Hash.h"
#include "engine/world/script/ScriptThreads.h"
#include "engine/world/space/SpaceObject.h"

namespace kivo::world {

uint32_t ObjectFactory::GetTypeId() const { return common::HashString(typeName_); }

void ObjectFactory::Adopt(ISpaceObject &object) {
    if (names_.HasPrefix()) object.TakeName(names_.NextName());
    // Remove the gaps when there are too many, but never while Shutdown loops over the list.
    if (constexpr size_t kFew = 64; !isShuttingDown_ && live_.size() > kFew + 2 * size_t(liveCount_)) {
        std::erase(live_, nullptr);
        for (size_t i = 0; i < live_.size(); ++i) live_[i]->GetFactorySlot() = int32_t(i);
    }
    object.GetFactorySlot() = int32_t(live_.size());
    live_.push_back(&object);
    ++liveCount_;
}

void ObjectFactory::RemoveLive(ISpaceObject &object) {
    // Resetting the slot to -1 makes a second call do nothing.
    const int32_t slot = std::exchange(object.GetFactorySlot(), -1);
    if (slot < 0) return;
    // Not erased, because that would shift the slots of later objects.
    live_[size_t(slot)] = nullptr;
    --liveCount_;
}

void ObjectFactory::Shutdown() {
    if (GetLiveCount() > 0 && !AreScriptThreadsLeft()) ReportLeaks();
    isShuttingDown_ = true;
    ForEachLive(SafeReleaseWithChildren);
    isShuttingDown_ = false;
}

} // namespace kivo::world
