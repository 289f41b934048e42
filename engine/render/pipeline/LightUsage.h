/*
 * Gives the lights of one set by index, up to a capacity. An index past the end yields null, which
 * is how MakeRecords finds the end when it has no order.
 */
#pragma once

#include "engine/render/pipeline/ILightBase.h"

#include <cstddef>

namespace kivo::render {

class LightUsage final : public ILightUsage {
public:
    // The constructor allows no more than this; SetCapacity does.
    static constexpr uint32_t kLargestFirstCapacity = 20;

    explicit LightUsage(int32_t capacity = kLargestFirstCapacity);
    LightUsage(const LightUsage &) = default;
    LightUsage &operator=(const LightUsage &) = default;
    ~LightUsage() override;

    bool AddLight(ILightBase *light) override;
    bool RemoveLight(const ILightBase *light) override;
    void ClearLights() override { lights_.clear(); }
    void SetCapacity(int32_t capacity) override;
    ILightBase *GetLight(uint32_t index) const override { return index < lights_.size() ? lights_[index] : nullptr; }
    int32_t GetLightCount() const override { return int32_t(lights_.size()); }

private:
    // Not owned, and copying a usage copies only the pointers, so the lights must outlive their
    // use here.
    std::vector<ILightBase *> lights_;
    size_t capacity_;
};

} // namespace kivo::render
