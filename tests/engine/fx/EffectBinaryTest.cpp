/*
 * Checks the binary form of effects: its exact layout, the way through ToBinary and FromBinary and
 * back, and the refusal of bad input. The binary is a header of 128 bytes followed by sections,
 * whose records refer to each other by byte offsets within a section. Shader texts are not part of
 * it, so the reader fetches them through the opener and fails without them. The tests build an
 * effect, write it, change some bytes or the files, and look at the result and the log.
 */
#include "tests/engine/fx/support/FxTestSupport.h"

#include "engine/common/ByteReader.h"
#include "engine/fx/Annotation.h"
#include "engine/fx/DefineMap.h"
#include "engine/fx/DefineTemplate.h"

#include <gmock/gmock.h>

namespace kivo::fx {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;

std::string BinaryOf(const Effect &effect, const DefineTemplate *defineTemplate = nullptr) {
    uint32_t size = 0;
    auto binary = effect.ToBinary(&size, defineTemplate);
    return {binary.get(), size};
}

class EffectBinary : public testing::Test {
protected:
    EffectBinary() { opener_->files = {{"water.vs", "vertex text"}, {"water.ps", "pixel text"}, {"v", "text"}}; }

    // The path given here becomes the path of the effect and also appears in error messages.
    // Without a device, the effect is read but no shader is compiled.
    std::shared_ptr<Effect> Load(const std::string &binary, const DefineTemplate *defineTemplate = nullptr) {
        return Effect::FromBinary(binary.data(), uint32_t(binary.size()), "shader\\water.fx", opener_, defineTemplate,
                                  nullptr, nullptr);
    }

    test::LogCapture log_;
    std::shared_ptr<test::FakeOpener> opener_ = std::make_shared<test::FakeOpener>();
};

// An effect with one parameter, technique, pass, state, and shader.
std::shared_ptr<Effect> MakeSmallEffect() {
    auto effect = std::make_shared<Effect>();
    effect->SetPath("a.fx");
    auto param = std::make_shared<Param>("N");
    param->SetType(ParamType::Int, 1, 1);
    *static_cast<int32_t *>(param->GetData().get()) = 7;
    effect->AddParam(param);
    auto technique = effect->NewChild();
    technique->SetName("T");
    technique->NewChild();
    Pass *pass = effect->GetPass(1, 1);
    // The mask says which states are present. It is written as two words, followed by one word for
    // the value of each state in it.
    pass->SetRenderStateMask(1 << RS_ZFunc);
    pass->SetRenderState(RS_ZFunc, CmpLess);
    pass->SetShaderSource(ShaderStage::Vertex,
                          std::make_shared<ShaderSource>(ShaderSource{"", "v", "", "e", "p", nullptr}));
    return effect;
}

TEST_F(EffectBinary, HasAHeaderAndSections) {
    std::string binary = BinaryOf(*MakeSmallEffect());
    std::vector<uint32_t> words;
    common::ByteReader reader(binary.data(), binary.size());
    while (reader.Remaining()) words.push_back(reader.Read<uint32_t>());
    // The third word is the total size, and the next eight are the offsets of the sections. For
    // example, three nodes of 36 bytes put the second section at 128 + 108 = 236.
    std::vector<uint32_t> expected{0x4F58464B, 0, 392, 128, 236, 244, 272, 276, 280, 300, 360};
    // The rest of the header is zero.
    expected.resize(32);
    // The references count from the start of their section: the effect's 36 is the second node.
    // Strings are padded to whole words, with the empty string at 0, so "a.fx" is at 4 and "N" at
    // 12.
    for (auto section : std::initializer_list<std::vector<uint32_t>>{
             {0, 4, 0, 0, 0, 0, 36, 0, 0},                                             // effect: path, first technique
             {16, 0, 0, 0, 0, 0, 72, 0, 0},                                            // technique: name, first pass
             {0, 0, 0, 8, 20, 0, 0, 0, 0},                                             // pass: states, shaders
             {1, 0},                                                                   // parameter table
             {12, 0, 1, 1, 1, 0, 0},                                                   // parameter
             {0},                                                                      // the empty annotation list
             {7},                                                                      // raw values
             {0, 0, 2, 0, 2},                                                          // no states; ZFunc = 2
             {0, 0, 0, 0, 0, 20, 24, 28, 0, 0, 0, 0, 0, 0, 0},                         // no shader; vertex, pixel
             {0, 'a' | '.' << 8 | 'f' << 16 | 'x' << 24, 0, 'N', 'T', 'v', 'e', 'p'}}) // strings
        expected.insert(expected.end(), section.begin(), section.end());
    EXPECT_THAT(words, ElementsAreArray(expected));
    // An empty effect still has a header of 128 bytes, one node of 36, and 40 bytes of empty
    // entries in the other sections.
    EXPECT_EQ(BinaryOf(Effect()).size(), 204u);
}

TEST_F(EffectBinary, ReadsAndWritesTheSameBytes) {
    auto defineTemplate = DefineTemplate::FromText(R"({"FOG": {"type": "eitheror", "default": 0}})");
    auto effect = test::MakeRichEffect();
    // This must happen before writing, as the value is expected to come back through the binary.
    // Both directions use the same template.
    effect->GetPass(2, 2)->GetShaderSource(ShaderStage::Pixel)->defines->Set("FOG", 1, true);
    std::string binary = BinaryOf(*effect, defineTemplate.get());
    auto again = Load(binary, defineTemplate.get());
    ASSERT_TRUE(again);
    EXPECT_EQ(BinaryOf(*again, defineTemplate.get()), binary);

    EXPECT_EQ(again->GetPath(), "shader\\water.fx");
    EXPECT_EQ(again->GetCheckCode(), effect->GetCheckCode());
    EXPECT_EQ(again->GetParamFloatData(1)[7], 1.75f);
    EXPECT_TRUE(again->GetParamBoolData(3)[1]);
    EXPECT_EQ(*static_cast<std::string *>(again->GetParamData(4)), "Fog colour");
    Pass *pass = again->GetPass(again->FindTechnique("Far"), 2);
    float bias = 0;
    EXPECT_TRUE(pass->GetSamplerStateFloat(2, SS_LodBias, &bias));
    EXPECT_EQ(bias, -0.5f);
    // Unit 0 has no texture, and unit 1 has parameter 2. Parameters count from 1, which leaves 0
    // for "none".
    EXPECT_THAT(pass->GetSamplerTextures(), ElementsAre(0, 2));
    const auto &pixel = pass->GetShaderSource(ShaderStage::Pixel);
    int fog = 0;
    EXPECT_TRUE(pixel->defines->Get("FOG", &fog));
    EXPECT_EQ(fog, 1);
    EXPECT_EQ(pixel->text, "pixel text") << "texts come from the files again";
    EXPECT_EQ(again->GetPass(1, 1)->GetShaderSource(ShaderStage::Pixel), nullptr);
}

TEST_F(EffectBinary, RefusesIncompleteData) {
    std::string binary = BinaryOf(*MakeSmallEffect());
    // One byte less than the header, then a full header that does not start with the right mark,
    // then a total size of 392 with only 391 bytes there.
    EXPECT_FALSE(Load(binary.substr(0, 127)));
    EXPECT_FALSE(Load(std::string(128, ' ')));
    EXPECT_FALSE(Load(binary.substr(0, binary.size() - 1)));
    EXPECT_THAT(log_.Take(), ElementsAre("Effect::FromBinary Error: too small size",
                                         "Effect::FromBinary Error: input file must be kfxo format.",
                                         "Effect::FromBinary Error: input size less than total size"));
    // Bytes after the total size are ignored.
    EXPECT_TRUE(Load(binary + "more"));
}

TEST_F(EffectBinary, RefusesInvalidReferencesAndNumbers) {
    // Each case overwrites one word of the small effect. The offset is the start of a section or
    // record in the layout above plus the position in it: the technique is at 128 + 36 = 164, and
    // its word 5 leads to the next node. The dimension 0x40000001 times 4 bytes would wrap to 4 in
    // 32 bits, and so seem to fit the raw values.
    const struct {
        const char *what;
        uint32_t offset, value;
    } cases[] = {
        {"a total size within the header", 8, 100},
        {"a section that begins in the header", 12, 0},
        {"a section that ends before it begins", 16, 300},
        {"a section beyond the end", 40, 4000},
        {"a technique that is the effect's next and itself", 164 + 20, 36},
        {"a pass that leads back to its technique", 200 + 20, 36},
        {"a name beyond the strings", 164, 400},
        {"more sampler units than there are", 200 + 28, 65},
        {"more texture bindings than words", 200 + 32, 5},
        {"a binding to a parameter that is not there", 128 + 32, 1}, // reads the technique's name word as the binding
        {"more parameters than records", 236, 2},
        {"an unknown parameter type", 244 + 8, 6},
        {"dimensions whose product wraps", 244 + 12, 0x40000001},
        {"a value beyond the raw values", 244 + 20, 4},
        {"an annotation list that is not there", 244 + 24, 4},
        {"a render state that does not exist", 280 + 12, 8},
        {"a shader entry cut short", 200 + 16, 24},
    };
    const std::string binary = BinaryOf(*MakeSmallEffect());
    for (const auto &c : cases) {
        std::string damaged = binary;
        // Stores the value with its low byte first: 300 becomes 2C 01 00 00.
        for (int i = 0; i < 4; ++i) damaged[c.offset + i] = char(c.value >> 8 * i);
        EXPECT_FALSE(Load(damaged)) << c.what;
        // Other messages may come with this one, so the test does not ask for an exact log.
        EXPECT_THAT(log_.Take(), testing::Contains("Effect::FromBinary Error: damaged effect shader\\water.fx"))
            << c.what;
    }
}

TEST_F(EffectBinary, NeedsItsShaderFiles) {
    const struct {
        const char *file, *message;
    } cases[] = {
        {"lost", "Failed to locate shader file lost"},
        {"absent", "Failed to open shader file absent"},
        {"empty", "LoadBinary failed: Shader Source Code is empty"},
    };
    // The lookup alone creates the file, with an empty text.
    opener_->files["empty"];
    for (const auto &c : cases) {
        auto effect = MakeSmallEffect();
        // Only the name goes into the binary, so the problem appears when the effect is loaded.
        effect->GetPass(1, 1)->GetShaderSource(ShaderStage::Vertex)->fileName = c.file;
        EXPECT_FALSE(Load(BinaryOf(*effect)));
        EXPECT_THAT(log_.Take(), ElementsAre(c.message));
    }
}

} // namespace
} // namespace kivo::fx
