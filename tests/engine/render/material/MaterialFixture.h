#pragma once

#include "engine/common/FrameTimeControl.h"
#include "engine/render/effect/EffectMgr.h"
#include "engine/render/effect/ShaderConfig.h"
#include "engine/render/effect/ShaderMacroMgr.h"
#include "engine/render/effect/TechniqueMgr.h"
#include "engine/render/effect/XmlSerializer.h"
#include "engine/render/material/MaterialGroupDataMgr.h"
#include "engine/render/material/MaterialMgr.h"
#include "tests/engine/render/resource/TextureFixture.h"
#include "tests/support/MaterialGroupFile.h"
#include "tests/support/device/RecordingDevice.h"

namespace kivo::render {

using tests::MaterialFile;
using tests::MaterialGroupFile;
using Floats = std::vector<float>;

// The managers, on a device that draws nothing, and two effects that have some parameters and macros in common.
class MaterialWorld {
public:
    static constexpr const char *kRich = "fx\\rich.fx::TShader";
    static constexpr const char *kPlain = "fx\\plain.fx::TShader";

    MaterialWorld() {
        TextureMgr::Instance().Init();
        FrameTimeControl::Instance().SetFixedFrameTime(10);
        files.loader.RegisterFactory(ResType::Material, &materials);
        files.loader.RegisterFactory(ResType::MaterialGroup, &groups);
        files.folder.Write("common/shader/macro_const.xml",
                           "<Macros><m Name='TRUE' Value='1'/><m Name='FALSE' Value='0'/></Macros>");
        for (const char *name :
             {"fx/a_gl.vs", "fx/a_gl.ps", "common/shader/common_gl.vs", "common/shader/common_gl.ps"})
            files.folder.Write(name, "main");
        WriteEffect("fx/rich.kfx", "Bump BUMP Bool FALSE;Wind WIND Int 0;UnSupported SKIN UnSupported FALSE;", R"(
            texture Bump : NormalMap < string SasUiControl = "FilePicker"; >;
            texture Light : LightMap;
            float Gloss < string SasUiControl = "FloatSlider"; > = 0.5;
            float4 Alpha < string SasUiControl = "ColorPicker"; > = (1, 1, 1, 1);)");
        WriteEffect("fx/plain.kfx", "Wind WIND Int 0;", "");
        for (const char *name : {"a.png", "b.png"}) files.WritePicture(name, "rg bw");
    }
    ~MaterialWorld() {
        groups.Clear();
        materials.Clear();
        TechniqueMgr::Instance().ReleaseAll();
        EffectMgr::Instance().ReleaseAll();
        ShaderMacroMgr::Instance().Reset();
        ShaderConfig::Instance().Parse("<none/>");
        ShaderConfig::Instance().SetLevel(0);
        TextureMgr::Instance().ReleaseAll();
        FrameTimeControl::Instance().SetFixedFrameTime(0);
    }

    void WriteEffect(const std::string &name, const std::string &macros, const std::string &more) const {
        files.folder.Write(name, R"(
            int GlobalParameter : SasGlobal <
                string SasSuportedMacros = "UnSupported ALPHA_TEST_ENABLE UnSupported FALSE;)" +
                                     macros + R"(";
                string SasEffectAttr = "INSTANCE_SUPPORTED=TRUE;SH_ENABLE=true;"; >;
            texture Tex0 : DiffuseMap < string SasUiControl = "FilePicker"; >;
            float4 Tint : DiffuseMtl < string SasUiControl = "ColorPicker"; > = (1, 1, 1, 1);
            float AlphaMtl : AlphaMtl = 0.75;
            float alphaRef = 0.125;)" +
                                     more + R"(
            technique TShader { pass P0 { VertexShader = "a.vs" vs_2_0 main; PixelShader = "a.ps" ps_2_0 main; } }
            technique TBlend { pass P0 { RS_Blend = true; VertexShader = "a.vs" vs_2_0 main; } })");
    }
    // Returns null if loading fails.
    MaterialMgr::Ptr Load(const std::string &bytes) const {
        MaterialMgr::Ptr material = materials.CreateEmptyMaterial();
        return LoadInto(*material, bytes) ? std::move(material) : nullptr;
    }
    static bool LoadInto(auto &target, const std::string &bytes) {
        XmlSerializer in;
        return in.Open(bytes) && target.Load(in);
    }
    static std::string Save(const auto &source) {
        XmlSerializer out;
        out.BeginWrite("Kivo");
        return source.Save(out) ? std::string(out.GetData()) : "";
    }
    static TechniquePtr Technique(const char *name) {
        return TechniqueMgr::Instance().CreateTechniqueByName(name, nullptr, false);
    }
    // Returns the macro's value in the material's compiled technique.
    static std::string Compiled(const IMaterial &material, const char *macro) {
        const char *value = material.GetTechnique()->GetMacroSet()->GetMacro(macro);
        return value ? value : "none";
    }
    static Floats Value(const IMaterial &material, const char *name) {
        const ParamValue value = (*material.GetParamTable())[name];
        Floats numbers(value.GetCount());
        value.GetFloats(numbers.data(), value.GetCount());
        return numbers;
    }
    static int Alpha(const IMaterial &material) {
        uint8_t alpha;
        material.GetAlpha(alpha);
        return alpha;
    }
    void Play(int milliseconds) const {
        for (int time = 0; time < milliseconds; time += 10) materials.UpdateFrame();
    }

    tests::RecordingDevice device;
    TextureFiles files;
    MaterialMgr &materials = MaterialMgr::Instance();
    MaterialGroupDataMgr &groups = MaterialGroupDataMgr::Instance();
};

} // namespace kivo::render
