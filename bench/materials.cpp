// Loading materials, compared with the XML parser that reads their files; frames with many materials; and the effect
// cache.
#include "engine/device/KivoDevice.h"
#include "engine/fx/Effect.h"
#include "engine/fx/EffectFactory.h"
#include "engine/render/cache/EffectCacheSL.h"
#include "engine/render/effect/XmlSerializer.h"
#include "engine/render/material/MaterialMgr.h"
#include "tests/assets/AssetsFixture.h"
#include "tests/support/MaterialFile.h"

#include <benchmark/benchmark.h>
#include <random>
#include <tinyxml.h>

using namespace kivo;
using namespace kivo::render;

namespace {

// Measures three stages in the life of a material: loading it, updating it in each frame, and
// creating the effect it is drawn with. The loading benchmarks share MaterialFiles, which keeps
// the same 1,000 materials as files and as strings, so that parsing alone, loading from memory and
// loading from disk can be compared step by step. The effect benchmarks create one effect
// repeatedly, first through the factory with its cache, then with a macro that makes each shader
// new.
constexpr int kFileCount = 1000;

// Files as the engine saves them. They use a technique and a texture that are already loaded.
struct MaterialFiles : EngineAssets {
    MaterialFiles() {
        WritePicture("tree/bark.png", "rg bw");
        const std::vector<float> color = {0.5f, 0.25f, 1, 1};
        for (int i = 0; i < kFileCount; ++i) {
            // The materials differ only in their name and in SpecularPower, which is i: "bark 7"
            // has the power 7.
            const tests::MaterialFile file{
                .name = "bark " + std::to_string(i),
                .macros = {{"DYNAMIC_GI_ENABLE", "TRUE"}},
                .values = {{"Tex0", "tree\\bark.png"}, {"DiffuseMtl", color}, {"SpecularPower", float(i)}},
                .lighting =
                    {{"Diffuse", color}, {"Ambient", color}, {"Specular", color}, {"Emissive", color}, {"Power", 8.f}},
                .mode = 1,
                .states = {{"LightingEnable", true},
                           {"SpecularEnable", false},
                           {"VColorEnable", false},
                           {"AlphaRef", 0},
                           {"AlphaVal", 255},
                           {"CullBack", true}}};
            // The engine gets the name with a backslash, while the file is written with a slash:
            // tree\5.mtl is the file tree/5.mtl.
            names.push_back("tree\\" + std::to_string(i) + ".mtl");
            texts.push_back(file.Text());
            folder.Write("tree/" + std::to_string(i) + ".mtl", texts.back());
        }
        // The clone lives as long as this object and keeps the technique and the texture in use
        // while the benchmarks drop their own materials. The material created by name is released
        // at the end of this statement.
        first = MaterialMgr::Instance().CloneMaterial(*MaterialMgr::Instance().CreateMaterial(names[0].c_str()));
        common::g_interfaces.log = nullptr;
    }
    // This body runs before the base class is destroyed, so the log is back in place for the
    // engine's shutdown.
    ~MaterialFiles() { common::g_interfaces.log = &log; }

    std::vector<std::string> names, texts;
    MaterialMgr::Ptr first;
};

void ParseTextsWithTinyXml(benchmark::State &state) {
    const MaterialFiles files;
    for (auto _ : state)
        for (const std::string &text : files.texts) benchmark::DoNotOptimize(TiXmlDocument().Parse(text.c_str()));
}
BENCHMARK(ParseTextsWithTinyXml)->Unit(benchmark::kMillisecond);

void ParseFilesWithTinyXml(benchmark::State &state) {
    // The paths below are relative, so they count on the fixture's folder being the current
    // directory.
    const MaterialFiles files;
    for (auto _ : state)
        for (int i = 0; i < kFileCount; ++i)
            if (!TiXmlDocument().LoadFile("tree/" + std::to_string(i) + ".mtl")) state.SkipWithError("no file");
}
BENCHMARK(ParseFilesWithTinyXml)->Unit(benchmark::kMillisecond);

void LoadMaterialsFromTexts(benchmark::State &state) {
    const MaterialFiles files;
    std::vector<MaterialMgr::Ptr> loaded;
    for (auto _ : state) {
        for (const std::string &text : files.texts) {
            XmlSerializer in;
            // Starts empty and gets its content from the serializer, so no file is read here.
            loaded.push_back(MaterialMgr::Instance().CreateEmptyMaterial());
            if (!in.Open(text) || !loaded.back()->Load(in)) state.SkipWithError("a material has not been loaded");
        }
        // Inside the timed loop, so the cost of destroying 1,000 materials is included.
        loaded.clear();
    }
}
BENCHMARK(LoadMaterialsFromTexts)->Unit(benchmark::kMillisecond);

void LoadMaterialsFromFiles(benchmark::State &state) {
    const MaterialFiles files;
    std::vector<MaterialMgr::Ptr> loaded;
    for (auto _ : state) {
        for (const std::string &name : files.names)
            loaded.push_back(MaterialMgr::Instance().CreateMaterial(name.c_str()));
        if (!loaded.back()) state.SkipWithError("a material has not been loaded");
        // No material is held into the next round, where each name is requested again.
        loaded.clear();
    }
}
BENCHMARK(LoadMaterialsFromFiles)->Unit(benchmark::kMillisecond);

void FrameWithStillMaterials(benchmark::State &state) {
    std::vector<MaterialMgr::Ptr> all;
    for (int i = 0; i < state.range(0); ++i) {
        all.push_back(MaterialMgr::Instance().CreateEmptyMaterial());
        // Every tenth material has the texture transform enabled: 10,000 of the 100,000. The run
        // with no materials shows the fixed cost of UpdateFrame.
        all.back()->EnableTexTrans(i % 10 == 0);
        all.back()->SetTexTransUVScale(0, 2, 2);
    }
    for (auto _ : state) MaterialMgr::Instance().UpdateFrame();
}
BENCHMARK(FrameWithStillMaterials)->Arg(0)->Arg(100'000);

// Creates the effect of the lit surface, with its shader program.
void CreateSurface(benchmark::State &state, const IShaderMacro *macros) {
    const common::Held<Effect> effect = EffectMgr::Instance().CreateEffect("common/shader/model.fx", macros);
    if (effect)
        effect->GetFxEffect()->MakePipelines(*device::KivoDevice::Current());
    else
        state.SkipWithError("no effect");
}

// Creates effects as at the start of the client. The argument is a render/EffectCacheBehavior.
void CreateEffect(benchmark::State &state) {
    const EngineAssets assets;
    fx::EffectFactory &factory = fx::EffectFactory::Instance();
    factory.SetCache(std::make_shared<EffectCacheSL>("effect_cache"));
    factory.behavior = uint32_t(state.range(0));
    auto create = [&] {
        CreateSurface(state, nullptr);
        // Makes the factory forget the effect, so that the next call creates it again.
        factory.Clear();
    };
    // An untimed first round, so that the timed ones do not include filling the caches.
    create();
    for (auto _ : state) create();
    // The factory is a singleton, so the setting would otherwise last into later benchmarks.
    factory.behavior = 0;
}
// Counts the CPU time of all threads in the process, so work handed to other threads is included.
BENCHMARK(CreateEffect)->Arg(0)->Arg(15)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

// The driver has its own cache, which contains the shaders above. These shaders are new to it.
void CreateEffectNewToTheDriver(benchmark::State &state) {
    const EngineAssets assets;
    std::random_device random;
    for (auto _ : state) {
        // A random value, unlike a counter, is also new when the program is run again. The shift
        // leaves 31 bits, so the number is at most 2,147,483,647 and fits a signed int.
        const ShaderMacroPtr macros = MakeMacroSet({{"SALT", std::to_string(random() >> 1)}});
        CreateSurface(state, macros.get());
    }
}
BENCHMARK(CreateEffectNewToTheDriver)->Iterations(20)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

} // namespace
