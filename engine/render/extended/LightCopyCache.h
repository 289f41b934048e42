#pragma once

#include <memory>
#include <unordered_map>

namespace kivo::render {

class ILightBase;
class ILightUsage;
class LightBase;
class LightUsage;

// The lights of copied render contexts and scenes: one copy for each source, brought up to date whenever it is asked
// for. Who has a copy may keep it after its source's end. Main thread.
class LightCopyCache {
public:
    static LightCopyCache &Instance();

    // Both give null for null. A light's copy has its id and shares its shadow map.
    std::shared_ptr<LightBase> CopyLight(const ILightBase *source);
    // Of its first 20 lights. An uncached one is always new, and the caller's alone.
    std::shared_ptr<LightUsage> CopyLightUsage(const ILightUsage *source, bool uncached);

    // It is ending: another at its address will get another copy.
    void Forget(const ILightBase &source);
    void Forget(const ILightUsage &source);
    void Clear();

private:
    struct UsageCopy;

    std::unordered_map<const ILightBase *, std::shared_ptr<LightBase>> lights_;
    std::unordered_map<const ILightUsage *, std::shared_ptr<UsageCopy>> usages_;
};

} // namespace kivo::render
