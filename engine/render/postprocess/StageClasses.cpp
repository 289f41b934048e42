// The classes of stages. Each sets the shader parameters of its commands, which are numbered in the order of the
// pipeline file.
#include "engine/render/postprocess/StageClasses.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/math3d/Angles.h"
#include "engine/render/RenderSwitches.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/postprocess/PipelineTargets.h"
#include "engine/render/postprocess/VolumetricFogStep.h"
#include "engine/utils/IUtils.h"
#include "engine/utils/xml/XmlFields.h"

#include <cmath>

namespace kivo::render {

namespace {

using Floats = std::vector<float>;

// Appends one row of four floats, so an array of N rows holds 4 * N values. The last one is always
// 0.
void AddRow(Floats &rows, float x, float y, float z = 0) { rows.insert(rows.end(), {x, y, z, 0}); }

// The density of the normal distribution. Its peak depends on `sigma`, which must not be 0: for
// 0.8 it is about 0.499. The callers scale the result with a factor of their own.
float GaussianWeight(float x, float mean, float sigma) {
    return std::exp(-(x - mean) * (x - mean) / (2 * sigma * sigma)) / std::sqrt(math3d::kTurn * sigma * sigma);
}

// Adds nothing to the base class, so "Distortion" and "Base" behave alike.
class Distortion final : public PipelineStage {};

class Bloom final : public PipelineStage {
    void SetOffsets(float width, float height) override {
        // One unit is two pixels as a share of the size. With a width of 1024, the step -1.5
        // becomes -3 / 1024, so the 16 samples lie 1 and 3 pixels to each side of the center.
        const float tu = 2 / width, tv = 2 / height;
        constexpr float kSteps[] = {-1.5f, -0.5f, 0.5f, 1.5f};
        Floats downSample, across, down, weights;
        for (float x : kSteps)
            for (float y : kSteps) AddRow(downSample, x * tu, y * tv);
        // Small whole numbers are exact as floats, so this runs exactly five times. The offsets
        // and weights are plain floats here, not rows of four.
        for (float step = -2; step <= 2; ++step) {
            across.push_back(step * tu);
            down.push_back(step * tv);
            // Gives about 0.091, 0.164, 0.199, 0.164 and 0.091. They add up to about 0.71, not 1.
            weights.push_back(GaussianWeight(step * 0.5f, 0, 0.8f) * 0.4f);
        }
        SetParam(0, "DownSampleOffsets", downSample);
        SetParam(1, "HorizontalBloomSampleOffsets", across);
        SetParam(1, "HorizontalBloomWeights", weights);
        SetParam(2, "VerticalBloomSampleOffsets", down);
        SetParam(2, "VerticalBloomWeights", weights);
    }
};

class DofDX final : public PipelineStage {
    // Evenly distributed over a disc.
    static constexpr math3d::Vector2 kTaps[] = {
        {-0.326212f, -0.405805f}, {-0.840144f, -0.07358f}, {-0.695914f, 0.457137f}, {-0.203345f, 0.620716f},
        {0.96234f, -0.194983f},   {0.473434f, -0.480026f}, {0.519456f, 0.767022f},  {0.185461f, -0.893124f},
        {0.507431f, 0.064425f},   {0.89642f, 0.412458f},   {-0.32194f, -0.932615f}, {-0.791559f, -0.597705f}};

    void SetOffsets(float width, float height) override {
        Floats taps;
        // Each tap is less than one pixel from the center. Dividing by the size turns the pixels
        // into texture coordinates.
        for (const auto [x, y] : kTaps) AddRow(taps, x / width, y / height);
        SetParam(0, "filterTaps", taps);
    }
};

class GaussanBlur final : public PipelineStage {
    void ReadParameters(const utils::XmlDoc &element) override {
        // Without this, reading the element again would append to the old kernel.
        kernelTexts_.clear();
        xml::ForEachChild(element, "Kernels", [&](const utils::XmlDoc &entry) {
            // The texts are stored unevaluated, because they may refer to the size, which is not
            // known before SetOffsets.
            for (const char *name : {"x", "y", "z", "w"}) kernelTexts_.push_back(xml::String(entry, name));
        });
    }

    void SetOffsets(float width, float height) override {
        const Floats kernel = kernelTexts_.empty() ? MakeKernel(width) : EvaluateKernel(width, height);
        // Both commands get the same array. Without entries in the file it is the built-in kernel
        // of 13 rows, otherwise one row for each entry.
        for (int32_t command : {0, 1}) SetParam(command, "PixelKernelWeight", kernel);
    }

    // A Gaussian curve with a standard deviation of 2 pixels.
    static Floats MakeKernel(float width) {
        constexpr float kWeights[] = {0.199471f, 0.176033f, 0.120985f, 0.064759f, 0.026995f, 0.008764f, 0.002216f};
        Floats kernel;
        // Mirrors the seven weights around step 0, so 13 rows add up to about 0.999 and the
        // brightness hardly changes. Each row holds the offset in x, 0 in y and the weight in z.
        // With a width of 1200, the first row is -0.005, 0, 0.002216, 0.
        for (int step = -6; step <= 6; ++step) AddRow(kernel, float(step) / width, 0, kWeights[std::abs(step)]);
        return kernel;
    }

    // Empty if a text is not a valid expression, which is logged.
    Floats EvaluateKernel(float width, float height) const {
        common::LogPrint(0,
                         "Custom Gaussian Blur Kernel Size is %d, make sure effect(.kfx, .ps, .vs) Variable "
                         "PixelKernelWeight is of the same size.",
                         int(kernelTexts_.size() / 4));
        const utils::IUtils *utils = common::g_interfaces.utils;
        const utils::Variable variables[] = {{"VIEWPORT_WIDTH", width}, {"VIEWPORT_HEIGHT", height}, {}};
        Floats kernel;
        for (const std::string &text : kernelTexts_) {
            double value;
            // One bad text drops the whole kernel, because leaving out a single value would shift
            // all values after it into the wrong columns.
            if (!utils || !utils->Evaluate(text.c_str(), variables, value)) return {};
            kernel.push_back(float(value));
        }
        return kernel;
    }

    std::vector<std::string> kernelTexts_; // four for each entry
};

class LenDirty final : public PipelineStage {
    void SetDefaults() override {
        SetParam(0, "_Gain", {4.0f});
        SetParam(0, "_Threshold", {0.8f});
        SetParam(4, "_BloomIntensity", {0.5f});
        SetParam(4, "_Dirtiness", {0.5f});
        SetParam(4, "_BloomColor", {1, 1, 1, 1});
    }

    void SetOffsets(float width, float height) override {
        // The three commands differ only in direction: one pixel along both axes, then down only,
        // then across only.
        SetParam(1, "_Offset", {1 / width, 1 / height, 0, 0});
        SetParam(2, "_Offset", {0, 1 / height, 0, 0});
        SetParam(3, "_Offset", {1 / width, 0, 0, 0});
    }
};

class ColorGrading final : public PipelineStage {
    // Without "mask_enable" the mask is white, and the stage changes the whole picture. So it must run even if nothing
    // was drawn into the mask.
    bool NeedsContents(const PipelineTargetDesc &container) const override {
        // For other containers the stage still depends on something having been drawn.
        return container.name != kColorGradingTarget;
    }

    // Sets the size first. Otherwise the first frame with a new lookup table would use the size of the old one.
    void RunCommands() override {
        if (const IMaterial *material = GetMaterial(0)) {
            const ITexture *table = material->GetTexture("texture_lut");
            // Without a usable table the size is 0. Otherwise it is the width of the texture.
            const int32_t size = table && table->GetType() != TextureKind::Null ? table->GetSize().width : 0;
            ParamValue value = (*material->GetParamTable())["lut_size"];
            // An effect may declare "lut_size" as a float or as an integer. If it does not accept
            // a float, the integer is set.
            if (!value.SetFloat(float(size))) value.SetInt(size);
        }
        // The base class runs the commands, so leaving this out would draw nothing.
        PipelineStage::RunCommands();
    }
};

// Draws only within the box around all glowing objects. There is no box while "box_mat" is the identity matrix.
class Glow final : public PipelineStage {
    std::unique_ptr<StageGeometry> CreateGeometry() const override { return StageGeometry::MakeBox(); }

    // Also false if the effect has no such matrix.
    static bool HasBox(const IMaterial &material) {
        float matrix[16];
        if (!material.GetParamTable()->GetMatrix("box_mat", matrix)) return false;
        // In a 4 x 4 matrix, the indices 0, 5, 10 and 15 form the diagonal. These are compared
        // with 1 and the others with 0, and one difference above the tolerance is enough.
        for (size_t i = 0; i < std::size(matrix); ++i)
            if (std::abs(matrix[i] - (i % 5 ? 0.f : 1.f)) > 1e-4f) return true;
        return false;
    }

    void DrawGeometry(PipelineCommandDesc &command) override {
        // HasBox is checked first, so the target is not even bound when there is nothing to draw.
        if (HasBox(*command.material) && BindTarget(command)) command.geometry->Draw(*command.material);
    }
};

class VolumetricFogStage final : public PipelineStage {
    void Init(const utils::XmlDoc &element) override {
        // Read before the base class initializes itself, so the value is in place before anything
        // there could need it. Activate passes it on.
        scalar_ = xml::Float(element, "scalar");
        PipelineStage::Init(element);
    }

    void Activate() override { VolumetricFogStep::Instance().Enable(scalar_); }
    void Deactivate() override { VolumetricFogStep::Instance().Disable(); }

    bool BindStageTargets(const PipelineTargetDesc &input, const PipelineTargetDesc *output) override {
        // Without fog volumes this returns false before the base class binds anything.
        return VolumetricFogStep::Instance().GetVolumeCount() && PipelineStage::BindStageTargets(input, output);
    }

    float scalar_ = 0.5f; // size of the fog's depth textures, relative to the window
};

template <class Class>
std::unique_ptr<PipelineStage> Make() {
    // Gives each class a function of the same type, so that the table below can store plain
    // pointers to them.
    return std::make_unique<Class>();
}

// The names must match the class names in the pipeline file exactly, including case and spelling.
// "Glow" and "Halo" create the same class.
constexpr std::pair<std::string_view, std::unique_ptr<PipelineStage> (*)()> kClasses[] = {
    {"Base", Make<PipelineStage>},
    {"Bloom", Make<Bloom>},
    {"Dof_DX", Make<DofDX>},
    {"AreaBlur", Make<AreaBlur>},
    {"Glow", Make<Glow>},
    {"Halo", Make<Glow>},
    {"Distortion", Make<Distortion>},
    {"ColorGrading", Make<ColorGrading>},
    {"GaussanBlur", Make<GaussanBlur>},
    {"LenDirty", Make<LenDirty>},
    {"VolumetricFog", Make<VolumetricFogStage>},
};

} // namespace

std::unique_ptr<PipelineStage> CreateStage(std::string_view className) {
    for (const auto &[name, make] : kClasses)
        if (name == className) return make();
    // The name is copied because a string_view need not end with a null character, which %s
    // requires. Callers must expect null for an unknown class.
    common::LogWarning("Unknown pipeline stage class [%s]", std::string(className).c_str());
    return nullptr;
}

// --- AreaBlur

void AreaBlur::AddArea(const math3d::IntRect &pixels) {
    // Areas beyond the limit are dropped silently. The geometry and the array in DrawGeometry both
    // have room for exactly `kMaxAreas`, so both rely on this check.
    if (areas_.size() < kMaxAreas) areas_.push_back(pixels);
}

std::unique_ptr<StageGeometry> AreaBlur::CreateGeometry() const {
    return StageGeometry::MakeQuads(MaskPositionT, kMaxAreas);
}

void AreaBlur::SetOffsets(float width, float height) {
    Floats kernel;
    // Makes 15 rows, each with the same step in x and in y, so one array can serve a pass in
    // either direction. The weight in z falls from about 0.1 at the center to 0.046 at both ends,
    // and all of them add up to about 1.15.
    for (float step = -7; step <= 7; ++step)
        AddRow(kernel, step / width, step / height, GaussianWeight(step / 7, 0, 0.8f) * 0.2f);
    for (int32_t command : {1, 2}) SetParam(command, "GaussianBlurParam", kernel);
}

void AreaBlur::DrawGeometry(PipelineCommandDesc &command) {
    // Without areas nothing is bound or drawn.
    if (areas_.empty() || !BindTarget(command)) return;
    const auto width = float(g_renderSwitches.viewport.width), height = float(g_renderSwitches.viewport.height);
    // Turns viewport pixels into shares from 0 to 1. With a width of 1920, pixel 480 becomes 0.25,
    // and pixel 2400 is limited to 1. An area entirely outside the viewport shrinks to nothing.
    const auto share = [](int32_t pixel, float of) { return std::clamp(float(pixel) / of, 0.f, 1.f); };
    std::array<math3d::Rect, kMaxAreas> parts;
    std::ranges::transform(areas_, parts.begin(), [&](const math3d::IntRect &area) {
        return math3d::Rect{share(area.left, width), share(area.top, height), share(area.right, width),
                            share(area.bottom, height)};
    });
    // Passes only the entries filled above, since the rest of the array is not set.
    DrawParts(command, std::span(parts).first(areas_.size()));
}

} // namespace kivo::render
