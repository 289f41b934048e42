/*
 * Checks that the cache returns blocks of device numbers for state descriptions, that equal
 * descriptions share a block, and that StateSlots passes the blocks on to a device. The first
 * tests compare the numbers directly. The last one sets slots, applies them, draws, and reads the
 * states that the recording device noted for that call.
 */
#include "engine/render/effect/StatesCache.h"

#include "engine/render/effect/StateSlots.h"
#include "tests/support/device/RecordingDevice.h"

#include <gmock/gmock.h>

namespace kivo::render {
namespace {

using namespace fx;
using testing::ElementsAre;

std::vector<uint32_t> Values(const StatesPtr &states) { return {states->values, states->values + states->count}; }

TEST(StatesCacheTest, PresetsHaveTheNumbersOfTheDevice) {
    const StatesCache &cache = StatesCache::Instance();
    EXPECT_THAT(Values(cache.GetRasterizerPreset()), ElementsAre(0, 2, 1, 0));
    EXPECT_THAT(Values(cache.GetDepthPreset(DepthPreset::TestAndWrite)), ElementsAre(1, 0, 1));
    EXPECT_THAT(Values(cache.GetDepthPreset(DepthPreset::Test)), ElementsAre(1, 0, 0));
    EXPECT_THAT(Values(cache.GetDepthPreset(DepthPreset::Off)), ElementsAre(0, 0, 0));
    EXPECT_THAT(Values(cache.GetStencilPreset()), ElementsAre(255, 255, 0, 0, 0, 0, 6, 255, 255, 0, 0, 0, 0, 6));
    EXPECT_THAT(Values(cache.GetSamplerPreset()), ElementsAre(1, 1, 1, 0, 1, 1, 0, 0));
    const std::pair<int, int> factors[] = {{6, 7}, {6, 7}, {6, 1}, {4, 0}, {2, 3}};
    // The presets form two rounds of five with the same factors, and the rounds differ in the last
    // number. Preset 7, for example, is enabled, has the factors 6 and 1 from entry 7 % 5 = 2, and
    // ends in 7 instead of 15.
    for (int i = 0; i < 10; ++i)
        EXPECT_THAT(
            Values(cache.GetBlendPreset(BlendPreset(i))),
            ElementsAre(i % 5 != 0, 0, factors[i % 5].first, factors[i % 5].second, 0, 0, 6, 7, 0, i < 5 ? 15 : 7));
}

TEST(StatesCacheTest, OnlyEqualDescriptionsShareABlock) {
    StatesCache &cache = StatesCache::Instance();
    // Blocks are compared by pointer, so a description that equals a preset must yield the
    // preset's own block.
    EXPECT_EQ(cache.GetBlendStates({.enable = true}), cache.GetBlendPreset(BlendPreset::Alpha));
    EXPECT_EQ(cache.GetSamplerStates({.lodBias = -1}), cache.GetSamplerStates({.lodBias = -1}));
    EXPECT_NE(cache.GetSamplerStates({.lodBias = -1}), cache.GetSamplerStates({.lodBias = 1}));
    // The second description has a value that is too large for its state, so both are packed into the same key.
    EXPECT_THAT(Values(cache.GetRasterizerStates({.cullMode = CullMode(2), .fillMode = FillLine})),
                ElementsAre(0, 2, 1, 1));
    // Despite the equal key this must not return the block made above, so a match needs the whole
    // description to be equal.
    EXPECT_THAT(Values(cache.GetRasterizerStates({.cullMode = CullMode(10)})), ElementsAre(0, 10, 1, 0));
}

TEST(StatesCacheTest, EmptySlotsUseThePresets) {
    StatesCache &cache = StatesCache::Instance();
    tests::RecordingDevice device;
    StateSlots slots;
    // Slots take effect only through Apply, so it runs before each draw. The result is a copy of
    // the recorded call.
    auto draw = [&] {
        slots.Apply(device);
        auto param = std::make_shared<device::DrawVerticeParam>();
        param->slots = std::make_shared<device::BufferSlots>(*device::GetPosStreamAssignment());
        device.Draw(param);
        return device.draws.back();
    };
    slots.Set(StateGroup::Depth, cache.GetDepthPreset(DepthPreset::Off));
    slots.Set(StateGroup::Stencil,
              cache.GetStencilStates({.front = {.readMask = 3}, .back = {.failOp = StencilInvert}}));
    slots.SetSampler(15, cache.GetSamplerStates({.addressV = AddressMirror}));
    // Setting sampler 16 must not disturb its neighbours: 15 keeps its own block, and 14, which
    // was never set, shows the preset.
    slots.SetSampler(16, cache.GetSamplerPreset());
    auto call = draw();
    EXPECT_EQ(call.renderStates[RS_ZTest], 0u);
    EXPECT_EQ(call.renderStates[RS_StencilMask], 3u);
    EXPECT_EQ(call.renderStates[RS_BackStencilFailOp], StencilInvert);
    EXPECT_EQ(call.samplerStates[14][SS_AddressV], AddressWrap);
    EXPECT_EQ(call.samplerStates[15][SS_AddressV], AddressMirror);

    // A null block returns the group to its preset, which has the depth test on.
    slots.Set(StateGroup::Depth, nullptr);
    EXPECT_EQ(draw().renderStates[RS_ZTest], 1u);
    // After a reset, the next Apply has to write the presets over what the device still holds,
    // here the mask 3 and the mirrored address.
    slots.Reset();
    call = draw();
    EXPECT_EQ(call.renderStates[RS_StencilMask], 255u);
    EXPECT_EQ(call.samplerStates[15][SS_AddressV], AddressWrap);
}

} // namespace
} // namespace kivo::render
