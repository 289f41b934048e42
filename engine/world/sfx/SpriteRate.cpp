#include "engine/world/sfx/SpriteRate.h"

#include "engine/common/Truncate.h"
#include "engine/render/resource/ITexture.h"
#include "engine/world/sfx/SfxBase.h"
#include "engine/world/sfx/data/SfxBaseData.h"

namespace kivo::world {

void CheckSpriteRate(bool atOwnSpeed, const render::ITexture &sheet, float sequenceLength, float rate,
                     const SfxBase &effect) {
    constexpr int kMinFrames = 4;
    constexpr float kSmoothRate = 15;
    const auto frames = float(sheet.GetFrameCount());
    const float perSecond = atOwnSpeed ? frames * 1000 / sheet.GetTimeLength() * rate : frames / sequenceLength;
    if (frames >= kMinFrames && perSecond >= kSmoothRate)
        common::LogWarning("spr frame per second is %d, spr blend is not needed:%s %s",
                           common::Truncate<int>(perSecond), effect.GetResName().c_str(),
                           effect.GetRecord().name.c_str());
}

} // namespace kivo::world
