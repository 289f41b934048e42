#include "engine/device/ISwapChain.h"

#include "engine/common/log/LogPrint.h"

namespace kivo::device {
namespace {

bool RefuseRecording(const char *operation) {
    common::LogError("[%s]Video recording is only available on IOS/Android when KIVO_USE_GAMERECORDER is eanbled!",
                     operation);
    return false;
}

} // namespace

bool ISwapChain::StartRecordingVideo() { return RefuseRecording("StartRecordingVideo"); }
bool ISwapChain::StopRecordingVideo() { return RefuseRecording("StopRecordingVideo"); }
void ISwapChain::PauseRecordingVideo() { RefuseRecording("PauseRecordingVideo"); }
void ISwapChain::ResumeRecordingVideo() { RefuseRecording("ResumeRecordingVideo"); }

} // namespace kivo::device
