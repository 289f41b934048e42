#pragma once

#include "engine/render/postprocess/PipelineStage.h"

namespace kivo::render {

// Creates a stage of the class that the pipeline file names. Logs a warning and returns null if the class is unknown.
std::unique_ptr<PipelineStage> CreateStage(std::string_view className);

// The container that masks the stage "color_grading" while its "mask_enable" is set: the stage changes only what was
// drawn there.
inline constexpr std::string_view kColorGradingTarget = "ColorGradingTarget";

// Blurs rectangles of the window. Its commands of the kind DrawGeometry draw them.
class AreaBlur final : public PipelineStage {
public:
    static constexpr size_t kMaxAreas = 50;

    // Ignored if there are kMaxAreas already.
    void AddArea(const math3d::IntRect &pixels);
    void ClearAreas() { areas_.clear(); }

private:
    std::unique_ptr<StageGeometry> CreateGeometry() const override;
    void SetOffsets(float width, float height) override;
    void DrawGeometry(PipelineCommandDesc &command) override;

    std::vector<math3d::IntRect> areas_;
};

} // namespace kivo::render
