#pragma once

#include "engine/math3d/Color.h"
#include "engine/render/pipeline/ILightBase.h"

#include <memory>

namespace kivo::render {

class LightBase;

// Makes lights, gives them their ids and knows them for as long as their owners keep them. Main thread.
class LightRegistry {
public:
    static constexpr size_t kMostLights = 65536;

    static LightRegistry &Instance();

    // With the id that was freed last, or else the next one. Null for a type that there is not, and when all ids are
    // taken.
    std::unique_ptr<ILightBase> CreateLight(LightType type);
    // For the point lights that are made from now on.
    void SetPointLightRef(const math3d::Color &color) { pointLightRef_ = color; }
    void ClearPrepared();
    // The renderer's switch for them has changed.
    void UpdateShadowMaps();

private:
    class Light;

    std::vector<LightBase *> lights_; // by id; null where it is free
    std::vector<int32_t> freeIds_;
    math3d::Color pointLightRef_;
};

} // namespace kivo::render
