/*
 * Keeps one shared copy per source address and refreshes it at each request. Copying a usage also
 * copies its lights through CopyLight, so usages with a common light share its copy. Callers hold
 * shared pointers, so removing an entry does not invalidate what they have.
 */
#include "engine/render/extended/LightCopyCache.h"

#include "engine/render/pipeline/LightBase.h"
#include "engine/render/pipeline/LightUsage.h"

#include <utility>

namespace kivo::render {

struct LightCopyCache::UsageCopy {
    LightUsage usage;
    std::vector<std::shared_ptr<LightBase>> lights; // the lights in `usage`
};

LightCopyCache &LightCopyCache::Instance() {
    static LightCopyCache &cache = *new LightCopyCache;
    return cache;
}

std::shared_ptr<LightBase> LightCopyCache::CopyLight(const ILightBase *source) {
    if (!source) return nullptr;
    const auto &light = static_cast<const LightBase &>(*source);
    std::shared_ptr<LightBase> &copy = lights_[source];
    // Assigns in place, so that earlier holders of the copy see the new values too.
    if (copy)
        *copy = light;
    else
        copy = std::make_shared<LightBase>(light);
    return copy;
}

std::shared_ptr<LightUsage> LightCopyCache::CopyLightUsage(const ILightUsage *source, bool uncached) {
    if (!source) return nullptr;
    // Only the usage itself is uncached. Its lights still come from the shared map.
    std::shared_ptr<UsageCopy> copy = uncached ? nullptr : usages_[source];
    if (!copy) copy = std::make_shared<UsageCopy>();
    if (!uncached) usages_[source] = copy;

    copy->usage = LightUsage(source->GetLightCount());
    copy->lights.clear();
    for (uint32_t index = 0; const std::shared_ptr<LightBase> light = CopyLight(source->GetLight(index)); ++index)
        if (copy->usage.AddLight(light.get())) copy->lights.push_back(light);
    // Points to the usage but shares ownership of the whole UsageCopy, which keeps the lights
    // alive.
    return {copy, &copy->usage};
}

// Take the copy out of the map before it is destroyed, because its destructor calls Remove again.
void LightCopyCache::Remove(const ILightBase &source) { const auto leaving = lights_.extract(&source); }

void LightCopyCache::Remove(const ILightUsage &source) { const auto leaving = usages_.extract(&source); }

void LightCopyCache::Clear() {
    // The members are empty before the copies are destroyed, so nested calls of Remove find
    // nothing.
    const auto usages = std::exchange(usages_, {});
    const auto lights = std::exchange(lights_, {});
}

} // namespace kivo::render
