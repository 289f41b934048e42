// Packing an image into a shared texture, compared with creating a separate texture, on the real device.

#include "engine/zidaruz/hal/KivoCocosRenderer.h"
#include "tests/support/headless/HeadlessDevice.h"
#include "tests/support/uikit/KitFiles.h"
#include "uikit/base/Configuration.h"
#include "uikit/pack/PackingGroup.h"
#include "uikit/texture/Image.h"

#include <benchmark/benchmark.h>

#include <random>

namespace {

using namespace cocos2d;

// Decodes a PNG of 64 x 64 pixels. Then packs it, or creates a separate texture.
void LoadIcon(benchmark::State &state, bool packed) {
    const kivo::tests::HeadlessDevice gpu;
    kivo::zidaruz::KivoCocosRenderer::install();
    Configuration::getInstance()->gatherGPUInfo();
    std::mt19937 random(1);
    std::string rows;
    for (int i = 1; i < 65 * 64; ++i) rows += i % 65 ? "rgbywh-"[random() % 7] : ' ';
    const std::string file = kivo::tests::PictureFile(rows), name = "icon";
    MergedSpriteFrame_PackingGroup group("bench", BinPackAlgorithm_Base::findFactory("LinesDynamic"), 1024, 1);
    for (auto _ : state) {
        Image image;
        image.initWithImageData(kivo::tests::AsBytes(file));
        if (packed)
            group.removeSpriteFrame(name, group.addSpriteFrame(name, image).value());
        else
            makeRef<Texture2D>()->initWithImage(&image);
    }
}
BENCHMARK_CAPTURE(LoadIcon, packed, true)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(LoadIcon, alone, false)->Unit(benchmark::kMicrosecond);

} // namespace
