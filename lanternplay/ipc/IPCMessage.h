#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <variant>
#include <vector>

// What the library and a player program say to each other, as functions over bytes. A message is
//
//     "[" body "]"     in which "\", "[" and "]" are written "\\", "\L" and "\R"
//
// and its body a row of values, each behind its type in 32 bits: a header of zeros, the command, and its parameters.
namespace kivo::lanternplay {

enum IPCCommand : int32_t {
    IPCCMD_FRAME_EVENT = 1000, // the frame lock's name, wide
    IPCCMD_FRAME_MAP,          // the frame block's name, wide; width; height
    IPCCMD_FRAME_UNMAP,
    IPCCMD_FRAME_READY,
    IPCCMD_INVOKE, // command; data. The only one that the library sends
    IPCCMD_ERROR,  // code
    IPCCMD_EVENT,  // JSON
};

// A text is the count of its units in 32 bits, and the units.
enum IPCParamType : uint32_t { IPT_HEADER, IPT_INT, IPT_BYTE, IPT_STRING, IPT_WSTRING };
using IPCHeader = std::array<uint32_t, 3>;
using IPCParam = std::variant<IPCHeader, int32_t, uint8_t, std::string, std::u16string>; // in that order

struct IPCMessage {
    IPCHeader header{};
    std::vector<IPCParam> params; // the first is the command

    // One that is missing or of another type is 0, or empty.
    template <class T>
    T Get(size_t index) const {
        const T *value = index < params.size() ? std::get_if<T>(&params[index]) : nullptr;
        return value ? *value : T{};
    }
};

// What they fill keeps its room, so that a message of numbers allocates nothing.
void IPCFrameWrite(std::span<const IPCParam> params, std::string &frame);
// The first frame that is not empty, unescaped. Answers how many bytes are used up with it; 0 when none is complete.
size_t IPCFrameExtract(std::string_view received, std::string &body);
// As far as it can be read.
void IPCMessageParse(std::string_view body, IPCMessage &message);

} // namespace kivo::lanternplay
