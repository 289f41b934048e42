#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <variant>
#include <vector>

// Messages between the library and player processes. A message is encoded as
//
//     "[" body "]"     where "\", "[", and "]" in the body are written as "\\", "\L", and "\R"
//
// The body is a list of values: a header of zeros, the command, and its parameters. Each value starts with its type (32
// bits).
namespace kivo::lanternplay {

enum IPCCommand : int32_t {
    IPCCMD_FRAME_EVENT = 1000, // wide text: name of the frame lock
    IPCCMD_FRAME_MAP,          // wide text: name of the frame block; width; height
    IPCCMD_FRAME_UNMAP,
    IPCCMD_FRAME_READY,
    IPCCMD_INVOKE, // command; data. The only command that the library sends
    IPCCMD_ERROR,  // code
    IPCCMD_EVENT,  // JSON
};

// Texts are stored as the number of characters (32 bits), followed by the characters.
enum IPCParamType : uint32_t { IPT_HEADER, IPT_INT, IPT_BYTE, IPT_STRING, IPT_WSTRING };
using IPCHeader = std::array<uint32_t, 3>;
// In the same order as IPCParamType.
using IPCParam = std::variant<IPCHeader, int32_t, uint8_t, std::string, std::u16string>;

struct IPCMessage {
    IPCHeader header{};
    std::vector<IPCParam> params; // the first parameter is the command

    // Returns 0 or an empty text if the parameter is missing or has another type.
    template <class T>
    T Get(size_t index) const {
        const T *value = index < params.size() ? std::get_if<T>(&params[index]) : nullptr;
        return value ? *value : T{};
    }
};

// The output parameters keep their memory, so that messages that only contain numbers need no allocations.
void IPCFrameWrite(std::span<const IPCParam> params, std::string &frame);
// Unescapes the first complete message that is not empty. Returns the number of bytes up to its end, or 0 if there is
// no complete message.
size_t IPCFrameExtract(std::string_view received, std::string &body);
// Parses as many parameters as possible.
void IPCMessageParse(std::string_view body, IPCMessage &message);

} // namespace kivo::lanternplay
