// Texts and screenshots, each compared with the least that the same work can cost. Cached glyphs: memcpy of their
// vertices. New glyphs: FreeType alone. The main thread's part of a screenshot: glReadPixels.

#include "engine/gl/GL.h"
#include "engine/render/font/TextManager.h"
#include "platform/Fonts.h"
#include "tests/engine/render/RendererRig.h"

#include <benchmark/benchmark.h>
#include <ft2build.h>
#include FT_FREETYPE_H

namespace {

using namespace kivo;
using namespace kivo::render;

constexpr char kFace[] = "DejaVu Sans";
constexpr int kCached = 2000;
constexpr char16_t kFirstNew = 0x21, kNewCount = 0x220; // the Latin letters
constexpr int kWidth = 1920, kHeight = 1080;

// With the argument 1, the string must be decoded.
void CachedGlyphs(benchmark::State &state) {
    RendererRig rig;
    const FontPtr font = rig.renderer.CreateFont("bench", kFace, 12, true);
    std::string text;
    for (int i = 0; i < kCached; ++i) text += state.range() && i % 2 ? "é" : std::string(1, char('!' + i % 90));
    for (auto _ : state) {
        TextManager::Instance().BeginFrame();
        font->DrawText(text, {});
    }
}
BENCHMARK(CachedGlyphs)->Arg(0)->Arg(1);

void CachedGlyphs_memcpy(benchmark::State &state) {
    std::vector<TextQuad> from(kCached), to(kCached);
    for (auto _ : state) {
        std::memcpy(to.data(), from.data(), kCached * sizeof(TextQuad));
        benchmark::DoNotOptimize(to.data());
        benchmark::ClobberMemory();
    }
}
BENCHMARK(CachedGlyphs_memcpy);

// The argument is the font size in points.
void NewGlyphs(benchmark::State &state) {
    RendererRig rig;
    const FontPtr font = rig.renderer.CreateFont("bench", kFace, float(state.range()), true);
    for (auto _ : state) {
        for (char16_t code = kFirstNew; code < kFirstNew + kNewCount; ++code)
            benchmark::DoNotOptimize(font->GetGlyph(code));
        state.PauseTiming();
        font->Rebuild();
        rig.renderer.RefreshTextures();
        state.ResumeTiming();
    }
}
BENCHMARK(NewGlyphs)->Arg(12)->Arg(24);

void NewGlyphs_FreeType(benchmark::State &state) {
    FT_Library library;
    FT_Face face;
    FT_Init_FreeType(&library);
    FT_New_Face(library, platform::FindFont(kFace, false, false)->path.c_str(), 0, &face);
    FT_Set_Pixel_Sizes(face, 0, FT_UInt(state.range() * 96 / 72));
    for (auto _ : state)
        for (char16_t code = kFirstNew; code < kFirstNew + kNewCount; ++code)
            FT_Load_Char(face, code, FT_LOAD_RENDER | FT_LOAD_TARGET_LIGHT);
    FT_Done_FreeType(library);
}
BENCHMARK(NewGlyphs_FreeType)->Arg(12)->Arg(24);

// Whole frames. The cost of a picture is the difference to the frames without one.
template <class TakePicture>
void ShowFrames(benchmark::State &state, RendererRig &rig, TakePicture takePicture) {
    for (auto _ : state) {
        rig.renderer.BeginFrame();
        rig.renderer.Render();
        rig.renderer.FinishFrame();
        takePicture();
        rig.renderer.EndRender();
        gl::glFinish();
    }
}

void Screenshot_none(benchmark::State &state) {
    RendererRig rig(kWidth, kHeight);
    ShowFrames(state, rig, [] {});
}
BENCHMARK(Screenshot_none);

void Screenshot(benchmark::State &state) {
    RendererRig rig(kWidth, kHeight);
    const auto pixels = std::make_shared<ScreenPixels>(ScreenPixels{{1, 1}});
    ShowFrames(state, rig, [&] { rig.renderer.SaveScreenToArray(pixels, common::AsyncPriority::High, nullptr); });
}
BENCHMARK(Screenshot);

// The argument is the order of the channels. Which one is faster depends on the driver.
void Screenshot_glReadPixels(benchmark::State &state) {
    RendererRig rig(kWidth, kHeight);
    std::vector<uint32_t> pixels(kWidth * kHeight);
    ShowFrames(state, rig, [&] {
        gl::glReadPixels(0, 0, kWidth, kHeight, gl::GLenum(state.range()), gl::GL_UNSIGNED_BYTE, pixels.data());
    });
}
BENCHMARK(Screenshot_glReadPixels)->Arg(gl::GL_RGBA)->Arg(gl::GL_BGRA);

} // namespace
