#pragma once

#include "engine/render/shadow/ShadowMap.h"

namespace kivo::render {

// A point light's distances, as shares of its range, in one texture: on the right what lies below the light, and on the
// left, if its shadow is duplex, what lies above.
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
