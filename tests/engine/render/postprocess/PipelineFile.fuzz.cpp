// Loads the file of the post-process pipeline, turns on all of its stages, and draws a frame.
#include "tests/support/PipelineFile.h"
#include "engine/utils/Utils.h"
#include "tests/engine/render/RendererRig.h"
#include "tests/support/Fuzz.h"

using namespace kivo;
using namespace kivo::render;
using tests::PipelineFile;

static constexpr const char *kClasses[] = {"Base",         "Bloom",       "Dof_DX",   "AreaBlur",     "Glow",
                                           "ColorGrading", "GaussanBlur", "LenDirty", "VolumetricFog"};

std::vector<std::string> FuzzSeeds() {
    constexpr const char *copy = "common/pipeline/copy.fx::TShader";
    std::vector<std::string> seeds;
    for (const char *name : kClasses)
        seeds.push_back(PipelineFile{
            .targets = {{"a", "scale='0.5' format='R32F' multisample='true' bk_color='1,2,3,4'"},
                        {"ColorGradingTarget", "width='9' height='7' share_depth='true'"},
                        {"c", "scale='1' container='true'"}},
            .stages = {{"area_blur",
                        {{copy, {PipelineFile::kInput, PipelineFile::kDepth}, "a", "DrawQuad"},
                         {copy, {"a"}, PipelineFile::kOutput, "DrawGeometry", "rt_need_clear='false'"}},
                        name,
                        "input_format='ARGB16' scalar='0.5'",
                        "<Parameters><Kernels><K x='1/VIEWPORT_WIDTH' y='0' z='1' w='0'/></Kernels></Parameters>"},
                       {"color_grading", {{copy, {PipelineFile::kOutput, "ColorGradingTarget"}}}},
                       {"dynamicRT", {{copy, {"c"}, "Redirect"}}}},
            .attributes = "RestoreSceneDepth='true'"}
                            .Text());
    return seeds;
}

void FuzzOne(std::span<const uint8_t> input) {
    static RendererRig rig(16, 16);
    common::g_interfaces.utils = &utils::Utils::Instance();
    Renderer &renderer = rig.renderer;
    rig.log.Clear();
    rig.folder.Write(PipelineFile::kPath, std::string(input.begin(), input.end()));
    renderer.ReloadPostProcess();
    for (const char *stage : {"area_blur", "color_grading", "dynamicRT"})
        for (int32_t index : {0, 1}) renderer.SetPostProcessActive(stage, true, index);
    renderer.AddBlurArea(1, 9, 1, 9);
    rig.Show([&] { renderer.AddRenderStep(StepType::Forward, kBackBuffer, nullptr); });
}
