#pragma once

#include "engine/render/effect/EffectMgr.h"
#include "engine/render/effect/EffectTechnique.h"
#include "engine/render/effect/ShaderMacroMgr.h"
#include "engine/render/effect/TechniqueMgr.h"
#include "tests/engine/render/resource/TextureFixture.h"
#include "tests/support/AssetsFolder.h"
#include "tests/support/headless/HeadlessDevice.h"

namespace kivo::render {

using Macros = std::vector<std::pair<std::string, std::string>>;

inline ShaderMacroPtr MakeMacroSet(const Macros &macros) {
    ShaderMacroPtr set = ShaderMacroMgr::CreateMacroSet();
    for (const auto &[name, value] : macros) set->AddMacro(name, value);
    return set;
}

// Loads the engine's own resources, and draws with a real device.
class EngineAssets : public TextureFiles {
public:
    explicit EngineAssets(uint32_t width = 64, uint32_t height = 64,
                          tests::HeadlessDevice::Drawing drawing = tests::HeadlessDevice::GetUsualDrawing())
        : TextureFiles(tests::kAssetsFolder), gpu(width, height, drawing) {
        TextureMgr::Instance().Init();
        log.Clear();
    }
    ~EngineAssets() {
        TechniqueMgr::Instance().ReleaseAll();
        EffectMgr::Instance().ReleaseAll();
        ShaderMacroMgr::Instance().Reset();
        TextureMgr::Instance().ReleaseAll();
    }

    tests::HeadlessDevice gpu;
};

} // namespace kivo::render
