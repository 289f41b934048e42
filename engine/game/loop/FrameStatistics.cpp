#include "engine/game/loop/FrameStatistics.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/framework/Clock.h"
#include "engine/utils/profiling/IPerfSystem.h"

#include <utility>

namespace kivo::game {

void FrameStatistics::Start() { begin_ = sys::GetTimeMs(); }

void FrameStatistics::BeginLogicFrame(int frameRate) {
    if (logicFrames_ < frameRate) return;
    const double now = sys::GetTimeMs();
    const auto seconds = static_cast<float>(now - std::exchange(begin_, now)) / 1000;
    logicRate_ = static_cast<float>(std::exchange(logicFrames_, 0)) / seconds;
    renderRate_ = static_cast<float>(std::exchange(renderedFrames_, 0)) / seconds;
}

void FrameStatistics::Report() const {
    utils::IPerfSystem *system = common::g_interfaces.perfSystem;
    if (!system) return;
    static utils::IPerfCounter &logic = *system->GetCounter("FrameProfile_LogicRate");
    static utils::IPerfCounter &render = *system->GetCounter("FrameProfile_RenderRate");
    logic.Add(logicRate_, 0);
    render.Add(renderRate_, 0);
}

} // namespace kivo::game
