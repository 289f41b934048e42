/*
 * Prepares the global texture, effect, macro and technique managers for a test and returns them to
 * a known state afterwards. Tests write effect files into a temporary resource folder with
 * WriteEffect, request techniques through Get, and look at the log or the device to see what
 * happened.
 */
#pragma once

#include "engine/fx/EffectFactory.h"
#include "engine/render/effect/EffectMgr.h"
#include "engine/render/effect/EffectTechnique.h"
#include "engine/render/effect/ShaderConfig.h"
#include "engine/render/effect/ShaderMacroMgr.h"
#include "engine/render/effect/TechniqueMgr.h"
#include "tests/engine/render/resource/TextureFixture.h"
#include "tests/support/device/RecordingDevice.h"

namespace kivo::render {

// The managers of effects and techniques, on a device that draws nothing. The resource folder does not contain the
// engine's own effects.
class TechniqueFixture : public testing::Test, public TextureFiles {
protected:
    static constexpr const char *kPass = R"(VertexShader = "a.vs" vs_3_0 main; PixelShader = "a.ps" ps_3_0 main;)";

    TechniqueFixture() {
        TextureMgr::Instance().Init();
        // FALSE has no value here and HIGH appears twice; the test that converts macros to numbers
        // relies on both.
        folder.Write("common/shader/macro_const.xml",
                     "<Macros><m Name='TRUE' Value='1'/><m Name='FALSE'/><m Name='HIGH' Value='7'/>"
                     "<m Name='HIGH' Value='8'/></Macros>");
    }
    ~TechniqueFixture() override {
        // Techniques are released before the effects they come from, and textures last, because
        // parameter tables may still hold some. The settings in between undo what single tests
        // have changed.
        techniques.ReleaseAll();
        techniques.SetKeepUnreferenced(true);
        effects.ReleaseAll();
        effects.SetCacheEnabled(false);
        fx::EffectFactory::Instance().behavior = 0;
        ShaderMacroMgr::Instance().Reset();
        ShaderConfig::Instance().Parse("<none/>");
        ShaderConfig::Instance().SetLevel(0);
        TextureMgr::Instance().ReleaseAll();
    }

    // By default the effect has a technique T with one pass.
    void WriteEffect(const std::string &path, const std::string &declarations = {}, std::string bodies = {}) {
        if (bodies.empty()) bodies = std::string("technique T { pass { ") + kPass + " } }";
        // The pass names a.vs and a.ps, but the files put beside the effect are a_gl.vs and
        // a_gl.ps.
        folder.Write(path, declarations + "\n" + bodies);
        for (const char *name : {"a_gl.vs", "a_gl.ps"})
            folder.Write(std::filesystem::path(path).replace_filename(name), "main");
    }
    static ShaderMacroPtr MakeMacros(std::initializer_list<std::pair<const char *, const char *>> pairs) {
        ShaderMacroPtr macros = ShaderMacroMgr::CreateMacroSet();
        // If a name occurs twice, its first value stays, since AddMacro refuses the second.
        for (const auto &[name, value] : pairs) macros->AddMacro(name, value);
        return macros;
    }
    common::Held<EffectTechnique> Get(const char *name, const IShaderMacro *macros = nullptr, bool redirect = true) {
        // The reference moves from one holder to the other, so the count stays the same. A null
        // result passes through as null.
        ITechnique *technique = techniques.CreateTechniqueByName(name, macros, redirect).release();
        return common::Held<EffectTechnique>(static_cast<EffectTechnique *>(technique));
    }
    size_t CountLines(std::string_view text) const {
        return std::ranges::count_if(log.Lines(), [&](const auto &line) { return line.text.find(text) != text.npos; });
    }

    // The device is a member, so it still exists while the destructor's body empties the managers.
    tests::RecordingDevice device;
    EffectMgr &effects = EffectMgr::Instance();
    TechniqueMgr &techniques = TechniqueMgr::Instance();
};

} // namespace kivo::render
