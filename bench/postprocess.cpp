// Three post-process stages at 1280 x 720, compared with hand-written OpenGL with the same shaders and targets. Also
// measures what the engine's own pipeline adds to the start of the client. Times include all threads, because the
// driver may draw on its own.

#include "engine/gl/GL.h"
#include "engine/gles2device/GLES2Texture.h"
#include "engine/rm/KVResource.h"
#include "tests/engine/render/postprocess/PipelineRig.h"

#include <benchmark/benchmark.h>

namespace {

using namespace kivo;
using namespace kivo::render;
using namespace kivo::gl;

constexpr int kWidth = 1280, kHeight = 720;

GLuint GetName(const ITexture &texture) {
    return static_cast<device::GLES2Texture &>(texture.GetDeviceTexture()->GetImpl()).GetName();
}

struct ThreeStages : PipelineRig {
    ThreeStages() : PipelineRig("", kWidth, kHeight) {
        const PipelineFile file{.stages = {{"across", {Command("gaussian_blur.fx::TAcross")}, "GaussanBlur"},
                                           {"down", {Command("gaussian_blur.fx::TDown")}, "GaussanBlur"},
                                           {"copy", {Command("copy.fx::TShader")}}}};
        Load(file);
        for (const PipelineFile::Stage &stage : file.stages) {
            Switch(stage.id);
            DrawFrame();
            GLint last = 0; // the program, with the parameters that the engine has set
            glGetIntegerv(GL_CURRENT_PROGRAM, &last);
            programs.push_back(GLuint(last));
        }
    }

    static PipelineFile::Command Command(const std::string &technique) {
        return {.technique = "common/pipeline/" + technique, .attributes = "rt_need_clear='false'"};
    }

    std::vector<GLuint> programs;
};

void StagesOfTheEngine(benchmark::State &state) {
    ThreeStages rig;
    for (auto _ : state) {
        rig.DrawFrame();
        glFinish();
    }
}

void StagesByHand(benchmark::State &state) {
    ThreeStages rig;
    GLint window = 0;
    glGetIntegerv(GL_FRAMEBUFFER_BINDING, &window);
    GLuint textures[3], framebuffers[4] = {0, 0, 0, GLuint(window)};
    glGenFramebuffers(3, framebuffers);
    for (size_t i = 0; const char *name : {"Redirect", "PipeTarget1", "PipeTarget0"}) {
        textures[i] = GetName(*rig.Find(name)->GetTexture());
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffers[i]);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, textures[i], 0);
        if (!i++)
            glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_TEXTURE_2D,
                                   GetName(*rig.pipeline.GetSceneDepthTexture()), 0);
    }
    // The quad of the last stage is still bound, and all three stages read its vertices in the same way.
    glActiveTexture(GL_TEXTURE0);
    for (auto _ : state) {
        D3DDevice::Instance().BeginRender();
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffers[0]);
        glDepthMask(GL_TRUE);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
        for (size_t stage = 0; stage < 3; ++stage) {
            glBindFramebuffer(GL_FRAMEBUFFER, framebuffers[stage + 1]);
            glUseProgram(rig.programs[stage]);
            glBindTexture(GL_TEXTURE_2D, textures[stage]);
            glDrawArrays(GL_TRIANGLE_FAN, 0, 4);
        }
        rig.renderer.EndRender();
        glFinish();
    }
    if (glGetError() != GL_NO_ERROR) state.SkipWithError("OpenGL has refused a call");
    glDeleteFramebuffers(3, framebuffers);
}

BENCHMARK(StagesOfTheEngine)->MeasureProcessCPUTime()->Iterations(10)->Unit(benchmark::kMillisecond);
BENCHMARK(StagesByHand)->MeasureProcessCPUTime()->Iterations(10)->Unit(benchmark::kMillisecond);

// With MESA_SHADER_CACHE_DISABLE=true, this is like the very first start on a machine.
void StartOfTheShippedPipeline(benchmark::State &state) {
    PipelineRig rig("", kWidth, kHeight);
    for (auto _ : state) rig.LoadShipped();
}
BENCHMARK(StartOfTheShippedPipeline)->MeasureProcessCPUTime()->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
