#include "tests/engine/fx/support/FxTestSupport.h"

#include "engine/fx/Annotation.h"
#include "engine/fx/DefineMap.h"
#include "engine/fx/SharedBytes.h"

namespace kivo::fx::test {
namespace {

constexpr std::string_view kPipelineMark = "pipeline ";

std::shared_ptr<Param> NewParam(const char *name, ParamType type, uint32_t dimension1, uint32_t dimension2) {
    auto param = std::make_shared<Param>(name);
    param->SetType(type, dimension1, dimension2);
    return param;
}

std::shared_ptr<ShaderSource> NewSource(const char *file, const char *entry) {
    auto source = std::make_shared<ShaderSource>();
    source->fileName = file;
    source->entryPoint = entry;
    source->profile = "es300";
    source->defines = std::make_shared<DefineMap>();
    return source;
}

} // namespace

std::shared_ptr<char> FakePipeline::ToBinary(uint32_t *size) {
    return ShareBytes(std::string(kPipelineMark) + FormatCheckCode(GetCheckCode()), size);
}

std::shared_ptr<IPipeline> FakeDevice::LoadPipeline(const char *data, uint32_t size, PipelineContext *) {
    CheckCode code;
    std::string_view binary(data, size);
    if (!binary.starts_with(kPipelineMark) || !ParseCheckCode(binary.substr(kPipelineMark.size()), &code))
        return nullptr;
    calls.push_back("load");
    auto pipeline = std::make_shared<FakePipeline>(&calls);
    pipeline->SetCheckCode(code);
    return pipeline;
}

std::shared_ptr<char> FakeCache::Load(const std::string &path, uint32_t *size) {
    auto file = files.find(path);
    return file == files.end() ? nullptr : ShareBytes(file->second, size);
}

std::shared_ptr<Effect> MakeRichEffect() {
    auto hint = NewParam("SasUiMax", ParamType::Float, 1, 1);
    *static_cast<float *>(hint->GetData().get()) = 2.5f;
    auto label = NewParam("SasUiLabel", ParamType::String, 0, 0);
    label->SetString("Fog colour");
    std::shared_ptr<Param> hints[] = {hint, label};

    auto effect = std::make_shared<Effect>();
    effect->SetPath("shader\\water.fx");
    effect->SetCheckCode({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16});
    auto fog = NewParam("FogColor", ParamType::Float, 4, 2);
    for (int i = 0; i < 8; ++i) static_cast<float *>(fog->GetData().get())[i] = 0.25f * float(i);
    fog->SetSemantic("FOG");
    fog->SetAnnotations(Annotation::Create(hints, 2));
    effect->AddParam(fog);
    effect->AddParam(NewParam("Wave", ParamType::Texture, 0, 0));
    auto flags = NewParam("Flags", ParamType::Bool, 3, 1);
    static_cast<bool *>(flags->GetData().get())[1] = true;
    effect->AddParam(flags);
    effect->AddParam(label);

    effect->SetSamplerTexture(1, 2);
    const uint32_t depth[] = {1, CmpLess, 0};
    for (const char *name : {"Near", "Far"}) {
        auto technique = effect->NewChild();
        technique->SetName(name);
        technique->SetAnnotations(Annotation::Create(&hints[1], 1));
        for (int i = 0; i < 2; ++i) {
            auto pass = std::static_pointer_cast<Pass>(technique->NewChild());
            pass->SetRenderStates(1 << RS_ZTest | 1 << RS_ZFunc | 1 << RS_ZWritable, depth);
            pass->SetSamplerStateMask(2, 1 << SS_MagFilter | 1 << SS_LodBias);
            pass->SetSamplerStateFloat(2, SS_LodBias, -0.5f);
            pass->SetShaderSource(ShaderStage::Vertex, NewSource("water.vs", "VS"));
            if (i) pass->SetShaderSource(ShaderStage::Pixel, NewSource("water.ps", "PS"));
        }
    }
    return effect;
}

} // namespace kivo::fx::test
