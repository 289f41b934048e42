// Makes one mistake at a time in an effect's files, and checks the warnings on both devices.

#include "engine/framework/Text.h"
#include "engine/render/effect/EffectMgr.h"
#include "engine/render/effect/EffectTechnique.h"
#include "engine/render/effect/ShaderMacroMgr.h"
#include "engine/render/effect/TechniqueMgr.h"
#include "engine/rm/ResourceManager.h"
#include "tests/engine/render/resource/TextureFixture.h"
#include "tests/support/AssetsFolder.h"
#include "tests/support/headless/HeadlessDevice.h"

namespace kivo::render {
namespace {

using Drawing = tests::HeadlessDevice::Drawing;

constexpr const char *kEffect = R"(
int GlobalParameter : SasGlobal < string SasSuportedMacros = "UnSupported MIRRORED UnSupported FALSE;"; >;
matrix4 place : WorldViewProjection;
texture Picture < string SasUiControl = "FilePicker"; string TextureFile = ""; >;
float4 Tint : GlowColour;
float Gain = 1.0;
float Spare : Unheard = 0.0;
technique T
{
    pass
    {
        SamplerTexture[0] = Picture;
        VertexShader = "own.vs" vs_3_0 main;
        PixelShader = "own.ps" ps_3_0 main;
    }
}
)";

struct Shaders {
    std::string suffix, vertex, pixel;
};
Shaders WriteShaders(Drawing drawing) {
    if (drawing == Drawing::Direct3D9)
        return {"",
                "float4x4 place; float4 shift = float4(0, 0, 0.5, 0);"
                "void main(float3 position : POSITION, float2 texcoord0 : TEXCOORD0,"
                "          out float4 at : POSITION, out float2 uv : TEXCOORD0)"
                "{ at = mul(float4(position, 1), place) + shift; uv = texcoord0; }",
                "sampler2D Picture : register(s0); float4 Tint; float Gain;"
                "float4 main(float2 uv : TEXCOORD0) : COLOR { return tex2D(Picture, uv) * Tint * Gain; }"};
    return {"_gl",
            "uniform mat4 place; uniform vec4 shift = vec4(0, 0, 0.5, 0); in vec3 position; in vec2 texcoord0;"
            "out vec2 uv; void main() { gl_Position = place * vec4(position, 1.0) + shift; uv = texcoord0; }",
            "uniform sampler2D Picture; uniform vec4 Tint; uniform float Gain; in vec2 uv; out vec4 result;"
            "void main() { result = texture(Picture, uv) * Tint * Gain; }"};
}

struct Change {
    const char *file;
    const char *right, *wrong;
    const char *line;         // in the log
    bool isNoneOnD3D = false; // correct on Direct3D, which finds samplers by register and inputs by semantic
};
constexpr Change kChanges[] = {
    {"own.kfx", ": WorldViewProjection", ": WORLDVIEWPROJECTION",
     "[WARNING] Effect own.kfx: unknown semantic WORLDVIEWPROJECTION of parameter place, did you mean "
     "WorldViewProjection?"},
    {"own.kfx", ": WorldViewProjection", ": WorldViewProjektion",
     "[WARNING] Effect own.kfx: parameter place with the semantic WorldViewProjektion is never set"},
    {"own.kfx", "texture", "matrix4 second : WorldViewProjection; texture",
     "[WARNING] Effect own.kfx: parameters place and second have the same semantic WorldViewProjection: only second is "
     "set"},
    {"own.kfx", "GlobalParameter", "GlobalParametr",
     "[WARNING] Effect own.kfx: parameter GlobalParametr cannot have the semantic SasGlobal: only GlobalParameter can"},
    {"own.kfx", "SasSuportedMacros", "SasSupportedMacros",
     "[WARNING] Effect own.kfx: unknown annotation SasSupportedMacros of GlobalParameter, did you mean "
     "SasSuportedMacros?"},
    {"own.kfx", "SasUiControl", "sasUiControl",
     "[WARNING] Effect own.kfx: unknown annotation sasUiControl of Picture, did you mean SasUiControl?"},
    {"own.kfx", "matrix4 place", "matrix4 plase",
     "[WARNING] Effect own.kfx: parameter place not found (used by own.vs, own.ps)"},
    {"own.kfx", "float Gain", "float Gian",
     "[WARNING] Effect own.kfx: parameter Gain not found (used by own.vs, own.ps)"},
    {"own.kfx", "SamplerTexture[0] = Picture;", "",
     "[ERROR] Effect own.kfx: texture Picture hasn't been bound to any unit!"},
    {"own.vs", "texcoord0", "texcord0",
     "[WARNING] Effect own.kfx: vertex attribute texcord0 not found (used by own.vs, own.ps)\n"
     "[WARNING] Model (null) with material null doesn't have vertex location 1",
     true},
    {"own.ps", "Gain", "Gian", "[WARNING] Effect own.kfx: parameter Gian not found (used by own.vs, own.ps)"},
    {"own.ps", "Picture", "Pikture", "[ERROR] Effect own.kfx: texture Pikture hasn't been bound to any unit!", true},
};

class EffectDiagnosticsTest : public testing::TestWithParam<Drawing>, public TextureFiles {
protected:
    EffectDiagnosticsTest() : TextureFiles(tests::kAssetsFolder) {
        TextureMgr::Instance().Init();
        log.Clear();
    }
    ~EffectDiagnosticsTest() override {
        ForgetLoggedLines();
        ShaderMacroMgr::Instance().Reset();
        TextureMgr::Instance().ReleaseAll();
    }

    void Write(const Change &change) {
        const Shaders shaders = WriteShaders(GetParam());
        for (auto [name, text] : {std::pair<std::string, std::string>("own.kfx", kEffect),
                                  {"own.vs", shaders.vertex},
                                  {"own.ps", shaders.pixel}}) {
            if (name == change.file) text = sys::ReplaceAllCopy(text, change.right, change.wrong);
            if (name != "own.kfx") name.insert(3, shaders.suffix);
            folder.Write(name, text);
        }
    }
    void ForgetLoggedLines() {
        TechniqueMgr::Instance().ReleaseAll();
        EffectMgr::Instance().ReleaseAll();
    }

    // Draws two variants for two frames.
    void Draw(const device::SharedAssignment &layout) {
        auto triangle = std::make_shared<device::DrawVerticeParam>();
        triangle->format = gpu->CreateVertexFormat(*layout);
        triangle->slots = std::make_shared<device::BufferSlots>(*layout);
        for (uint32_t stream = 0; stream < device::kStreamCount; ++stream)
            triangle->slots->SetBuffer(stream,
                                       rm::ResourceManager::Instance().CreateResource(rm::VertexBufferDesc{256}));
        triangle->primitiveCount = 1;
        for (const char *mirrored : {"FALSE", "TRUE"}) {
            const ShaderMacroPtr macros = ShaderMacroMgr::CreateMacroSet();
            macros->AddMacro("MIRRORED", mirrored);
            const TechniquePtr made = TechniqueMgr::Instance().CreateTechniqueByName("own.fx::T", macros.get(), true);
            auto &technique = static_cast<EffectTechnique &>(*made);
            const ParamTablePtr material = technique.GetParamTable()->Clone();
            material->SetVector4("Tint", kWhite);
            for (int frame = 0; frame < 2; ++frame)
                gpu.Show([&] {
                    technique.ApplyParamTable(*material);
                    technique.SetSlotValue(ShaderSemantic::WorldViewProjection, kIdentity, sizeof kIdentity);
                    ASSERT_TRUE(technique.BeginPass(0));
                    technique.SetTextures({});
                    gpu->Draw(triangle);
                });
        }
    }

    static constexpr float kWhite[] = {1, 1, 1, 1};
    static constexpr float kIdentity[] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    tests::HeadlessDevice gpu{8, 8, GetParam()};
};

TEST_P(EffectDiagnosticsTest, LogsEachMistakeOnce) {
    Write({""});
    Draw(device::GetPosTexStreamAssignment());
    EXPECT_EQ(GetWarnings(), "");
    for (const Change &change : kChanges) {
        SCOPED_TRACE(change.wrong);
        ForgetLoggedLines();
        log.Clear();
        Write(change);
        Draw(device::GetPosTexStreamAssignment());
        const bool isNone = change.isNoneOnD3D && GetParam() == Drawing::Direct3D9;
        EXPECT_EQ(GetWarnings(), isNone ? "" : std::string(change.line) + "\n");
    }
}

TEST_P(EffectDiagnosticsTest, LogsMissingInputsOfADrawOnce) {
    Write({"own.kfx", "string TextureFile = \"\";", ""});
    Draw(device::GetPosStreamAssignment());
    EXPECT_EQ(GetWarnings(),
              "[WARNING] Model (null) with material null: Texture Picture index 0 is not set during rendering!\n"
              "[WARNING] Model (null) with material null doesn't have vertex usage 11\n");
}

INSTANTIATE_TEST_SUITE_P(Devices, EffectDiagnosticsTest, testing::Values(Drawing::AtOnce, Drawing::Direct3D9));

} // namespace
} // namespace kivo::render
