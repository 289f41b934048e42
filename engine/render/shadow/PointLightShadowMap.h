#pragma once

#include "engine/render/shadow/ShadowMap.h"

namespace kivo::render {

// Shadow map of a point light: distances as fractions of the light's range. The right half of the texture shows what is
// below the light. The left half shows what is above, if the light's shadow is duplex.
class PointLightShadowMap final : public ShadowMap {
public:
    explicit PointLightShadowMap(const ILightBase &light) : ShadowMap(light) {}
    ~PointLightShadowMap() override { ReleaseTargets(); }

    ITexture *GetShadowTexture() const override {
        return halves_[0].target ? halves_[0].target->GetTexture() : nullptr;
    }

private:
    struct Half {
        OwnedTarget target;
        bool needsClear = true;
    };

    bool CreateTargets(int32_t side) override;
    void DropTargets() override { halves_ = {}; }
    void DrawCasters(const SceneContext &casters) override;

    std::array<Half, 2> halves_; // left and right
};

} // namespace kivo::render
