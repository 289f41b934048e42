#include "engine/game/loop/FrameStatistics.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/framework/Clock.h"
#include "engine/utils/profiling/IPerfSystem.h"

#include <utility>

namespace kivo::game {

void FrameStatistics::Start() { begin_ = sys::GetTimeMs(); }

bool FrameStatistics::BeginLogicFrame(int frameRate) {
    if (logicFrames_ < frameRate) return false;
    const double now = sys::GetTimeMs();
    const auto seconds = static_cast<float>(now - std::exchange(begin_, now)) / 1000;
    last_ = {logicFrames_, renderedFrames_, float(logicFrames_) / seconds, float(renderedFrames_) / seconds};
    logicFrames_ = renderedFrames_ = 0;
    return true;
}

void FrameStatistics::Report() const {
    utils::IPerfSystem *system = common::g_interfaces.perfSystem;
    if (!system) return;
    static utils::IPerfCounter &logic = *system->GetCounter("FrameProfile_LogicRate");
    static utils::IPerfCounter &render = *system->GetCounter("FrameProfile_RenderRate");
    logic.Add(last_.logicRate, 0);
    render.Add(last_.renderRate, 0);
}

} // namespace kivo::game
