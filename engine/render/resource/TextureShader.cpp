#include "engine/common/Truncate.h"
#include "engine/common/log/LogPrint.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/SurfaceDataSharedMemory.h"
#include "engine/loading/AsyncRecordTask.h"
#include "engine/math3d/ColorChannels.h"
#include "engine/render/resource/PixelRows.h"
#include "engine/render/resource/TextureStages.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>
#include <vector>

namespace kivo::render {
namespace {

using image::SurfaceData;
using SurfaceDataPtr = std::shared_ptr<SurfaceData>;

constexpr int32_t kDataType = 3; // type of the task in recordings
constexpr image::PixelFormat kStageFormat = image::PF_A8R8G8B8;

bool IsInside(const math3d::IntRect &region, TextureSize size) {
    return region.left >= 0 && region.top >= 0 && region.left <= region.right && region.top <= region.bottom &&
           region.right <= size.width && region.bottom <= size.height;
}

// Wraps locked pixels without copying them.
SurfaceDataPtr View(const LockedPixels &pixels, image::PixelFormat format) {
    return std::make_shared<image::SurfaceDataSharedMemory>(
        image::SharedBytes(std::shared_ptr<void>(), pixels.data), 0, uint32_t(pixels.height) * uint32_t(pixels.pitch),
        format, uint32_t(pixels.width), uint32_t(pixels.height), uint32_t(pixels.pitch));
}

// Copies the largest level, in the format that stages use. Logs an error and returns null if there are no pixels.
SurfaceDataPtr ReadPixels(ITexture &texture, uint32_t *revision = nullptr) {
    LockedPixels locked;
    SurfaceDataPtr copy;
    if (texture.Lock(locked, true)) {
        const SurfaceDataPtr pixels = View(locked, texture.GetFormat());
        const bool isRight = texture.GetFormat() == kStageFormat;
        copy = isRight ? CopyPixels(*pixels, {0, 0, locked.width, locked.height}) : pixels->Convert(kStageFormat);
        if (revision) *revision = locked.revision;
        texture.Unlock();
    }
    if (!copy)
        common::LogError("TextureShader: Texture [%s] format error (%d)", texture.GetName(),
                         int(uint32_t(texture.GetFormat().Packed())));
    return copy;
}

// The stages and their target. Also the task that runs them.
class ShaderData final : public common::AsyncRecordTask {
public:
    ShaderData() { recordDataType_ = kDataType; }
    ~ShaderData() override = default;

    bool Run();
    void Execute() override { progress_.store(Run() ? 0 : -1, std::memory_order_release); }
    bool IsFor(const void *) const override { return false; }
    common::SharedString GetName() const override { return {}; }

    std::vector<TextureStage> stages;
    TexturePtr target;

private:
    static void Run(const TextureStage &stage, SurfaceData &pixels);
};

bool ShaderData::Run() {
    if (!target) {
        common::LogError("Target texture is NULL");
        return false;
    }
    uint32_t revision = 0;
    const SurfaceDataPtr pixels = ReadPixels(*target, &revision);
    if (!pixels) return false;
    for (const TextureStage &stage : stages) Run(stage, *pixels);
    return WritePixels(*target, pixels, revision);
}

void ShaderData::Run(const TextureStage &stage, SurfaceData &pixels) {
    if (stage.code == TSOP_CUSTOM) return;
    const TextureSize size{int32_t(pixels.GetWidth()), int32_t(pixels.GetHeight())};
    if (GetStageParamKind(stage.code, 1) == StageParamKind::Matrix && stage.params[1].index() == 0) return;
    if (GetStageParamKind(stage.code, 0) != StageParamKind::Texture) {
        // If the largest levels of a file were skipped, it has fewer pixels than its size says.
        const math3d::IntRect region{stage.region.left, stage.region.top, std::min(stage.region.right, size.width),
                                     std::min(stage.region.bottom, size.height)};
        if (IsInside(region, size)) RunStage(stage, region, nullptr, pixels);
        return;
    }
    const auto *texture = std::get_if<TexturePtr>(&stage.params[0]);
    const SurfaceDataPtr source = texture && *texture ? ReadPixels(**texture) : nullptr;
    if (!source) return;
    const auto width = int32_t(source->GetWidth()), height = int32_t(source->GetHeight());
    math3d::IntRect region = stage.region;
    if (region.left == region.right && region.top == region.bottom)
        region = {region.left, region.top, region.left + width, region.top + height};
    // The part of the region that is inside the target. The target may have been set after the stage.
    const int32_t columns = std::min(region.right, size.width) - region.left;
    const int32_t rows = std::min(region.bottom, size.height) - region.top;
    if (columns == width && rows == height) { // the region itself may reach beyond both
        region = {region.left, region.top, region.left + width, region.top + height};
        return RunStage(stage, region, source.get(), pixels);
    }
    common::LogError("TextureShader: Texture [%s] size (%d*%d) not match (%d*%d)", (*texture)->GetName(), width, height,
                     columns, rows);
}

class TextureShader final : public ITextureShader {
public:
    bool AddStage(uint32_t typeOrCode, const math3d::IntRect &region) override;
    void ClearStages() override { data_->stages.clear(); }
    void SetTarget(ITexture *texture) override { data_->target = Hold(texture); }

    void SetTextureParam(int32_t stage, int32_t param, ITexture *texture) override {
        if (TextureStage::Param *target = Find(stage, param, StageParamKind::Texture)) *target = Hold(texture);
    }
    void SetColorParam(int32_t stage, int32_t param, const float (&rgba)[4]) override {
        if (TextureStage::Param *target = Find(stage, param, StageParamKind::Color)) *target = std::to_array(rgba);
    }
    void SetColorParamU32(int32_t stage, int32_t param, uint32_t argb) override;
    void SetFloatParam(int32_t stage, int32_t param, float) override { Find(stage, param, kFloat); }
    void SetMatrixParam(int32_t stage, int32_t param, const float (&matrix)[16]) override {
        if (TextureStage::Param *target = Find(stage, param, StageParamKind::Matrix)) *target = std::to_array(matrix);
    }
    void SetHSLParam(int32_t stage, int32_t param, const float (&hsl)[3]) override;
    bool Execute(common::AsyncPriority priority, common::AsyncData **task) override;

private:
    static constexpr auto kFloat = StageParamKind(5); // no stage takes one

    TextureStage::Param *Find(int32_t stage, int32_t param, StageParamKind kind);

    std::unique_ptr<ShaderData> data_ = std::make_unique<ShaderData>();
};

bool TextureShader::AddStage(uint32_t typeOrCode, const math3d::IntRect &region) {
    TextureStage stage{.region = region};
    constexpr TextureSize any{1 << 24, 1 << 24}; // more than a device has
    if (!FindStageCode(typeOrCode, stage.code) || !IsInside(region, data_->target ? data_->target->GetSize() : any))
        return false;
    data_->stages.push_back(std::move(stage));
    return true;
}

TextureStage::Param *TextureShader::Find(int32_t stage, int32_t param, StageParamKind kind) {
    if (stage < 0 || size_t(stage) >= data_->stages.size()) {
        common::LogError("stage index %d error", stage);
        return nullptr;
    }
    TextureStage &found = data_->stages[size_t(stage)];
    if (GetStageParamKind(found.code, param) == kind) return &found.params[param];
    constexpr const char *kinds[] = {"", "Texture", "Color", "Matrix", "HSL Vector", "Float"};
    common::LogError("stage %d param %d require a %s", stage, param, kinds[size_t(kind)]);
    return nullptr;
}

void TextureShader::SetColorParamU32(int32_t stage, int32_t param, uint32_t argb) {
    const auto [r, g, b, a] = math3d::ToChannels(argb);
    SetColorParam(stage, param, {r, g, b, a});
}

void TextureShader::SetHSLParam(int32_t stage, int32_t param, const float (&hsl)[3]) {
    TextureStage::Param *target = Find(stage, param, StageParamKind::HSL);
    if (!target) return;
    constexpr int32_t one = 32768, most = 1000 * one; // far more than any picture needs, without overflow
    TextureStage::HSL fixed;
    for (size_t i = 0; i < 3; ++i) fixed[i] = common::TruncateWithin(hsl[i] * one, -most, most);
    *target = fixed;
}

bool TextureShader::Execute(common::AsyncPriority priority, common::AsyncData **task) {
    if (priority == common::AsyncPriority::None || !task) return data_->Run();
    data_->priority = priority;
    *task = std::exchange(data_, std::make_unique<ShaderData>()).release();
    return true;
}

} // namespace

std::unique_ptr<ITextureShader> CreateTextureShader() { return std::make_unique<TextureShader>(); }

} // namespace kivo::render
