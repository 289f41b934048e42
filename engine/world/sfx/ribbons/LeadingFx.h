#pragma once

#include "engine/world/sfx/ribbons/LeadingFxBase.h"

namespace kivo::world {

// A beam: strips that cross each other along the line from start to end. They can be twisted, jitter and scroll.
class LeadingFx final : public LeadingFxBase {
public:
    LeadingFx() : LeadingFxBase(SfxType::Leading) {}

    bool InitFromData(const SfxBaseData &record, int level) override;
    void SetCurTime(float time) override;
    void UpdateGeometry(const math3d::Matrix &view, const math3d::Matrix &cameraWorld) override;

    // As of the last UpdateGeometry.
    uint32_t GetQuadCount() const;
    uint32_t FillVertices(std::span<std::byte> out, uint32_t first) override;

private:
    // A cross-section of a strip, relative to the start point.
    struct Section {
        math3d::Vector3 left, right;
    };

    void AdvanceTime() override;
    void OnStateChanged(SfxState old) override;
    void Draw(render::ISceneContext &context) override { Submit(context, GetQuadCount()); }
    void PlaceSections(const math3d::Matrix3 &frame);
    float GetTextureStep() const;

    std::vector<Section> sections_; // strip after strip
    std::vector<float> torques_;    // sideways offset of each inner section
    std::vector<float> uvStarts_;   // start of the texture on each strip
    double torqueTime_ = 0;         // when torques_ were chosen; 0: choose new ones
    float rotation_ = 0;
    float scroll_ = 0;
    float sheetStart_ = 0;
    float length_ = 0; // 0: too short to be drawn
};

} // namespace kivo::world
