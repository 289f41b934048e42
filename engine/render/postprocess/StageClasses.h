#pragma once

#include "engine/render/postprocess/PipelineStage.h"

namespace kivo::render {

// By the name that the pipeline's file gives its class. Null, with a warning, for one that there is not.
std::unique_ptr<PipelineStage> CreateStage(std::string_view className);

// The container whose contents choose what the stage "color_grading" changes, while its "mask_enable" is set.
inline constexpr std::string_view kColorGradingTarget = "ColorGradingTarget";

// Its commands of the kind DrawGeometry draw rectangles of the window.
class AreaBlur final : public PipelineStage {
public:
    static constexpr size_t kMostAreas = 50;

    // One more than that is ignored.
    void AddArea(const math3d::IntRect &pixels);
    void ClearAreas() { areas_.clear(); }

private:
    std::unique_ptr<StageGeometry> CreateGeometry() const override;
    void SetOffsets(float width, float height) override;
    void DrawGeometry(PipelineCommandDesc &command) override;

    std::vector<math3d::IntRect> areas_;
};

} // namespace kivo::render
