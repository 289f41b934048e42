#pragma once

#include "engine/math3d/Color.h"
#include "engine/render/pipeline/ILightBase.h"

#include <memory>

namespace kivo::render {

class LightBase;

// Creates lights, assigns their ids, and keeps a list of all that exist. Main thread.
class LightRegistry {
public:
    static constexpr size_t kMaxLights = 65536;

    static LightRegistry &Instance();

    // The light gets the id that was freed last, or else a new one. Null if there is no such type, or if all ids are in
    // use.
    std::unique_ptr<ILightBase> CreateLight(LightType type);
    // For point lights that are created from now on.
    void SetPointLightRef(const math3d::Color &color) { pointLightRef_ = color; }
    void ClearPrepared();
    // Call after the renderer's switch for shadow maps has changed.
    void UpdateShadowMaps();

private:
    class Light;

    std::vector<LightBase *> lights_; // by id; null where it is free
    std::vector<int32_t> freeIds_;
    math3d::Color pointLightRef_;
};

} // namespace kivo::render
