#include "engine/game/loop/Overlays.h"

#include "engine/common/log/LogPrint.h"
#include "engine/framework/Format.h"
#include "engine/game/IGame.h"
#include "engine/game/IResFileSystem.h"
#include "engine/game/loop/AsyncTaskChart.h"
#include "engine/game/loop/FrameStatistics.h"
#include "engine/render/IRenderer.h"
#include "engine/render/font/TextItem.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/utils/IUtils.h"
#include "engine/utils/profiling/ICharts.h"

namespace kivo::game {

using common::g_interfaces;
using utils::IChartMgr;

static IChartMgr *GetCharts() { return g_interfaces.utils ? g_interfaces.utils->GetChartMgr() : nullptr; }

void Overlays::Line::Show(bool shown, int left, int top) {
    isShown = shown;
    x = std::clamp(left, -kFarthest, kFarthest);
    y = std::clamp(top, -kFarthest, kFarthest);
    if (text && !shown) text->visible = false;
}

Overlays::Overlays() = default;
Overlays::~Overlays() = default;

void Overlays::Start(render::IRenderer &renderer) {
    renderer_ = &renderer;
    for (Line *line : {&renderInfo, &cpuMemInfo})
        line->text = renderer.CreateText("", 0xffffffff, 0, 0, false, foundation::Encoding::Utf8);
    scene_ = renderer.CreateSceneContext();
    painter_.emplace(renderer);
}

void Overlays::Stop() {
    painter_.reset();
    scene_.reset();
    renderInfo.text = cpuMemInfo.text = nullptr;
    renderer_ = nullptr;
}

// The first line is shown by default. So a game that draws nothing and has no shaders must not get errors because of
// it.
bool Overlays::CanDraw() {
    if (canDraw_) return *canDraw_;
    constexpr char effect[] = "common\\shader\\simpletech.kfx";
    canDraw_ = g_interfaces.resFileSystem && g_interfaces.resFileSystem->Exists(effect);
    if (!*canDraw_) common::LogPrint(common::LogLevel::Info, "Statistics are not shown without %s", effect);
    return *canDraw_;
}

void Overlays::Write(Line &line, const char *format, ...) {
    if (!line.isShown || !CanDraw()) return;
    char text[256];
    va_list arguments;
    va_start(arguments, format);
    sys::FormatInto(text, sizeof text, format, arguments);
    va_end(arguments);
    line.text->text = text;
    line.text->x = float(line.x);
    line.text->y = float(line.y);
    line.text->visible = true;
}

void Overlays::WriteLines(const IGame &game, const FrameStatistics &statistics, bool countsFrames) {
    if (!renderer_) return;
    constexpr int effectDraws = 2; // index of the counter for effects
    const char *lighting = renderer_->IsDeferredLightingEnabled() ? "Deferred" : "";
    const FrameStatistics::Window &last = statistics.GetLastWindow();
    if (countsFrames)
        Write(renderInfo, "Logic [%d] %.1f f/s  Render [%d] %.1f f/s %s", last.logicFrames, last.logicRate,
              last.renderedFrames, last.renderRate, lighting);
    else
        Write(renderInfo, "Logic %.1f f/s  Render %.1f f/s  Dp %d Prim %d SfxDp %d %s", last.logicRate, last.renderRate,
              game.GetDpNum(), game.GetPrimNum(), renderer_->GetDrawCount(effectDraws), lighting);
    Write(cpuMemInfo, "CPU Usage: %s  Memory Usage: %s", "", ""); // only known on mobile devices
}

void Overlays::SampleCharts(int frame) {
    IChartMgr *charts = GetCharts();
    if (!charts) return;
    charts->SampleAll();
    if (g_interfaces.asyncLoader)
        AsyncTaskChart::Instance().Update(*g_interfaces.asyncLoader, charts->IsActive(IChartMgr::kTaskChart), frame);
}

void Overlays::Draw() {
    if (!renderer_) return;
    scene_->Reset();
    renderer_->AddRenderStep(render::StepType::UI, render::kBackBuffer, scene_.get());
    IChartMgr *charts = GetCharts();
    if (!charts) return;
    charts->DrawAll(*painter_);
    if (g_interfaces.asyncLoader && charts->IsActive(IChartMgr::kTaskChart))
        AsyncTaskChart::Instance().Draw(*g_interfaces.asyncLoader, *painter_);
    painter_->Submit();
}

} // namespace kivo::game
