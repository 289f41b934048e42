#pragma once

#include "engine/world/sfx/ColorFader.h"
#include "engine/world/sfx/draw/GeometrySfxBase.h"
#include "engine/world/sfx/draw/SfxQuads.h"

namespace kivo::world {

// One picture at its node, facing the camera or a direction. It fades in when it starts and out when it stops.
class SpriteFx final : public GeometrySfxBase {
public:
    SpriteFx() : GeometrySfxBase(SfxType::Sprite) {}

    bool InitFromData(const SfxBaseData &record, int level) override;
    float GetSortDistance(const math3d::Vector3 &eye) const override;
    void UpdateGeometry(const math3d::Matrix &view, const math3d::Matrix &cameraWorld) override;

private:
    void OnStateChanged(SfxState old) override;
    bool CanFinish() const override;
    bool CanMergeRender() const override;
    void Draw(render::ISceneContext &context) override;
    uint32_t FillVertices(std::span<std::byte> out, uint32_t first) override;
    float GetSheetTime() const override;

    float GetAngle() const;
    math3d::Matrix3 GetOrientation(const math3d::Matrix &cameraWorld) const;
    math3d::Color32 GetColor() const;
    SheetFrame GetFrame() const;

    SfxQuadWriter writer_;
    SfxQuad quad_ = {};
    math3d::Color32 color_;
    std::optional<ColorFader> fader_;
    float heightRatio_ = 1;
    float phase_ = 0; // where in its sheet it starts, 0 to 1
    float startRotation_ = 0;
};

} // namespace kivo::world
