#include "tests/engine/fx/support/FxTestSupport.h"

#include "engine/fx/States.h"

#include <gtest/gtest.h>

namespace kivo::fx {
namespace {

std::shared_ptr<States> Block(std::initializer_list<uint32_t> ids, StateKind kind = StateKind::Render) {
    return MakeStates(ids.begin(), ids.size(), kind);
}

TEST(States, StoresValuesByAscendingId) {
    auto block = Block({RS_ZWritable, RS_ZFunc, RS_ZFunc, 64, 1000});
    ASSERT_EQ(block->count, 2u) << "repeated ids count once, impossible ones not at all";
    EXPECT_EQ(block->positions[0], 0);
    EXPECT_EQ(block->positions[1], 3);
    EXPECT_EQ(block->totalBits, 4u);
    EXPECT_EQ(MakeAllRenderStates()->totalBits, 208u);
    auto sampler = MakeAllSamplerStates();
    EXPECT_EQ(sampler->totalBits, 80u);
    EXPECT_EQ(sampler->positions[SS_BorderColor], 48);
    EXPECT_EQ(MakeStatesOfKind(uint64_t(1) << 40 | 1, StateKind::Sampler)->totalBits, 2u) << "id 40 has no width";

    auto empty = Block({});
    EXPECT_EQ(GetPackedStates64(empty.get()), 0u);
    EXPECT_EQ(GetStatesMemorySize(empty.get()), sizeof(States));
    EXPECT_EQ(GetStatesMemorySize(nullptr), 0u);
}

TEST(States, FindsOnlyItsOwnIds) {
    auto block = Block({3, 31, 33, 40});
    uint32_t index = 0, value = 77;
    EXPECT_TRUE(FindStateIndex(block.get(), 40, &index));
    EXPECT_EQ(index, 3u);
    EXPECT_TRUE(SetStateFloat(block.get(), 33, 1.5f));
    EXPECT_FALSE(SetStateValue(block.get(), 32, 5));
    EXPECT_FALSE(GetStateValue(block.get(), 32, &value));
    EXPECT_FALSE(GetStateValue(block.get(), 64 + 3, &value));
    EXPECT_EQ(value, 77u);
    float number = 0;
    EXPECT_TRUE(GetStateFloat(block.get(), 33, &number));
    EXPECT_EQ(number, 1.5f);

    auto copy = MakeStatesCopy(block.get());
    SetStateValue(block.get(), 33, 0);
    EXPECT_TRUE(GetStateFloat(copy.get(), 33, &number));
    EXPECT_EQ(number, 1.5f) << "a copy has values of its own";
}

TEST(States, PacksValuesAtTheirPositions) {
    auto block = Block({RS_ZTest, RS_ZFunc, RS_ZWritable});
    const uint32_t values[] = {1, 0, 1};
    EXPECT_EQ(PackStateValues64(block.get(), values), 17u);
    EXPECT_EQ(PackStateValues8(block.get(), values), 17u);
    EXPECT_EQ(GetPackedStates64(block.get()), 0u);

    auto wide = MakeAllSamplerStates();
    SetStateValue(wide.get(), SS_MinFilter, 1);
    SetStateValue(wide.get(), SS_BorderColor, 0xAABBCCDD);
    EXPECT_EQ(GetPackedStates128(wide.get()), UInt128(0xAABB, 0xCCDD000000000001));
    EXPECT_EQ(GetPackedStates32(wide.get()), 1u) << "what starts beyond the key adds nothing";
}

TEST(States, CopiesSharedIdsOfTheSameKind) {
    auto from = Block({0, 1, 34}), to = Block({1, 2, 34}), sampler = Block({0, 1}, StateKind::Sampler);
    for (uint32_t id : {0, 1, 34}) SetStateValue(from.get(), id, 10 + id);
    CopyStateValues(to.get(), from.get());
    EXPECT_EQ(std::vector(to->values, to->values + 3), (std::vector<uint32_t>{11, 0, 44}));
    CopyStateValues(sampler.get(), from.get());
    EXPECT_EQ(sampler->values[0], 0u);
}

TEST(States, ValidatesValues) {
    const struct {
        bool sampler;
        uint32_t id, value;
        bool valid;
    } cases[] = {{false, RS_ZFunc, 7, true},          {false, RS_ZFunc, 8, false},
                 {false, RS_ZOffsetScale, ~0u, true}, {false, 35, 0, false},
                 {true, SS_Anisotropy, 15, true},     {true, SS_Anisotropy, 16, false},
                 {true, SS_LodBias, ~0u, true},       {true, kSamplerStateCount, 0, false}};
    for (const auto &c : cases)
        EXPECT_EQ((c.sampler ? IsValidSamplerStateValue : IsValidRenderStateValue)(c.id, c.value), c.valid)
            << c.sampler << ' ' << c.id << ' ' << c.value;
    EXPECT_EQ(GetRenderStateBits(40), 0u);
    EXPECT_EQ(GetSamplerStateBits(1000), 0u);
}

TEST(States, AreAppliedInAscendingOrder) {
    test::FakeDevice device;
    auto block = Block({RS_FillMode, RS_ZTest, RS_ColorWriteMask});
    SetStateValue(block.get(), RS_ColorWriteMask, ColorMaskAll);
    ApplyStateBlock(block.get(), &device);
    ApplySamplerStateBlock(3, Block({SS_MipFilter}, StateKind::Sampler).get(), &device);
    EXPECT_EQ(device.calls, (test::Calls{"render 0=0", "render 31=15", "render 34=0", "sampler 3 2=0"}));
}

TEST(UInt128, ShiftsAcrossBothHalves) {
    const UInt128 value(0x8000000000000001, 0xC000000000000003);
    const struct {
        UInt128 amount, left, right;
    } cases[] = {
        {0, value, value},
        {1, {3, 0x8000000000000006}, {0x4000000000000000, 0xE000000000000001}},
        {64, {0xC000000000000003, 0}, {0, 0x8000000000000001}},
        {127, {0x8000000000000000, 0}, 1},
        {128, 0, 0},
        {{1, 0}, 0, 0},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(value << c.amount, c.left) << c.amount.Lower();
        EXPECT_EQ(value >> c.amount, c.right) << c.amount.Lower();
    }
}

TEST(UInt128, CalculatesLikeABuiltInInteger) {
    const UInt128 most = ~UInt128(), two64(1, 0);
    EXPECT_EQ(UInt128(-1), UInt128(0, ~uint64_t(0))) << "sign-extended to 64 bits only";
    EXPECT_EQ(UInt128() - 1, most);
    EXPECT_EQ(most + 1, UInt128());
    EXPECT_EQ(two64 * two64, UInt128());
    EXPECT_EQ(two64 / 3, UInt128(0x5555555555555555ull));
    EXPECT_EQ(UInt128(100) / 7, 14);
    EXPECT_EQ(UInt128(100) % 7, 2);
    EXPECT_EQ(UInt128(5) % 9, 5);
    EXPECT_LT(UInt128(~uint64_t(0)), two64);
    EXPECT_EQ((UInt128(1) << 127).Bits(), 128);
    EXPECT_EQ(UInt128().Bits(), 0);
    UInt128 counter = two64;
    EXPECT_EQ(counter--, two64);
    EXPECT_EQ(uint8_t(counter), 0xFF);
    EXPECT_FALSE(!counter);
    EXPECT_THROW(two64 % 0, std::runtime_error);
}

} // namespace
} // namespace kivo::fx
