// Compiles all effects of the engine, in every variant that the engine uses, for both devices.

#include "engine/fx/DefineMap.h"
#include "engine/fx/Effect.h"
#include "engine/fx/Pass.h"
#include "engine/fx/PipelineContext.h"
#include "engine/render/effect/EffectDiagnostics.h"
#include "engine/render/effect/IncludeReader.h"
#include "engine/rm/ResourceManager.h"
#include "tests/assets/AssetsFixture.h"
#include "tests/support/AssetsFolder.h"

#include <filesystem>

namespace kivo::render {
namespace {

struct Choice {
    std::string macro;
    std::vector<std::string> values = {"FALSE", "TRUE"};
};

std::vector<Macros> EveryCombination(const std::vector<Choice> &choices) {
    std::vector<Macros> variants{{}};
    for (const Choice &choice : choices)
        for (const Macros &before : std::exchange(variants, {}))
            for (const std::string &value : choice.values)
                variants.emplace_back(before).emplace_back(choice.macro, value);
    return variants;
}

// Pairwise testing: returns a small number of variants that contain every pair of values of any two macros.
std::vector<Macros> EveryPair(const std::vector<Choice> &choices) {
    using Pair = std::array<size_t, 4>; // macro, its value, later macro, its value
    std::set<Pair> missing;
    for (size_t a = 0; a < choices.size(); ++a)
        for (size_t b = a + 1; b < choices.size(); ++b)
            for (size_t i = 0; i < choices[a].values.size(); ++i)
                for (size_t j = 0; j < choices[b].values.size(); ++j) missing.insert({a, i, b, j});

    std::vector<Macros> variants;
    while (!missing.empty()) {
        std::map<size_t, size_t> chosen;
        auto fits = [&](size_t macro, size_t value) { return !chosen.contains(macro) || chosen[macro] == value; };
        std::erase_if(missing, [&](const Pair &pair) {
            if (!fits(pair[0], pair[1]) || !fits(pair[2], pair[3])) return false;
            chosen.insert({{pair[0], pair[1]}, {pair[2], pair[3]}});
            return true;
        });
        Macros &variant = variants.emplace_back();
        for (const auto &[macro, value] : chosen)
            variant.emplace_back(choices[macro].macro, choices[macro].values[value]);
    }
    return variants;
}

// All variants that GetSimpleTechnique can choose, and the macros that only scripts set.
std::vector<Macros> SimpleVariants() {
    std::vector<Macros> variants{{{"MUL_TEXTURE_A8", "TRUE"}}, {{"POSI_SCREEN", "TRUE"}, {"REVERT_V", "TRUE"}}};
    for (int32_t position = 0; position < 4; ++position)
        for (int32_t color = 0; color < 20; ++color) {
            const auto technique =
                TechniqueMgr::Instance().GetSimpleTechnique(SimplePosition(position), SimpleColor(color));
            Macros &variant = variants.emplace_back();
            const IShaderMacro &set = *technique->GetMacroSet();
            for (int32_t i = 0; const char *name = set.NameAt(i); ++i) variant.emplace_back(name, set.GetMacro(name));
        }
    return variants;
}

std::vector<Macros> NoMacros() { return {{}}; }

const Choice kInstanceType{
    "INSTANCE_TYPE", {"INSTANCE_TYPE_NONE", "INSTANCE_TYPE_PRS", "INSTANCE_TYPE_PRS_LM", "INSTANCE_TYPE_VEGETATION"}};
const Choice kInstanced{"INSTANCE_TYPE", {"INSTANCE_TYPE_NONE", "INSTANCE_TYPE_PRS"}};
const Choice kBoneCount{"MAX_BONE_UNIFORM_COUNT",
                        {"MAX_BONE_UNIFORM_COUNT_60", "MAX_BONE_UNIFORM_COUNT_120", "MAX_BONE_UNIFORM_COUNT_180"}};
const Choice kDebugMode{
    "KIVO_DEBUG_MODE", {"KIVO_DEBUG_MODE_NONE", "KIVO_DEBUG_MODE_MTL", "KIVO_DEBUG_MODE_LIT", "KIVO_DEBUG_MODE_BATCH"}};

std::vector<Macros> MeshVariants() {
    return EveryCombination({{"GPU_SKIN_ENABLE"}, {"ALPHA_TEST_ENABLE"}, {"SEPARATE_ALPHA_TEX"}});
}

std::vector<Macros> ModelVariants() {
    return EveryPair({kInstanceType,
                      kDebugMode,
                      kBoneCount,
                      {"GPU_SKIN_ENABLE"},
                      {"ALPHA_TEST_ENABLE"},
                      {"SEPARATE_ALPHA_TEX"},
                      {"NORMAL_MAP_ENABLE"},
                      {"LIGHT_MAP_ENABLE"},
                      {"DYNAMIC_GI_ENABLE"},
                      {"PORTAL_ENABLE"},
                      {"SHADOW_MAP_ENABLE"},
                      {"SHADOW_MAP_ENABLE_DEPTH_TEX"},
                      {"SHADOW_MAP_ESM"}});
}

// All other variants are the same as for model.kfx.
std::vector<Macros> PlantVariants() {
    return EveryCombination(
        {{"INSTANCE_TYPE", {"INSTANCE_TYPE_NONE", "INSTANCE_TYPE_VEGETATION"}}, {"LIGHT_MAP_ENABLE"}});
}

std::vector<Macros> TerrainVariants() {
    return EveryPair({kDebugMode,
                      {"TERRAIN_NORMAL_MAP_ENABLE"},
                      {"LIGHT_MAP_ENABLE"},
                      {"SHADOW_MAP_ENABLE"},
                      {"SHADOW_MAP_ENABLE_DEPTH_TEX"},
                      {"SHADOW_MAP_ESM"}});
}

struct EffectRow {
    std::string file;
    std::function<std::vector<Macros>()> variants = NoMacros;
};

// Add each new effect in assets/ here.
const EffectRow kEffects[] = {
    {"<built-in>",
     [] {
         return EveryCombination({{"ALPHA_TEST_ENABLE"}, {"SEPARATE_ALPHA_TEX"}});
     }},
    {"common/outline.kfx", MeshVariants},
    {"common/pipeline/area_blur.kfx"},
    {"common/pipeline/bloom.kfx"},
    {"common/pipeline/color_grading.kfx"},
    {"common/pipeline/container.kfx",
     [] {
         return EveryCombination({{"GPU_SKIN_ENABLE"}, {"SEPARATE_ALPHA_TEX"}});
     }},
    {"common/pipeline/copy.kfx"},
    {"common/pipeline/deferred_shading.kfx"},
    {"common/pipeline/distortion.kfx"},
    {"common/pipeline/dof.kfx"},
    {"common/pipeline/emphasize.kfx", MeshVariants},
    {"common/pipeline/gaussian_blur.kfx"},
    {"common/pipeline/halo.kfx", MeshVariants},
    {"common/pipeline/lens_dirt.kfx"},
    {"common/pipeline/lens_flare.kfx"},
    {"common/pipeline/scene_depth.kfx"},
    {"common/pipeline/shadow_on_plane.kfx", MeshVariants},
    {"common/pipeline/smooth_shadow.kfx"},
    {"common/pipeline/spill.kfx"},
    {"common/pipeline/volumetric_fog.kfx"},
    {"common/shader/Water.kfx", [] { return EveryCombination({{"WATER_MIRRORS"}}); }},
    {"common/shader/mirror.kfx", MeshVariants},
    {"common/shader/blendadd.kfx"},
    {"common/shader/model.kfx", ModelVariants},
    {"common/shader/model_deferred.kfx", ModelVariants},
    {"common/shader/nulltech.kfx"},
    {"common/shader/sfx.kfx", [] { return EveryCombination({{"USE_HSV_OFFSET_SWITCH"}}); }},
    {"common/shader/sfx_two_tex.kfx", [] { return EveryCombination({{"USE_HSV_OFFSET_SWITCH"}}); }},
    {"common/shader/simpletech.kfx", SimpleVariants},
    {"common/shader/sky.kfx"},
    {"common/shader/vegetation.kfx", PlantVariants},
    {"common/shader/vegetation_deferred.kfx", PlantVariants},
    {"common/shader/video_prim.kfx"},
    {"shader/decal.kfx"},
    {"shader/glow.kfx", MeshVariants},
    {"shader/gpu_particle.kfx",
     [] {
         return EveryPair({{"COLOR_CONTROL_MODE",
                            {"COLOR_CONTROL_WHOLE_TIME", "COLOR_CONTROL_LIFESPAN",
                             "COLOR_CONTROL_MULTIPLY_WHOLE_PARTICLE", "COLOR_CONTROL_INTRP_WHOLE_PARTICLE"}},
                           {"SPR_MODE", {"SPR_MODE_PARTICLE_LIFE", "SPR_MODE_SPR_LIFE", "SPR_MODE_NONE"}},
                           {"USE_HSV_OFFSET_SWITCH"}});
     }},
    {"shader/shadow.kfx",
     [] {
         return EveryCombination({{"GPU_SKIN_ENABLE"},
                                  {"ALPHA_TEST_ENABLE"},
                                  {"SEPARATE_ALPHA_TEX"},
                                  kInstanced,
                                  {"SHADOW_MAP_ENABLE_DEPTH_TEX"},
                                  {"SHADOW_MAP_ESM"}});
     }},
    {"shader/terrain.kfx", TerrainVariants},
    {"shader/terrain_deferred.kfx", TerrainVariants},
    {"shader/volumefog.kfx", [] { return EveryCombination({{"GPU_SKIN_ENABLE"}}); }},
    {"shader/xray_mobile.kfx", MeshVariants},
    {"shader/zdepth.kfx",
     [] {
         return EveryCombination({{"GPU_SKIN_ENABLE"}, {"ALPHA_TEST_ENABLE"}, {"SEPARATE_ALPHA_TEX"}, kInstanced});
     }},
};

using Drawing = tests::HeadlessDevice::Drawing;

class Compiler : public EngineAssets {
public:
    explicit Compiler(Drawing drawing) : EngineAssets(1, 1, drawing) {
        const device::SharedAssignment layout = device::GetPosStreamAssignment();
        nothing_->format = gpu->CreateVertexFormat(*layout);
        nothing_->slots = std::make_shared<device::BufferSlots>(*layout);
        nothing_->slots->SetBuffer(0, rm::ResourceManager::Instance().CreateResource(rm::VertexBufferDesc{12}));
    }

    // Direct3D shaders are translated from HLSL, and the driver only compiles them for the first draw. So draw once.
    void Try(const std::shared_ptr<fx::IPipeline> &pipeline) {
        ASSERT_TRUE(pipeline) << GetWarnings();
        if (gpu->GetDeviceKind() != device::DeviceKind::Direct3D9) return;
        gpu->SetPipeline(pipeline);
        gpu->Draw(nothing_);
        ASSERT_EQ(GetWarnings(), "");
    }

    void TryEffect(const EffectRow &row) {
        for (const Macros &variant : row.variants()) {
            const ShaderMacroPtr macros = MakeMacroSet(variant);
            SCOPED_TRACE(macros->GetText());
            const auto effect = EffectMgr::Instance().CreateEffect(row.file, macros.get());
            ASSERT_EQ(GetWarnings(), "");
            fx::Effect &compiled = *effect->GetFxEffect();
            ASSERT_FALSE(compiled.IsTruncated());
            ASSERT_TRUE(EffectDiagnostics::Instance().CheckFile(*effect).empty());
            ASSERT_GT(compiled.GetChildCount(), 0u);
            compiled.TestPipelines(&*gpu);
            ASSERT_EQ(GetWarnings(), "");
            for (uint32_t technique = 1; technique <= compiled.GetChildCount(); ++technique)
                for (uint32_t number = 1; number <= compiled.GetPassCount(technique); ++number)
                    ASSERT_NO_FATAL_FAILURE(Try(compiled.GetPass(technique, number)->GetPipeline()));
        }
    }

private:
    const std::shared_ptr<device::DrawVerticeParam> nothing_ = std::make_shared<device::DrawVerticeParam>();
};

class ShaderVariants : public testing::TestWithParam<EffectRow> {};

TEST_P(ShaderVariants, CompileOnOpenGL) { Compiler(Drawing::AtOnce).TryEffect(GetParam()); }
TEST_P(ShaderVariants, CompileOnDirect3D) { Compiler(Drawing::Direct3D9).TryEffect(GetParam()); }

INSTANTIATE_TEST_SUITE_P(Assets, ShaderVariants, testing::ValuesIn(kEffects), [](const auto &info) {
    std::string name = std::filesystem::path(info.param.file).replace_extension();
    std::ranges::replace_if(
        name, [](unsigned char letter) { return !std::isalnum(letter); }, '_');
    return name;
});

TEST(ShaderVariantsTable, HasARowForEveryEffect) {
    for (const auto &entry : std::filesystem::recursive_directory_iterator(tests::kAssetsFolder)) {
        const std::filesystem::path path = entry.path().lexically_relative(tests::kAssetsFolder);
        if (path.extension() != ".kfx" || path.parent_path().filename() == "lib" || path.stem() == "macro_const")
            continue;
        EXPECT_THAT(kEffects, testing::Contains(testing::Field(&EffectRow::file, path.string()))) << path;
    }
}

// The UI's shaders do not belong to effects, so take all files from the folder. Any vertex shader can be combined with
// any pixel shader.
TEST(UiShaders, CompileOnBothDevices) {
    const std::string folder = "common/shader/zidaruz/";
    for (const Drawing drawing : {Drawing::AtOnce, Drawing::Direct3D9}) {
        Compiler compiler(drawing);
        device::KivoDevice &device = *compiler.gpu;
        int files = 0;
        for (const auto &entry : std::filesystem::directory_iterator(tests::kAssetsFolder + ("/" + folder))) {
            const std::string stem = entry.path().stem();
            if (!stem.ends_with("_gl")) continue;
            SCOPED_TRACE(entry.path().filename());
            ++files;
            for (const bool macrosAreOn : {false, true}) {
                auto open = [&](const std::string &name, const char *stage) {
                    auto source = std::make_shared<fx::ShaderSource>();
                    source->entryPoint = "main";
                    source->defines = std::make_shared<fx::DefineMap>(*device.GetDefineMap());
                    for (const char *macro : {"USE_NO_MV", "USE_SEPARATE_ALPHA"})
                        if (macrosAreOn) source->defines->Set(macro, 1, true);
                    GetIncludeReader()->Open(folder + name + device.GetShaderFileInfix() + stage, source->text);
                    return source;
                };
                const bool isVertex = entry.path().extension() == ".vs";
                const std::string own = stem.substr(0, stem.rfind("_gl")), other = "positiontexturecolor";
                fx::PipelineContext inputs{{{uint32_t(device::Semantic::Position), "position"},
                                            {uint32_t(device::Semantic::TexCoord0), "texcoord0"},
                                            {uint32_t(device::Semantic::Color0), "diffuse"}}};
                compiler.Try(device.CompilePipeline(open(isVertex ? own : other, "vs"),
                                                    open(isVertex ? other : own, "ps"), &inputs));
            }
        }
        EXPECT_EQ(files, 27);
        EXPECT_EQ(compiler.GetWarnings(), "");
    }
}

} // namespace
} // namespace kivo::render
