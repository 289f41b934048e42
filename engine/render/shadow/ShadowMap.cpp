#include "engine/render/shadow/ShadowMap.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/kvimage/FormatTables.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/render/D3DDevice.h"
#include "engine/render/FrameCounters.h"
#include "engine/render/resource/TextureMgr.h"
#include "engine/render/shadow/ShadowMapMgr.h"

namespace kivo::render {

// The quality of a light is -1 until it is set.
static int32_t ShadowQualityToSize(int32_t quality) {
    return quality < -1 || quality > 3 ? 0 : quality < 2 ? 512 : 1024;
}

ShadowMap::ShadowMap(const ILightBase &light) : light_(&light) { casters_.SetCamera(&camera_); }

TextureSize ShadowMap::GetSize() const { return depthTexture_ ? depthTexture_->GetSize() : TextureSize(); }

void ShadowMap::DetachLight(const ILightBase &light) {
    if (&light != light_) return;
    light_ = nullptr;
    ReleaseTargets();
}

void ShadowMap::Init() {
    ReleaseTargets();
    if (!light_ || !device::KivoDevice::Current() || D3DDevice::Instance().IsLost()) return;
    if (!CreateTargets(ShadowQualityToSize(light_->GetShadowQuality()))) ReleaseTargets();
    tried_ = true;
}

bool ShadowMap::CreateDepthTexture(TextureSize size) {
    depthTexture_ = ShadowMapMgr::Instance().TakeCachedDepthTexture(size);
    for (const image::PixelFormat format : {image::PF_D32f, image::PF_D24S8})
        if (!depthTexture_) depthTexture_ = MakeTargetTexture("shadowmap_depth", size, format);
    if (!depthTexture_)
        common::LogError("Failed to create empty texture (%d*%d),format %d!", size.width, size.height,
                         image::PixelFormatToId(image::PF_D32f));
    return depthTexture_ != nullptr;
}

void ShadowMap::ReleaseTargets() {
    tried_ = false;
    if (!depthTexture_) return;
    DropTargets();
    ShadowMapMgr::Instance().CacheDepthTexture(std::move(depthTexture_));
    TextureMgr::Instance().ReleaseUnusedTargets();
}

// A level can have hundreds of lamps, and the player sees the shadows of few at a time. There are not many suns, and
// theirs are needed again as soon as the player looks down from the sky.
bool ShadowMap::IsIdle() const {
    constexpr uint32_t kMaxIdleFrames = 60;
    return light_ && light_->GetType() == LightType::Point && g_frameNumber - castersFrame_ > kMaxIdleFrames;
}

void ShadowMap::Render() {
    const bool hasCasters = !casters_.IsEmpty();
    if (hasCasters) castersFrame_ = g_frameNumber;
    if (hasCasters && !tried_) Init();
    if (IsIdle()) ReleaseTargets();
    // The second view or second eye of a frame has no casters left, but still needs their shadows: leave the map as it
    // is.
    const bool isDue = std::exchange(drawnFrame_, g_frameNumber) != g_frameNumber || hasCasters;
    if (depthTexture_ && isDue) DrawCasters(casters_);
    casters_.Reset();
    casters_.SetCamera(&camera_);
}

} // namespace kivo::render
