/*
 * Turns the callbacks of the performance system into small binary messages for a remote viewer,
 * and runs the commands that come back. The callbacks queue messages in the link's outgoing
 * buffer; the marks at the end of the tree and of the frame also send what is queued. In the other
 * direction, Poll receives bytes and hands them to RunViewerCommand until no complete command is
 * left. Nothing is queued while no viewer is connected.
 */
#include "engine/utils/profiling/PerfSocketSender.h"

#include "engine/common/NumberText.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/framework/Format.h"
#include "engine/utils/IUtils.h"
#include "engine/utils/profiling/ICharts.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>

namespace kivo::utils {

using common::NumberText;
using State = common::SocketDebugger::State;

PerfSocketSender &PerfSocketSender::Instance() {
    static PerfSocketSender sender;
    return sender;
}

int PerfSocketSender::Start(IPerfSystem &system, uint16_t port) {
    // A second call does nothing, so the listener is not added twice and gets each frame once.
    if (link_.GetState() != State::Stopped) return 0;
    const int result = link_.Start(port);
    if (result == 0) system.AddListener(this);
    return result;
}

// --- Messages to the viewer

void PerfSocketSender::Send(uint8_t kind, const char *format, ...) {
    if (link_.GetState() != State::Connected) return;
    char text[128]; // longer text is cut
    va_list arguments;
    va_start(arguments, format);
    const int wanted = sys::FormatInto(text, sizeof text, format, arguments);
    va_end(arguments);
    // The clamp covers both a negative result and text that did not fit: a wanted length of 200
    // becomes 127. The 32-bit length in the header therefore needs only its lowest byte, which
    // comes first.
    const auto length = uint8_t(std::clamp(wanted, 0, int(sizeof text) - 1));
    const uint8_t header[] = {kind, length, 0, 0, 0};
    link_.outgoing.Write(header, sizeof header);
    link_.outgoing.Write(text, length);
}

void PerfSocketSender::SendMark(uint8_t kind) {
    Send(kind, "%s", "");
    link_.SendAll();
}

void PerfSocketSender::OnBeginFrame(int frame, int openFrames) {
    depth_ = 0;
    Send(1, "%d %d", frame, openFrames);
}
void PerfSocketSender::OnNode(const IPerfTimer *timer, double time, double childTime) {
    if (timer)
        Send(2, "%s %d %6s %6s", timer->GetName(), depth_, NumberText(time, 3).CStr(), NumberText(childTime, 3).CStr());
    // The root has no timer and sends nothing, but it still counts, because OnNodeEnd is called
    // for it too. Timers directly below it therefore have depth 1.
    ++depth_;
}
void PerfSocketSender::OnTreeEnd() { SendMark(3); }
void PerfSocketSender::OnBeginCounters(int frame, int openFrames) { Send(4, "%d %d", frame, openFrames); }
void PerfSocketSender::OnCounter(const char *name, int first, int second) {
    Send(5, "%s %d %u %u", name, 0, unsigned(first), unsigned(second));
}
void PerfSocketSender::OnEnd() { SendMark(6); }

// --- Commands from the viewer

void PerfSocketSender::Poll() {
    if (link_.Poll() <= 0) return;
    link_.Receive();
    while (const size_t used = RunViewerCommand(link_.incoming.Unread(), common::g_interfaces.utils))
        link_.incoming.Consume(used);
}

static void RunCommand(const IUtils &utils, int kind, const std::string &text) {
    constexpr int timer = 1, scale = 3, graph = 10, firstChart = 11, lastChart = 15;
    const bool isOn = !text.empty() && text[0] == 1;
    IPerfGraph *perfGraph = utils.GetPerfGraph();
    if (perfGraph && kind == timer) {
        // "Update 5" shows the timer, "Update -1" hides it.
        const size_t end = std::min(text.find(' '), text.size());
        perfGraph->ShowTimer(text.substr(0, end).c_str(), common::ReadClamped(text.substr(end)) != -1);
    }
    if (perfGraph && kind == scale) perfGraph->GetChart().SetScaleStep(common::ReadClamped(text));
    if (perfGraph && kind == graph) perfGraph->SetActive(isOn);
    // Kinds 11 to 15 switch charts 0 to 4.
    if (utils.GetChartMgr() && kind >= firstChart && kind <= lastChart)
        utils.GetChartMgr()->Activate(kind - firstChart, isOn);
}

// A command is a byte for its kind, the length of its text as four decimal digits, and the text.
size_t RunViewerCommand(std::span<const uint8_t> bytes, const IUtils *utils) {
    constexpr size_t headerSize = 5;
    if (bytes.size() < headerSize) return 0;
    const std::string digits(reinterpret_cast<const char *>(bytes.data()) + 1, headerSize - 1);
    // The digits "0004" announce four bytes of text, so that command takes 9 bytes. A negative
    // length counts as 0; a complete command thus returns at least 5, and the loop in Poll moves
    // on.
    const auto length = size_t(std::max(common::ReadClamped(digits), 0));
    if (bytes.size() < headerSize + length) return 0;
    const int kind = bytes[0];
    const std::string text(reinterpret_cast<const char *>(bytes.data()) + headerSize, length);
    if (utils) RunCommand(*utils, kind, text);
    return headerSize + length;
}

} // namespace kivo::utils
