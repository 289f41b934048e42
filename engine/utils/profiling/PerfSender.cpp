/*
 * Sends the measurements of each frame as short text events. PerfMarkApi binds the function that
 * it finds in a library, while PerfSender formats the reports, converts them to UTF-16 and passes
 * them to the performance system. OnBeginFrame must come first, because it stores the frame
 * numbers and resets the depth.
 */
#include "engine/utils/profiling/PerfSender.h"

#include "engine/common/NumberText.h"
#include "engine/common/log/DebugPrintf.h"
#include "engine/common/log/LogPrint.h"
#include "engine/framework/Format.h"
#include "platform/Library.h"
#include "platform/Utf8.h"

#include <cstdarg>

namespace kivo::utils {

using common::NumberText;

bool PerfMarkApi::Bind(const char *name) {
    const platform::Library library = platform::LoadLibrary(name);
    if (!library) return false;
    // The symbol is a mangled C++ name, so it only matches a function with exactly these parameter
    // types.
    mark_ = reinterpret_cast<decltype(mark_)>(platform::FindSymbol(library, "_ZN8Scenario4MarkElPKDs"));
    const char *outcome = mark_ ? "XPerf Event Provider enabled." : "Mark API load error.";
    common::DebugPrintf("%s", outcome);
    common::LogPrint(10, "%s", outcome);
    return mark_;
}

void PerfSender::Mark(int kind, const char *format, ...) {
    char text[128]; // longer text is cut
    va_list arguments;
    va_start(arguments, format);
    sys::FormatInto(text, sizeof text, format, arguments);
    va_end(arguments);
    // Each character takes at least one byte and becomes one unit, so 127 bytes and the final 0
    // fit. Characters that would need two units are replaced.
    char16_t wide[sizeof text], *next = wide;
    for (std::string_view rest = text; !rest.empty();) {
        const char32_t character = platform::TakeUtf8Character(rest);
        *next++ = character <= 0xFFFF ? char16_t(character) : u'\uFFFD';
    }
    *next = 0;
    system_.Mark(kind, 0, wide);
}

void PerfSender::OnBeginFrame(int frame, int openFrames) {
    frame_ = frame;
    openFrames_ = openFrames;
    depth_ = 0;
    Mark(7, "%d %d", frame, openFrames);
}

// Sends only timers without a parent.
void PerfSender::OnTimer(const IPerfTimer &timer) {
    if (!timer.GetParent())
        Mark(6, "%s %d %d %6s", timer.GetName(), frame_, openFrames_, NumberText(timer.GetValue().first, 3).CStr());
}

void PerfSender::OnNode(const IPerfTimer *timer, double time, double childTime) {
    if (timer)
        Mark(9, "%s %d %6s %6s", timer->GetName(), depth_, NumberText(time, 3).CStr(), NumberText(childTime, 3).CStr());
    // The root raises the depth too, so outermost timers are sent with depth 1.
    ++depth_;
}

} // namespace kivo::utils
