/*
 * Hands out lights whose ids are slots in one table. Each light enters itself on construction and
 * leaves on destruction, so the loops over the table must skip empty slots.
 */
#include "engine/render/pipeline/LightRegistry.h"

#include "engine/render/pipeline/LightBase.h"

namespace kivo::render {

// Occupies its id as long as it exists.
class LightRegistry::Light final : public LightBase {
public:
    Light(LightRegistry &registry, LightType type, int32_t id) : LightBase(type, id), registry_(registry) {
        registry_.lights_[size_t(id)] = this;
    }
    // GetId() still works here because the base part is destroyed after this body.
    ~Light() override {
        registry_.lights_[size_t(GetId())] = nullptr;
        registry_.freeIds_.push_back(GetId());
    }

private:
    LightRegistry &registry_;
};

LightRegistry &LightRegistry::Instance() {
    static LightRegistry &registry = *new LightRegistry; // lights may outlive any static object
    return registry;
}

std::unique_ptr<ILightBase> LightRegistry::CreateLight(LightType type) {
    if (type < LightType::Point || type > LightType::Directional) return nullptr;
    // With three slots and no free id, this queues id 3 and adds slot 3.
    if (freeIds_.empty()) {
        if (lights_.size() >= kMaxLights) return nullptr;
        freeIds_.push_back(int32_t(lights_.size()));
        lights_.emplace_back();
    }
    auto light = std::make_unique<Light>(*this, type, freeIds_.back());
    // Taken off only now, so that the id stays free if make_unique throws.
    freeIds_.pop_back();
    light->SetPointLightRef(pointLightRef_);
    return light;
}

void LightRegistry::ClearPrepared() {
    for (LightBase *light : lights_)
        if (light) light->ClearPrepared();
}

void LightRegistry::UpdateShadowMaps() {
    for (LightBase *light : lights_)
        if (light) light->UpdateShadowMap();
}

} // namespace kivo::render
