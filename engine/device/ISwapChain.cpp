/*
 * Holds the swap chain behavior that needs no graphics API: the visibility test, the handover of
 * queued screenshot requests, and recording calls that log an error and fail.
 */
#include "engine/device/ISwapChain.h"

#include "engine/common/log/LogPrint.h"
#include "platform/Window.h"

#include <utility>

namespace kivo::device {
namespace {

bool RefuseRecording(const char *operation) {
    common::LogError("[%s]Video recording is only available on IOS/Android when KIVO_USE_GAMERECORDER is eanbled!",
                     operation);
    return false;
}

} // namespace

bool ISwapChain::IsShown() const { return !(platform::GetWindowStyle(param_.window) & platform::style::Minimize); }

CaptureRequests ISwapChain::TakeCaptureRequests() {
    // While the window is minimized the queue stays as it is, so requests wait. The exchange
    // empties it, so no request is served twice.
    return IsShown() ? std::exchange(captures_, {}) : CaptureRequests();
}

bool ISwapChain::StartRecordingVideo() { return RefuseRecording("StartRecordingVideo"); }
bool ISwapChain::StopRecordingVideo() { return RefuseRecording("StopRecordingVideo"); }
void ISwapChain::PauseRecordingVideo() { RefuseRecording("PauseRecordingVideo"); }
void ISwapChain::ResumeRecordingVideo() { RefuseRecording("ResumeRecordingVideo"); }

} // namespace kivo::device
