#pragma once

#include <memory>
#include <unordered_map>

namespace kivo::render {

class ILightBase;
class ILightUsage;
class LightBase;
class LightUsage;

// Copies of lights, for copied render contexts and scenes. There is one copy per source, which is updated each time it
// is requested. A copy may outlive its source. Main thread only.
class LightCopyCache {
public:
    static LightCopyCache &Instance();

    // Both return null if the source is null. The copy of a light has the same id and shares the shadow map.
    std::shared_ptr<LightBase> CopyLight(const ILightBase *source);
    // Copies only the first 20 lights. An uncached copy is always new, and only the caller uses it.
    std::shared_ptr<LightUsage> CopyLightUsage(const ILightUsage *source, bool uncached);

    // Call when the source is destroyed, so that another object at the same address gets a new copy.
    void Remove(const ILightBase &source);
    void Remove(const ILightUsage &source);
    void Clear();

private:
    struct UsageCopy;

    std::unordered_map<const ILightBase *, std::shared_ptr<LightBase>> lights_;
    std::unordered_map<const ILightUsage *, std::shared_ptr<UsageCopy>> usages_;
};

} // namespace kivo::render
