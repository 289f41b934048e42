#include "lanternplay/ipc/FrameMapping.h"
#include "tests/support/Fuzz.h"

using namespace kivo::lanternplay;

std::vector<std::string> FuzzSeeds() {
    const std::vector<IPCParam> messages[] = {
        {IPCCMD_FRAME_EVENT, u"OSTREL_RUVO_LANTERNPLAY_VIDEO_FM_EVENT_none"},
        {IPCCMD_FRAME_MAP, u"OSTREL_RUVO_LANTERNPLAY_VIDEO_FM_none", 0x5B, 0x5D5C},
        {IPCCMD_EVENT, "[\\]", uint8_t{3}, IPCHeader{1, 2, 3}},
        {IPCCMD_FRAME_READY}};
    std::string stream, frame;
    for (const auto &params : messages) IPCFrameWrite(params, frame), stream += frame;
    return {stream, "][]" + frame};
}

// A message that has been read must survive writing and reading again.
void FuzzOne(std::span<const uint8_t> input) {
    std::string_view received(reinterpret_cast<const char *>(input.data()), input.size());
    FrameReader frames;
    IPCMessage message, again;
    for (std::string body, frame; const size_t used = IPCFrameExtract(received, body); received.remove_prefix(used)) {
        IPCMessageParse(body, message);
        frames.OnCommand(message);
        IPCFrameWrite(message.params, frame);
        if (IPCFrameExtract(frame, body) != frame.size()) std::abort();
        IPCMessageParse(body, again);
        if (again.params != message.params) std::abort();
    }
}
